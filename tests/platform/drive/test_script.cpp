/*
 * Tests the parser of drive scripts, which turns each line into one or more steps of a frame, a
 * kind, two numbers and a text. One table pairs lines with the steps they must give, compared as
 * printed text so that a failure can be read. The other holds lines that must be refused with the
 * file and line in the message.
 */
#include "platform/drive/script.h"

#include <SDL.h>
#include <filesystem>
#include <gtest/gtest.h>
#include <sstream>

using Kind = DRIVE_STEP::Kind;

namespace {

std::vector<DRIVE_STEP> read(const std::string& text, std::string& error)
{
    std::istringstream script(text);
    return DRIVE_readScript(script, "walk.txt", error);
}

std::string describe(const std::vector<DRIVE_STEP>& steps)
{
    std::ostringstream out;
    // The binding names all five fields, so a field added to DRIVE_STEP stops the build here until
    // it is printed too.
    for (const auto& [frame, kind, code, value, text] : steps)
        out << frame << ' ' << static_cast<int>(kind) << ' ' << code << ' ' << value << ' ' << text << '\n';
    return out.str();
}

}  // namespace

TEST(DriveScript, TakesEveryEventApart)
{
    // A shot is expected with its full path, and its name may contain a space.
    const std::string shot = std::filesystem::current_path() / "a room.png";
    // Steps come out in the order of their frames, whatever the order of the lines. An axis at -1
    // is -32767, and so is a trigger at 0, its resting end. Typing takes a frame for each
    // character, but two if the same key comes again: for aab the frames are 2, 4 and 5.
    const struct {
        std::string line;
        std::vector<DRIVE_STEP> steps;
    } cases[] = {
        {"# a note\n\n  3 key left shift down", {{3, Kind::Key, SDL_SCANCODE_LSHIFT, 1}}},
        {"2 key w tap\r", {{2, Kind::Key, SDL_SCANCODE_W, 1}, {2, Kind::Key, SDL_SCANCODE_W, 0}}},
        {"9 mouse 320 240\n1 mouse wheel -1", {{1, Kind::MouseWheel, 0, -1}, {9, Kind::MouseMove, 320, 240}}},
        {"2 mouse right up", {{2, Kind::MouseButton, SDL_BUTTON_RIGHT, 0}}},
        {"2 pad a down", {{2, Kind::PadButton, SDL_CONTROLLER_BUTTON_A, 1}}},
        {"2 pad leftx -1", {{2, Kind::PadAxis, SDL_CONTROLLER_AXIS_LEFTX, -32767}}},
        {"2 pad lefttrigger 0", {{2, Kind::PadAxis, SDL_CONTROLLER_AXIS_TRIGGERLEFT, -32767}}},
        {"2 shot a room.png", {{2, Kind::Shot, 0, 0, shot}}},
        {"2 close", {{2, Kind::Close}}},
        {"2 window 800 600", {{2, Kind::Window, 800, 600}}},
        {"2 measure", {{2, Kind::Measure}}},
        {"2 blind", {{2, Kind::Blind}}},
        {"2 paced", {{2, Kind::Paced}}},
        {"2 type aab",
         {{2, Kind::Key, SDL_SCANCODE_A, 1},
          {2, Kind::Text, 0, 0, "a"},
          {2, Kind::Key, SDL_SCANCODE_A, 0},
          {4, Kind::Key, SDL_SCANCODE_A, 1},
          {4, Kind::Text, 0, 0, "a"},
          {4, Kind::Key, SDL_SCANCODE_A, 0},
          {5, Kind::Key, SDL_SCANCODE_B, 1},
          {5, Kind::Text, 0, 0, "b"},
          {5, Kind::Key, SDL_SCANCODE_B, 0}}},
        {"2 type _",
         {{2, Kind::Key, SDL_SCANCODE_LSHIFT, 1},
          {2, Kind::Key, SDL_SCANCODE_MINUS, 1},
          {2, Kind::Text, 0, 0, "_"},
          {2, Kind::Key, SDL_SCANCODE_MINUS, 0},
          {2, Kind::Key, SDL_SCANCODE_LSHIFT, 0}}},
    };
    for (const auto& [line, steps] : cases) {
        std::string error;
        EXPECT_EQ(describe(read(line, error)), describe(steps)) << line;
        EXPECT_EQ(error, "");
    }
}

TEST(DriveScript, NamesFileAndLineOfWhatMakesNoSense)
{
    // Among these, nan would slip through a range check that only asks whether a number is too
    // small or too large, and 99999999999 does not fit into 32 bits.
    const char* const lines[] = {"key w down", "0 close",          "-4 close",         "2",
                                 "2 jump",     "2 key nokey down", "2 key w hold",     "2 key w",
                                 "2 mouse 3",  "2 mouse 3 x",      "2 mouse wheel up", "2 pad q down",
                                 "2 pad a 1",  "2 pad leftx 2",    "2 pad leftx nan",  "2 type \xC3\xA4",
                                 "2 type",     "2 shot",           "2 close now",      "99999999999 close",
                                 "2 window 0 9"};
    for (const std::string line : lines) {
        std::string error;
        // The good lines around the bad one show that lines are counted from 1, and that one
        // mistake discards the whole script.
        EXPECT_TRUE(read("2 close\n" + line + "\n3 close", error).empty());
        EXPECT_EQ(error, "walk.txt:2: not an event: " + line);
    }
}

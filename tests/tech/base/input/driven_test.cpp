// The whole way of an event, from the system to the game, in a program that a script plays.
#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "base/input/input.h"
#include "base/input/keyboard.h"
#include "base/input/mouse.h"
#include "base/input/pads.h"
#include "base/startup/startup.h"
#include "tests/support/hooks.h"
#include "tests/support/platform_test.h"

namespace {

// The event type itself is the index, so the order must follow the numbering of the types, 0 to
// 17. The empty names only hold places: without them type 12 would not come out as "char".
constexpr const char* TYPES[] = {"right", "right up", "left", "left up", "middle", "middle up",
                                 "wheel", "move",     "key",  "key up",  "",       "",
                                 "char",  "",         "",     "pad",     "pad up", "stick"};

std::string s_events;  ///< As "frame:type(values)".
int s_frame;

// Appends one entry with a leading space, so type 8 with the values 97 and 0 in frame 10 becomes "
// 10:key(97,0)".
void note(uint32_t type, std::initializer_list<int32_t> values)
{
    s_events += " " + std::to_string(s_frame) + ":" + TYPES[type] + "(";
    for (const char* separator = ""; const int32_t value : values) {
        s_events += separator + std::to_string(value);
        separator = ",";
    }
    s_events += ")";
}

uint32_t noteKey(const MSG_HANDLE*, uint32_t type, void* record)
{
    // The record comes untyped, so this cast is right only while play() registers the function for
    // the keyboard. The same bond holds for the two handlers below.
    const auto& event = *static_cast<KEYBOARD_EVENT*>(record);
    note(type, {static_cast<int32_t>(event.key), static_cast<int32_t>(event.modifiers)});
    return 0;
}

uint32_t noteMouse(const MSG_HANDLE*, uint32_t type, void* record)
{
    const auto& event = *static_cast<MOUSE_EVENT*>(record);
    note(type, {event.x, event.y, event.dx, event.dy, event.wheel});
    return 0;
}

uint32_t notePad(const MSG_HANDLE*, uint32_t type, void* record)
{
    const auto& event = *static_cast<PAD_EVENT*>(record);
    // The cast cuts off the fraction. The 49 expected for a stick at 0.5 therefore means a value
    // of at least 0.49 and just short of 0.5.
    note(type,
         {static_cast<int32_t>(event.word), static_cast<int32_t>(event.x * 100), static_cast<int32_t>(event.y * 100)});
    return 0;
}

int32_t play()
{
    INPUT_addDeviceHandler(INPUT_KEYBOARD, noteKey);
    INPUT_addDeviceHandler(INPUT_MOUSE, noteMouse);
    INPUT_addDeviceHandler(INPUT_PADS, notePad);
    // The number is set before the sync, so what arrives during the sync is noted under the same
    // frame the script names.
    for (s_frame = 1; s_frame <= 100; ++s_frame)
        SYS_frameSync();
    return 1;
}

// Runs in the child process of EXPECT_EXIT, so each case starts with an empty s_events. The list
// goes to stderr because that is the output a death test matches.
[[noreturn]] void runProgram()
{
    g_mainLoop = play;
    WinMain(nullptr, nullptr, "", 1);
    std::fprintf(stderr, "events:%s.\n", s_events.c_str());
    ExitProcess(0);
}

}  // namespace

TEST(DrivenTest, EveryEventArrivesInItsFrame)
{
    // The script's move to 100 50 is expected as two moves, first x and then y, and one wheel step
    // back as a move with -120.
    const struct {
        const char *script, *events;
    } cases[] = {
        // A tap within a frame, then a key that is held: it repeats after 450 and again after 300 milliseconds.
        {"10 key a tap\n20 key up down\n80 key up up\n",
         " 10:key(97,0) 10:char(97,0) 11:key up(97,0) 20:key(147,0) 48:key(147,0) 67:key(147,0) 80:key up(147,0)"},
        {"10 key left shift down\n11 key 1 tap\n12 key left shift up\n",
         " 10:key(172,2) 11:key(49,2) 11:char(49,2) 12:key up(49,0) 12:key up(172,0)"},
        {"10 mouse 100 50\n11 mouse left tap\n12 mouse right down\n13 mouse wheel -1\n14 mouse 100 60\n",
         " 10:move(100,0,100,0,0) 10:move(100,50,0,50,0) 11:left(100,50,0,0,0) 11:left up(100,50,0,0,0) "
         "12:right(100,50,0,0,0)"
         " 13:move(100,50,0,0,-120) 14:move(100,60,0,10,0)"},
        {"10 pad a tap\n11 pad dpleft down\n12 pad leftx 0.5\n13 pad lefty -1\n14 pad lefttrigger 1\n",
         " 10:pad(512,0,0) 11:pad(1,0,0) 11:pad up(512,0,0) 12:stick(0,49,0) 13:stick(0,49,100) 14:pad(4096,0,0)"},
    };
    std::filesystem::create_directories("scratch");
    setenv("CORVATH_DRIVE", "scratch/input_script.txt", true);
    for (const auto& [script, events] : cases) {
        // The temporary stream is closed at the end of this statement, so the script is complete
        // on disk before the child starts.
        std::ofstream("scratch/input_script.txt") << script;
        // The prefix and the closing full stop pin both ends of the list, so one event too many
        // fails as surely as one too few.
        EXPECT_EXIT(runProgram(), testing::ExitedWithCode(0),
                    testing::HasSubstr(std::string("events:") + events + ".\n"))
            << script;
    }
    unsetenv("CORVATH_DRIVE");
}

// Through the menus, as a player goes.
#include "tests/program/program_test.h"

using testing::ContainsRegex, testing::Not;

namespace {

// The mouse positions in DEVICES belong to a window of this size. If it changes, they have to be
// found again.
constexpr char WINDOW[] = "windowed yes width 320 height 240";
// The level behind the menus logs one cell and a 0 after it, a level to play logs a number that
// starts with 1 to 9. So "CELLS, 12" counts as another level and "CELLS, 0" does not.
constexpr char LEVEL_BEHIND_MENUS_AND_ANOTHER[] = "1 CELLS, 0 .*CELLS, [1-9]";

/// What each device has for the same moves. With a keyboard, questions are answered with the mouse.
struct DEVICE {
    // `words` is appended to the command line as it stands, hence its leading space. The others
    // are script commands without a frame; play() puts the frame in front and adds the tap or the
    // click.
    const char *name, *words, *accept, *back, *pause, *up, *down, *yes, *no;
    friend void PrintTo(const DEVICE& device, std::ostream* out) { *out << device.name; }
};
constexpr DEVICE DEVICES[] = {
    {"keyboard", " keyboard yes", "key return", "key escape", "key escape", "key up", "key down", "mouse 210 145",
     "mouse 280 145"},
    {"pad", " keyboard no", "pad a", "pad b", "pad start", "pad dpup", "pad dpdown", "pad a", "pad b"},
};

// Runs its tests once for each entry of DEVICES. Its play() hides that of ProgramTest, which would
// start the pilot instead.
class DeviceTest : public ProgramTest, public testing::WithParamInterface<DEVICE>
{
protected:
    // A move names a member of DEVICE, not a key, so that one list serves both devices:
    // &DEVICE::accept is "key return" for one and "pad a" for the other.
    struct MOVE {
        int frame;
        const char* DEVICE::*move;
    };
    /// Makes the moves and ends the program by F12.
    int play(std::initializer_list<MOVE> moves, int lastFrame)
    {
        std::string script;
        for (const auto& [frame, move] : moves) {
            // A move by mouse becomes three lines, since the button must be held for a frame:
            // {410, YES} gives "410 mouse 210 145", "410 mouse left down" and "411 mouse left up".
            // With the pad it is just "410 pad a tap".
            const std::string what = GetParam().*move, time = std::to_string(frame) + " ";
            script += what.starts_with("mouse") ? time + what + "\n" + time + "mouse left down\n" +
                                                      std::to_string(frame + 1) + " mouse left up\n"
                                                : time + what + " tap\n";
        }
        return run(script + std::to_string(lastFrame) + " key f12 tap", std::string(WINDOW) + GetParam().words);
    }
};

TEST_P(DeviceTest, GoesOnWhereItWasSaved)
{
    constexpr auto ACCEPT = &DEVICE::accept, BACK = &DEVICE::back, PAUSE = &DEVICE::pause, UP = &DEVICE::up,
                   DOWN = &DEVICE::down, YES = &DEVICE::yes;
    // run() copies no settings, unlike the play() of ProgramTest, so the test brings them itself.
    fs::copy_file("settings.ini", m_folder / "settings.ini");
    EXPECT_EQ(play({{100, ACCEPT},                                          // the title
                    {120, DOWN}, {125, DOWN}, {130, ACCEPT},                // levels
                    {150, DOWN}, {155, DOWN}, {160, ACCEPT},                // the yard
                    {300, PAUSE}, {310, DOWN}, {320, ACCEPT}, {340, ACCEPT},  // saves it
                    {360, BACK}, {380, UP}, {390, ACCEPT}, {410, YES},      // leaves it, certainly
                    {650, ACCEPT}, {700, UP}, {720, ACCEPT}},               // and the game
                   800),
              0);
    EXPECT_THAT(log(), ContainsRegex(LEVEL_BEHIND_MENUS_AND_ANOTHER));
    EXPECT_TRUE(fs::exists(m_folder / "SaveGame/GAME 1.dat"));
    expectCleanLog();

    // The folder is emptied only when the test is constructed, so this second run finds the saved
    // game. It takes the second entry of the title's menu, where the first run took the third, and
    // must reach a level again.
    EXPECT_EQ(play({{100, ACCEPT}, {120, DOWN}, {130, ACCEPT}, {150, ACCEPT}}, 300), 0);
    EXPECT_THAT(log(), ContainsRegex(LEVEL_BEHIND_MENUS_AND_ANOTHER));
    expectCleanLog();
}

TEST_P(DeviceTest, RestartsTheLevelOnceItIsCertain)
{
    constexpr auto ACCEPT = &DEVICE::accept, PAUSE = &DEVICE::pause, DOWN = &DEVICE::down, YES = &DEVICE::yes,
                   NO = &DEVICE::no;
    // The question is first answered with no, then asked again and answered with yes, so both
    // answers are tried in one run.
    EXPECT_EQ(play({{100, ACCEPT}, {120, ACCEPT},                          // the title, a new game
                    {800, PAUSE}, {810, DOWN}, {815, DOWN}, {820, ACCEPT},  // restarts it, once its first film is over
                    {840, NO}, {860, ACCEPT}, {880, YES}},
                   1100),
              0);
    // Two levels at least, and by the next check no more than two: the first start and one
    // restart. Had NO restarted the level as well, there would be a third.
    EXPECT_THAT(log(), ContainsRegex("1 CELLS, 0 .*CELLS, [1-9].*CELLS, [1-9]"));
    EXPECT_THAT(log(), Not(ContainsRegex("CELLS, [1-9].*CELLS, [1-9].*CELLS, [1-9]")));
    expectCleanLog();
}

// The device's name ends the test's name, as in "GoesOnWhereItWasSaved/pad". The program's folder
// is built from that name, so the devices do not share one.
INSTANTIATE_TEST_SUITE_P(, DeviceTest, testing::ValuesIn(DEVICES),
                         [](const testing::TestParamInfo<DEVICE>& info) { return std::string(info.param.name); });

TEST_F(ProgramTest, ALevelLeadsToTheNextAndTheLastOneToTheTitle)
{
    // After the title, the console is opened twice to declare the level complete, and closed again
    // so that the game goes on. Return waits 32 frames for the 24 characters.
    EXPECT_EQ(run("90 key return tap\n120 key return tap\n"
                  "250 key ` tap\n252 type outcome section complete\n284 key return tap\n286 key ` tap\n"
                  "400 key ` tap\n402 type outcome section complete\n434 key return tap\n436 key ` tap\n"
                  "520 key f12 tap",
                  WINDOW),
              0);
    // The title, two levels, and the title once more, known by its single cell.
    EXPECT_THAT(log(), ContainsRegex("1 CELLS, 0 .*CELLS, [1-9].*CELLS, [1-9].*1 CELLS, 0 "));
    expectCleanLog();
}

}  // namespace

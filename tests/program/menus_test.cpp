// Through the menus, as a player goes.
#include "tests/program/program_test.h"

using testing::ContainsRegex, testing::Not;

namespace {

constexpr char WINDOW[] = "windowed yes width 320 height 240";
constexpr char LEVEL_BEHIND_MENUS_AND_ANOTHER[] = "1 CELLS, 0 .*CELLS, [1-9]";

/// What each device has for the same moves.
struct DEVICE {
    const char *name, *accept, *back, *pause, *up, *down;
    friend void PrintTo(const DEVICE& device, std::ostream* out) { *out << device.name; }
};
constexpr DEVICE DEVICES[] = {
    {"keyboard", "key return", "key escape", "key escape", "key up", "key down"},
    {"pad", "pad a", "pad b", "pad start", "pad dpup", "pad dpdown"},
};

class DeviceTest : public ProgramTest, public testing::WithParamInterface<DEVICE>
{
protected:
    struct MOVE {
        int frame;
        const char* DEVICE::*move;
    };
    /// Makes the moves and ends the program by F12.
    int play(std::initializer_list<MOVE> moves, int lastFrame)
    {
        std::string script;
        for (const auto& [frame, move] : moves)
            script += std::to_string(frame) + " " + GetParam().*move + " tap\n";
        return run(script + std::to_string(lastFrame) + " key f12 tap", WINDOW);
    }
};

TEST_P(DeviceTest, GoesOnWhereItWasSaved)
{
    constexpr auto ACCEPT = &DEVICE::accept, BACK = &DEVICE::back, PAUSE = &DEVICE::pause, UP = &DEVICE::up,
                   DOWN = &DEVICE::down;
    fs::copy_file("settings.ini", m_folder / "settings.ini");
    EXPECT_EQ(play({{100, ACCEPT},                                          // the title
                    {120, DOWN}, {125, DOWN}, {130, ACCEPT},                // levels
                    {150, DOWN}, {155, DOWN}, {160, ACCEPT},                // the yard
                    {300, PAUSE}, {310, DOWN}, {320, ACCEPT}, {340, ACCEPT},  // saves it
                    {360, BACK}, {370, UP}, {380, UP}, {390, ACCEPT},       // leaves it,
                    {410, ACCEPT},                                          // certainly
                    {650, ACCEPT}, {700, UP}, {720, ACCEPT}},               // and the game
                   800),
              0);
    EXPECT_THAT(log(), ContainsRegex(LEVEL_BEHIND_MENUS_AND_ANOTHER));
    EXPECT_TRUE(fs::exists(m_folder / "SaveGame/GAME 1.dat"));
    expectCleanLog();

    EXPECT_EQ(play({{100, ACCEPT}, {120, DOWN}, {130, ACCEPT}, {150, ACCEPT}}, 300), 0);
    EXPECT_THAT(log(), ContainsRegex(LEVEL_BEHIND_MENUS_AND_ANOTHER));
    expectCleanLog();
}

TEST_P(DeviceTest, RestartsTheLevelOnceItIsCertain)
{
    constexpr auto ACCEPT = &DEVICE::accept, BACK = &DEVICE::back, PAUSE = &DEVICE::pause, UP = &DEVICE::up,
                   DOWN = &DEVICE::down;
    EXPECT_EQ(play({{100, ACCEPT}, {120, ACCEPT},                          // the title, a new game
                    {300, PAUSE}, {310, DOWN}, {315, DOWN}, {320, ACCEPT},  // restarts it
                    {340, BACK}, {360, ACCEPT}, {370, UP}, {380, ACCEPT}},  // no; yes
                   600),
              0);
    EXPECT_THAT(log(), ContainsRegex("1 CELLS, 0 .*CELLS, [1-9].*CELLS, [1-9]"));
    EXPECT_THAT(log(), Not(ContainsRegex("CELLS, [1-9].*CELLS, [1-9].*CELLS, [1-9]")));
    expectCleanLog();
}

INSTANTIATE_TEST_SUITE_P(, DeviceTest, testing::ValuesIn(DEVICES),
                         [](const testing::TestParamInfo<DEVICE>& info) { return std::string(info.param.name); });

TEST_F(ProgramTest, OptionsStayWhenTheProgramEnds)
{
    const std::string toOptions = "100 key return tap\n120 key down tap\n125 key down tap\n130 key down tap\n"
                                  "140 key return tap\n";
    const auto getOptions = [&] { return readFile(m_folder / "options.ini"); };
    EXPECT_EQ(run(toOptions + "160 key return tap\n180 key left down\n300 key left up\n310 key escape tap\n"
                              "330 key down tap\n335 key return tap\n350 key return tap\n360 key f12 tap",
                  WINDOW),
              0);
    EXPECT_EQ(getOptions(),
              "[options]\nmusicvol = 40\nsfxvol = 100\nmousespeed = 39\ninverty = 1\ndifficulty = 1\ndetail = 2\n");
    EXPECT_EQ(run(toOptions + "160 key return tap\n175 key down tap\n180 key left down\n300 key left up\n310 close",
                  WINDOW),
              0);
    EXPECT_EQ(getOptions(),
              "[options]\nmusicvol = 40\nsfxvol = 40\nmousespeed = 39\ninverty = 1\ndifficulty = 1\ndetail = 2\n");
    expectCleanLog();
}

TEST_F(ProgramTest, WhoSavesOnHisWayOutChoosesWhere)
{
    EXPECT_EQ(run("100 key return tap\n120 key return tap\n"                                            // a new game
                  "300 key escape tap\n310 key up tap\n320 key return tap\n"                            // leaves it
                  "340 key right tap\n345 key right tap\n350 key return tap\n370 key return tap\n"      // saves it first
                  "400 key f12 tap",
                  WINDOW),
              0);
    EXPECT_TRUE(fs::exists(m_folder / "SaveGame/GAME 1.dat"));
}

TEST_F(ProgramTest, ALevelLeadsToTheNextAndTheLastOneToTheTitle)
{
    EXPECT_EQ(run("90 key return tap\n120 key return tap\n"
                  "250 key ` tap\n252 type outcome section complete\n284 key return tap\n286 key ` tap\n"
                  "400 key ` tap\n402 type outcome section complete\n434 key return tap\n436 key ` tap\n"
                  "520 key f12 tap",
                  WINDOW),
              0);
    EXPECT_THAT(log(), ContainsRegex("1 CELLS, 0 .*CELLS, [1-9].*CELLS, [1-9].*1 CELLS, 0 "));
    expectCleanLog();
}

}  // namespace

// Through the menus, as a player goes.
#include "tests/program/program_test.h"

using testing::ContainsRegex;

namespace {

constexpr char WINDOW[] = "windowed yes width 320 height 240";
constexpr char LEVEL_BEHIND_MENUS_AND_ANOTHER[] = "1 CELLS, 0 .*CELLS, [1-9]";

TEST_F(ProgramTest, GoesOnWhereItWasSaved)
{
    fs::copy_file("settings.ini", m_folder / "settings.ini");
    EXPECT_EQ(run("100 key return tap\n"                                                            // the title
                  "120 key down tap\n125 key down tap\n130 key return tap\n"                        // levels
                  "150 key down tap\n155 key down tap\n160 key return tap\n"                        // the yard
                  "300 key escape tap\n310 key down tap\n320 key return tap\n340 key return tap\n"  // saves it
                  "360 key escape tap\n380 key up tap\n390 key return tap\n"                        // leaves it,
                  "410 mouse 210 147\n420 mouse left down\n421 mouse left up\n"                     // certainly
                  "650 key return tap\n700 key up tap\n720 key return tap\n"                        // and the game
                  "800 key f12 tap",
                  WINDOW),
              0);
    EXPECT_THAT(log(), ContainsRegex(LEVEL_BEHIND_MENUS_AND_ANOTHER));
    EXPECT_TRUE(fs::exists(m_folder / "SaveGame/GAME 1.dat"));
    expectCleanLog();

    EXPECT_EQ(
        run("100 key return tap\n120 key down tap\n130 key return tap\n150 key return tap\n300 key f12 tap", WINDOW),
        0);
    EXPECT_THAT(log(), ContainsRegex(LEVEL_BEHIND_MENUS_AND_ANOTHER));
    expectCleanLog();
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

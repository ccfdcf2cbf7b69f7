// The game as it is played: somebody presses keys, looks where he goes, saves, ends the program, and goes on.
#include "tests/program/pictures.h"
#include "tests/program/program_test.h"

namespace {

TEST_F(ProgramTest, IsPlayedFromTheTitleToTheCreditsWithASaveOnTheWay)
{
    fs::create_directory_symlink(fs::absolute("video"), m_folder / "video");
    EXPECT_EQ(play("begins"), 0);
    EXPECT_TRUE(fs::exists(m_folder / "SaveGame/GAME 1.dat"));
    expectCleanLog();
    EXPECT_EQ(play("goes_on"), 0);
    expectCleanLog();
    for (const char* moment : {"menu", "night", "put_out", "arrival", "no_light", "home", "lamp1", "wharf", "hands", "town",
                               "ship", "title_again"})
        EXPECT_TRUE(showsSame(getPicture(moment), "../../tests/program/story_" + std::string(moment) + ".png", 6));
}

TEST_F(ProgramTest, IsPlayedWithAPadAlone)
{
    for (const char* part : {"begins", "goes_on"})
        EXPECT_EQ(play(part, "", "pad"), 0);
    expectCleanLog();
}

TEST_F(ProgramTest, WhoDiesComesBackToTheLastLampThatBurns)
{
    EXPECT_EQ(play("comes_back", "level places/docks/m02"), 0);
    expectCleanLog();
}

}  // namespace

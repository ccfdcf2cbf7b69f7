#include "tests/program/pictures.h"
#include "tests/program/program_test.h"

using testing::HasSubstr;
using testing::Not;

namespace {

TEST_F(ProgramTest, ATypingErrorInALevelsNameChangesNothing)
{
    const std::string folder = m_folder.string(), shot = " shot " + folder + "/";
    const std::string quit = "70 key f12 tap\n";
    EXPECT_EQ(run("60" + shot + "plain.png\n" + quit), 0);
    EXPECT_EQ(run("5 key ` tap\n10 type level places/tset\n40 key return tap\n45 key escape tap\n60" + shot +
                  "typed.png\n" + quit),
              0);
    EXPECT_THAT(log(), HasSubstr("There is no level 'places/tset'"));
    EXPECT_TRUE(findDifference(m_folder / "plain.png", m_folder / "typed.png").IsEmpty());

    EXPECT_EQ(run("60" + shot + "started.png\n" + quit, "level places/tset windowed yes width 160 height 120"), 0);
    EXPECT_TRUE(findDifference(m_folder / "plain.png", m_folder / "started.png").IsEmpty()) << "as without a level";
}

TEST_F(ProgramTest, OpensALevelBehindALoadingScreen)
{
    const std::string words = "level places/test windowed yes width 160 height 120", folder = m_folder.string();
    const auto shot = [&](const char* name) { return " shot " + folder + "/" + name + ".png\n"; };
    EXPECT_EQ(run("20" + shot("early") + "30" + shot("late") + "100" + shot("level") + "101 key f12 tap", words), 0);
    EXPECT_FALSE(findDifference(m_folder / "early.png", m_folder / "late.png").IsEmpty()) << "it keeps moving";
    EXPECT_TRUE(showsSame(m_folder / "level.png", "../../tests/program/yard.png"));
    EXPECT_THAT(log(), Not(HasSubstr("ASSERT")));
    EXPECT_THAT(log(), Not(HasSubstr("never released")));
}

TEST_F(ProgramTest, LoadsWhatTheCameraSeesOnItsWayThroughALargeLevel)
{
    EXPECT_EQ(run("2000 key f12 tap", "level places/docks define CAMERA_TOUR windowed yes width 64 height 48"), 0);
    EXPECT_THAT(log(), Not(HasSubstr("TOUR")));
    EXPECT_THAT(log(), Not(HasSubstr("ASSERT")));
    EXPECT_THAT(log(), Not(HasSubstr("never released")));
}

}  // namespace

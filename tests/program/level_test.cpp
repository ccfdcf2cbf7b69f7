#include "tests/program/pictures.h"
#include "tests/program/program_test.h"

using testing::ContainsRegex;
using testing::HasSubstr;
using testing::Not;

namespace {

TEST_F(ProgramTest, ATypingErrorInALevelsNameChangesNothing)
{
    const fs::path picture = m_folder / "picture.png";
    EXPECT_EQ(run("5 key ` tap\n7 type level places/tsat\n26 key return tap\n27 key escape tap\n30 shot " +
                      picture.string() + "\n31 key f12 tap",
                  "level places/tset windowed yes width 160 height 120"),
              0);
    EXPECT_THAT(log(), ContainsRegex("There is no level 'places/tset'.*There is no level 'places/tsat'"));
    EXPECT_TRUE(showsSame(picture, "../../tests/program/showcase.png")) << "the program goes on as without a level";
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

TEST_F(ProgramTest, EndsAfterLoadingWhenItWasToldToMeanwhile)
{
    for (const char* script : {"20 key f12 tap", "20 close"}) {
        EXPECT_EQ(run(script, "level places/test windowed yes width 64 height 48"), 0) << script;
        EXPECT_THAT(log(), HasSubstr("MAIN_exec: End\n")) << script;
    }
}

TEST_F(ProgramTest, LoadsWhatTheCameraSeesOnItsWayThroughALargeLevel)
{
    EXPECT_EQ(run("700 key f12 tap", "level places/docks windowed yes width 64 height 48 define CAMERA_TOUR"), 0);
    EXPECT_THAT(log(), Not(HasSubstr("TOUR")));
    EXPECT_THAT(log(), Not(HasSubstr("ASSERT")));
    EXPECT_THAT(log(), Not(HasSubstr("never released")));
}

}  // namespace

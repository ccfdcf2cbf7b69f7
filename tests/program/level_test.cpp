#include "tests/program/pictures.h"
#include "tests/program/program_test.h"

using testing::HasSubstr;

namespace {

TEST_F(ProgramTest, ATypingErrorInALevelsNameChangesNothing)
{
    const std::string folder = m_folder.string(), shot = " shot " + folder + "/";
    const std::string quit = "70 key f12 tap\n";
    EXPECT_EQ(run("60" + shot + "plain.png\n" + quit), 0);
    EXPECT_EQ(run("5 key ` tap\n10 type level places/tset\n40 key return tap\n45 key escape tap\n60" + shot + "typed.png\n" + quit), 0);
    EXPECT_THAT(log(), HasSubstr("There is no level 'places/tset'"));
    EXPECT_TRUE(findDifference(m_folder / "plain.png", m_folder / "typed.png").IsEmpty());

    EXPECT_EQ(run("60" + shot + "started.png\n" + quit, "level places/tset windowed yes width 160 height 120"), 0);
    EXPECT_TRUE(findDifference(m_folder / "plain.png", m_folder / "started.png").IsEmpty()) << "as without a level";
}

}  // namespace

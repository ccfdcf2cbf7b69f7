/*
 * Runs the whole program with a script of numbered inputs and a command line, then judges it by
 * its exit status, its log and the pictures it took. The scripts type commands between a tap on
 * the ` key and return, and most end the program with f12. The end line in the log shows that it
 * left in the regular way.
 */
#include "tests/program/pictures.h"
#include "tests/program/program_test.h"

using testing::ContainsRegex;
using testing::HasSubstr;
using testing::Not;

namespace {

TEST_F(ProgramTest, ATypingErrorInALevelsNameChangesNothing)
{
    EXPECT_EQ(run("5 key ` tap\n7 type level places/tsat\n26 key return tap\n27 key escape tap\n31 key f12 tap",
                  "level places/tset windowed yes width 160 height 120"),
              0);
    // Two different misspellings tell the sources apart: tset comes from the command line and must
    // be reported first, tsat is typed later.
    EXPECT_THAT(log(), ContainsRegex("There is no level 'places/tset'.*There is no level 'places/tsat'"));
    EXPECT_THAT(log(), HasSubstr("MAIN_exec: End\n"));
}

TEST_F(ProgramTest, AWrongTypedLineIsToldAndPlayGoesOn)
{
    // Two kinds of mistake: a known command with too few or too many values, and a value that is
    // not among the known words.
    EXPECT_EQ(run("101 key ` tap\n103 type outcome portal gate\n125 key return tap\n127 type section st\n"
                  "139 key return tap\n141 key escape tap\n149 key f12 tap",
                  "level places/test windowed yes width 64 height 48"),
              0);
    EXPECT_THAT(log(), HasSubstr("wrong number of values: 'outcome portal gate'"));
    EXPECT_THAT(log(), HasSubstr("there is no such word here: 'st'"));
    EXPECT_THAT(log(), HasSubstr("MAIN_exec: End\n"));
}

TEST_F(ProgramTest, OpensALevelBehindALoadingScreen)
{
    EXPECT_EQ(run(shot(20, "early") + shot(30, "late") + shot(100, "level") + "101 key f12 tap",
                  "level places/test windowed yes width 160 height 120"), 0);
    // Two pictures taken during loading must differ, or the loading screen stands still.
    EXPECT_FALSE(findDifference(getPicture("early"), getPicture("late")).IsEmpty()) << "it keeps moving";
    EXPECT_TRUE(showsSame(getPicture("level"), "../../tests/program/yard.png"));
    expectCleanLog();
}

TEST_F(ProgramTest, ALevelThatIsTypedOverTheMenusIsPlayed)
{
    // Shared by both runs, since their pictures are compared with each other.
    const std::string size = "windowed yes width 160 height 120";
    EXPECT_EQ(run(shot(200, "named") + "201 key f12 tap", "level places/test " + size), 0);
    // Return is tapped at 230 and the picture taken at 430, which gives the level the same 200 as
    // in the first run.
    EXPECT_EQ(run("200 key ` tap\n202 type level places/test\n230 key return tap\n232 key escape tap\n" +
                  shot(430, "typed") + "431 key f12 tap", size), 0);
    EXPECT_TRUE(showsSame(getPicture("typed"), getPicture("named").string()));
}

TEST_F(ProgramTest, EveryEventOfFilmsAndWordOfScriptsHasItsTurn)
{
    // The target is made absolute, because a relative one would be looked up from the folder of
    // the link.
    fs::create_directory_symlink(fs::absolute("audio"), m_folder / "audio");
    for (const std::string level : {"places/films", "places/films/scripts"}) {
        EXPECT_EQ(run("60 blind\n1480 key f12 tap", "level " + level + " windowed yes width 64 height 48"), 0);
        expectCleanLog();
        // Besides a clean log, no line may name one of these four files with a number in brackets,
        // or say that something is not there.
        EXPECT_THAT(log(), Not(ContainsRegex("(rounds|timers|objectives|entities).ini \\([0-9]+\\)|not there"))) << level;
    }
}

TEST_F(ProgramTest, EndsAfterLoadingWhenItWasToldToMeanwhile)
{
    // Both ways to end, by key and by closing the window, come at 20, while the level is still
    // loading.
    for (const char* script : {"20 key f12 tap", "20 close"}) {
        EXPECT_EQ(run(script, "level places/test windowed yes width 64 height 48"), 0) << script;
        EXPECT_THAT(log(), HasSubstr("MAIN_exec: End\n")) << script;
    }
}

}  // namespace

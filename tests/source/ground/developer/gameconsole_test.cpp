#include "developer/gameconsole.h"

#include "base/debug/profiler.h"
#include "developer/constants.h"
#include "developer/dbg.h"
#include "tests/support/platform_test.h"

using testing::HasSubstr;
using testing::Not;

namespace {

std::string s_line;

void keep(INIFILE_LINE_DATA* line)
{
    s_line = line->GetKeyword();
    for (uint32_t i = 0; const char* item = line->GetArg(i); ++i)
        s_line.append(" ").append(item);
}

using GameConsoleTest = PlatformTest;

TEST_F(GameConsoleTest, LabelsHaveValues)
{
    EXPECT_TRUE(GAMECONSOLE_isNotDefined("NIGHT"));
    const struct { const char* line; int32_t value; } cases[] = {
        {"define night", 1}, {"define NIGHT=-1", -1}, {"define night 5", 5}, {"define #", 5},
        {"define night 0", 0}, {"define night 2", 2}, {"undef Night", 0}, {"undef", 0},
    };
    for (const auto& [line, value] : cases) {
        GAMECONSOLE_execute(line);
        EXPECT_EQ(GAMECONSOLE_isDefinedHash("NIGHT"_name), value) << line;
    }
    GAMECONSOLE_define("night", 7, false);
    GAMECONSOLE_define("night", 8, false);
    EXPECT_EQ(GAMECONSOLE_isDefined("night"), 7);
}

TEST_F(GameConsoleTest, CommandsReceiveTheirWords)
{
    GAMECONSOLE_addCommand("Open", keep);
    GAMECONSOLE_addCommand("open", [](INIFILE_LINE_DATA*) { FAIL() << "the first one stays"; });
    const struct { const char *line, *words; } cases[] = {
        {"open door 3", "door 3"}, {"OPEN", ""}, {"?", "?"}, {"close door", "-"}, {"", "-"},
    };
    for (const auto& [line, words] : cases) {
        s_line = "-";
        GAMECONSOLE_execute(line);
        EXPECT_EQ(s_line, words) << line;
    }
    EXPECT_THAT(log(), HasSubstr("there is no such word here: 'close door'"));
}

TEST_F(GameConsoleTest, ChannelsFollowTheirLabels)
{
    for (const bool isOn : {true, false}) {
        GAMECONSOLE_define("CELL_LOG", isOn, true);
        DBG_channelPrintf(DBG_CHANNEL::CELL_LOG, "100%% %s", isOn ? "of 5%s" : "silence");
    }
    DBG_channelPrintf(DBG_CHANNEL::CELL_MEM, "other");
    EXPECT_THAT(log(), HasSubstr("100% of 5%s"));
    EXPECT_THAT(log(), Not(HasSubstr("silence")));
    EXPECT_THAT(log(), Not(HasSubstr("other")));

    expectAssert("50% %n");
    DBG_assertf(true, "not raised");
    DBG_assertf(false, "%d%% %s", 50, "%n");
}

TEST_F(GameConsoleTest, ProfilerSectionsAreShownByName)
{
    DBG_openProfiler();
    const PROFILER* cells = DBG_findProfilerSection("CELL");
    ASSERT_TRUE(cells);
    GAMECONSOLE_execute("profiler cell on");
    EXPECT_TRUE(cells->flags & PROFILER_DRAW);
    GAMECONSOLE_execute("profiler cell off");
    EXPECT_FALSE(cells->flags & PROFILER_DRAW);
    GAMECONSOLE_execute("profiler child ALL");
    EXPECT_EQ(cells->parent, &DBG_getProfilerSection(DBG_SECTION::ALL));
    GAMECONSOLE_execute("profiler child");
    EXPECT_EQ(cells->parent, nullptr);
    EXPECT_EQ(DBG_findProfilerSection("nothing"), nullptr);
}

TEST_F(GameConsoleTest, ConstantsAreReadAndTuned)
{
    GAMECONSOLE_loadConstants();
    EXPECT_GT(g_constants.health.healthInitial, 0);
    EXPECT_THAT(log(), testing::Not(HasSubstr("so it is 0")));
    GAMECONSOLE_execute("health health_initial 75");
    GAMECONSOLE_execute("bullet width 1 2 3");
    GAMECONSOLE_execute("bullet width 4 5");
    EXPECT_EQ(g_constants.health.healthInitial, 75);
    EXPECT_THAT(g_constants.bullet.width, testing::ElementsAre(1, 2, 3));
    EXPECT_THAT(log(), HasSubstr("width needs 3 values"));

    clearLog();
    GAMECONSOLE_execute("bullet #");
    EXPECT_THAT(log(), testing::ContainsRegex("\\[bullet\\]\nlength = .*\nwidth = 1.00, 2.00, 3.00\nalpha = "));
}

}  // namespace

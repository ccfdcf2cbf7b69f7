/*
 * Drives profiler nodes and message-controlled timers and checks what they measure, log and draw.
 * The fixture reopens the render system and registers a renderer whose two hooks append to
 * file-wide vectors; its constructor empties them for each test. Nodes are used directly, by Start
 * and Stop or by setting their frame fields before Draw. Timers are driven by sending a message,
 * with the clock stamp set by hand where exact times are compared.
 */
#include "base/debug/profiler.h"

#include <vector>

#include "base/debug/debug.h"
#include "base/debug/messageprofiler.h"
#include "base/messages/messages.h"
#include "base/startup/rendersystem.h"
#include "base/threads/threads.h"
#include "tests/support/platform_test.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::MatchesRegex;

namespace {

std::vector<std::vector<int64_t>> s_rectangles;
std::vector<std::string> s_texts;

intptr_t keepRectangle(void* argument)
{
    // The values are widened to int64_t, so a colour such as 0xB40000C8 stays positive beside the
    // coordinates.
    const auto& rectangle = *static_cast<RENDSYS_RECT_ARGUMENT*>(argument);
    s_rectangles.push_back({rectangle.x, rectangle.y, rectangle.width, rectangle.height, rectangle.colour});
    return 0;
}

intptr_t keepText(void* argument)
{
    s_texts.push_back(static_cast<RENDSYS_TEXT_ARGUMENT*>(argument)->text);
    return 0;
}

/// With a renderer that keeps what it is asked to draw.
class ProfilerTest : public PlatformTest
{
protected:
    ProfilerTest()
    {
        RENDSYS_close();
        RENDSYS_config();
        RENDSYS_open();
        // Slots other than text and rectangle stay null.
        RENDSYS_HOOK hooks[RENDSYS_SLOTS] = {};
        hooks[RENDSYS_TEXT] = keepText;
        hooks[RENDSYS_RECT] = keepRectangle;
        RENDSYS_register("keeper", hooks);
        s_rectangles.clear();
        s_texts.clear();
    }
};

}  // namespace

TEST_F(ProfilerTest, OnlyTheOutermostPairCounts)
{
    PROFILER node;
    node.Start();
    node.Start();
    // The inner pair returns 0 and adds no call. The outer Stop returns the time since the first
    // Start in microseconds, so a sleep of 2 ms gives at least 2000.
    EXPECT_EQ(node.Stop(), 0);
    THREAD_sleep(2);
    EXPECT_GE(node.Stop(), 2000);
    EXPECT_EQ(node.frameCalls, 1u);
    EXPECT_GE(node.frameTime, 2000);

    expectAssert("'Stop()' is unbalanced");
    node.Stop();
    EXPECT_EQ(node.frameCalls, 1u);
}

TEST_F(ProfilerTest, AFrameWithoutCallsHasNoShareAndNoLine)
{
    PROFILER node;
    node.Init(-1, -1, 100, 3, 0);
    node.flags = 0xFF;
    PROFILER_frameStart();
    node.Start();
    THREAD_sleep(2);
    node.Stop();
    PROFILER_frameEnd();
    EXPECT_GT(node.share, 50);
    // The pattern has to match the whole log, so the frame wrote exactly one line.
    EXPECT_THAT(log(), MatchesRegex("0.0[0-9]+,0.0[0-9]+,1,[0-9]+,0.0[0-9]+,1,[0-9]+\n"));

    clearLog();
    PROFILER_frameStart();
    THREAD_sleep(1);
    PROFILER_frameEnd();
    // The share is worked out anew per frame: without a Start it drops to 0 instead of keeping the
    // last value.
    EXPECT_EQ(node.share, 0);
    EXPECT_EQ(log(), "");
}

TEST_F(ProfilerTest, BarsFillWithTheTarget)
{
    PROFILER node;
    node.Init(10, 20, 100, 3, 0.008f);
    node.name = "ai";
    node.flags = PROFILER_TARGET_BAR | PROFILER_AVERAGE_BAR | PROFILER_COUNTS;
    // 4000 us against a target of 0.008 s, or 8000 us, is one half, so the target bar is 50 of 100
    // wide. The marks stand at each quarter, from x = 10 to 110.
    node.frameTime = 4000;
    node.frameCalls = node.totalCalls = 4;
    node.Draw();
    EXPECT_THAT(s_texts, ElementsAre("ai: count=4 (total=4)"));
    const int64_t mark = 0xB40000C8;
    const std::vector<std::vector<int64_t>> expected = {
        {10, 36, 50, 3, 0x80007F00}, {10, 40, 12, 3, 0x80007F00}, {10, 35, 1, 8, mark},  {35, 35, 1, 8, mark},
        {60, 35, 1, 8, mark},        {85, 35, 1, 8, mark},        {110, 35, 1, 8, mark},
    };
    EXPECT_EQ(s_rectangles, expected);
}

TEST_F(ProfilerTest, AMessageDrivesATimer)
{
    DEBUG_PROFILE profile = {.flags = DEBUG_PROFILE_LOG | DEBUG_PROFILE_COUNT};
    MSG_register(MSG_IMMEDIATE, "PROFILE_AI", nullptr, {MSG_KIND::Int})->userData = &profile;
    MSG_addHandler(DEBUG_profileHandler, "PROFILE_AI");
    const auto runFor = [](DEBUG_PROFILE_TYPE begin, int64_t microseconds, DEBUG_PROFILE_TYPE end) {
        MSG_send("PROFILE_AI", begin);
        // Placing the stamp a known distance behind startStamp makes the elapsed time exact
        // without sleeping. The message is immediate, so startStamp is already set here.
        DEBUG_setProfileStamp(static_cast<DEBUG_PROFILE*>(MSG_find("PROFILE_AI")->userData)->startStamp + microseconds);
        MSG_send("PROFILE_AI", end);
    };
    runFor(PROFILE_START, 500, PROFILE_PAUSE);
    // Resuming adds to the paused time: 500 + 700 = 1200 us, counted as 2 calls.
    runFor(PROFILE_RESUME, 700, PROFILE_STOP);
    EXPECT_EQ(log(), "PROFILE_AI: time = 1200us - 2 calls\n");

    clearLog();
    runFor(PROFILE_START, 300, PROFILE_PAUSE);
    MSG_send("PROFILE_AI", PROFILE_STOP);
    EXPECT_EQ(log(), "PROFILE_AI: time = 300us - 1 calls\n") << "a paused timer reports too";

    clearLog();
    profile.flags = DEBUG_PROFILE_LOG | DEBUG_PROFILE_TEXT;
    runFor(PROFILE_START, 20'000, PROFILE_STOP);
    EXPECT_EQ(log(), "PROFILE_AI: time = 20000us, 0.02 secs, 20.00 ms\n");
    MSG_send("SYSMSG_FRAMESYNC");
    EXPECT_THAT(s_texts, ElementsAre("PROFILE_AI: time = 20000us  "));
}

/*
 * Checks where log lines go and what happens when an assertion fails: it is answered by a handler,
 * ignored, or ends the program. Failures that are survived are announced with expectAssert and
 * looked for in the log. Those that end the program run inside EXPECT_EXIT, in a process of their
 * own, so the test can look at the exit code and the error output.
 */
#include "base/debug/debug.h"

#include <thread>

#include "base/debug/reading.h"
#include "base/messages/messages.h"
#include "base/startup/startup.h"
#include "tests/support/platform_test.h"
#include "tests/support/read_file.h"

using testing::ExitedWithCode;
using testing::HasSubstr;

namespace {

class DebugTest : public PlatformTest
{
protected:
    // Takes the log file away, so that later lines do not go to a file of this test.
    ~DebugTest() override { DEBUG_setFile(nullptr); }
};

// Goes on behind each hit, so overlapping ones are not counted. The word must not be empty, or the
// search would never advance.
size_t countOf(std::string_view text, std::string_view word)
{
    size_t count = 0;
    for (size_t at = text.find(word); at != text.npos; at = text.find(word, at + word.size()))
        ++count;
    return count;
}

int32_t s_proposal;  ///< What becomes of an assertion that nobody answers.

uint32_t noteProposal(const MSG_HANDLE*, DEBUG_ASSERT_INFO* info)
{
    s_proposal = info->ignore;
    return 0;
}

// Fails while the first failure is still being handled, for the test of nested assertions.
uint32_t failToo(const MSG_HANDLE*, DEBUG_ASSERT_INFO*)
{
    DEBUG_require(false, "the second");
    return 0;
}

}  // namespace

TEST_F(DebugTest, ANewFileTakesTheLinesAndLongOnesAreCut)
{
    const char* name = writeFile("log.txt", "an old log");
    DEBUG_setFile(name);
    DEBUG_printf("line %d\n", 1);
    // The file is read while it is still the log, so a line must have reached it when DEBUG_printf
    // returns.
    EXPECT_EQ(readFile(name), "line 1\n");
    EXPECT_EQ(log(), "line 1\n");

    DEBUG_printf("%s", std::string(5000, 'x').c_str());
    EXPECT_EQ(readFile(name).size(), 7u + 1023);

    DEBUG_setFile(nullptr);
    // Without a file the line still reaches the log hook.
    DEBUG_printf("too late\n");
    EXPECT_THAT(log(), HasSubstr("too late"));
    EXPECT_EQ(readFile(name).size(), 7u + 1023);
}

TEST_F(DebugTest, NoThreadLosesALine)
{
    const char* name = writeFile("log.txt", "");
    DEBUG_setFile(name);
    const auto write = [] {
        for (int i = 0; i < 500; ++i)
            DEBUG_printf("one whole line\n");
    };
    std::thread other(write);
    write();
    other.join();
    // Two threads write 500 each. Only whole lines are counted, so mixed ones would be missed as
    // well as lost ones.
    EXPECT_EQ(countOf(readFile(name), "one whole line\n"), 1000u);
}

TEST_F(DebugTest, AnIgnoredAssertionGoesOn)
{
    expectAssert("too big: 7");
    EXPECT_TRUE(DEBUG_require(1 + 1 == 2, "1+1==2"));
    EXPECT_FALSE(DEBUG_require(false, "size<=free", "too big: %d\n", 7));
    EXPECT_THAT(log(), testing::MatchesRegex("too big: 7\n\n[^ ]*debug_test.cpp \\([0-9]+\\) : ASSERT : size<=free\n\n"
                                             "ASSERT - Processed by user code\n"));
}

TEST_F(DebugTest, AnExpectationGoesOnUnlessSomebodyForbidsIt)
{
    // Placed first, so that it sees the proposal for each of the three failures.
    MSG_addHandler(noteProposal, "SYSMSG_ASSERT", MSG_FIRST);
    expectAssert("no such weapon", 3);
    EXPECT_FALSE(DEBUG_expect(false, "pSpec", "no such weapon\n"));
    // An expectation proposes to be ignored, a requirement does not.
    EXPECT_EQ(s_proposal, 1);
    EXPECT_FALSE(DEBUG_require(false, "pSpec", "no such weapon\n"));
    EXPECT_EQ(s_proposal, 0);
    // From here to the end of the test a file counts as being read, which turns the proposal for
    // the requirement to 1.
    const DEBUG_READING reading({"armoury.ini", 7});
    EXPECT_FALSE(DEBUG_require(false, "pSpec", "no such weapon\n"));
    EXPECT_EQ(s_proposal, 1) << "the file is to blame";
    EXPECT_THAT(log(), HasSubstr("While reading armoury.ini (7):"));
}

TEST_F(DebugTest, WhatFailsInEachFrameIsToldOnce)
{
    const auto fail = [](int frames) {
        for (int frame = 0; frame < frames; ++frame) {
            SYS_frameSync();
            for (int door = 0; door < 2; ++door)
                DEBUG_expect(false, "pSpec", "no such door\n");
        }
    };
    // One report for the hundred frames, one after the pause, and two while the file is read.
    expectAssert("no such door", 4);
    fail(100);
    // After 61 frames without the failure it counts as new and is told again.
    for (int frame = 0; frame < 61; ++frame)
        SYS_frameSync();
    fail(3);
    const DEBUG_READING reading({"setup.ini", 7});  // which may say it twice
    fail(3);
}

TEST_F(DebugTest, AnAssertionInsideAnAssertionStopsTheProgram)
{
    const auto failTwice = [] {
        MSG_addHandler(failToo, "SYSMSG_ASSERT", MSG_FIRST);
        DEBUG_require(false, "the first");
    };
    // The order matters: the first assertion is written out before the handler raises the second.
    EXPECT_EXIT(failTwice(), ExitedWithCode(DEBUG_EXIT_CODE), "ASSERT : the first\n(.|\n)*ASSERT : the second\n");
}

TEST_F(DebugTest, AnAbortInsideTheLogHookIsLoggedAndStopsTheProgram)
{
    const char* name = writeFile("log.txt", "");
    const auto failInHook = [=] {
        DEBUG_setFile(name);
        // The hook would call itself again for the abort's own text, so that text must not be
        // passed to it.
        DEBUG_setLogHook([](const char*) { DEBUG_abortPrintf("no room\n"); });
        DEBUG_printf("line\n");
    };
    EXPECT_EXIT(failInHook(), ExitedWithCode(DEBUG_EXIT_CODE), "line\nno room\n$");
    // The hook runs before the file is written, so "line" never gets there, while the reason for
    // the abort does.
    EXPECT_EQ(readFile(name), "no room\n");
}

// Has no fixture, so no platform is open. Even a failed requirement then ends the program instead
// of returning false.
TEST(DebugClosedTest, FailuresBeforeThePlatformIsOpenStopTheProgram)
{
    EXPECT_EXIT(DEBUG_require(false, "early"), ExitedWithCode(DEBUG_EXIT_CODE), "ASSERT : early\n");
    EXPECT_EXIT(DEBUG_abortPrintf("no disk %d\n", 7), ExitedWithCode(DEBUG_EXIT_CODE), "no disk 7\n");
}

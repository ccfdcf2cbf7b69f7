// Whole runs from WinMain to the end of the process, with a main loop for each case.
#include <chrono>
#include <cstdlib>

#include "base/debug/debug.h"
#include "base/messages/messages.h"
#include "base/startup/startup.h"
#include "base/threads/threads.h"
#include "tests/support/hooks.h"
#include "tests/support/platform_test.h"

using testing::ExitedWithCode;
using testing::HasSubstr;
using Clock = std::chrono::steady_clock;

namespace {

// Set by end as the main loop finishes, so run can measure how long the shutdown took.
Clock::time_point s_loopEnd;

/// Each run is a driven program of its own: no window appears, nobody has to answer a message box, and frames take the
/// time that they should.
class LifeTest : public testing::Test
{
protected:
    LifeTest() { setenv("CORVATH_DRIVE", "/dev/null", true); }
    ~LifeTest() override { unsetenv("CORVATH_DRIVE"); }
};

// The body of an exit test, run in a child process. It passes on the status of WinMain, or 99 if
// ten seconds or more went by between the end of the main loop and WinMain's return.
[[noreturn]] void run(int32_t (*mainLoop)())
{
    g_mainLoop = mainLoop;
    const int status = WinMain(nullptr, nullptr, "", 1);
    const bool endedInTime = Clock::now() - s_loopEnd < std::chrono::seconds(10);
    ExitProcess(endedInTime ? status : 99);
}

// Returns 1, which WinMain turns into status 0; a main loop that returns 0 gives status 1.
int32_t end()
{
    s_loopEnd = Clock::now();
    return 1;
}

TEST_F(LifeTest, TellsHowTheMainLoopEnded)
{
    EXPECT_EXIT(run(end), ExitedWithCode(0), "");
    EXPECT_EXIT(run([] { return end() - 1; }), ExitedWithCode(1), "") << "the game could not open";
    const auto quit = [] {
        // The message is picked up during the frame sync, and its code 7 becomes the exit status
        // although the loop itself returns success.
        PostQuitMessage(7);
        SYS_frameSync();
        return end();
    };
    EXPECT_EXIT(run(quit), ExitedWithCode(7), "");
}

TEST_F(LifeTest, CountsTheFirstFrameAsALongOne)
{
    const auto measure = [] {
        SYS_frameSync();
        // The first frame has no predecessor to measure from and counts as 2 thirtieths of a
        // second, which is 15 frames a second. The second is measured and must show the full rate.
        const bool isLong = SYS_FRAMETIME.framesPerSecond == 15 && SYS_FRAMETIME.seconds30 == 2;
        SYS_frameSync();
        return end() && isLong && SYS_FRAMETIME.framesPerSecond > 59 ? 1 : 0;
    };
    EXPECT_EXIT(run(measure), ExitedWithCode(0), "");
}

// Waits for a message that nobody sends, so the request to end has to wake it or the shutdown
// would hang here.
uint32_t waitForMessage(void*)
{
    THREAD_MESSAGE message;
    while (!THREAD_isDestroyRequested(nullptr))
        THREAD_getMessage(&message);
    return 0;
}

// Suspends itself over and over; the shutdown has to resume it so that it can see the request.
uint32_t waitForResume(void*)
{
    while (!THREAD_isDestroyRequested(nullptr))
        THREAD_suspend(nullptr);
    return 0;
}

// Ignores the request to end, so the shutdown has to give up waiting for it within the time that
// run allows.
uint32_t neverEnd(void*)
{
    for (;;)
        THREAD_sleep(10);
}

TEST_F(LifeTest, EndsInTimeWhileThreadsWait)
{
    const auto leaveThreads = [] {
        THREAD_createDefault(waitForMessage, "Message");
        THREAD_createDefault(waitForResume, "Resume");
        // Created suspended and not resumed, so its function has not begun when the shutdown comes
        // to it.
        THREAD_create(waitForResume, THREAD_SUSPENDED, 0, nullptr, "Never started");
        return end();
    };
    EXPECT_EXIT(run(leaveThreads), ExitedWithCode(0), "");
    const auto leaveDeafThread = [] {
        THREAD_createDefault(neverEnd, "Deaf");
        return end();
    };
    EXPECT_EXIT(run(leaveDeafThread), ExitedWithCode(0), "");
}

TEST_F(LifeTest, FailsAfterAnAssertionOrAnAbort)
{
    const auto fail = [] { return DEBUG_require(false, "door", "No key\n") ? 1 : 0; };
    EXPECT_EXIT(run(fail), ExitedWithCode(DEBUG_EXIT_CODE), HasSubstr("ASSERT : door\n"));
    // The return type is written out because a lambda without a return statement would give void
    // and not fit run's parameter.
    const auto abort = []() -> int32_t { DEBUG_abortPrintf("No %s\n", "way"); };
    EXPECT_EXIT(run(abort), ExitedWithCode(DEBUG_EXIT_CODE), HasSubstr("No way\n"));
}

int s_infoLength;

// Keeps just the length, because the data behind WM_COPYDATA is valid only while the message is
// handled.
void noteInfo(HWND, uint32_t message, WPARAM, LPARAM lParam)
{
    if (message == WM_COPYDATA)
        s_infoLength = static_cast<int>(reinterpret_cast<COPYDATASTRUCT*>(lParam)->cbData);
}

TEST_F(LifeTest, TellsAnEditorAboutItself)
{
    const auto ask = [] {
        const HWND window = PLATFORM_getWindow();
        const UINT question = RegisterWindowMessageA("UWM_GET_APP_INFO");
        // Has to come before the question, since the hook is what sees the answer.
        MSG_send("WIN_REGMESS_HANDLER", noteInfo);
        // The window names itself as the one who asks, so the answer comes back to it.
        // SendMessageA waits for the handling, so the length is there when it returns.
        const bool answered = SendMessageA(window, question, reinterpret_cast<WPARAM>(window), 0) == question;
        return end() && answered && s_infoLength > 20 ? 1 : 0;
    };
    EXPECT_EXIT(run(ask), ExitedWithCode(0), "");
}

}  // namespace

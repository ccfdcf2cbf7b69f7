/*
 * Checks the multimedia timers and that the clocks agree. The callbacks have no object of their
 * own: they get a number through the timer's user value, leave their results in static variables
 * and set s_done at the last call. The test waits for that event before it looks at the results.
 */
#include <mmsystem.h>

#include <atomic>
#include <gtest/gtest.h>

namespace {

std::atomic<int> s_calls;
HANDLE s_done;

// As the platform's timer chain does it: each call kills its timer and arms the next.
void chain(UINT id, UINT, uintptr_t last, uintptr_t, uintptr_t)
{
    timeKillEvent(id);
    // Calls 1 to 4 arm another timer with the same last, and the fifth sets the event.
    if (++s_calls == static_cast<int>(last))
        SetEvent(s_done);
    else
        timeSetEvent(1, 0, chain, last, TIME_ONESHOT);
}

}  // namespace

TEST(Timers, MayBeKilledAndArmedInTheirCallback)
{
    s_done = CreateEventA(nullptr, FALSE, FALSE, nullptr);
    s_calls = 0;
    EXPECT_NE(timeSetEvent(1, 0, chain, 5, TIME_ONESHOT), 0u);
    EXPECT_EQ(WaitForSingleObject(s_done, 5000), WAIT_OBJECT_0);
    EXPECT_EQ(s_calls, 5);
    CloseHandle(s_done);
}

TEST(Timers, CallInTheOrderOfTheirTimesAndNotOnceKilled)
{
    s_done = CreateEventA(nullptr, FALSE, FALSE, nullptr);
    static std::atomic<uintptr_t> order;
    order = 0;
    const auto note = [](UINT, UINT, uintptr_t digit, uintptr_t, uintptr_t) {
        // Appends a digit: 2 and then 3 give 23, while the killed timer would have made it 123.
        order = order * 10 + digit;
        if (digit == 3)
            SetEvent(s_done);
    };
    // Armed with the latest first, so the order of arming cannot pass for the order of times.
    timeSetEvent(60, 0, note, 3, TIME_ONESHOT);
    timeSetEvent(30, 0, note, 2, TIME_ONESHOT);
    const UINT killed = timeSetEvent(10, 0, note, 1, TIME_ONESHOT);
    EXPECT_EQ(timeKillEvent(killed), 0u);
    // The number is no longer known, so a second kill reports an error.
    EXPECT_NE(timeKillEvent(killed), 0u);
    EXPECT_EQ(WaitForSingleObject(s_done, 5000), WAIT_OBJECT_0);
    EXPECT_EQ(order, 23u);
    CloseHandle(s_done);
}

TEST(Clocks, AgreeWithEachOther)
{
    LARGE_INTEGER frequency, count;
    QueryPerformanceFrequency(&frequency);
    QueryPerformanceCounter(&count);
    const auto milliseconds = static_cast<DWORD>(count.QuadPart / (frequency.QuadPart / 1000));
    // Unsigned, so it survives a wrap of the clock, and a clock that lags far behind gives a huge
    // number and fails.
    EXPECT_LT(timeGetTime() - milliseconds, 1000u);
}

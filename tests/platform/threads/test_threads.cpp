/*
 * Checks threads, events, handles and critical sections of the Win32 interface, with most weight
 * on suspending and resuming. Thread functions are lambdas without captures or a static function,
 * so what they share with the test is either static or passed as the argument. Short waits of 20
 * ms give a thread the chance to do what it must not do, while waits of 5000 ms turn a hang into a
 * failure.
 */
#include <mmsystem.h>

#include <atomic>
#include <gtest/gtest.h>

namespace {

struct WORKER {
    std::atomic<int> steps = 0;
    HANDLE done = CreateEventA(nullptr, FALSE, FALSE, nullptr);
    HANDLE thread = nullptr;
    DWORD id = 0;

    // Pass CREATE_SUSPENDED: run reads thread and id, which are sure to be set only after
    // CreateThread has returned.
    explicit WORKER(DWORD flags) { thread = CreateThread(nullptr, 0, run, this, flags, &id); }
    // Does not wait for the thread, which uses this object, so a test has to see it end first.
    ~WORKER()
    {
        CloseHandle(thread);
        CloseHandle(done);
    }

    // Suspends itself once between its two steps.
    static DWORD run(void* argument)
    {
        auto& worker = *static_cast<WORKER*>(argument);
        EXPECT_EQ(worker.id, GetCurrentThreadId());
        worker.step();
        SuspendThread(worker.thread);
        worker.step();
        return 0;
    }
    void step()
    {
        // Counted before the signal, so whoever wakes up sees the new number.
        ++steps;
        SetEvent(done);
    }
};

}  // namespace

TEST(Threads, RunOnlyWhenResumed)
{
    WORKER worker(CREATE_SUSPENDED);
    EXPECT_EQ(WaitForSingleObject(worker.done, 20), WAIT_TIMEOUT);
    ResumeThread(worker.thread);
    EXPECT_EQ(WaitForSingleObject(worker.done, INFINITE), WAIT_OBJECT_0);
    // The thread has not ended but stands in its own SuspendThread, so its handle stays
    // unsignalled and steps stays at 1.
    EXPECT_EQ(WaitForSingleObject(worker.thread, 20), WAIT_TIMEOUT);
    EXPECT_EQ(worker.steps, 1);
    ResumeThread(worker.thread);
    EXPECT_EQ(WaitForSingleObject(worker.thread, INFINITE), WAIT_OBJECT_0);
    EXPECT_EQ(worker.steps, 2);
}

TEST(Threads, RememberAResumeThatComesEarly)
{
    static HANDLE self;
    static HANDLE resumed;
    resumed = CreateEventA(nullptr, FALSE, FALSE, nullptr);
    // Made suspended so that self is assigned before the thread reads it.
    self = CreateThread(
        nullptr, 0,
        [](void*) {
            WaitForSingleObject(resumed, INFINITE);
            // Comes straight back if the early resume was remembered. Otherwise the thread stays
            // here and the wait below runs out.
            return SuspendThread(self);
        },
        nullptr, CREATE_SUSPENDED, nullptr);
    ResumeThread(self);
    Sleep(20);  // It has started and waits for the event, so this resume finds nobody suspended.
    ResumeThread(self);
    SetEvent(resumed);
    EXPECT_EQ(WaitForSingleObject(self, 5000), WAIT_OBJECT_0);
    CloseHandle(self);
    CloseHandle(resumed);
}

TEST(Threads, StandStillWhereverTheyAre)
{
    static std::atomic<uint32_t> rounds;
    static std::atomic<bool> isOver;
    const HANDLE worker = CreateThread(
        nullptr, 0,
        [](void*) {
            while (!isOver)
                ++rounds;
            return DWORD{0};
        },
        nullptr, 0, nullptr);
    for (int i = 0; i < 100; ++i) {
        // The result is the count before the call, so 0 says that the thread was running.
        EXPECT_EQ(SuspendThread(worker), 0u);
        const uint32_t before = rounds;
        // Only the first round looks for a longer time; the other 99 just give way, which keeps
        // the test short.
        Sleep(i ? 0 : 20);
        EXPECT_EQ(rounds, before);
        ResumeThread(worker);
        // Wait until the thread has really moved, so that the next round suspends a running one. A
        // counter that wraps around does no harm, as only a difference matters.
        while (rounds == before)
            Sleep(0);
    }
    isOver = true;
    EXPECT_EQ(WaitForSingleObject(worker, 5000), WAIT_OBJECT_0);
    // Suspending a thread that has ended must return too.
    SuspendThread(worker);
    CloseHandle(worker);
}

TEST(Threads, MayBeClosedWhileTheyRunOrAreWaitedFor)
{
    static HANDLE event;
    event = CreateEventA(nullptr, FALSE, FALSE, nullptr);
    const HANDLE waiter = CreateThread(
        nullptr, 0, [](void*) { return WaitForSingleObject(event, 50); }, nullptr, 0, nullptr);
    Sleep(20);
    // Closed about 20 ms into a wait of 50 ms, which must still come to its end.
    EXPECT_TRUE(CloseHandle(event));
    EXPECT_EQ(WaitForSingleObject(waiter, 5000), WAIT_OBJECT_0);
    CloseHandle(waiter);
}

TEST(Events, WakeOneWaiterUnlessTheyStay)
{
    for (const BOOL stays : {FALSE, TRUE}) {
        const HANDLE event = CreateEventA(nullptr, stays, FALSE, nullptr);
        EXPECT_EQ(WaitForSingleObject(event, 0), WAIT_TIMEOUT);
        SetEvent(event);
        EXPECT_EQ(WaitForSingleObject(event, 0), WAIT_OBJECT_0);
        // The wait before used up the signal of an event that resets itself; one that stays is
        // still set.
        EXPECT_EQ(WaitForSingleObject(event, 0), stays ? WAIT_OBJECT_0 : WAIT_TIMEOUT);
        CloseHandle(event);
    }
}

TEST(Handles, OfTheWrongKindAreRefused)
{
    const HANDLE event = CreateEventA(nullptr, FALSE, FALSE, nullptr);
    DWORD size = 0;
    char byte;
    // The handle is valid but no file, so file calls must look at its kind.
    EXPECT_FALSE(ReadFile(event, &byte, 1, &size, nullptr));
    EXPECT_EQ(GetFileSize(event, nullptr), INVALID_FILE_SIZE);
    for (const HANDLE handle : {HANDLE{}, INVALID_HANDLE_VALUE}) {
        EXPECT_FALSE(SetEvent(handle));
        EXPECT_EQ(WaitForSingleObject(handle, 0), WAIT_FAILED);
        EXPECT_FALSE(CloseHandle(handle));
    }
    CloseHandle(event);
}

TEST(CriticalSections, AreEnteredAgainByTheirThreadOnly)
{
    static CRITICAL_SECTION section;
    InitializeCriticalSection(&section);
    EnterCriticalSection(&section);
    EnterCriticalSection(&section);
    LeaveCriticalSection(&section);
    // Starts as TRUE, so the check fails if the other thread never gets to its attempt.
    static std::atomic<BOOL> entered = TRUE;
    const HANDLE other = CreateThread(
        nullptr, 0,
        [](void*) {
            entered = TryEnterCriticalSection(&section);
            return DWORD{0};
        },
        nullptr, 0, nullptr);
    // Entered twice and left once, the section is still held here. The other thread only tries,
    // because a real wait for it would block both threads.
    WaitForSingleObject(other, INFINITE);
    EXPECT_FALSE(entered);
    LeaveCriticalSection(&section);
    DeleteCriticalSection(&section);
    CloseHandle(other);
}

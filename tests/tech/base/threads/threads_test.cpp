/*
 * Runs real threads against the thread, message, event, mutex and timer functions. Small thread
 * functions wait in different ways, for an event, a message, a resume or the request to end, and
 * the tests choose when to release them. Many faults would show as a test that never returns,
 * because a lost wake-up leaves a join or a polling loop waiting. Whatever a thread was given has
 * to outlive it, so a test ends the thread before it frees the event or leaves the scope.
 */
#include "base/threads/threads.h"

#include <array>
#include <atomic>
#include <thread>
#include <vector>

#include "tests/support/platform_test.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

namespace {

using ThreadTest = PlatformTest;

/// A thread function keeps what it took here.
struct Receiver {
    EVENT* begin = EVENT_alloc();
    // Counts the values in taken. It is raised after the value is stored, so whoever reads a count
    // of n finds the first n entries written.
    std::atomic<uintptr_t> count = 0;
    // Holds just the 1000 messages of the largest test; receive does not check the bound.
    std::array<uintptr_t, 1000> taken = {};

    ~Receiver() { EVENT_free(begin); }
};

uint32_t receive(void* argument)
{
    auto* receiver = static_cast<Receiver*>(argument);
    // Nothing is taken before this event, which lets a test fill the ring first.
    EVENT_wait(receiver->begin);
    for (THREAD_MESSAGE message; THREAD_getMessage(&message);) {
        receiver->taken[receiver->count] = message.value;
        ++receiver->count;
    }
    return 0;
}

uint32_t returnAtOnce(void*)
{
    return 0;
}

uint32_t suspendItself(void*)
{
    THREAD_suspend(nullptr);
    return 0;
}

uint32_t waitForEvent(void* event)
{
    EVENT_wait(static_cast<EVENT*>(event));
    return 0;
}

uint32_t waitForTheEnd(void*)
{
    while (!THREAD_isDestroyRequested(nullptr))
        THREAD_sleep(1);
    return 0;
}

void waitUntilFinished(THREAD* thread)
{
    // Only watches and does not ask the thread to end, so the thread must be able to return by
    // itself.
    while (!THREAD_isFinished(thread))
        THREAD_sleep(1);
}

void end(THREAD* thread)
{
    // THREAD_setDestroy asks the thread to end and gives false while it still runs, hence the
    // repetition.
    while (!THREAD_setDestroy(thread))
        THREAD_sleep(1);
}

}  // namespace

TEST_F(ThreadTest, AFullRingBlocksThePosterUntilThereIsRoom)
{
    Receiver receiver;
    THREAD* thread = THREAD_create(receive, 0, 0, &receiver, "receiver");
    std::atomic<uintptr_t> posted = 0;
    std::thread poster([&] {
        // posted rises only after a post has returned. Values 0 to 7 fill the ring, so posted
        // stays at 8 while the ninth post is blocked.
        for (uintptr_t value = 0; value < 9; ++value, ++posted)
            THREAD_postMessage(thread, value, 0, value == 8 ? THREAD_POST_WAIT : 0);
    });

    while (posted < 8)
        THREAD_sleep(1);
    // Gives the ninth post time to get through, should it wrongly not block.
    THREAD_sleep(5);
    EXPECT_EQ(posted, 8u);
    EVENT_set(receiver.begin);
    poster.join();
    EXPECT_GE(receiver.count, 8u);  // the last post waits until its own pair has been taken
    end(thread);
    EXPECT_EQ(receiver.count, 9u);
    EXPECT_EQ(receiver.taken[8], 8u);
}

TEST_F(ThreadTest, NoPosterIsForgottenWhenSeveralWait)
{
    Receiver receiver;
    THREAD* thread = THREAD_create(receive, 0, 0, &receiver, "receiver");
    std::vector<std::thread> posters;
    // Ten posters with 100 messages make 1000, far more than the ring holds, so several wait at
    // once. One that is not woken would hang the join below.
    for (uintptr_t poster = 0; poster < 10; ++poster)
        posters.emplace_back([=] {
            for (uintptr_t value = 0; value < 100; ++value)
                THREAD_postMessage(thread, value, 0, THREAD_POST_WAIT);
        });
    EVENT_set(receiver.begin);
    for (std::thread& poster : posters)
        poster.join();
    end(thread);
    EXPECT_EQ(receiver.count, 1000u);
}

TEST_F(ThreadTest, APostToAFinishedThreadReturns)
{
    EVENT* mayReturn = EVENT_alloc();
    THREAD* thread = THREAD_create(waitForEvent, 0, 0, mayReturn, "deaf");
    // This thread never reads messages, so only its finish can release the waiting poster. The
    // later post meets a thread that may already have finished, and must return as well.
    std::thread poster([=] { THREAD_postMessage(thread, 1, 0, THREAD_POST_WAIT); });
    THREAD_sleep(5);
    EVENT_set(mayReturn);
    poster.join();
    THREAD_postMessage(thread, 2, 0, THREAD_POST_WAIT);
    end(thread);
    EVENT_free(mayReturn);
}

TEST_F(ThreadTest, ASuspendedThreadWaitsAndAnEarlyResumeCounts)
{
    // Static, since a lambda that is to serve as a thread function cannot capture.
    static std::atomic<int> s_rounds;
    s_rounds = 0;
    const auto work = [](void*) -> uint32_t {
        while (!THREAD_isDestroyRequested(nullptr)) {
            ++s_rounds;
            THREAD_suspend(nullptr);
        }
        return 0;
    };
    THREAD* thread = THREAD_create(work, THREAD_SUSPENDED, 0, nullptr, "worker");
    THREAD_sleep(5);
    EXPECT_EQ(s_rounds, 0);

    // Each resume comes just before, while or after the thread suspends itself.
    for (int round = 1; round <= 2000; ++round) {
        // The count rises before the thread suspends itself, so this resume may arrive first. It
        // must then be remembered, or the thread would sleep on and the loop below would never see
        // the next round.
        THREAD_resume(thread);
        while (s_rounds < round)
            THREAD_yield();
    }
    end(thread);

    for (int round = 0; round < 100; ++round) {
        THREAD* young = THREAD_createDefault(suspendItself, "young");
        THREAD_resume(young);
        waitUntilFinished(young);
        end(young);
    }
}

TEST_F(ThreadTest, CreatingAThreadFreesOnlyFinishedRecordsThatNobodyPolls)
{
    EVENT* mayReturn = EVENT_alloc();
    THREAD* polled = THREAD_create(waitForEvent, 0, 0, mayReturn, "polled");
    THREAD* forgotten = THREAD_createDefault(returnAtOnce, "forgotten");
    // The thread still waits for its event, so this gives false and marks the record as one whose
    // owner will ask again.
    EXPECT_FALSE(THREAD_setDestroy(polled));
    EVENT_set(mayReturn);
    waitUntilFinished(polled);
    waitUntilFinished(forgotten);

    // Creating a thread clears away finished records. The pointer forgotten must not be used from
    // here on, while polled must stay valid for the call below.
    THREAD* next = THREAD_createDefault(returnAtOnce, "next");
    EXPECT_THAT(log(), HasSubstr(", forgotten\n"));
    EXPECT_THAT(log(), Not(HasSubstr(", polled\n")));
    EXPECT_TRUE(THREAD_setDestroy(polled));
    end(next);
    EVENT_free(mayReturn);
}

TEST_F(ThreadTest, LogsTheCallingThreadForNull)
{
    THREAD_log(nullptr);
    EXPECT_THAT(log(), HasSubstr("Name: Main Thread; Pri 0; Finished 'FALSE', Destory Request 'FALSE'\n"));
    clearLog();
    std::thread([] { THREAD_log(nullptr); }).join();  // It has no record.
    EXPECT_EQ(log(), "");
}

TEST_F(ThreadTest, TheTableGrows)
{
    std::vector<THREAD*> threads;
    // The threads stay until they are asked to end, so 40 records are in use at the same time.
    for (int i = 0; i < 40; ++i)
        threads.push_back(THREAD_createDefault(waitForTheEnd, "one of many"));
    EXPECT_THAT(threads, testing::Each(testing::NotNull()));
    for (THREAD* thread : threads)
        end(thread);
}

TEST_F(ThreadTest, AllThreadsEndAtTheClose)
{
    const auto waitForMessage = [](void*) -> uint32_t {
        THREAD_MESSAGE message;
        while (THREAD_getMessage(&message)) {
        }
        return 0;
    };
    THREAD_createDefault(waitForMessage, "waits for a message");
    THREAD_createDefault(suspendItself, "is suspended");
    THREAD_create(returnAtOnce, THREAD_SUSPENDED, 0, nullptr, "never began");
    EXPECT_TRUE(THREAD_endAll(1000));

    Receiver receiver;
    THREAD_create(receive, 0, 0, &receiver, "waits for something else");
    // Ending all threads does not wake one that waits for an event, so this gives up at its limit.
    // The second attempt must succeed before receiver is destroyed, because the thread still uses
    // it.
    EXPECT_FALSE(THREAD_endAll(5));
    EVENT_set(receiver.begin);
    EXPECT_TRUE(THREAD_endAll(1000));
}

TEST_F(ThreadTest, AMutexExcludesOthersButNotItsHolder)
{
    MUTEX* mutex = MUTEX_alloc();
    int count = 0;
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; ++i)
        threads.emplace_back([&] {
            for (int round = 0; round < 1000; ++round) {
                // The second lock by the same thread would hang if the mutex did not admit its
                // holder again. count is a plain integer, so without exclusion some of the 4000
                // increments could be lost.
                const MUTEX_LOCK outer(mutex), inner(mutex);
                ++count;
            }
        });
    for (std::thread& thread : threads)
        thread.join();
    EXPECT_EQ(count, 4000);

    const MUTEX_LOCK lock(mutex);
    std::thread([=] { EXPECT_FALSE(MUTEX_tryLock(mutex)); }).join();
}

TEST_F(ThreadTest, TimerSlotsRunUntilTheChainStops)
{
    static std::atomic<int> s_calls;
    s_calls = 0;
    // The slot is replaced only while the timers are stopped; at the end the configuration is
    // renewed and they are started again.
    TIMER_stop();
    TIMER_SLOTS[0] = {.active = true, .period = 5, .callback = [] { ++s_calls; }};
    TIMER_start();
    while (s_calls < 5)
        THREAD_sleep(1);
    TIMER_stop();

    const int calls = s_calls;
    THREAD_sleep(30);
    EXPECT_EQ(s_calls, calls);
    TIMER_config();
    TIMER_start();
}

TEST_F(ThreadTest, BothClocksCountTheSameTime)
{
    const int64_t microseconds = TIMER_getMicroseconds();
    const uint32_t milliseconds = TIMER_getMilliseconds();
    THREAD_sleep(20);
    // Sleeping for 20 ms must show as at least 20,000 microseconds, and the two clocks may differ
    // by 5 ms.
    const int64_t passed = TIMER_getMicroseconds() - microseconds;
    EXPECT_GE(passed, 20'000);
    EXPECT_NEAR(passed / 1000.0, TIMER_getMilliseconds() - milliseconds, 5);
}

/*
 * Reads the system clocks and runs the callbacks of TIMER_SLOTS from a chain of one-shot timers.
 * TIMER_start arms the first; TIMER_callback runs the slot chosen before, lets countDown pick the
 * next and arms the timer for it, until TIMER_stop breaks the chain. TIMER_config clears the slots
 * without taking the lock, so it belongs before the start.
 */
#include <mmsystem.h>
#include <mutex>

#include "base/threads/threads.h"

namespace {
constexpr int32_t IDLE_DELAY = 20, SHORTEST_DELAY = 2, LONGEST_COUNTDOWN = 1000, RESOLUTION = 3;

/// One-shot timers, each of which arms the next.
struct TIMER_CHAIN {
    bool running;
    MMRESULT timer;
    int32_t delay;  ///< As last armed.
    TIMER_SLOT* due;
};
constinit TIMER_CHAIN s_chain;

// Held while slots run, so that stopping waits for them. A slot may stop the chain itself.
constinit std::recursive_mutex s_chainLock;

int64_t counterFrequency()
{
    LARGE_INTEGER frequency;
    QueryPerformanceFrequency(&frequency);
    return frequency.QuadPart;
}

void runDueSlot()
{
    TIMER_SLOT* slot = s_chain.due;
    if (!slot)
        return;
    s_chain.due = nullptr;
    // A slot of period 50 that was armed for 30 goes to 80 here, and countDown takes the 30 off
    // again, which leaves one full period.
    slot->countdown += slot->period;
    slot->callback();
}

/// Chooses the slot that is due next and returns the time until then.
int32_t countDown()
{
    int32_t shortest = LONGEST_COUNTDOWN;
    for (TIMER_SLOT& slot : TIMER_SLOTS) {
        if (!slot.active)
            continue;
        slot.countdown -= s_chain.delay;
        if (slot.countdown < shortest) {
            shortest = slot.countdown;
            s_chain.due = &slot;
        }
    }
    if (!s_chain.due)
        return IDLE_DELAY;
    return shortest > 0 ? shortest : SHORTEST_DELAY;
}

void TIMER_callback(UINT, UINT, uintptr_t, uintptr_t, uintptr_t);

void arm(int32_t delay)
{
    s_chain.delay = delay;
    s_chain.timer = timeSetEvent(delay, RESOLUTION, TIMER_callback, 0, TIME_ONESHOT);
}

void TIMER_callback(UINT, UINT, uintptr_t, uintptr_t, uintptr_t)
{
    const std::scoped_lock lock(s_chainLock);
    if (s_chain.running)
        runDueSlot();
    // Asked again, since the slot just run may have called TIMER_stop.
    if (!s_chain.running)
        return;
    timeKillEvent(s_chain.timer);
    arm(countDown());
}
}  // namespace

TIMER_SLOT TIMER_SLOTS[16];

int64_t TIMER_getMicroseconds()
{
    // At 10 MHz this is 10000, and a count of 123456 gives 12345 microseconds.
    static const int64_t perMillisecond = counterFrequency() / 1000;
    LARGE_INTEGER count;
    QueryPerformanceCounter(&count);
    return count.QuadPart * 1000 / perMillisecond;
}

uint32_t TIMER_getMilliseconds()
{
    // Wraps to 0 after about 49.7 days, so compare times by unsigned subtraction.
    return timeGetTime();
}

void TIMER_config()
{
    for (TIMER_SLOT& slot : TIMER_SLOTS)
        slot = {};
}

void TIMER_start()
{
    const std::scoped_lock lock(s_chainLock);
    s_chain = {.running = true};
    arm(IDLE_DELAY);
}

void TIMER_stop()
{
    // A callback still waiting for the lock then finds `running` false and arms nothing.
    const std::scoped_lock lock(s_chainLock);
    s_chain.running = false;
    timeKillEvent(s_chain.timer);
}

/*
 * Runs one-shot timers on a single detached thread, which starts with the first call to set or
 * kill one. Setting a timer adds it to a list and wakes the thread, which sleeps until the
 * earliest is due, takes it out and calls back. One mutex guards the list and the last id.
 */
#include <mmsystem.h>

#include <algorithm>
#include <chrono>
#include <condition_variable>
#include <mutex>
#include <thread>
#include <vector>

namespace {

using CLOCK = std::chrono::steady_clock;

struct TIMER {
    CLOCK::time_point due;
    UINT id;
    LPTIMECALLBACK callback;
    uintptr_t user;
};

/// The one thread on which all timers call back.
class TIMER_THREAD
{
public:
    static TIMER_THREAD& get()
    {
        // Never destroyed: the thread still waits in it when the process ends.
        static TIMER_THREAD& timers = *new TIMER_THREAD;
        return timers;
    }

    UINT add(std::chrono::milliseconds delay, LPTIMECALLBACK callback, uintptr_t user)
    {
        const std::lock_guard lock(m_mutex);
        // Callers of timeSetEvent take 0 for a failure, so the count skips it when it wraps
        // around.
        if (++m_lastId == 0)
            ++m_lastId;
        m_timers.push_back({CLOCK::now() + delay, m_lastId, callback, user});
        // The new timer may be due before the one that the thread sleeps for.
        m_changed.notify_one();
        return m_lastId;
    }

    bool remove(UINT id)
    {
        const std::lock_guard lock(m_mutex);
        // Also false for a timer that has fired; its callback may still be running.
        return std::erase_if(m_timers, [id](const TIMER& timer) { return timer.id == id; }) > 0;
    }

private:
    TIMER_THREAD() { std::thread(&TIMER_THREAD::run, this).detach(); }

    void run()
    {
        std::unique_lock lock(m_mutex);
        for (;;) {
            // Searched anew after each wake-up, because timers may have come or gone meanwhile.
            const auto next = std::ranges::min_element(m_timers, {}, &TIMER::due);
            if (next == m_timers.end())
                m_changed.wait(lock);
            else if (const auto due = next->due; due > CLOCK::now())
                m_changed.wait_until(lock, due);
            else
                fire(lock, next);
        }
    }

    void fire(std::unique_lock<std::mutex>& lock, std::vector<TIMER>::iterator next)
    {
        const TIMER timer = *next;
        m_timers.erase(next);
        // The callback may set or kill timers itself, which takes this same mutex. The copy above
        // stays valid whatever happens to the list.
        lock.unlock();
        timer.callback(timer.id, 0, timer.user, 0, 0);
        lock.lock();
    }

    std::mutex m_mutex;
    std::condition_variable m_changed;
    std::vector<TIMER> m_timers;
    UINT m_lastId = 0;
};

}  // namespace

MMRESULT timeSetEvent(UINT delay, UINT, LPTIMECALLBACK callback, uintptr_t user, UINT)
{
    return TIMER_THREAD::get().add(std::chrono::milliseconds(delay), callback, user);
}

MMRESULT timeKillEvent(UINT id)
{
    constexpr MMRESULT NO_SUCH_TIMER = 97;
    return TIMER_THREAD::get().remove(id) ? 0 : NO_SUCH_TIMER;
}

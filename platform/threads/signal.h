/// A flag that threads wait for: the core of events, of suspension and of a thread's end.
#pragma once
#include <windows.h>

#include <chrono>
#include <condition_variable>
#include <mutex>

class SIGNAL
{
public:
    enum class Kind { TakenByOneWaiter, Stays };

    explicit SIGNAL(Kind kind, bool set = false) : m_kind(kind), m_set(set) {}

    void set()
    {
        const std::lock_guard lock(m_mutex);
        m_set = true;
        // Wakes all waiters even if only one may take the flag: the others find it false again and
        // wait on.
        m_changed.notify_all();
    }

    DWORD wait(DWORD milliseconds)
    {
        std::unique_lock lock(m_mutex);
        const auto isSet = [this] { return m_set; };
        if (milliseconds == INFINITE)
            m_changed.wait(lock, isSet);
        else if (!m_changed.wait_for(lock, std::chrono::milliseconds(milliseconds), isSet))
            return WAIT_TIMEOUT;
        // Still under the lock, so one set() lets a single waiter through unless the flag stays.
        // Two calls of set() before a wait count as one.
        m_set = m_kind == Kind::Stays;
        return WAIT_OBJECT_0;
    }

private:
    const Kind m_kind;
    bool m_set;
    std::mutex m_mutex;
    std::condition_variable m_changed;
};

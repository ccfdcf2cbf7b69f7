#include "platform/process/handles.h"
#include "platform/threads/signal.h"

#include <atomic>
#include <pthread.h>
#include <sched.h>
#include <sys/resource.h>
#include <thread>
#include <unistd.h>

namespace {

class THREAD_OBJECT : public KERNEL_OBJECT
{
public:
    THREAD_OBJECT(LPTHREAD_START_ROUTINE start, void* argument) : start(start), argument(argument) {}
    DWORD wait(DWORD milliseconds) override { return ended.wait(milliseconds); }

    /// The first lets the thread begin. Only later ones count for its own suspensions, even if it has not run yet.
    void resume() { (mayBegin.exchange(true) ? resumed : begun).set(); }

    const LPTHREAD_START_ROUTINE start;
    void* const argument;
    DWORD id = 0;
    SIGNAL named{SIGNAL::Kind::Stays};  ///< The id is known.
    std::atomic<bool> mayBegin = false;
    SIGNAL begun{SIGNAL::Kind::Stays};
    SIGNAL resumed{SIGNAL::Kind::TakenByOneWaiter};  ///< Ends one suspension, also one that has not begun yet.
    SIGNAL ended{SIGNAL::Kind::Stays};
};

thread_local THREAD_OBJECT* t_self;
constexpr DWORD REFUSED = 0xFFFFFFFF;

void* run(void* object)
{
    const auto self = static_cast<THREAD_OBJECT*>(object);
    t_self = self;
    self->id = GetCurrentThreadId();
    self->named.set();
    self->begun.wait(INFINITE);
    self->start(self->argument);
    self->ended.set();
    self->release();
    return nullptr;
}

}  // namespace

HANDLE CreateThread(void*, size_t, LPTHREAD_START_ROUTINE start, void* argument, DWORD flags, DWORD* id)
{
    const auto thread = new THREAD_OBJECT(start, argument);
    thread->hold();
    pthread_t system;
    if (pthread_create(&system, nullptr, run, thread) != 0) {
        thread->release();
        thread->release();
        return nullptr;
    }
    pthread_detach(system);
    thread->named.wait(INFINITE);
    if (id)
        *id = thread->id;
    if (!(flags & CREATE_SUSPENDED))
        thread->resume();
    return toHandle(thread);
}

DWORD SuspendThread(HANDLE thread)
{
    const auto object = fromHandle<THREAD_OBJECT>(thread);
    if (!object || object != t_self)
        return REFUSED;
    object->resumed.wait(INFINITE);
    return 0;
}

DWORD ResumeThread(HANDLE thread)
{
    const auto object = fromHandle<THREAD_OBJECT>(thread);
    if (!object)
        return REFUSED;
    object->resume();
    return 1;
}

BOOL SetThreadPriority(HANDLE thread, int priority)
{
    const auto object = fromHandle<THREAD_OBJECT>(thread);
    // Only a privileged process may raise one; a thread works as well without.
    return object && setpriority(PRIO_PROCESS, object->id, -2 * priority) == 0;
}

DWORD GetCurrentThreadId()
{
    thread_local const auto id = static_cast<DWORD>(gettid());
    return id;
}

void Sleep(DWORD milliseconds)
{
    if (milliseconds == 0)
        sched_yield();
    else
        std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
}

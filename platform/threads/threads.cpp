#include "platform/process/handles.h"
#include "platform/threads/signal.h"

#include <atomic>
#include <cerrno>
#include <csignal>
#include <pthread.h>
#include <sched.h>
#include <sys/resource.h>
#include <thread>
#include <unistd.h>

namespace {

/// The signals that stop a thread wherever it is, and wake it.
const int SUSPEND = SIGRTMIN + 1, RESUME = SIGRTMIN + 2;

class THREAD_OBJECT : public KERNEL_OBJECT
{
public:
    THREAD_OBJECT(LPTHREAD_START_ROUTINE start, void* argument) : start(start), argument(argument) {}
    DWORD wait(DWORD milliseconds) override { return ended.wait(milliseconds); }

    /// The first lets the thread begin. Only later ones count for its own suspensions, even if it has not run yet.
    void resume()
    {
        if (isHeld.exchange(false))
            tgkill(getpid(), static_cast<pid_t>(id), RESUME);
        else
            (mayBegin.exchange(true) ? resumed : begun).set();
    }
    /// Called by another thread; returns when this one stands still.
    void halt()
    {
        if (!mayBegin || isHeld.exchange(true))
            return;
        isHalted = false;
        tgkill(getpid(), static_cast<pid_t>(id), SUSPEND);
        while (!isHalted && ended.wait(0) != WAIT_OBJECT_0)
            sched_yield();
    }

    const LPTHREAD_START_ROUTINE start;
    void* const argument;
    DWORD id = 0;
    SIGNAL named{SIGNAL::Kind::Stays};  ///< The id is known.
    std::atomic<bool> mayBegin = false;
    std::atomic<bool> isHeld = false, isHalted = false;  ///< Another thread suspended it; it has noticed.
    SIGNAL begun{SIGNAL::Kind::Stays};
    SIGNAL resumed{SIGNAL::Kind::TakenByOneWaiter};  ///< Ends one suspension, also one that has not begun yet.
    SIGNAL ended{SIGNAL::Kind::Stays};
};

thread_local THREAD_OBJECT* t_self;
constexpr DWORD REFUSED = 0xFFFFFFFF;

void waitForResume(int)
{
    const int error = errno;
    sigset_t blocked;
    sigfillset(&blocked);
    sigdelset(&blocked, RESUME);
    t_self->isHalted = true;
    while (t_self->isHeld)
        sigsuspend(&blocked);
    errno = error;
}

/// Other signals wait until the thread goes on.
bool installHandlers()
{
    struct sigaction action = {};
    sigfillset(&action.sa_mask);
    action.sa_flags = SA_RESTART;
    action.sa_handler = waitForResume;
    sigaction(SUSPEND, &action, nullptr);
    action.sa_handler = [](int) {};
    return sigaction(RESUME, &action, nullptr) == 0;
}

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
    static const bool s_isReady = installHandlers();
    const auto object = fromHandle<THREAD_OBJECT>(thread);
    if (!object || !s_isReady)
        return REFUSED;
    if (object == t_self)
        object->resumed.wait(INFINITE);
    else
        object->halt();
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

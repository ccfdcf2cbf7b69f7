/// Named threads with a small message ring each, mutexes, events, the clocks and the timer chain.
/// The platform's start-up opens the tables in this order: MUTEX_openTable, TIMER_start, EVENT_openTable,
/// THREAD_openTable (the main thread's record), and after the memory manager THREAD_initStates.
/// Its close calls THREAD_endAll first of all; when that fails, a thread still uses the modules and none may be closed.
#pragma once
#include <cstddef>
#include <cstdint>

struct THREAD;
struct MUTEX;
struct EVENT;

using THREAD_FUNCTION = uint32_t (*)(void* argument);
constexpr uint32_t THREAD_SUSPENDED = 0x100, THREAD_DESTROY = 0x800;  ///< Thread flags; the low byte is the priority.
constexpr uint32_t THREAD_POST_WAIT = 0x200;  ///< Post flag: return only when the receiver has taken everything.

struct THREAD_MESSAGE {
    uintptr_t value, value2;
};

/// First frees the records of threads that have finished and that nobody has asked to end.
THREAD* THREAD_create(THREAD_FUNCTION function, uint32_t flags, uint32_t stackSize, void* argument, const char* name);
THREAD* THREAD_createDefault(THREAD_FUNCTION function, const char* name);
void THREAD_postMessage(THREAD* thread, uintptr_t value, uintptr_t value2, uint32_t flags);
/// Waits for the next pair sent to the calling thread. False, with the pair left alone, when there will be none: the
/// thread is asked to end and its ring is empty, or it has no record.
bool THREAD_getMessage(THREAD_MESSAGE* message);
void THREAD_suspend(THREAD* thread);  ///< Wherever it is, with the locks that it holds. Null is the caller, here and below.
void THREAD_resume(THREAD* thread);   ///< For a thread that suspends itself, it is remembered when it comes earlier.
void THREAD_setPriority(THREAD* thread, uint32_t priority);
bool THREAD_setDestroy(THREAD* thread);  ///< Asks the thread to end; true when it had ended and its record is freed.
bool THREAD_isDestroyRequested(THREAD* thread);
bool THREAD_isFinished(THREAD* thread);
void THREAD_cleanup();
void THREAD_yield();
void THREAD_sleep(uint32_t milliseconds);
void THREAD_log(THREAD* thread);

THREAD* THREAD_getCurrent();  ///< Null for a thread that was not made by THREAD_create.
THREAD* THREAD_getRecord(THREAD* thread);
int32_t THREAD_matchId(struct BLOCKLIST* table, void* record, void* id);  ///< For BLOCKLIST_apply: the thread with the id.
void* THREAD_getLocal(size_t offset);        ///< Within the calling thread's pool stack, null without a record.
struct FILE_THREAD* THREAD_getFileState();   ///< The calling thread's device path, null without a record.

MUTEX* MUTEX_alloc();
void MUTEX_free(MUTEX* mutex);
void MUTEX_lock(MUTEX* mutex);  ///< The thread that holds a mutex may lock it again.
bool MUTEX_tryLock(MUTEX* mutex);
void MUTEX_unlock(MUTEX* mutex);

/// Holds a mutex for a block of code. A null mutex is left alone.
class MUTEX_LOCK
{
public:
    explicit MUTEX_LOCK(MUTEX* mutex) : m_mutex(mutex)
    {
        if (m_mutex)
            MUTEX_lock(m_mutex);
    }
    ~MUTEX_LOCK()
    {
        if (m_mutex)
            MUTEX_unlock(m_mutex);
    }
    MUTEX_LOCK(const MUTEX_LOCK&) = delete;
    MUTEX_LOCK& operator=(const MUTEX_LOCK&) = delete;

private:
    MUTEX* m_mutex;
};

EVENT* EVENT_alloc();
void EVENT_free(EVENT* event);
void EVENT_set(EVENT* event);  ///< Wakes one waiter and is then unset again.
void EVENT_wait(EVENT* event);

int64_t TIMER_getMicroseconds();
uint32_t TIMER_getMilliseconds();
constexpr float TIMER_toSeconds(int64_t microseconds)
{
    return static_cast<float>(microseconds) * 0.000001f;
}

/// Called every `period` milliseconds, on the timer's own thread, while `active` is set. Change a slot only while the
/// chain is stopped or from a slot's callback.
struct TIMER_SLOT {
    bool active;
    int32_t period;
    void (*callback)();
    int32_t countdown;
};
extern TIMER_SLOT TIMER_SLOTS[16];

// ---- For the platform's start-up and close ----
void TIMER_config();  ///< Clears the slots.
void TIMER_start();
void TIMER_stop();  ///< When it returns, no slot's callback is running, unless the caller is one.
void MUTEX_openTable();
void EVENT_openTable();
void THREAD_openTable();
void THREAD_initStates();  ///< Gives every record its memory and file state, once those modules are open.
bool THREAD_endAll(uint32_t milliseconds);  ///< Asks all threads to end and wakes them; false when some live longer.
void EVENT_closeTable();
void MUTEX_closeTable();

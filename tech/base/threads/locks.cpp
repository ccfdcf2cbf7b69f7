#include "base/threads/threads.h"

#include <cstring>
#include <mutex>
#include <windows.h>

#include "base/containers/blocklist.h"
#include "base/debug/debug.h"

struct MUTEX {
    uint32_t inUse;
    CRITICAL_SECTION section;
};

struct EVENT {
    uint32_t inUse;
    HANDLE handle;
};

namespace {
constexpr uint32_t USED = 0x80000000;

// Does not grow: growing would allocate, and whoever allocates holds one of these mutexes.
constexpr int32_t MUTEX_COUNT = 1024;
constexpr int32_t EVENT_COUNT = 32, EVENT_EXPANSION = 16;

alignas(16) constinit unsigned char s_mutexMemory[BLOCKLIST_memorySize(MUTEX_COUNT, sizeof(MUTEX))] = {};
alignas(16) constinit unsigned char s_eventMemory[BLOCKLIST_memorySize(EVENT_COUNT, sizeof(EVENT))] = {};
constinit BLOCKLIST* s_mutexes;
constinit BLOCKLIST* s_events;
constinit std::recursive_mutex s_mutexesLock;
}  // namespace

// ---- Mutexes ----

void MUTEX_openTable()
{
    std::memset(s_mutexMemory, 0, sizeof s_mutexMemory);
    s_mutexes = BLOCKLIST_init(s_mutexMemory, MUTEX_COUNT, sizeof(MUTEX), USED, 0, 0, "MUTEX");
}

MUTEX* MUTEX_alloc()
{
    const std::scoped_lock lock(s_mutexesLock);
    auto* mutex = static_cast<MUTEX*>(BLOCKLIST_alloc(s_mutexes));
    if (DEBUG_require(mutex, "mutex", "MUTEX_alloc: Cannot find or allocate a new MUTEX\n"))
        InitializeCriticalSection(&mutex->section);
    return mutex;
}

void MUTEX_free(MUTEX* mutex)
{
    const std::scoped_lock lock(s_mutexesLock);
    DeleteCriticalSection(&mutex->section);
    BLOCKLIST_free(s_mutexes, mutex);
}

void MUTEX_lock(MUTEX* mutex)
{
    EnterCriticalSection(&mutex->section);
}

bool MUTEX_tryLock(MUTEX* mutex)
{
    return TryEnterCriticalSection(&mutex->section);
}

void MUTEX_unlock(MUTEX* mutex)
{
    LeaveCriticalSection(&mutex->section);
}

void MUTEX_closeTable()
{
    while (void* mutex = BLOCKLIST_getAddrFromIndex(s_mutexes, 0))
        MUTEX_free(static_cast<MUTEX*>(mutex));
    BLOCKLIST_destroy(s_mutexes);
    s_mutexes = nullptr;
}

// ---- Events ----

void EVENT_openTable()
{
    std::memset(s_eventMemory, 0, sizeof s_eventMemory);
    s_events =
        BLOCKLIST_init(s_eventMemory, EVENT_COUNT, sizeof(EVENT), USED, EVENT_EXPANSION, BLOCKLIST_THREADSAFE, "EVENT");
}

EVENT* EVENT_alloc()
{
    auto* event = static_cast<EVENT*>(BLOCKLIST_alloc(s_events));
    if (DEBUG_require(event, "event", "EVENT_alloc: Cannot find or allocate a new EVENT\n"))
        event->handle = CreateEventA(nullptr, FALSE, FALSE, nullptr);
    return event;
}

void EVENT_free(EVENT* event)
{
    CloseHandle(event->handle);
    BLOCKLIST_free(s_events, event);
}

void EVENT_set(EVENT* event)
{
    SetEvent(event->handle);
}

void EVENT_wait(EVENT* event)
{
    WaitForSingleObject(event->handle, INFINITE);
}

void EVENT_closeTable()
{
    while (void* event = BLOCKLIST_getAddrFromIndex(s_events, 0))
        EVENT_free(static_cast<EVENT*>(event));
    BLOCKLIST_destroy(s_events);
    s_events = nullptr;
}

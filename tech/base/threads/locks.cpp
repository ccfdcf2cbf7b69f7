/*
 * Hands out mutexes and events from tables that can grow. Free mutexes form a list through `next`,
 * over a static array and blocks taken from the system; events live in a BLOCKLIST that starts in
 * static memory. Closing a table frees the entries still in use. The mutex blocks themselves stay
 * allocated and are picked up when the table is opened again.
 */
#include "base/threads/threads.h"

#include <cstring>
#include <mutex>
#include <new>
#include <utility>
#include <windows.h>

#include "base/containers/blocklist.h"
#include "base/debug/debug.h"

struct MUTEX {
    MUTEX* next;  ///< The next free one.
    bool isUsed;
    CRITICAL_SECTION section;
};

struct EVENT {
    uint32_t inUse;
    HANDLE handle;
};

namespace {
constexpr uint32_t USED = 0x80000000;
constexpr size_t MUTEX_COUNT = 32, MUTEX_EXPANSION = 16;
constexpr int32_t EVENT_COUNT = 32, EVENT_EXPANSION = 16;

/// The memory manager needs mutexes itself, so their table takes its memory from the system.
struct MUTEX_BLOCK {
    MUTEX_BLOCK* next;
    MUTEX mutexes[MUTEX_EXPANSION];
};
struct MUTEX_TABLE {
    std::recursive_mutex lock;
    MUTEX first[MUTEX_COUNT];
    MUTEX_BLOCK* blocks;
    MUTEX* free;
};
constinit MUTEX_TABLE s_mutexes = {};

template<size_t COUNT>
void addFree(MUTEX (&mutexes)[COUNT])
{
    // Runs backwards so that the first element ends up at the head of the list.
    for (size_t i = COUNT; i-- > 0;) {
        mutexes[i] = {.next = s_mutexes.free, .isUsed = false, .section = {}};
        s_mutexes.free = &mutexes[i];
    }
}

template<size_t COUNT>
void freeUsed(MUTEX (&mutexes)[COUNT])
{
    for (MUTEX& mutex : mutexes)
        if (mutex.isUsed)
            MUTEX_free(&mutex);
}

void growMutexes()
{
    void* memory = VirtualAlloc(nullptr, sizeof(MUTEX_BLOCK), MEM_COMMIT, PAGE_READWRITE);
    // The list stays empty then, and MUTEX_alloc returns null.
    if (!memory)
        return;
    s_mutexes.blocks = new (memory) MUTEX_BLOCK{.next = s_mutexes.blocks, .mutexes = {}};
    addFree(s_mutexes.blocks->mutexes);
}

alignas(16) constinit unsigned char s_eventMemory[BLOCKLIST_memorySize(EVENT_COUNT, sizeof(EVENT))] = {};
constinit BLOCKLIST* s_events;
}  // namespace

// ---- Mutexes ----

void MUTEX_openTable()
{
    // Rebuilds the list from nothing and overwrites every entry, so no mutex may be in use. The
    // static array is added last and therefore handed out first.
    s_mutexes.free = nullptr;
    for (MUTEX_BLOCK* block = s_mutexes.blocks; block; block = block->next)
        addFree(block->mutexes);
    addFree(s_mutexes.first);
}

MUTEX* MUTEX_alloc()
{
    const std::scoped_lock lock(s_mutexes.lock);
    if (!s_mutexes.free)
        growMutexes();
    MUTEX* mutex = s_mutexes.free;
    if (!DEBUG_require(mutex, "mutex", "MUTEX_alloc: Cannot find or allocate a new MUTEX\n"))
        return nullptr;
    s_mutexes.free = mutex->next;
    mutex->isUsed = true;
    InitializeCriticalSection(&mutex->section);
    return mutex;
}

void MUTEX_free(MUTEX* mutex)
{
    const std::scoped_lock lock(s_mutexes.lock);
    DeleteCriticalSection(&mutex->section);
    mutex->isUsed = false;
    mutex->next = std::exchange(s_mutexes.free, mutex);
}

// The owning thread may enter again without blocking, and then has to unlock as often as it
// locked.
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
    freeUsed(s_mutexes.first);
    for (MUTEX_BLOCK* block = s_mutexes.blocks; block; block = block->next)
        freeUsed(block->mutexes);
    s_mutexes.free = nullptr;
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
    // The event resets itself: one EVENT_set lets one waiter through, and a set made before
    // EVENT_wait is kept until then. Several sets without a waiter count as one.
    if (DEBUG_require(event, "event", "EVENT_alloc: Cannot find or allocate a new EVENT\n"))
        event->handle = CreateEventA(nullptr, FALSE, FALSE, nullptr);
    return event;
}

void EVENT_free(EVENT* event)
{
    // Closed first, as another thread may take the entry as soon as it is free.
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
    // Asks for index 0 each time, since EVENT_free has just removed the entry found there.
    while (void* event = BLOCKLIST_getAddrFromIndex(s_events, 0))
        EVENT_free(static_cast<EVENT*>(event));
    BLOCKLIST_destroy(s_events);
    s_events = nullptr;
}

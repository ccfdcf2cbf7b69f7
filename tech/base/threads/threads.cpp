/*
 * Keeps a table of thread records, the main thread's among them, and lets threads be started,
 * suspended, asked to end and sent pairs of values. `s_threadsLock` guards the table. A new thread
 * runs through PLATFORM_threadStart, which sets `t_current` and marks the record finished;
 * THREAD_cleanup, or the caller polling THREAD_setDestroy, then frees it. Ending is cooperative:
 * the function has to notice the request through THREAD_isDestroyRequested or a false
 * THREAD_getMessage. THREAD_openTable has to come first, as it makes the table and its lock.
 */
#include "base/threads/threads.h"

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <cstring>
#include <memory>
#include <mutex>
#include <new>
#include <windows.h>

#include "base/containers/blocklist.h"
#include "base/debug/debug.h"
#include "base/files/files.h"
#include "base/memory/memory.h"

namespace {
constexpr uint32_t USED = 0x80000000;
constexpr uint32_t PRIORITY_MASK = 0xFF;
constexpr int32_t THREAD_COUNT = 8, THREAD_EXPANSION = 16;
constexpr uint32_t RING_SIZE = 8;

/// Pairs on their way to one thread. Everything in it, and the thread's end, is guarded by its mutex; `changed` wakes
/// all who wait, and each looks for itself whether its turn has come.
struct THREAD_RING {
    std::mutex mutex;
    std::condition_variable changed;
    // RING_SIZE means empty and 0 means full. `write` and `read` alone could not tell the two
    // apart, being equal in both cases.
    uint32_t freeCount = RING_SIZE;
    uint32_t write = 0, read = 0;
    uint32_t posters = 0;  ///< Threads inside THREAD_postMessage: the record must outlive them.
    THREAD_MESSAGE slots[RING_SIZE] = {};
};
}  // namespace

struct THREAD {
    // Starts as USED because takeRecord constructs the record over an entry the table has already
    // handed out.
    uint32_t inUse = USED;  ///< The table's word.
    // The low byte holds the priority, beside the bits THREAD_SUSPENDED and THREAD_DESTROY.
    std::atomic<uint32_t> flags = 0;
    // Set by THREAD_platformStopped alone, so it stays false for the main thread and
    // THREAD_cleanup leaves that record in place.
    std::atomic<bool> finished = false;
    DWORD id = 0;
    HANDLE handle = nullptr;  ///< None for the main thread.
    const char* name = nullptr;
    THREAD_FUNCTION function = nullptr;
    void* argument = nullptr;
    THREAD_RING ring;
    MEM_THREAD memory = {};
    FILE_THREAD files = {};
};

namespace {
alignas(16) constinit unsigned char s_threadMemory[BLOCKLIST_memorySize(THREAD_COUNT, sizeof(THREAD))] = {};
constinit BLOCKLIST* s_threads;
constinit MUTEX* s_threadsLock;
constinit thread_local THREAD* t_current;

/// For the log's 32-bit fields.
template<class T>
uint32_t shortAddress(T* address)
{
    return static_cast<uint32_t>(reinterpret_cast<uintptr_t>(address));
}

THREAD* threadAt(int32_t index)
{
    return static_cast<THREAD*>(BLOCKLIST_getAddrFromIndex(s_threads, index));
}

/// The new record replaces all of the old one under the lock, or a clean-up could still see the old "finished".
THREAD* takeRecord()
{
    const MUTEX_LOCK lock(s_threadsLock);
    void* entry = BLOCKLIST_alloc(s_threads);
    return entry ? new (entry) THREAD : nullptr;
}

// The wait happens under `s_threadsLock`, so a thread must not take that lock once it has marked
// itself finished, or both would block. A record whose CreateThread failed has no handle and skips
// the wait.
void freeRecord(THREAD* thread)
{
    const MUTEX_LOCK lock(s_threadsLock);
    if (thread->handle) {
        WaitForSingleObject(thread->handle, INFINITE);  // Its function has returned; the rest takes no time.
        CloseHandle(thread->handle);
    }
    std::destroy_at(thread);
    BLOCKLIST_free(s_threads, thread);
}

bool canBeFreed(THREAD* thread)
{
    const std::scoped_lock lock(thread->ring.mutex);
    return thread->finished && thread->ring.posters == 0;
}

void THREAD_platformStopped(THREAD* thread)
{
    DEBUG_printf("[THREAD] Setting Finish: ID 0x%x, %s, BaseID 0x%x, Thread addr 0x%x\n", thread->id, thread->name,
                 GetCurrentThreadId(), shortAddress(thread));
    const std::scoped_lock lock(thread->ring.mutex);
    thread->finished = true;
    // Posters waiting for room or for an empty ring would sleep forever without this, as nobody
    // reads the ring any more.
    thread->ring.changed.notify_all();
}

uint32_t PLATFORM_threadStart(void* record)
{
    auto* thread = static_cast<THREAD*>(record);
    // Set before the function runs, since THREAD_getMessage and calls with a null thread find the
    // caller's record here.
    t_current = thread;
    const uint32_t result = thread->function(thread->argument);
    THREAD_platformStopped(thread);
    return result;
}

void requestEnd(THREAD* thread)
{
    {
        // The flag is set under the ring's mutex, or a THREAD_getMessage that has just tested it
        // could fall asleep after the wake-up.
        const std::scoped_lock lock(thread->ring.mutex);
        // The old flags tell whether the request was made before; repeated calls, as in polling,
        // stop here.
        if (thread->flags.fetch_or(THREAD_DESTROY) & THREAD_DESTROY)
            return;
        thread->ring.changed.notify_all();
    }
    DEBUG_printf("[THREAD] SettingDestroy: ID 0x%x, %s, Thread addr 0x%x\n", thread->id, thread->name,
                 shortAddress(thread));
    // A thread suspended now would otherwise not run to see the request.
    THREAD_resume(thread);
}

/// Returns how many still live.
uint32_t askOthersToEnd()
{
    uint32_t living = 0;
    const MUTEX_LOCK lock(s_threadsLock);
    for (int32_t index = 0; THREAD* thread = threadAt(index); ++index) {
        if (thread == t_current)
            continue;
        requestEnd(thread);
        living += !thread->finished;
    }
    return living;
}
}  // namespace

// ---- Life ----

THREAD* THREAD_create(THREAD_FUNCTION function, uint32_t flags, uint32_t stackSize, void* argument, const char* name)
{
    // Finished records go back to the table first, so the new thread may reuse one.
    THREAD_cleanup();
    if (!DEBUG_require(function, "info->function"))
        return nullptr;
    THREAD* thread = takeRecord();
    if (!DEBUG_require(thread, "thread", "THREAD_create: Cannot find or allocate a new THREAD\n"))
        return nullptr;

    thread->name = name;
    thread->function = function;
    thread->argument = argument;
    MEM_initThread(&thread->memory);
    FILE_initThread(&thread->files);
    // Created suspended so that handle, id and priority are in place before the function can run.
    thread->handle = CreateThread(nullptr, 0, PLATFORM_threadStart, thread, CREATE_SUSPENDED, &thread->id);
    if (!DEBUG_require(thread->handle, "thread->handle", "THREAD_create: The system refuses a new thread\n")) {
        freeRecord(thread);
        return nullptr;
    }
    DEBUG_printf("[THREAD] Created Thread: ID 0x%x, %s, Handle 0x%x, Function 0x%x, stacksize %d\n", thread->id, name,
                 shortAddress(thread->handle), shortAddress(function), stackSize);

    THREAD_setPriority(thread, flags & PRIORITY_MASK);
    if (flags & THREAD_SUSPENDED)
        thread->flags |= THREAD_SUSPENDED;
    else
        ResumeThread(thread->handle);
    return thread;
}

THREAD* THREAD_createDefault(THREAD_FUNCTION function, const char* name)
{
    return THREAD_create(function, 0, 0, nullptr, name);
}

void THREAD_suspend(THREAD* thread)
{
    thread = THREAD_getRecord(thread);
    if (!thread || thread->flags & THREAD_DESTROY)
        return;  // The request woke it once, perhaps before this call; nobody would again.
    thread->flags |= THREAD_SUSPENDED;
    SuspendThread(thread->handle);
    if (thread == t_current)
        thread->flags &= ~THREAD_SUSPENDED;
}

void THREAD_resume(THREAD* thread)
{
    thread = THREAD_getRecord(thread);
    if (!thread)
        return;
    thread->flags &= ~THREAD_SUSPENDED;
    ResumeThread(thread->handle);
}

void THREAD_setPriority(THREAD* thread, uint32_t priority)
{
    // Indexed by the priority number: 0 is normal, 1 lowest, 2 below normal, 3 above normal, 4
    // highest. Larger numbers run as normal, though `flags` keeps their low byte.
    constexpr int SYSTEM_PRIORITIES[] = {THREAD_PRIORITY_NORMAL, THREAD_PRIORITY_LOWEST, THREAD_PRIORITY_BELOW_NORMAL,
                                         THREAD_PRIORITY_ABOVE_NORMAL, THREAD_PRIORITY_HIGHEST};
    thread = THREAD_getRecord(thread);
    if (!thread)
        return;
    thread->flags &= ~PRIORITY_MASK;
    thread->flags |= priority & PRIORITY_MASK;
    SetThreadPriority(thread->handle,
                      priority < std::size(SYSTEM_PRIORITIES) ? SYSTEM_PRIORITIES[priority] : THREAD_PRIORITY_NORMAL);
}

// To be called again until it returns true; the record is gone then and the pointer must not be
// used any more. A thread that has yet to finish, or still has posters waiting, gives false.
bool THREAD_setDestroy(THREAD* thread)
{
    thread = THREAD_getRecord(thread);
    if (!thread)
        return false;
    requestEnd(thread);
    if (!canBeFreed(thread))
        return false;
    freeRecord(thread);
    return true;
}

// With null a thread asks about itself, which is how its function learns that it should return.
bool THREAD_isDestroyRequested(THREAD* thread)
{
    thread = THREAD_getRecord(thread);
    return thread && (thread->flags & THREAD_DESTROY);
}

bool THREAD_isFinished(THREAD* thread)
{
    thread = THREAD_getRecord(thread);
    return thread && thread->finished;
}

// Frees the records of threads that ended unasked, so pointers to them go stale here, and
// THREAD_create calls this each time. A request to end made earlier keeps the record for its
// caller.
void THREAD_cleanup()
{
    const MUTEX_LOCK lock(s_threadsLock);
    // The index stands still after a free, because the next entry moves into its place.
    for (int32_t index = 0; THREAD* thread = threadAt(index);) {
        // Whoever asked a thread to end still polls its record, and frees it then.
        if ((thread->flags & THREAD_DESTROY) || !canBeFreed(thread)) {
            ++index;
            continue;
        }
        DEBUG_printf("[THREAD] Cleanup Thread: ID 0x%x, %s\n", thread->id, thread->name);
        freeRecord(thread);
    }
}

void THREAD_yield()
{
    Sleep(0);
}

void THREAD_sleep(uint32_t milliseconds)
{
    // Zero does nothing here, while Sleep(0) would yield as THREAD_yield does.
    if (milliseconds)
        Sleep(milliseconds);
}

void THREAD_log(THREAD* thread)
{
    thread = THREAD_getRecord(thread);
    if (!thread)
        return;
    const auto word = [](bool value) { return value ? "TRUE" : "FALSE"; };
    DEBUG_printf("[THREAD] Thread ID %d: Name: %s; Pri %d; Finished '%s', Destory Request '%s'\n", thread->id,
                 thread->name, thread->flags & PRIORITY_MASK, word(THREAD_isFinished(thread)),
                 word(THREAD_isDestroyRequested(thread)));
}

// ---- The ring ----

void THREAD_postMessage(THREAD* thread, uintptr_t value, uintptr_t value2, uint32_t flags)
{
    thread = THREAD_getRecord(thread);
    if (!thread)
        return;
    THREAD_RING& ring = thread->ring;
    std::unique_lock lock(ring.mutex);
    ++ring.posters;
    // Blocks while all 8 slots are taken. If the thread ends meanwhile, the pair is dropped.
    ring.changed.wait(lock, [&] { return ring.freeCount > 0 || thread->finished; });
    if (!thread->finished) {
        ring.slots[ring.write] = {value, value2};
        ring.write = (ring.write + 1) % RING_SIZE;
        --ring.freeCount;
        ring.changed.notify_all();
    }
    // Waits until the ring is empty, which includes the pairs of other posters; taken out does not
    // mean dealt with. A thread must not ask this of its own ring, since it alone empties it.
    if (flags & THREAD_POST_WAIT)
        ring.changed.wait(lock, [&] { return ring.freeCount == RING_SIZE || thread->finished; });
    --ring.posters;
}

bool THREAD_getMessage(THREAD_MESSAGE* message)
{
    THREAD* thread = t_current;
    if (!thread)
        return false;
    THREAD_RING& ring = thread->ring;
    std::unique_lock lock(ring.mutex);
    ring.changed.wait(lock, [&] { return ring.freeCount < RING_SIZE || (thread->flags & THREAD_DESTROY); });
    // The ring is empty here only if the end was requested. Pairs still in it are handed out
    // first, so false tells the function to return.
    if (ring.freeCount == RING_SIZE)
        return false;
    *message = ring.slots[ring.read];
    ring.read = (ring.read + 1) % RING_SIZE;
    ++ring.freeCount;
    ring.changed.notify_all();
    return true;
}

// ---- The calling thread ----

THREAD* THREAD_getCurrent()
{
    return t_current;
}

THREAD* THREAD_getRecord(THREAD* thread)
{
    return thread ? thread : t_current;
}

int32_t THREAD_matchId(BLOCKLIST*, void* record, void* id)
{
    return static_cast<THREAD*>(record)->id == *static_cast<DWORD*>(id);
}

void* THREAD_getLocal(size_t offset)
{
    // The offset counts from `memory`, not from the start of the record.
    return t_current ? reinterpret_cast<char*>(&t_current->memory) + offset : nullptr;
}

FILE_THREAD* THREAD_getFileState()
{
    return t_current ? &t_current->files : nullptr;
}

// ---- Start-up and close ----

void THREAD_openTable()
{
    std::memset(s_threadMemory, 0, sizeof s_threadMemory);
    s_threads = BLOCKLIST_init(s_threadMemory, THREAD_COUNT, sizeof(THREAD), USED, THREAD_EXPANSION, 0, "THREAD");
    // Has to exist before takeRecord, which locks it.
    s_threadsLock = MUTEX_alloc();

    // The main thread gets no handle, and its memory and file states wait for THREAD_initStates.
    t_current = takeRecord();
    t_current->id = GetCurrentThreadId();
    t_current->name = "Main Thread";
}

void THREAD_initStates()
{
    const MUTEX_LOCK lock(s_threadsLock);
    for (int32_t index = 0; THREAD* thread = threadAt(index); ++index) {
        MEM_initThread(&thread->memory);
        FILE_initThread(&thread->files);
    }
}

bool THREAD_endAll(uint32_t milliseconds)
{
    using Clock = std::chrono::steady_clock;  // Our own may stand still between the frames.
    const auto deadline = Clock::now() + std::chrono::milliseconds(milliseconds);
    // The lock is released between the rounds, so threads that need it can still finish. A thread
    // created meanwhile is asked in the next round.
    while (askOthersToEnd() > 0) {
        // Tested after a round, so even 0 milliseconds asks every other thread once. On a timeout
        // nothing is freed and the requests stand.
        if (Clock::now() >= deadline)
            return false;
        Sleep(1);
    }
    const MUTEX_LOCK lock(s_threadsLock);
    // The caller's own record stays in the table; the index moves only past that one.
    for (int32_t index = 0; THREAD* thread = threadAt(index);) {
        if (thread == t_current)
            ++index;
        else
            freeRecord(thread);
    }
    return true;
}

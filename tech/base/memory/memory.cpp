// The module's life cycle, the calls that most code allocates with, and small helpers.
#include "base/memory/memory.h"

#include <algorithm>
#include <cstring>
#include <windows.h>

#include "base/debug/debug.h"
#include "base/memory/memory_local.h"
#include "base/startup/boot.h"
#include "base/startup/startup.h"

// Opens and closes the one record, `mem`, that the memory functions share, and picks the pool for
// each allocation. MEM_config resets the record, so the system allocator has to be set after it
// and before MEM_open. MEM_open takes the arena from that allocator, makes the main pool over it
// and prepares the default thread. MEM_doAlloc then serves the thread's current pool and
// MEM_doAllocPool a named one, both through MEM_allocMemory.
constinit MEM_STATE mem = {};

namespace {

// Never cleared: what is freed after the close is still recognised, and only logged.
constinit const char *s_arenaBegin = nullptr, *s_arenaEnd = nullptr;

void* takeFromSystem(size_t size)
{
    if (!mem.systemAllocate) {
        DEBUG_printf("MEM_open: No function has been set for the platform mem alloc\n");
        DEBUG_halt();
    }
    void* memory = mem.systemAllocate(size);
    if (!memory) {
        DEBUG_printf("MEM_open: Internal allocation problem\n");
        DEBUG_halt();
    }
    return memory;
}

bool mayAllocate(const char* function, size_t size, uint32_t flags)
{
    return DEBUG_require(size != 0, "size != 0", "%s() NULL size passed\n", function) &&
           DEBUG_require(MEM_isOpen(), "mem.flags & MEM_SYS_OPENED", "%s() called when MEM module isn't opened\n",
                         function) &&
           DEBUG_require(!(flags & MEM_BLOCK_IS_POOL), "!(flags & MEM_BLOCK_IS_POOL)",
                         "MEM_doAlloc() invalid flag passed MEM_BLOCK_IS_POOL\n");
}

}  // namespace

void MEM_config()
{
    DEBUG_require(!(mem.flags & (MEM_SYS_CONFIGURED | MEM_SYS_OPENED)),
                  "!(mem.flags & (MEM_SYS_CONFIGURED|MEM_SYS_OPENED))");
    mem = {.flags = MEM_SYS_CONFIGURED};
}

void MEM_setSysAlloc(void* (*allocate)(size_t size))
{
    if (DEBUG_require(allocate, "func != NULL"))
        mem.systemAllocate = allocate;
}

void MEM_open()
{
    if (!DEBUG_require(mem.flags & MEM_SYS_CONFIGURED, "mem.flags & MEM_SYS_CONFIGURED",
                       "MEM_open() called when module hand't been configured\n") ||
        !DEBUG_require(!MEM_isOpen(), "!(mem.flags & MEM_SYS_OPENED)",
                       "MEM_open() called when module already opened\n"))
        return;

    uint32_t size = 0, flags = 0;
    BOOTUP_getMemoryConfig(&size, &flags);
    if (const uint32_t reserve = BOOTUP_getReserveMemSize())
        BOOTUP_setReserveMemPtr(takeFromSystem(reserve));

    // The budget is doubled, then capped: 64 MB takes an arena of 128 MB, while 1.5 GB would
    // double to 3 GB and gets 0x7FFF0000 bytes.
    const size_t arenaSize = std::min(MEM_roomFor(size), MEM_MAX_POOL);
    char* arena = static_cast<char*>(takeFromSystem(arenaSize));
    DEBUG_printf("MEM_open: Memory configured with %d bytes (%dk)\n", size, size / 1024);
    s_arenaBegin = arena;
    s_arenaEnd = arena + arenaSize;

    if ((flags & MEM_ALIGN_MASK) <= 1)
        flags = (flags & ~MEM_ALIGN_MASK) | MEM_DEFAULT_ALIGN;
    mem.flags |= flags;
    // Must exist before MEM_poolCreate and MEM_initThread, which both lock it.
    mem.mutex = MUTEX_alloc();
    if (!DEBUG_require(MEM_poolCreate(arena, arenaSize, flags, nullptr), "mem.mempool",
                       "MEM_open(): Unable to set up main memory pool\n"))
        return;
    // A 64 MB budget in a 128 MB arena leaves a reserve of 64 MB. The minimum keeps the
    // subtraction from wrapping when the cap makes the arena smaller than the budget.
    mem.mempool->reserve = static_cast<uint32_t>(arenaSize - std::min(size_t{size}, arenaSize));
    // Looks up the main pool by the null name, so that pool must be in the chain by now.
    MEM_initThread(&mem.defaultThread);
    mem.flags |= MEM_SYS_OPENED;

    MEM_POOL_BLIST* blockLists = nullptr;
    uint32_t count = 0;
    BOOTUP_getMemoryConfig2(&blockLists, &count);
    if (count)
        MEM_poolAddBlist(blockLists, nullptr, count);
}

void MEM_close()
{
    if (!DEBUG_require(mem.flags & MEM_SYS_CONFIGURED && MEM_isOpen(),
                       "mem.flags & (MEM_SYS_CONFIGURED|MEM_SYS_OPENED)"))
        return;
    if (mem.flags & MEM_SYS_DUMPONCLOSE)
        MEM_dumpAll(0);
    // The allocator and the configured flag go too, so opening again takes the whole sequence from
    // MEM_config on.
    mem = {};
}

bool MEM_isOpen()
{
    return mem.flags & MEM_SYS_OPENED;
}

// Before the first MEM_open both ends are null and nothing matches. A null address is outside the
// arena too, so `delete` hands it to the C library.
bool MEM_isInArena(const void* address)
{
    return address >= s_arenaBegin && address < s_arenaEnd;
}

void* MEM_doAlloc(size_t size, uint32_t flags)
{
    if (!MEM_isOpen())
        PLATFORM_openAll();  // an object made before the entry point needs memory
    if (!mayAllocate("MEM_doAlloc", size, flags))
        return nullptr;
    return MEM_allocMemory(nullptr, size, flags, MEM_currentThread()->pool);
}

void* MEM_doAllocPool(size_t size, uint32_t flags, const char* poolName)
{
    if (!mayAllocate("MEM_doAllocPool", size, flags))
        return nullptr;
    MEM_POOL* pool = MEM_findPoolByName(poolName);
    if (!DEBUG_require(pool, "pool", "MEM_doAllocPool: Cannot find pool %s\n", poolName))
        return nullptr;
    return MEM_allocMemory(nullptr, size, flags, pool);
}

void MEM_initThread(MEM_THREAD* thread)
{
    if (!DEBUG_require(thread, "thread != NULL", "MEM_initThread() NULL arg passed\n"))
        return;
    // MEM_findPoolByName locks the same mutex again while this lock is held, so the mutex has to
    // be re-entrant.
    MUTEX_LOCK lock(mem.mutex);
    *thread = {.pool = MEM_findPoolByName(nullptr)};
}

MEM_THREAD* MEM_currentThread()
{
    auto* thread = static_cast<MEM_THREAD*>(THREAD_getLocal(0));
    return thread && thread->pool ? thread : &mem.defaultThread;
}

// Compares all 32 bytes, even past a terminator, so both arguments must be full buffers padded
// with zeros, as MEM_nameCopy leaves them.
bool MEM_nameTest(const char* a, const char* b)
{
    return DEBUG_require(a && b, "a != NULL && b != NULL", "MEM_nameTest() NULL arg passed\n") &&
           std::memcmp(a, b, MEM_NAME_SIZE) == 0;
}

void MEM_nameCopy(char* destination, const char* source)
{
    if (DEBUG_require(destination, "dest != NULL", "MEM_nameCopy() NULL arg passed\n"))
        std::strncpy(destination, source ? source : "", MEM_NAME_SIZE);  // fills the rest with zeros
}

// Skips the page in which the address lies and changes the whole pages after it that surely belong
// to the memory. With 4096-byte pages, 10000 bytes at 0x10010 give one page, 0x11000 to 0x11FFF.
// Less than two pages would give a length of zero, or wrap around.
void MEM_protect(int32_t mode, size_t size, void* address)
{
    SYSTEM_INFO system;
    GetSystemInfo(&system);
    const size_t page = system.dwPageSize;
    if (size < 2 * page)
        return;

    MEMORY_BASIC_INFORMATION region;
    VirtualQuery(address, &region, sizeof(region));
    DWORD oldProtection;
    DEBUG_require(VirtualProtect(static_cast<char*>(region.BaseAddress) + page, (size - page) / page * page,
                                 mode == 1 ? PAGE_READONLY : PAGE_READWRITE, &oldProtection),
                  "result");
}

MEM_STORE::MEM_STORE(uint32_t size)
    : m_array(static_cast<char*>(MEM_doAlloc(size, 0))), m_size(m_array ? size : 0), m_owned(m_array)
{
}

void* MEM_STORE::Alloc(uint32_t bytes)
{
    // The position never passes the size, so the subtraction cannot wrap: with 90 of 100 bytes
    // used, 10 more fit and 11 give null.
    if (!DEBUG_require(m_array, "m_array") || bytes > m_size - m_position)
        return nullptr;
    void* result = m_array + m_position;
    m_position += bytes;
    return result;
}

// Clearing both members lets the destructor follow an explicit call without freeing the array
// twice.
void MEM_STORE::Release()
{
    if (m_owned)
        MEM_free(m_array);
    m_array = nullptr;
    m_owned = false;
}

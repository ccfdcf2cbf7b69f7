// Pools: making and unmaking them, the calling thread's stack of pools, and the block lists that a pool owns.
#include "base/memory/pools.h"

#include <algorithm>
#include <cstring>
#include <span>
#include <type_traits>

#include "base/containers/blocklist.h"
#include "base/debug/debug.h"
#include "base/memory/memory_local.h"
#include "base/memory/poison.h"

namespace {

// Builds pools inside given memory and keeps them in a chain that starts at mem.mempool, newest
// first. A pool may lie in a block of another pool; creating and destroying it then also updates
// that block's flag and the outer pool's counts. Lookups by name or address walk the chain under
// mem.mutex, while the current pool and its stack belong to the thread's record. Block lists are
// attached to a finished pool and serve small ranges of sizes from it.
constexpr size_t SHORTEST_POOL = sizeof(MEM_POOL) + 8 * 1024;
constexpr uint32_t BLIST_ALIGN = MEM_DEFAULT_ALIGN;  // `new` may be served from a pool's lists
constexpr uint32_t MAX_DEPTH = std::extent_v<decltype(MEM_THREAD::stack)>;

/// The block of an outer pool that holds a pool's memory.
struct HOLDER {
    MEM_POOL* pool;
    MEM_BLOCK* block;
};

// A null pool means that the memory lies outside all pools; a pool with a null block means that it
// lies in one, but not where a block's data begins.
HOLDER findHolder(void* memory)
{
    MUTEX_LOCK lock(mem.mutex);
    MEM_POOL* pool = MEM_findPoolAddrFromAddr(memory);
    return {pool, pool ? MEM_blockOfData(pool, memory) : nullptr};
}

// Lays out the record, then the tree of free blocks, then the blocks. The new pool points to the
// current head of the chain; the caller makes it the head.
MEM_POOL* setUpPool(MEM_POOL* pool, size_t length, uint32_t flags, const char* name)
{
    const auto base = reinterpret_cast<uintptr_t>(pool);
    const uintptr_t tree = MEM_roundUp(base + sizeof(MEM_POOL), FREE_BLOCKS::ALIGNMENT);
    // It is the data that gets aligned, not the header before it. If the tree ended 1010 bytes
    // after a 16-aligned base, the data would start at 1056 and the 40-byte header at 1016.
    const uintptr_t firstData = MEM_roundUp(tree + FREE_BLOCKS::treeSize(length) + sizeof(MEM_BLOCK),
                                            std::max(MEM_alignment(flags), FREE_BLOCKS::UNIT));

    *pool = {.marker = MEM_MARK_POOL,
             .flags = flags,
             .next = mem.mempool,
             .firstBlock = static_cast<uint32_t>(firstData - sizeof(MEM_BLOCK) - base),
             .info = {.length = static_cast<uint32_t>(length)},
             .endMarker = MEM_MARK_POOL_END};
    // Has to follow the assignment above, which zeroes the name.
    MEM_nameCopy(pool->name, name);
    // The tree must be open before MEM_openBlocks makes the first free block.
    pool->freeBlocks.open(reinterpret_cast<void*>(tree), pool->firstBlock, length);
    MEM_openBlocks(pool);
    return pool;
}

}  // namespace

MEM_POOL* MEM_poolCreate(void* memory, size_t length, uint32_t flags, const char* name)
{
    if (!DEBUG_require(memory, "addr != NULL", "MEM_poolCreate(): NULL addr passed\n") ||
        !DEBUG_require(length > SHORTEST_POOL && length <= MEM_MAX_POOL, "length>(sizeof(MEM_POOL)+(8*1024))") ||
        !DEBUG_require(name || !mem.mempool, "name != NULL", "MEM_poolCreate: No name supplied\n") ||
        !DEBUG_require(!name || !MEM_findPoolByName(name), "!MEM_findPoolByName(name)",
                       "MEM_poolCreate: Pool name already in use (%s)\n", name))
        return nullptr;

    const HOLDER holder = findHolder(memory);
    if (!DEBUG_require(!holder.pool || (holder.block && holder.block->size >= length), "owner->valid==MEM_VALID_OWNER",
                       "MEM_poolSetup: Couldn't find pool memory's owner block (%s)\n", name))
        return nullptr;

    // Zeroing matters for the tree, which FREE_BLOCKS::open expects to be cleared.
    if (mem.mempool)  // the main pool lies in fresh memory, which is zero already
        std::memset(memory, 0, length);
    if (!(flags & MEM_ALIGN_MASK))
        flags |= MEM_DEFAULT_ALIGN;

    MUTEX_LOCK lock(mem.mutex);
    // The outer pool counts this block as given to a pool, by requested and by total size.
    // MEM_poolDestroy subtracts the same two numbers.
    if (holder.pool) {
        flags |= MEM_POOL_INPOOL;
        holder.block->flags |= MEM_BLOCK_IS_POOL;
        holder.pool->info.subPools += holder.block->size;
        holder.pool->info.subPoolsPhysical += holder.block->total;
    }
    mem.mempool = setUpPool(static_cast<MEM_POOL*>(memory), length, flags, name);
    return mem.mempool;
}

bool MEM_poolDestroy(const char* name)
{
    if (!DEBUG_require(name, "pool_name != NULL", "MEM_poolDestroy(): 'NULL pool_name' pointer passed\n"))
        return false;
    // MEM_close has cleared the record, so there is no chain to search; the call counts as done.
    if (!mem.mutex) {
        DEBUG_printf("Freeing memory after memory manager has closed\n");
        return true;
    }
    MEM_POOL* pool = MEM_findPoolByName(name);
    if (!DEBUG_require(pool, "pool", "MEM_poolDestroy: Cannot find pool %s\n", name))
        return false;
    // Done while the pool is still in the chain, since MEM_free is told nothing but an address.
    MEM_freePoolFromAddr(pool);

    MUTEX_LOCK lock(mem.mutex);
    MEM_POOL** link = &mem.mempool;
    while (*link != pool)
        link = &(*link)->next;
    *link = pool->next;
    // Locks the mutex a second time, which must be re-entrant. The main pool has no holder and
    // skips this. The holding block itself stays allocated for its owner to free.
    if (const HOLDER holder = findHolder(pool); holder.block) {
        holder.block->flags &= ~MEM_BLOCK_IS_POOL;
        holder.pool->info.subPools -= holder.block->size;
        holder.pool->info.subPoolsPhysical -= holder.block->total;
    }
    // The memory is plain data of its owner again, so AddressSanitizer must not report its use.
    MEM_unpoison(pool, pool->info.length);
    return true;
}

bool MEM_freePool(const char* name)
{
    if (!DEBUG_require(name, "pool_name != NULL", "MEM_freePool(): 'NULL pool_name' pointer passed\n"))
        return false;
    MEM_POOL* pool = MEM_findPoolByName(name);
    if (!DEBUG_require(pool, "pool", "MEM_freePool: Cannot find pool named %s\n", name))
        return false;
    MEM_freePoolFromAddr(pool);
    return true;
}

// Empties the pool but leaves it in the chain and usable. Its block lists are gone afterwards and
// have to be added anew.
void MEM_freePoolFromAddr(MEM_POOL* pool)
{
    pool->blockLists = nullptr;  // they lie in the pool themselves
    while (const uint32_t count = pool->info.usedBlocks) {
        // Everything below the first used block is one free block, so it is the first or the second.
        MEM_BLOCK* block = MEM_blockAt(pool, pool->firstBlock);
        if (!block->flags)
            block = MEM_nextBlock(pool, block);
        if (block)
            MEM_free(reinterpret_cast<char*>(block) + block->offset);
        // A block that MEM_free did not release, or a damaged link that left no block to free,
        // would otherwise repeat this loop forever.
        if (!DEBUG_require(pool->info.usedBlocks < count, "pool->info.usedBlocks < count",
                           "MEM_freePool: Cannot free a block of pool %.32s\n", pool->name))
            return;
    }
}

MEM_POOL* MEM_findPoolByName(const char* name)
{
    char wanted[MEM_NAME_SIZE];
    // Cuts and pads the wanted name just as the pool's own name was, so the two can be compared
    // whole.
    MEM_nameCopy(wanted, name);
    MUTEX_LOCK lock(mem.mutex);
    MEM_POOL* pool = mem.mempool;
    while (pool && !MEM_nameTest(pool->name, wanted))
        pool = pool->next;
    return pool;
}

// Takes no lock, so the caller must hold mem.mutex. Newest first means that an inner pool is found
// before the one around it. A pool's own start is excluded, which is why findHolder gets the outer
// pool when given a pool's address.
MEM_POOL* MEM_findPoolAddrFromAddr(const void* address)
{
    MEM_POOL* pool = mem.mempool;
    while (pool && (address <= pool || address >= MEM_at(pool, pool->info.length)))
        pool = pool->next;
    return pool;
}

bool MEM_poolSet(const char* name)
{
    MEM_POOL* pool = MEM_findPoolByName(name);
    if (!DEBUG_require(pool, "pool", "MEM_poolSet: Cannot find pool %s\n", name))
        return false;
    MEM_currentThread()->pool = pool;
    return true;
}

bool MEM_poolPush()
{
    MEM_THREAD* thread = MEM_currentThread();
    // Eight pushes fit; the ninth fails and leaves the current pool as it was.
    if (!DEBUG_require(thread->depth < MAX_DEPTH, "thread->depth < 8", "MEM_poolPush: Stack overflow\n"))
        return false;
    thread->stack[thread->depth++] = thread->pool;
    thread->pool = mem.mempool;
    return true;
}

bool MEM_poolPop()
{
    MEM_THREAD* thread = MEM_currentThread();
    if (!DEBUG_require(thread->depth > 0, "thread->depth > 0", "MEM_poolPop: No stacked pools\n"))
        return false;
    thread->pool = thread->stack[--thread->depth];
    return true;
}

bool MEM_poolPushSet(const char* name)
{
    if (!MEM_poolPush())
        return false;
    if (MEM_poolSet(name))
        return true;
    // Undoes the push, so after a false result the caller must not pop.
    MEM_poolPop();
    return false;
}

const char* MEM_poolGetName()
{
    const MEM_POOL* pool = MEM_poolGetCurrent();
    return pool ? pool->name : nullptr;
}

MEM_POOL* MEM_poolGetCurrent()
{
    return MEM_currentThread()->pool;
}

bool MEM_poolAddBlist(MEM_POOL_BLIST* table, const char* poolName, uint32_t count)
{
    if (!DEBUG_require(table, "table != NULL", "MEM_poolAddBlist(): NULL table passed\n") ||
        !DEBUG_require(count, "size != 0", "MEM_poolAddBlist(): 0 size passed\n"))
        return false;
    MEM_POOL* pool = MEM_findPoolByName(poolName);
    if (!pool) {
        DEBUG_printf("MEM_poolAddBlist: Can't find mem pool '%s'\n", poolName);
        return false;
    }

    // Directs the memory for the lists into the pool that they will serve.
    MEM_POOL_SCOPE scope(poolName);
    for (MEM_POOL_BLIST& entry : std::span(table, count)) {
        entry.list = BLOCKLIST_init(nullptr, entry.entries, entry.largest, 0, entry.expansion,
                                    BLOCKLIST_KEEP_FIRST | BLIST_ALIGN, entry.name);
        DEBUG_require(entry.list, "entry->list != NULL",
                      "MEM_poolAddBlist(): Unable to allocate memory for pool blocklists!");
        entry.counters[0] = entry.counters[1] = 0;
    }

    // The table is attached once its entries are filled in, so no other thread meets a half-built
    // list.
    MUTEX_LOCK lock(mem.mutex);
    pool->blockLists = table;
    pool->blockListCount = count;
    return true;
}

void* MEM_allocPoolBlist(MEM_POOL* pool, size_t size, uint32_t flags)
{
    if (!pool->blockLists || (flags & MEM_ALIGN_MASK) > BLIST_ALIGN)
        return nullptr;
    // The first entry whose range holds the size decides, both bounds included. With ranges 1 to
    // 16 and 17 to 64, a request for 40 bytes goes to the second; if that list has nothing to
    // give, the result is null and no later entry is tried.
    for (const MEM_POOL_BLIST& entry : std::span(pool->blockLists, pool->blockListCount)) {
        if (size >= entry.smallest && size <= entry.largest)
            return entry.list ? BLOCKLIST_tryAlloc(entry.list) : nullptr;
    }
    return nullptr;
}

MEM_POOL_BLIST* MEM_findPoolBlist(const void* address, MEM_POOL* pool)
{
    if (!pool->blockLists)
        return nullptr;
    for (MEM_POOL_BLIST& entry : std::span(pool->blockLists, pool->blockListCount)) {
        if (entry.list && BLOCKLIST_isUsed(entry.list, address))
            return &entry;
    }
    return nullptr;
}

// False means that no list holds the address in use, and nothing was freed.
bool MEM_freePoolBlist(void* address, MEM_POOL* pool)
{
    const MEM_POOL_BLIST* entry = MEM_findPoolBlist(address, pool);
    if (entry)
        BLOCKLIST_free(entry->list, address);
    return entry;
}

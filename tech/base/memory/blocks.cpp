// Blocks: taking one from a pool, and giving it back.
#include <algorithm>
#include <cstring>

#include "base/debug/debug.h"
#include "base/memory/memory_local.h"
#include "base/memory/poison.h"

namespace {

constexpr uint32_t UNIT = FREE_BLOCKS::UNIT;
constexpr uint32_t OVERHEAD = sizeof(MEM_BLOCK) + 2 * sizeof(MEM_TAIL) - 1;  // of a block, beside its alignment
static_assert(UNIT + OVERHEAD >= FREE_BLOCKS::SHORTEST - 1);
constexpr uint8_t FILL_BYTE = 0x2A;

void writeTail(char* place)
{
    reinterpret_cast<MEM_TAIL*>(place)->marker = MEM_MARK_TAIL;
}

/// Writes how far a block reaches, and ties the one behind it to it.
void setTotal(MEM_POOL* pool, uint32_t place, uint32_t total)
{
    MEM_BLOCK* block = MEM_blockAt(pool, place);
    const uint32_t end = place + total;
    block->total = total;
    block->next = end < pool->endOfBlocks ? end : 0;
    if (block->next)
        MEM_blockAt(pool, end)->previous = place;
}

void writeFreeBlock(MEM_POOL* pool, uint32_t place, uint32_t total, uint32_t previous)
{
    *MEM_blockAt(pool, place) = {
        .marker = MEM_MARK_HEAD, .previous = previous, .offset = sizeof(MEM_BLOCK), .owner = {place, MEM_MARK_OWNER}};
    setTotal(pool, place, total);
}

/// Cuts what is needed off the low or high end of a free block; a rest too short to be of use goes with it.
FREE_BLOCK cutBlock(MEM_POOL* pool, FREE_BLOCK block, uint32_t needed, bool topDown)
{
    const uint32_t rest = block.size - needed, shortestRest = std::max(MEM_alignment(pool->flags), UNIT) + OVERHEAD;
    if (rest <= shortestRest) {
        pool->freeBlocks.remove(block.place);
        pool->info.freeBlocks--;
        return block;
    }
    const uint32_t lower = topDown ? rest : needed, middle = block.place + lower;
    writeFreeBlock(pool, middle, block.size - lower, block.place);
    setTotal(pool, block.place, lower);
    writeTail(MEM_at(pool, middle - sizeof(MEM_TAIL)));
    pool->freeBlocks.add(topDown ? block.place : middle, rest);
    if (topDown)
        return {middle, needed};
    pool->freeBlocks.remove(block.place);
    return {block.place, needed};
}

/// Writes down what a block is used for, and returns the address of its data.
char* useBlock(MEM_POOL* pool, uint32_t place, uint32_t size, uint32_t flags)
{
    MEM_BLOCK* block = MEM_blockAt(pool, place);
    char* data = reinterpret_cast<char*>(MEM_roundUp(reinterpret_cast<uintptr_t>(block + 1), MEM_alignment(flags)));
    block->flags = flags;
    block->size = size;
    block->offset = static_cast<uint32_t>(data - reinterpret_cast<char*>(block));
    reinterpret_cast<MEM_OWNER*>(data)[-1] = {place, MEM_MARK_OWNER};
    writeTail(data + size);
    return data;
}

void countUsed(MEM_POOL_INFO& info, uint32_t size, uint32_t total)
{
    info.usedBlocks++;
    info.used += size;
    info.usedPhysical += total;
    info.free -= total;
    info.peak = std::max(info.peak, info.used);
    info.peakPhysical = std::max(info.peakPhysical, info.usedPhysical);
}

/// Reads nothing of the block that it takes, only of the tree: the block's memory is usually far away.
void* takeBlock(MEM_POOL* pool, size_t size, uint32_t flags)
{
    const uint64_t needed = (size + MEM_alignment(flags) + OVERHEAD) & ~uint64_t{3};
    if (size > pool->info.length || needed > pool->info.length)
        return nullptr;

    const bool topDown = flags & MEM_TOPDOWN;
    const auto atLeast = static_cast<uint32_t>(needed + sizeof(MEM_BLOCK));
    const FREE_BLOCK found = topDown ? pool->freeBlocks.findHighest(atLeast) : pool->freeBlocks.findLowest(atLeast);
    if (!found.size)
        return nullptr;

    const auto [place, total] = cutBlock(pool, found, static_cast<uint32_t>(MEM_roundUp(needed, UNIT)), topDown);
    countUsed(pool->info, static_cast<uint32_t>(size), total);
    return useBlock(pool, place, static_cast<uint32_t>(size), flags);
}

void* allocateFrom(MEM_POOL* pool, size_t size, uint32_t flags)
{
    MUTEX_LOCK lock(mem.mutex);
    void* entry = MEM_allocPoolBlist(pool, size, flags);
    return entry ? entry : takeBlock(pool, size, flags);
}

/// Makes a used block free, joined with its free neighbours.
void releaseBlock(MEM_POOL* pool, MEM_BLOCK* block)
{
    pool->info.usedBlocks--;
    pool->info.used -= block->size;
    pool->info.usedPhysical -= block->total;
    pool->info.free += block->total;

    // Whether a neighbour is free is asked of the tree, whose memory is more likely at hand than the neighbour's.
    const uint32_t place = MEM_placeOf(pool, block), previous = block->previous, next = place + block->total;
    const uint32_t above = pool->freeBlocks.sizeAt(next), below = previous ? pool->freeBlocks.sizeAt(previous) : 0;
    const uint32_t start = below ? previous : place, total = below + block->total + above;
    block->flags = 0;
    block->offset = sizeof(MEM_BLOCK);
    block->owner = {place, MEM_MARK_OWNER};
    if (above || below)
        setTotal(pool, start, total);

    pool->freeBlocks.add(start, total);
    if (above)
        pool->freeBlocks.remove(next);
    pool->info.freeBlocks += 1 - (above > 0) - (below > 0);
}

/// Why an address was not freed.
struct FAULT {
    const char *expression, *message;
};
constexpr FAULT NO_POOL = {"pool", "MEM_free: Block not found in any pool\n"};
constexpr FAULT NO_BLOCK = {"owner->valid==MEM_VALID_OWNER",
                            "MEM_free: Address passed in is not a block or has been previosuly freed\n"};
constexpr FAULT FREE_ALREADY = {"block->flags", "MEM_free: Freeing previously free block\n"};
constexpr FAULT DAMAGED = {};

const FAULT* tryFree(void* address)
{
    // Among many blocks nothing of this one is in the cache. All that is needed shall arrive at once, not by turns.
    __builtin_prefetch(static_cast<MEM_BLOCK*>(address) - 1);
    MUTEX_LOCK lock(mem.mutex);
    MEM_POOL* pool = MEM_findPoolAddrFromAddr(address);
    if (!pool)
        return &NO_POOL;
    pool->freeBlocks.prefetch(static_cast<uint32_t>(static_cast<char*>(address) - MEM_at(pool, 0)));

    MEM_BLOCK* block = MEM_blockOfData(pool, address);
    if (!block || block->flags == 0) {
        if (MEM_freePoolBlist(address, pool))
            return nullptr;
        return block ? &FREE_ALREADY : &NO_BLOCK;
    }
    if (!(mem.flags & MEM_SYS_NOAUTOVALIDATE) && MEM_checkBlock(pool, block) != MEM_VALID_PASS)
        return &DAMAGED;

    MEM_poison(address, block->size);
    releaseBlock(pool, block);
    return nullptr;
}

}  // namespace

void MEM_openBlocks(MEM_POOL* pool)
{
    const uint32_t total = (pool->info.length - pool->firstBlock) / UNIT * UNIT;
    pool->endOfBlocks = pool->firstBlock + total;
    writeFreeBlock(pool, pool->firstBlock, total, 0);
    writeTail(MEM_at(pool, pool->endOfBlocks - sizeof(MEM_TAIL)));
    pool->freeBlocks.add(pool->firstBlock, total);
    pool->info.free = total;
    pool->info.freeBlocks = 1;
    MEM_poison(MEM_at(pool, pool->firstBlock), total);
}

MEM_BLOCK* MEM_blockOfData(MEM_POOL* pool, const void* address)
{
    const auto place = static_cast<uint64_t>(static_cast<const char*>(address) - MEM_at(pool, 0));
    if (place < pool->firstBlock + sizeof(MEM_BLOCK) || place >= pool->info.length || place % sizeof(uint32_t))
        return nullptr;

    // The words before the address may belong to the user, so what they lead to must fit in every way.
    const MEM_OWNER owner = static_cast<const MEM_OWNER*>(address)[-1];
    if (owner.marker != MEM_MARK_OWNER || owner.block < pool->firstBlock || owner.block > place - sizeof(MEM_BLOCK) ||
        owner.block % sizeof(uint32_t))
        return nullptr;
    MEM_BLOCK* block = MEM_blockAt(pool, owner.block);
    return block->marker == MEM_MARK_HEAD && owner.block + block->offset == place ? block : nullptr;
}

void* MEM_allocMemory(const char* name, size_t size, uint32_t flags, MEM_POOL* pool)
{
    if (!(flags & MEM_ALIGN_MASK))
        flags |= pool->flags & MEM_ALIGN_MASK;
    void* address = allocateFrom(pool, size, flags);
    if (!address && pool->flags & MEM_SYS_FAILTOMAIN) {
        DEBUG_printf("MEM_allocMemory: WARNING couldn't find desired pool, retrying with default memory pool\n");
        DEBUG_printf("MEM_allocMemory: Name='%s' size=%d pool='%.32s'\n\n", name, static_cast<int>(size), pool->name);
        pool = MEM_findPoolByName(nullptr);
        address = allocateFrom(pool, size, flags);
    }
    if (!address)
        return nullptr;

    MEM_unpoison(address, size);
    if (flags & MEM_ZEROFILL)
        std::memset(address, 0, size);
    else if (pool->flags & MEM_SYS_FILL)
        std::memset(address, FILL_BYTE, size);
    return address;
}

void MEM_free(void* address)
{
    if (!mem.mutex) {
        DEBUG_printf("Freeing memory after memory manager has closed\n");
        return;
    }
    if (!DEBUG_require(address, "addr != NULL", "MEM_free(): NULL pointer passed\n"))
        return;

    // Reported only now: the log has a lock of its own, whose holder may be waiting for memory.
    const FAULT* fault = tryFree(address);
    if (fault == &DAMAGED)
        DEBUG_require(false, "(mem.flags&MEM_SYS_NOAUTOVALIDATE) || MEM_validate(addr)==MEM_VALID_PASS",
                      "MEM_free: Block has been corrupted (error=%d)\n", MEM_validate(address));
    else if (fault)
        DEBUG_fail(fault->expression, __FILE__, __LINE__, "%s", fault->message);
}

void MEM_delete(void* address)
{
    MEM_free(address);
}

MEM_BLOCK* MEM_findBlock(const void* address, bool includeBlockLists)
{
    if (!DEBUG_require(address, "addr != NULL", "MEM_findBlock(): NULL pointer passed\n"))
        return nullptr;
    MUTEX_LOCK lock(mem.mutex);
    MEM_POOL* pool = MEM_findPoolAddrFromAddr(address);
    if (!pool || (!includeBlockLists && MEM_findPoolBlist(address, pool)))
        return nullptr;
    if (MEM_BLOCK* block = MEM_blockOfData(pool, address))
        return block;
    MEM_BLOCK* block = MEM_blockAt(pool, pool->firstBlock);
    while (block && address >= reinterpret_cast<const char*>(block) + block->total)
        block = MEM_nextBlock(pool, block);
    return block && address > block ? block : nullptr;
}

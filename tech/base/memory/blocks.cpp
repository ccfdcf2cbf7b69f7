// Blocks: taking one from a pool, and giving it back.
#include <algorithm>
#include <cstring>

#include "base/debug/debug.h"
#include "base/memory/memory_local.h"
#include "base/memory/poison.h"

namespace {

constexpr uint32_t UNIT = FREE_BLOCKS::UNIT;
constexpr uint8_t FILL_BYTE = 0x2A;

constexpr uint64_t roundUp(uint64_t value, uint64_t multiple) { return (value + multiple - 1) & ~(multiple - 1); }

void writeTail(char* place) { std::memcpy(place, &MEM_MARK_TAIL, sizeof(MEM_MARK_TAIL)); }

void setFree(MEM_POOL* pool, uint32_t place, uint32_t total) { pool->freeBlocks.set(place - pool->firstBlock, total); }

/// Writes the header of a free block and ties its neighbours to it.
MEM_BLOCK* writeBlock(MEM_POOL* pool, uint32_t place, uint32_t total, uint32_t previous, uint32_t next)
{
    MEM_BLOCK* block = MEM_blockAt(pool, place);
    *block = {.marker = MEM_MARK_HEAD,
              .previous = previous,
              .next = next,
              .total = total,
              .offset = sizeof(MEM_BLOCK),
              .owner = {place, MEM_MARK_OWNER}};
    writeTail(MEM_at(pool, place + total - sizeof(MEM_MARK_TAIL)));
    if (previous)
        MEM_blockAt(pool, previous)->next = place;
    if (next)
        MEM_blockAt(pool, next)->previous = place;
    return block;
}

/// Cuts a block out of the free one at `place`: its low end, or its high end. A short rest stays with the block.
MEM_BLOCK* cutBlock(MEM_POOL* pool, uint32_t place, uint32_t needed, bool topDown)
{
    MEM_BLOCK* block = MEM_blockAt(pool, place);
    const uint32_t rest = block->total - needed;
    if (rest <= std::max(MEM_alignment(pool->flags), UNIT) + 47) {
        setFree(pool, place, 0);
        pool->info.freeBlocks--;
        return block;
    }
    const uint32_t lower = topDown ? rest : needed;
    MEM_BLOCK* upperBlock = writeBlock(pool, place + lower, block->total - lower, place, block->next);
    block->total = lower;
    writeTail(MEM_at(pool, place + lower - sizeof(MEM_MARK_TAIL)));
    setFree(pool, place, topDown ? lower : 0);
    if (topDown)
        return upperBlock;
    setFree(pool, place + lower, rest);
    return block;
}

/// Writes down what the block is used for, and returns the address of its data.
char* useBlock(MEM_POOL* pool, MEM_BLOCK* block, uint32_t size, uint32_t flags)
{
    char* data = reinterpret_cast<char*>(roundUp(reinterpret_cast<uintptr_t>(block + 1), MEM_alignment(flags)));
    block->flags = flags;
    block->size = size;
    block->offset = static_cast<uint32_t>(data - reinterpret_cast<char*>(block));
    reinterpret_cast<MEM_OWNER*>(data)[-1] = {MEM_placeOf(pool, block), MEM_MARK_OWNER};
    writeTail(data + size);
    return data;
}

void countUsed(MEM_POOL_INFO& info, const MEM_BLOCK* block)
{
    info.usedBlocks++;
    info.used += block->size;
    info.usedPhysical += block->total;
    info.free -= block->total;
    info.peak = std::max(info.peak, info.used);
    info.peakPhysical = std::max(info.peakPhysical, info.usedPhysical);
}

void* takeBlock(MEM_POOL* pool, size_t size, uint32_t flags)
{
    const uint32_t alignment = MEM_alignment(flags);
    const uint64_t needed = (size + alignment + 47) & ~uint64_t{3};  // header, padding, and the tails
    if (size > pool->info.length || needed > pool->info.length)
        return nullptr;

    const bool topDown = flags & MEM_TOPDOWN;
    const auto atLeast = static_cast<uint32_t>(needed + sizeof(MEM_BLOCK));
    const uint32_t place = topDown ? pool->freeBlocks.findHighest(atLeast) : pool->freeBlocks.findLowest(atLeast);
    if (place == FREE_BLOCKS::NONE)
        return nullptr;

    MEM_BLOCK* block =
        cutBlock(pool, pool->firstBlock + place, static_cast<uint32_t>(roundUp(needed, UNIT)), topDown);
    char* data = useBlock(pool, block, static_cast<uint32_t>(size), flags);
    countUsed(pool->info, block);
    return data;
}

/// Makes a used block free, joined with its free neighbours.
void releaseBlock(MEM_POOL* pool, MEM_BLOCK* block)
{
    pool->info.usedBlocks--;
    pool->info.used -= block->size;
    pool->info.usedPhysical -= block->total;
    pool->info.free += block->total;
    pool->info.freeBlocks++;
    block->flags = 0;

    uint32_t place = MEM_placeOf(pool, block), total = block->total, previous = block->previous, next = block->next;
    if (const MEM_BLOCK* above = MEM_blockAt(pool, next); above && above->flags == 0) {
        setFree(pool, next, 0);
        pool->info.freeBlocks--;
        total += above->total;
        next = above->next;
    }
    if (const MEM_BLOCK* below = MEM_blockAt(pool, previous); below && below->flags == 0) {
        pool->info.freeBlocks--;
        place = previous;
        total += below->total;
        previous = below->previous;
    }
    writeBlock(pool, place, total, previous, next);
    setFree(pool, place, total);
}

/// Why an address was not freed.
struct FAULT { const char *expression, *message; };
constexpr FAULT NO_POOL = {"pool", "MEM_free: Block not found in any pool\n"};
constexpr FAULT NO_BLOCK = {"owner->valid==MEM_VALID_OWNER",
                            "MEM_free: Address passed in is not a block or has been previosuly freed\n"};
constexpr FAULT FREE_ALREADY = {"block->flags", "MEM_free: Freeing previously free block\n"};
constexpr FAULT DAMAGED = {};

const FAULT* tryFree(void* address)
{
    MUTEX_LOCK lock(mem.mutex);
    MEM_POOL* pool = MEM_findPoolAddrFromAddr(address);
    if (!pool)
        return &NO_POOL;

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
    writeBlock(pool, pool->firstBlock, total, 0, 0);
    setFree(pool, pool->firstBlock, total);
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
    const auto tryPool = [&] {
        MUTEX_LOCK lock(mem.mutex);
        if (void* entry = MEM_allocPoolBlist(pool, size, flags))
            return entry;
        if (!(flags & MEM_ALIGN_MASK))
            flags |= pool->flags & MEM_ALIGN_MASK;
        return takeBlock(pool, size, flags);
    };
    void* address = tryPool();
    if (!address && pool->flags & MEM_SYS_FAILTOMAIN) {
        DEBUG_printf("MEM_allocMemory: WARNING couldn't find desired pool, retrying with default memory pool\n");
        DEBUG_printf("MEM_allocMemory: Name='%s' size=%d pool='%.32s'\n\n", name, static_cast<int>(size), pool->name);
        pool = MEM_findPoolByName(nullptr);
        address = tryPool();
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

void MEM_delete(void* address) { MEM_free(address); }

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

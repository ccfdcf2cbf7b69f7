/// What the files of the memory manager share: its record, and pools and blocks as they lie in memory.
#pragma once
#include "base/memory/freeblocks.h"
#include "base/memory/pools.h"
#include "base/threads/threads.h"

constexpr uint32_t MEM_MARK_HEAD = 0x44414548, MEM_MARK_TAIL = 0x4C494154, MEM_MARK_OWNER = 0x524E574F,
                   MEM_MARK_POOL = 0x4C4F4F50,
                   MEM_MARK_POOL_END = 0x444E4550;  ///< "HEAD", "TAIL", "OWNR", "POOL", "PEND"

/// Stands right before the user's data and leads back to the block's header.
struct MEM_OWNER {
    uint32_t block, marker;
};

/// Stands behind the user's data, wherever that ends.
struct [[gnu::packed]] MEM_TAIL {
    uint32_t marker;
};

/// The header of a block. Blocks are named by their distance from the pool's start, which keeps the header at 40 bytes;
/// 0 is none. Behind the requested bytes and at the block's very end stands a "TAIL".
struct MEM_BLOCK {
    uint32_t marker;
    uint32_t previous, next;  ///< By address; together the blocks fill the pool.
    uint32_t flags;           ///< Those of the allocation, alignment included, so never 0; a free block has 0.
    uint32_t size;            ///< As requested.
    uint32_t total;           ///< From this header to the next.
    uint32_t offset;          ///< From this header to the user's data.
    uint32_t spare;
    MEM_OWNER owner;  ///< Used when the data follows at once, without padding.
};
static_assert(sizeof(MEM_BLOCK) == 40);

struct MEM_POOL {
    uint32_t marker;
    uint32_t flags;
    MEM_POOL* next;  ///< The next older pool.
    char name[MEM_NAME_SIZE];
    uint32_t firstBlock, endOfBlocks;
    uint32_t reserve;  ///< Room beyond the configured size, which the reports leave out.
    FREE_BLOCKS freeBlocks;
    MEM_POOL_INFO info;
    MEM_POOL_BLIST* blockLists;
    uint32_t blockListCount;
    uint32_t endMarker;
};

/// The module's record.
struct MEM_STATE {
    MUTEX* mutex;  ///< Guards every pool. Null while the module is closed.
    uint32_t flags;
    MEM_POOL* mempool;  ///< The newest pool; the main pool is the last of the chain.
    void* (*systemAllocate)(size_t size);
    MEM_THREAD defaultThread;  ///< For threads that have no record of their own.
};
extern MEM_STATE mem;

constexpr size_t MEM_MAX_POOL = 0x7FFF0000;  ///< Sizes within a pool are signed 32-bit numbers.

enum MEM_VALID : int32_t {
    MEM_VALID_PASS = 0,
    MEM_VALID_NULL = 1,
    MEM_VALID_BLOCK = 3,
    MEM_VALID_HEAD = 4,
    MEM_VALID_TAIL = 5,
    MEM_VALID_PREVIOUS = 7,
    MEM_VALID_NEXT = 8,
    MEM_VALID_SIZE = 11,
    MEM_VALID_ALIGNMENT = 12,
    MEM_VALID_OWNER = 13,
    MEM_VALID_AREA = 15,
};

constexpr uint64_t MEM_roundUp(uint64_t value, uint64_t powerOfTwo)
{
    return (value + powerOfTwo - 1) & ~(powerOfTwo - 1);
}
inline char* MEM_at(MEM_POOL* pool, uint32_t place)
{
    return reinterpret_cast<char*>(pool) + place;
}
inline MEM_BLOCK* MEM_blockAt(MEM_POOL* pool, uint32_t place)
{
    return place ? reinterpret_cast<MEM_BLOCK*>(MEM_at(pool, place)) : nullptr;
}
inline uint32_t MEM_placeOf(const MEM_POOL* pool, const MEM_BLOCK* block)
{
    return static_cast<uint32_t>(reinterpret_cast<const char*>(block) - reinterpret_cast<const char*>(pool));
}
/// The block above, also null when the link is damaged: walks always end.
inline MEM_BLOCK* MEM_nextBlock(MEM_POOL* pool, const MEM_BLOCK* block)
{
    const bool sound = block->next > MEM_placeOf(pool, block) && block->next < pool->info.length;
    return sound ? MEM_blockAt(pool, block->next) : nullptr;
}
/// Reports show the low half of an address.
inline uint32_t MEM_printable(const void* address)
{
    return static_cast<uint32_t>(reinterpret_cast<uintptr_t>(address));
}

MEM_THREAD* MEM_currentThread();
void MEM_openBlocks(MEM_POOL* pool);  ///< Makes everything from the pool's first block on one free block.
MEM_BLOCK* MEM_blockOfData(MEM_POOL* pool, const void* address);  ///< Null when no block's data begins there.
MEM_VALID MEM_checkBlock(MEM_POOL* pool, const MEM_BLOCK* block);
[[noreturn]] void MEM_validateReport(int32_t code, const MEM_POOL* pool, const MEM_BLOCK* block);
MEM_POOL_BLIST* MEM_findPoolBlist(const void* address, MEM_POOL* pool);
void* MEM_allocPoolBlist(MEM_POOL* pool, size_t size, uint32_t flags);
bool MEM_freePoolBlist(void* address, MEM_POOL* pool);

// Looking a block over for damage, and the report that ends the program when some is found.
#include <cstring>
#include <iterator>

#include "base/debug/debug.h"
#include "base/memory/memory_local.h"

namespace {

// Indexed by the validation code, so the order must follow the values of MEM_VALID. A new code
// needs its text at the same position.
constexpr const char* ERROR_TEXTS[] = {
    "MEM_VALID_PASS",
    "NULL POINTER",
    "POOL NOT FOUND",
    "BLOCK NOT FOUND",
    "VALID HEAD CORRUPT",
    "VALID TAIL CORRUPT",
    "VALID OWNER CORRUPT",
    "LINK LIST CORRUPT_PREV",
    "LINK LIST CORRUPT_NEXT",
    "BLOCK OUTSIDE OF POOL",
    "BLOCK ERROR",
    "ALLOC TOO BIG",
    "INCORRECT ALIGNMENT",
    "OWNER BLOCK INCORRECT",
    "Two adjacent free memory blocks haven't been concatenated",
    "A block's allocation area doesn't fit in it's main block",
};

// Compared as bytes because the mark follows data of any size and need not be aligned.
bool hasTail(const char* place) { return std::memcmp(place, &MEM_MARK_TAIL, sizeof(MEM_MARK_TAIL)) == 0; }

// Only compares addresses and never reads `wanted`, so it can be asked about a block that is not
// one.
bool isInChain(MEM_POOL* pool, const MEM_BLOCK* wanted)
{
    const MEM_BLOCK* block = MEM_blockAt(pool, pool->firstBlock);
    while (block && block != wanted)
        block = MEM_nextBlock(pool, block);
    return block;
}

// For used blocks, after findDamage has proved that the offset lies between the header's size and
// the total. The subtraction below therefore cannot wrap, and the size checks must come before the
// tail is read.
MEM_VALID checkUse(const MEM_BLOCK* block)
{
    const char* data = reinterpret_cast<const char*>(block) + block->offset;
    if (block->size > block->total - sizeof(MEM_BLOCK))
        return MEM_VALID_SIZE;
    // Added in 64 bits, since a damaged size could make a 32-bit sum wrap and seem to fit.
    if (uint64_t{block->offset} + block->size + sizeof(MEM_MARK_TAIL) > block->total)
        return MEM_VALID_AREA;
    if (reinterpret_cast<uintptr_t>(data) % MEM_alignment(block->flags))
        return MEM_VALID_ALIGNMENT;
    return hasTail(data + block->size) ? MEM_VALID_PASS : MEM_VALID_TAIL;
}

// The order matters: each check makes sure of what the next ones read. Links are compared with the
// pool's bounds or the block's own place before they are followed.
MEM_VALID findDamage(MEM_POOL* pool, const MEM_BLOCK* block)
{
    if (block->marker != MEM_MARK_HEAD)
        return MEM_VALID_HEAD;

    const uint32_t place = MEM_placeOf(pool, block);
    const bool isLast = block->next == 0;
    // Blocks lie without gaps: one at place 256 with a total of 128 must name 384 as the next. The
    // last block only has to end within the pool.
    if (isLast ? uint64_t{place} + block->total > pool->info.length : place + block->total != block->next)
        return MEM_VALID_NEXT;
    if (!isLast && (block->next >= pool->info.length || MEM_blockAt(pool, block->next)->previous != place))
        return MEM_VALID_NEXT;
    const bool isFirst = place == pool->firstBlock;
    if (isFirst ? block->previous != 0 : block->previous >= place || MEM_blockAt(pool, block->previous)->next != place)
        return MEM_VALID_PREVIOUS;

    if (block->offset < sizeof(MEM_BLOCK) || block->offset >= block->total)
        return MEM_VALID_OWNER;
    const char* bytes = reinterpret_cast<const char*>(block);
    // The owner record lies directly before the data and holds the place of its block. The offset
    // check above keeps this read inside the block.
    if (reinterpret_cast<const MEM_OWNER*>(bytes + block->offset)[-1].block != place)
        return MEM_VALID_OWNER;
    if (block->flags)
        return checkUse(block);
    // A free block has its mark at its very end, a used one right behind its data.
    return hasTail(bytes + block->total - sizeof(MEM_MARK_TAIL)) ? MEM_VALID_PASS : MEM_VALID_TAIL;
}

}  // namespace

// The callers here hold mem.mutex, which the walk along the links needs.
MEM_VALID MEM_checkBlock(MEM_POOL* pool, const MEM_BLOCK* block)
{
    // Neighbours that know a block prove that it is in the chain; only a damaged one needs the long way.
    const MEM_VALID damage = findDamage(pool, block);
    return damage == MEM_VALID_PASS || isInChain(pool, block) ? damage : MEM_VALID_BLOCK;
}

int32_t MEM_validate(const void* address)
{
    if (!address)
        return MEM_VALID_NULL;
    MEM_POOL* pool = nullptr;
    MEM_BLOCK* block = nullptr;
    MEM_VALID code = MEM_VALID_PASS;
    {
        MUTEX_LOCK lock(mem.mutex);
        pool = MEM_findPoolAddrFromAddr(address);
        block = MEM_findBlock(address, false);
        if (block)
            code = MEM_checkBlock(pool, block);
    }
    // The lock is released by now, as the report writes to the log.
    if (code != MEM_VALID_PASS)
        MEM_validateReport(code, pool, block);
    return code;
}

void MEM_validateReport(int32_t code, const MEM_POOL* pool, const MEM_BLOCK* block)
{
    constexpr const char* LINE = "**-------------------------------------**\n";
    DEBUG_printf("%s", LINE);
    DEBUG_printf("MEM Validate Failure\n\n");
    // The precision stops the print at 32 characters, for a full name has no terminator.
    if (pool)
        DEBUG_printf("     Pool : 0x%x - %.32s\n", MEM_printable(pool), pool->name);
    else
        DEBUG_printf("     Pool : NULL\n");
    if (block)
        DEBUG_printf("     Block: 0x%x\n", MEM_printable(block));
    else
        DEBUG_printf("     Block: NULL\n");
    if (code >= 0 && code < static_cast<int32_t>(std::size(ERROR_TEXTS)))
        DEBUG_printf("     Error: %s\n", ERROR_TEXTS[code]);
    else
        DEBUG_printf("     Error: %d\n", code);
    DEBUG_printf("\n%s\n", LINE);
    DEBUG_abortPrintf("MEM Validate Failure: pool 0x%x, block 0x%x, error %d\n", MEM_printable(pool),
                      MEM_printable(block), code);
}

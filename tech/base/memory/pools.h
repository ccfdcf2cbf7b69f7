/// Named pools: regions of memory with an allocator of their own. A thread allocates from its current pool; a stretch
/// of code is directed into another one with MEM_poolPushSet(name) ... MEM_poolPop(), or a MEM_POOL_SCOPE.
/// A pool's owner allocates a block, makes the pool over it, and later destroys the pool and frees the block.
#pragma once
#include "base/memory/memory.h"

constexpr uint32_t MEM_SYS_FILL = 0x20000, MEM_SYS_BESTFIT = 0x40000, MEM_SYS_FAILTOMAIN = 0x80000,
                   MEM_POOL_INPOOL = 0x800000;  ///< Pool flags, beside the alignment.

/// A block list that serves a pool's requests of certain sizes. The caller keeps the table for the pool's life.
struct MEM_POOL_BLIST {
    const char* name;
    uint32_t smallest, largest;
    uint32_t entries, expansion;
    struct BLOCKLIST* list;
    uint32_t counters[2];
};

struct MEM_POOL_INFO {
    uint32_t length, free;
    uint32_t used, usedPhysical;          ///< As requested, and with headers and padding.
    uint32_t subPools, subPoolsPhysical;  ///< Given to pools inside this one.
    uint32_t usedBlocks, freeBlocks;
    uint32_t peak, peakPhysical;
};
struct MEM_INFO {
    uint32_t total, free, used, usedPhysical, pools, usedBlocks, freeBlocks;
};

/// The room that a configured budget stands for: budgets were cut for records with 32-bit pointers.
constexpr size_t MEM_roomFor(size_t budget)
{
    return 2 * budget;
}

MEM_POOL* MEM_poolCreate(void* memory, size_t length, uint32_t flags, const char* name);
bool MEM_poolAddBlist(MEM_POOL_BLIST* table, const char* poolName, uint32_t count);
bool MEM_poolDestroy(const char* name);
bool MEM_freePool(const char* name);
void MEM_freePoolFromAddr(MEM_POOL* pool);
MEM_POOL* MEM_findPoolByName(const char* name);  ///< Null is the main pool.

bool MEM_poolSet(const char* name);
bool MEM_poolPush();  ///< Also makes the newest pool current.
bool MEM_poolPushSet(const char* name);
bool MEM_poolPop();
MEM_POOL* MEM_poolGetCurrent();
const char* MEM_poolGetName();  ///< 32 characters at most, perhaps without a terminator.

/// Directs this thread's allocations into a pool until the end of the block.
class MEM_POOL_SCOPE
{
public:
    explicit MEM_POOL_SCOPE(const char* name) : m_pushed(MEM_poolPushSet(name)) {}
    ~MEM_POOL_SCOPE()
    {
        if (m_pushed)
            MEM_poolPop();
    }
    MEM_POOL_SCOPE(const MEM_POOL_SCOPE&) = delete;
    MEM_POOL_SCOPE& operator=(const MEM_POOL_SCOPE&) = delete;

private:
    bool m_pushed;
};

uint32_t MEM_poolLargestFree(const char* name);
bool MEM_availPool(const char* name, MEM_POOL_INFO* info);
void MEM_avail(MEM_INFO* info);
void MEM_dumpAll(uint32_t flags);
constexpr uint32_t MEM_DUMP_DETAILS = 1, MEM_DUMP_SORTED = 2;  ///< Several lines a block; by size.
constexpr uint32_t MEM_DUMP_DAMAGED = 4;  ///< A damaged block is named in the list, and does not end the program.
constexpr uint32_t MEM_DUMP_NO_BLOCKS = 8;
void MEM_dumpPool(const char* name, uint32_t flags = 0);
/// Lists the largest used blocks of a pool, or of each for null. Blocks keep no group: the name is only shown.
void MEM_dumpGroup(const char* group, const char* poolName, uint32_t flags);
/// Writes a line for every block to `fileName`.csv, or with a file for each pool to `fileName`_`pool`.csv.
void MEM_dumpCsv(const char* fileName, const char* poolName, bool filePerPool);

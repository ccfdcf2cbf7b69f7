// Figures and reports. Everything is copied under the lock and written after it: the log and the files have locks of
// their own, whose holders may be waiting for memory.
#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <span>
#include <utility>

#include "base/debug/debug.h"
#include "base/files/files.h"
#include "base/memory/memory_local.h"
#include "base/strings/strings.h"

namespace {

constexpr const char* DASHES =
    "-----------------------------------------------------------------------------------------\n";
// The index is the alignment part of a flags word, so there must be an entry for every value that
// MEM_ALIGN_MASK lets through. From entry 1 on, entry n is 2 to the power n + 1: entry 3 is 16.
constexpr const char* ALIGNMENTS[] = {"Default", "4",    "8",    "16",   "32",   "64",    "128",   "256",
                                      "512",     "1024", "2048", "4096", "8192", "16384", "32768", "65536"};
constexpr struct {
    uint32_t flag;
    const char* name;
} FLAG_NAMES[] = {
    {0x10000, "MEM_SYS_OPEN"},
    {MEM_SYS_FILL, "MEM_SYS_FILL"},
    {MEM_SYS_BESTFIT, "MEM_SYS_BESTFIT"},
    {MEM_SYS_FAILTOMAIN, "MEM_SYS_FAILTOMAIN"},
};

// A copy of what a report needs from a block's header, so that nothing has to read the pool once
// the lock is gone. The addresses are in the form MEM_printable gives, and a neighbour that does
// not exist is 0.
struct BLOCK_ROW {
    uint32_t address, total, size, flags;
    uint32_t offset, previous, next;
    MEM_VALID damage;
};

// The rows come from std::malloc, which the default deleter of unique_ptr, a delete[], must not be
// given.
struct C_HEAP_DELETER {
    void operator()(void* memory) const { std::free(memory); }
};

double megabytes(uint32_t bytes)
{
    return bytes / 1048576.0;
}

const char* alignmentName(uint32_t flags)
{
    return ALIGNMENTS[flags & MEM_ALIGN_MASK];
}

/// The main pool has more memory than was configured, and reports do not show it.
MEM_POOL_INFO infoOf(const MEM_POOL* pool)
{
    MEM_POOL_INFO info = pool->info;
    info.length -= pool->reserve;
    // The free figure must not reach into the reserve just taken off. With a length of 1000 and
    // 950 in physical use, a free figure of 150 becomes 50. The inner min keeps the subtraction
    // from going below zero when more than the length is in use.
    info.free = std::min(info.free, info.length - std::min(info.length, info.usedPhysical));
    return info;
}

/// Calls `report` with the name of every pool, from the newest; the main pool's is empty.
template<class REPORT>
void forEachPool(REPORT report)
{
    // Each turn walks from the head again, so no pool pointer is kept while the lock is released.
    for (int index = 0;; ++index) {
        // One byte longer than a pool's name and zeroed, since a name that fills all of
        // MEM_NAME_SIZE has no terminator of its own.
        char name[MEM_NAME_SIZE + 1] = {};
        {
            MUTEX_LOCK lock(mem.mutex);
            const MEM_POOL* pool = mem.mempool;
            for (int i = 0; pool && i < index; ++i)
                pool = pool->next;
            if (!pool)
                return;
            std::copy_n(pool->name, MEM_NAME_SIZE, name);
        }
        // Called without the lock, so a report can take the mutex itself, as BLOCK_ROWS does, and
        // write to the log.
        report(name);
    }
}

/// The blocks of a pool in the C library's memory, since the pool itself must not change and may be full.
class BLOCK_ROWS
{
public:
    /// They end at a damaged one, which ends the program, too, unless it may be named.
    explicit BLOCK_ROWS(const char* poolName, bool mayBeDamaged = false);
    // The span points into this object and must not outlive it. It is empty when the pool is
    // unknown or the C library has no memory.
    std::span<BLOCK_ROW> rows() const { return {m_rows.get(), m_count}; }

private:
    std::unique_ptr<BLOCK_ROW[], C_HEAP_DELETER> m_rows;
    size_t m_count = 0;
};

BLOCK_ROWS::BLOCK_ROWS(const char* poolName, bool mayBeDamaged)
{
    // These three live outside the locked scope because the damage is reported after it, by pool
    // and block.
    MEM_VALID damage = MEM_VALID_PASS;
    MEM_POOL* pool = nullptr;
    MEM_BLOCK* block = nullptr;
    {
        MUTEX_LOCK lock(mem.mutex);
        pool = MEM_findPoolByName(poolName);
        if (!pool)
            return;
        // The pool's own count of its blocks sizes the array and bounds the walk, so a chain that
        // a damaged link has bent into a ring still ends and cannot overrun the rows.
        const size_t limit = pool->info.usedBlocks + pool->info.freeBlocks;
        // If this fails, the loop below does not start and the object stays without rows.
        m_rows.reset(static_cast<BLOCK_ROW*>(std::malloc(limit * sizeof(BLOCK_ROW))));
        // Links are places within the pool, and place 0 means that there is no neighbour, so it
        // must not become an address.
        const auto addressAt = [=](uint32_t place) { return place ? MEM_printable(MEM_at(pool, place)) : 0; };
        for (block = MEM_blockAt(pool, pool->firstBlock); m_rows && block && m_count < limit;
             block = MEM_nextBlock(pool, block))
        {
            damage = MEM_checkBlock(pool, block);
            // Leaves before the row is stored, with `block` still on the damaged one for the
            // report below.
            if (damage != MEM_VALID_PASS && !mayBeDamaged)
                break;
            const uint32_t address = MEM_printable(reinterpret_cast<char*>(block) + block->offset);
            m_rows[m_count++] = {address,
                                 block->total,
                                 block->size,
                                 block->flags,
                                 block->offset,
                                 addressAt(block->previous),
                                 addressAt(block->next),
                                 damage};
            // The damaged block has its row, as the last one. Its link to the next block cannot be
            // relied on to go further.
            if (damage != MEM_VALID_PASS)
                break;
        }
    }
    if (damage != MEM_VALID_PASS && !mayBeDamaged)
        MEM_validateReport(damage, pool, block);
}

void writeLine(BFILE* file, const char* format, ...) PRINTF_LIKE(2, 3);
void writeLine(BFILE* file, const char* format, ...)
{
    // A line and its terminator must fit here. The longest row of writePool, with two numbers of
    // eleven characters, takes 57.
    char line[128];
    va_list arguments;
    va_start(arguments, format);
    STRING_vsnprintfList(line, sizeof(line), format, arguments);
    va_end(arguments);
    FILE_write(file, line, static_cast<uint32_t>(std::strlen(line)));
}

void writePool(BFILE* file, const char* poolName)
{
    // The constructor copies all rows before the first write. Without the second argument, a
    // damaged block ends the program instead of appearing in the file.
    const BLOCK_ROWS blocks(poolName);
    writeLine(file, "Address,Name,Size,Used size,Valid,Flags,Group\n");
    for (const BLOCK_ROW& row : blocks.rows()) {
        // Flags of zero mark a free block, which has only a total to show. For a used one the
        // total comes first and the size of its data second.
        if (row.flags)
            writeLine(file, "0x%08x, ,%d,%d,-?-,0x%08x,none\n", row.address, row.total, row.size, row.flags);
        else
            writeLine(file, "0x%08x,FREE MEMORY,%d,0,OK,0,none\n", row.address, row.total);
    }
}

/// In the order of their addresses.
std::span<BLOCK_ROW> findLargest(std::span<BLOCK_ROW> rows)
{
    constexpr size_t MOST = 100;
    // A damaged block stays in the list even if its flags read as zero, for its header may be
    // wrong.
    const auto isUsed = [](const BLOCK_ROW& row) { return row.flags || row.damage != MEM_VALID_PASS; };
    // The partition moves the wanted rows to the front and returns the rest, whose beginning is
    // therefore the end of what is kept.
    rows = {rows.begin(), std::ranges::partition(rows, isUsed).begin()};
    // Smaller ranks come first: false sorts before true, which puts a damaged row ahead of all
    // sound ones and so within the limit. Inverting the bits turns the order of sizes round, as
    // ~64 is less than ~16, so the larger block wins.
    const auto rank = [](const BLOCK_ROW& row) { return std::pair(row.damage == MEM_VALID_PASS, ~row.size); };
    const size_t count = std::min(MOST, rows.size());
    std::ranges::partial_sort(rows, rows.begin() + count, {}, rank);
    rows = rows.first(count);
    std::ranges::sort(rows, {}, &BLOCK_ROW::address);
    return rows;
}

void logBlock(const BLOCK_ROW& row, const char* poolName, uint32_t flags)
{
    // The other figures of a damaged header may be nonsense, so only the code is printed.
    if (row.damage != MEM_VALID_PASS) {
        DEBUG_printf("           CORRUPT BLOCK! (code=%d)\n", row.damage);
        return;
    }
    if (!(flags & MEM_DUMP_DETAILS)) {
        DEBUG_printf("           %-10d %-10d Align = %-7s:  %s  (pool: %s) \n", row.size, row.total,
                     alignmentName(row.flags), "", poolName);
        return;
    }
    DEBUG_printf("           Name: %s  (pool: %s) \n", "", poolName);
    DEBUG_printf("           Size: %d, Physical %d\n", row.size, row.total);
    // The offset leads from the header to the data, so taking it off gives the header: data at
    // 0x1040 with an offset of 64 belongs to a block at 0x1000.
    DEBUG_printf("           Block Base: 0x%.8x, Offset: %d (addr should be 0x%.8x)\n", row.address - row.offset, row.offset,
                 row.address);
    DEBUG_printf("           Prev Block: 0x%.8x, Next Block: 0x%.8x\n", row.previous, row.next);
    DEBUG_printf("           Prev Free: 0x%.8x, Next Free: 0x%.8x\n", 0, 0);  // only free blocks have these
    DEBUG_printf("           Flags: 0x%.8x\n", row.flags);
    DEBUG_printf("           Align: %s\n\n", alignmentName(row.flags));
}

// Gives "mem.csv" for "mem" and an empty pool name, and "mem_Sound.csv" for "mem" and "Sound". An
// existing file of that name is replaced. The caller closes the file and must expect null, when
// the name cannot be built or the file cannot be opened.
BFILE* makeFile(const char* fileName, const char* poolName)
{
    char fullName[FILE_MAX_FILENAME];
    const char* separator = *poolName ? "_" : "";
    if (STRING_vsnprintf(fullName, sizeof(fullName), "%s%s%s.csv", fileName, separator, poolName) < 0)
        return nullptr;
    if (FILE_exists(fullName))
        FILE_delete(fullName);
    BFILE* const file = FILE_open(fullName, FILEFLAG_WRITE | FILEFLAG_IGNOREASSERTS);
    if (!file)
        DEBUG_printf("The memory report '%s' cannot be written\n", fullName);
    return file;
}

}  // namespace

// Returns 0 for a null name and for an unknown pool alike. The figure is the raw one, without the
// correction that infoOf makes for the reserve.
uint32_t MEM_poolLargestFree(const char* name)
{
    if (!DEBUG_require(name, "name != NULL", "MEM_poolLargestFree(): NULL addr passed\n"))
        return 0;
    MUTEX_LOCK lock(mem.mutex);
    const MEM_POOL* pool = MEM_findPoolByName(name);
    return pool ? pool->freeBlocks.largest() : 0;
}

// On failure `info` stays as it was. The message about an unknown pool is printed after the locked
// scope has ended.
bool MEM_availPool(const char* name, MEM_POOL_INFO* info)
{
    if (!DEBUG_require(info, "poolInfo") || !DEBUG_require(name, "pool_name"))
        return false;
    {
        MUTEX_LOCK lock(mem.mutex);
        if (const MEM_POOL* pool = MEM_findPoolByName(name)) {
            *info = infoOf(pool);
            return true;
        }
    }
    DEBUG_printf("MEM_availPool: Unrecognised memory pool '%s'\n", name);
    return false;
}

void MEM_avail(MEM_INFO* info)
{
    if (!DEBUG_require(info, "memInfo"))
        return;
    *info = {};
    // Held over the whole loop, so the sums describe a single moment.
    MUTEX_LOCK lock(mem.mutex);
    for (const MEM_POOL* pool = mem.mempool; pool; pool = pool->next) {
        // The outer pool counts the memory of an inner one as used.
        const MEM_POOL_INFO figures = infoOf(pool);
        // Say an outer pool of 1000 has 400 used, 300 of them for an inner pool with 100 used. The
        // inner one adds 0 to the total and 100 - 300 to the used bytes, which makes 1000 and 200.
        // That unsigned difference may wrap round, and the sum is right again once the outer pool
        // is in it.
        const uint32_t inner = pool->flags & MEM_POOL_INPOOL ? figures.length : 0;
        info->total += figures.length - inner;
        info->free += figures.free;
        info->used += figures.used - inner;
        info->usedPhysical += figures.usedPhysical - inner;
        info->pools++;
        info->usedBlocks += figures.usedBlocks;
        info->freeBlocks += figures.freeBlocks;
    }
}

void MEM_dumpAll(uint32_t flags)
{
    MEM_INFO info;
    MEM_avail(&info);
    DEBUG_printf("\n\n%s", DASHES);
    DEBUG_printf("MEM Info\n\n");
    DEBUG_printf("   Total Memory    = %d (%.2fMb)\n", info.total, megabytes(info.total));
    DEBUG_printf("   Total Allocated = %d (%.2fMb), (using %d (%.2fMb) bytes of physical memory)\n", info.used,
                 megabytes(info.used), info.usedPhysical, megabytes(info.usedPhysical));
    DEBUG_printf("   Total Free      = %d (%.2fMb)\n\n", info.free, megabytes(info.free));
    DEBUG_printf("   NB: If you create a pool with a memory block from another pool the values above will\n");
    DEBUG_printf("       seem to be slightly inaccurate, this is ok.\n\n");
    DEBUG_printf("   Num Pools       = %d\n", info.pools);
    DEBUG_printf("   Num Blocks      = %d\n", info.usedBlocks);
    DEBUG_printf("   Num Free Blocks = %d\n", info.freeBlocks);
    if (mem.flags & ~MEM_ALIGN_MASK) {
        DEBUG_printf("\n   System flags    = ");
        // Empty before the first name and a bar afterwards, which gives
        // "MEM_SYS_FILL|MEM_SYS_BESTFIT" without a bar at either end.
        const char* separator = "";
        for (const auto& [flag, name] : FLAG_NAMES) {
            if (mem.flags & flag) {
                DEBUG_printf("%s%s", separator, name);
                separator = "|";
            }
        }
        DEBUG_printf("\n");
    }
    DEBUG_printf("   Alignment       = %s\n", alignmentName(mem.flags));
    if (flags & 1) {
        DEBUG_printf("   mempool         = 0x%08x\n", MEM_printable(mem.mempool));
        DEBUG_printf("   mutex           = 0x%08x\n", MEM_printable(mem.mutex));
    }
    // The flags of this call are not handed on: with 0 each pool lists its blocks, one line for
    // each.
    forEachPool([](const char* name) { MEM_dumpPool(name, 0); });
    DEBUG_printf("%s", DASHES);
}

void MEM_dumpGroup(const char* group, const char* poolName, uint32_t flags)
{
    DEBUG_printf("\n      Group: %s\n", *group ? group : "'Default'");
    DEBUG_printf("\n          Size       Physical   Name\n\n");
    uint32_t size = 0, physical = 0;
    forEachPool([&](const char* name) {
        // A null name takes every pool. Unlike in MEM_dumpCsv, upper and lower case must match.
        if (poolName && std::strcmp(name, poolName) != 0)
            return;
        // With MEM_DUMP_DAMAGED a damaged block becomes a row of the listing; without it, the
        // program ends here.
        const BLOCK_ROWS blocks(name, flags & MEM_DUMP_DAMAGED);
        const std::span<BLOCK_ROW> rows = findLargest(blocks.rows());
        // The choice of the largest is already made, so this only changes their order, to rising
        // size.
        if (flags & MEM_DUMP_SORTED)
            std::ranges::sort(rows, {}, &BLOCK_ROW::size);
        for (const BLOCK_ROW& row : rows) {
            logBlock(row, *name ? name : "default", flags);
            // Only listed rows are added up. A pool with more used blocks than findLargest keeps
            // therefore shows less here than in its own figures.
            size += row.size;
            physical += row.total;
        }
    });
    DEBUG_printf("\n          ---------- ----------\n");
    DEBUG_printf("           %-10d %-10d\n", size, physical);
    DEBUG_printf("          ---------- ----------\n");
}

void MEM_dumpPool(const char* name, uint32_t dumpFlags)
{
    const MEM_POOL* pool = MEM_findPoolByName(name);
    MEM_POOL_INFO info;
    if (!pool || !MEM_availPool(name, &info)) {
        DEBUG_printf("       Pool not found.\n");
        return;
    }
    // The largest free block may include memory of the reserve, so it is held to the corrected
    // free figure: 600 against 500 free is shown as 500.
    const uint32_t flags = pool->flags, largest = std::min(info.free, MEM_poolLargestFree(name));
    DEBUG_printf("\n   Memory Pool: '%s' 0x%08x \n\n", *name ? name : "default", MEM_printable(pool));
    DEBUG_printf("      Size:       %d (%.2fMb)\n", info.length, megabytes(info.length));
    DEBUG_printf("      Allocated:  %d (%.2fMb), (using %d (%.2fMb) bytes of physical memory)\n", info.used,
                 megabytes(info.used), info.usedPhysical, megabytes(info.usedPhysical));
    if (info.subPoolsPhysical)
        DEBUG_printf("                  %d (%.2fMb) of memory as sub pools\n", info.subPoolsPhysical,
                     megabytes(info.subPoolsPhysical));
    DEBUG_printf("      Free:       %d (%.2fMb)\n\n", info.free, megabytes(info.free));
    DEBUG_printf("      Num Blocks: %d\n", info.usedBlocks);
    DEBUG_printf("      Num Free:   %d\n", info.freeBlocks);
    DEBUG_printf("      Flags:      0x%x\n", flags);
    DEBUG_printf("      LargestFree %d (%.2fMB)\n", largest, megabytes(largest));
    DEBUG_printf("      Alloc Peak  %d (%.2fMB)\n", info.peak, megabytes(info.peak));
    DEBUG_printf("      Alloc Peak  %d (%.2fMB) (physical)\n", info.peakPhysical, megabytes(info.peakPhysical));
    DEBUG_printf("      Alignment:  %s\n", alignmentName(flags));
    if (!(dumpFlags & MEM_DUMP_NO_BLOCKS))
        MEM_dumpGroup("", name, dumpFlags);
}

void MEM_dumpCsv(const char* fileName, const char* poolName, bool filePerPool)
{
    // The shared file is opened once before the pools and closed once after them. With a file for
    // each pool, opening and closing happen inside the loop instead.
    BFILE* file = filePerPool ? nullptr : makeFile(fileName, "");
    forEachPool([&](const char* name) {
        if (poolName && STRING_compareNoCase(name, poolName) != 0)
            return;
        BFILE* target = filePerPool ? makeFile(fileName, name) : file;
        // Leaves only the lambda: when one pool's file cannot be made, the next pool still gets
        // its turn.
        if (!target)
            return;
        writePool(target, name);
        if (filePerPool)
            FILE_close(target);
    });
    if (file)
        FILE_close(file);
}

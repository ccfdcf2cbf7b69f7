/*
 * Hands out fixed-size entries from a chain of blocks, whose addresses stay the same until they
 * are freed. The first block lies behind the list's own header, and tryAlloc links a new one when
 * all are full. A bit per entry tells whether it is taken; takeEntry and releaseEntry change that
 * bit, the block's `used` count and the poisoning together, and everything else relies on the
 * three agreeing. Most operations take the list's mutex, if it has one. BLOCKLIST_init and
 * BLOCKLIST_destroy do not, so they must come before and after all other use.
 */
#include "base/containers/blocklist.h"

#include <algorithm>
#include <bit>
#include <cstring>

#include "base/debug/debug.h"
#include "base/memory/poison.h"
#include "base/memory/pools.h"
#include "base/threads/threads.h"

struct BLOCKLIST {
    /// A run of entries. The first one is part of the list, expansions are allocated.
    struct BLOCK {
        BLOCK* next;
        char* entries;
        uint64_t* usedBits;  ///< Behind the entries, a bit for each.
        // `used` equals the number of bits set in usedBits, so a full or empty block is known
        // without a scan.
        int32_t capacity, used;
        int32_t lastFreed;  ///< The next to be taken, or -1.
    };
    BLOCK first;
    const char* name;
    MUTEX* mutex;    ///< Null for a list of one thread.
    // Fixed when the list is made, so later growth does not depend on the pool that is current at
    // that moment.
    MEM_POOL* pool;  ///< Where the list grows.
    int32_t entrySize, expansion;
    uint32_t usedFlag, flags;
    int32_t walks;  ///< Calls of BLOCKLIST_apply in progress: they still need the blocks that empty meanwhile.
    bool allocated;
};
// The entries of a static list begin BLOCKLIST_HEADER_SIZE bytes into the memory; a larger struct
// would overlap the first of them.
static_assert(sizeof(BLOCKLIST) <= BLOCKLIST_HEADER_SIZE);

namespace {

using BLOCK = BLOCKLIST::BLOCK;
constexpr int32_t WORD_BITS = 64;

/// The entry that begins at an address, if any.
struct PLACE {
    BLOCK* block;
    int32_t index;
};

size_t entriesOffset(uint32_t flags)
{
    return std::max<size_t>(BLOCKLIST_HEADER_SIZE, MEM_alignment(flags));
}

// BLOCKLIST_memorySize counts the plain header, which is exchanged here for the real offset. With
// an offset of 128, 10 entries of 12 bytes take 128 + 120 + 8 = 256 bytes, the last 8 for the
// bits.
size_t blockSize(int32_t entries, int32_t entrySize, uint32_t flags)
{
    return entriesOffset(flags) + BLOCKLIST_memorySize(entries, entrySize) - BLOCKLIST_HEADER_SIZE;
}

char* entryAt(const BLOCKLIST* list, const BLOCK& block, int32_t index)
{
    return block.entries + static_cast<size_t>(index) * list->entrySize;
}

bool isUsed(const BLOCK& block, int32_t index)
{
    return block.usedBits[index / WORD_BITS] >> index % WORD_BITS & 1;
}

// Toggles, so the caller must know the state beforehand: a second call for the same entry would
// undo the first.
void flipUsed(BLOCK& block, int32_t index)
{
    block.usedBits[index / WORD_BITS] ^= uint64_t{1} << index % WORD_BITS;
}

/// Owners of lists with a used flag may look at the first word of a free entry, but no further.
void poisonEntry(const BLOCKLIST* list, char* entry)
{
    // With a used flag an entry needs at least four bytes, because its first word is written here
    // and in takeEntry.
    const int32_t readable = list->usedFlag ? sizeof(uint32_t) : 0;
    MEM_poison(entry + readable, list->entrySize - readable);
}

// Expects `list` to hold its entry size and used flag already. For an expansion, `block` itself
// lies at the start of `memory`, and `offset` keeps the entries clear of it.
void openBlock(const BLOCKLIST* list, BLOCK& block, void* memory, int32_t entries, size_t offset)
{
    block = {.entries = static_cast<char*>(memory) + offset, .capacity = entries, .lastFreed = -1};
    const size_t entryBytes = BLOCKLIST_entryBytes(entries, list->entrySize);
    block.usedBits = reinterpret_cast<uint64_t*>(block.entries + entryBytes);
    // Expansions are allocated without MEM_ZEROFILL, so the bits must be cleared here, and
    // likewise the flag word of each entry below.
    std::memset(block.usedBits, 0, BLOCKLIST_bitWords(entries) * sizeof(uint64_t));
    for (int32_t i = 0; i < entries; ++i) {
        if (list->usedFlag)
            std::memset(entryAt(list, block, i), 0, sizeof(uint32_t));
        poisonEntry(list, entryAt(list, block, i));
    }
}

// Null when the list may not grow or memory has run out. The new block is not linked yet; that is
// left to the caller.
BLOCK* makeExpansion(BLOCKLIST* list)
{
    if (list->expansion == 0)
        return nullptr;
    const size_t size = blockSize(list->expansion, list->entrySize, list->flags);
    const uint32_t alignment = list->flags & MEM_ALIGN_MASK;
    void* memory = list->pool ? MEM_allocMemory(list->name, size, alignment, list->pool)
                              : MEM_doAllocPool(size, alignment, nullptr);
    if (!memory)
        return nullptr;
    auto* block = static_cast<BLOCK*>(memory);
    openBlock(list, *block, memory, list->expansion, entriesOffset(list->flags));
    return block;
}

/// The first used entry from an index on; the capacity or more when there is none.
int32_t nextUsed(const BLOCK& block, int32_t index)
{
    // The shift drops the bits below `index`, so the zeros counted are the distance to go. With
    // entries 3 and 70 used and a start at 4, the rest of word 0 is empty, the index moves to 64,
    // and bit 6 of word 1 gives 70.
    while (index < block.capacity) {
        if (const uint64_t rest = block.usedBits[index / WORD_BITS] >> index % WORD_BITS)
            return index + std::countr_zero(rest);
        index = (index / WORD_BITS + 1) * WORD_BITS;
    }
    return index;
}

// Needs a block with a free entry, or the loop would run past the bit words. Spare bits behind the
// capacity are zero too, but a free entry has a lower index and is met first. With word 0 full and
// three low bits set in word 1 the result is 64 + 3 = 67.
int32_t lowestFree(const BLOCK& block)
{
    int32_t word = 0;
    while (block.usedBits[word] == ~uint64_t{0})
        ++word;
    return word * WORD_BITS + std::countr_one(block.usedBits[word]);
}

void* takeEntry(BLOCKLIST* list, BLOCK& block)
{
    // Every take forgets lastFreed, so it can never name an entry that is in use. After that the
    // lowest free entry is searched for until the next release.
    const int32_t index = block.lastFreed >= 0 ? block.lastFreed : lowestFree(block);
    block.lastFreed = -1;
    block.used++;
    flipUsed(block, index);
    char* entry = entryAt(list, block, index);
    MEM_unpoison(entry, list->entrySize);
    // For the owner's benefit only: the list itself goes by its bits, so a changed first word does
    // not free an entry.
    if (list->usedFlag)
        std::memcpy(entry, &list->usedFlag, sizeof(list->usedFlag));
    return entry;
}

PLACE findEntry(BLOCKLIST* list, const void* address)
{
    for (BLOCK* block = &list->first; block; block = block->next) {
        // An address below the entries wraps to a huge unsigned distance, so one comparison checks
        // both ends. With entries of 16 bytes, distance 48 is index 3, while 40 points into the
        // middle of an entry and yields a null block.
        const auto distance = static_cast<size_t>(static_cast<const char*>(address) - block->entries);
        if (distance < static_cast<size_t>(block->capacity) * list->entrySize)
            return {distance % list->entrySize ? nullptr : block, static_cast<int32_t>(distance / list->entrySize)};
    }
    return {};
}

// Starts behind the first block, which is part of the list and must not be freed by itself. During
// a walk it does nothing, since findUsed still holds a pointer to its block.
void releaseEmptyExpansions(BLOCKLIST* list)
{
    if (list->walks || list->flags & BLOCKLIST_KEEP_ALL)
        return;
    // `link` is the pointer that leads to the block, so unlinking needs no predecessor, and after
    // it `link` already leads to the next one.
    for (BLOCK** link = &list->first.next; BLOCK* block = *link;) {
        if (block->used) {
            link = &block->next;
            continue;
        }
        *link = block->next;
        MEM_free(block);
    }
}

// Carries the result out of releaseEntry, so that BLOCKLIST_free can report it once the mutex is
// released.
enum class RELEASE { Done, NotInList, FreeAlready };

RELEASE releaseEntry(BLOCKLIST* list, void* entry)
{
    MUTEX_LOCK lock(list->mutex);
    const auto [block, index] = findEntry(list, entry);
    if (!block)
        return RELEASE::NotInList;
    if (!isUsed(*block, index))
        return RELEASE::FreeAlready;

    if (list->usedFlag)
        std::memset(entry, 0, sizeof(uint32_t));
    poisonEntry(list, static_cast<char*>(entry));
    flipUsed(*block, index);
    // The entry freed last is the next one taken from this block, so a stale pointer to it may
    // soon meet a new record.
    block->lastFreed = index;
    // The call may free `block` itself; it must not be touched afterwards.
    if (--block->used == 0 && block != &list->first)
        releaseEmptyExpansions(list);
    return RELEASE::Done;
}

/// Calls `visit` for the used entries in order until it answers true; returns that entry.
template<class VISIT>
void* findUsed(const BLOCKLIST* list, VISIT visit)
{
    // The bits are read anew at each step, so `visit` may release the entry it is given. Entries
    // taken meanwhile at a later place are visited as well.
    for (const BLOCK* block = &list->first; block; block = block->next) {
        for (int32_t i = nextUsed(*block, 0); i < block->capacity; i = nextUsed(*block, i + 1)) {
            if (visit(entryAt(list, *block, i)))
                return entryAt(list, *block, i);
        }
    }
    return nullptr;
}

}  // namespace

BLOCKLIST* BLOCKLIST_init(void* memory, int32_t entries, int32_t entrySize, uint32_t usedFlag, int32_t expansion,
                          uint32_t flags, const char* name)
{
    if (!DEBUG_require(entries > 0, "num_entries > 0", "BLOCKLIST_init: num_entries <= 0") ||
        !DEBUG_require(entrySize > 0, "entry_size > 0", "BLOCKLIST_init: entry_size <= 0") ||
        !DEBUG_require(expansion >= 0, "num_expand_entries >= 0", "BLOCKLIST_init: num_expand_entries < 0") ||
        !DEBUG_require(usedFlag || !memory, "!(used_flag == 0 && list != NULL)",
                       "BLOCKLIST_init: used_flag cannot be 0 on static lists"))
        return nullptr;

    const bool allocate = !memory;
    size_t offset = BLOCKLIST_HEADER_SIZE;
    if (allocate) {
        // Rounds the size up so that each entry is aligned, not just the first: 20 bytes at an
        // alignment of 16 become 32. A static list keeps the size it was given, since the caller
        // has measured the memory by it.
        if (flags & MEM_ALIGN_MASK) {
            const int32_t alignment = MEM_alignment(flags);
            entrySize = (entrySize + alignment - 1) / alignment * alignment;
        }
        offset = entriesOffset(flags);
        memory = MEM_doAlloc(blockSize(entries, entrySize, flags), MEM_ZEROFILL | (flags & MEM_ALIGN_MASK));
        if (!DEBUG_require(memory, "list != NULL", "BLOCKLIST_alloc: Unable to allocate new BLOCKLIST\n"))
            return nullptr;
    }

    auto* list = static_cast<BLOCKLIST*>(memory);
    *list = {.name = name ? name : "BLOCKLIST_MEM",
             .mutex = flags & BLOCKLIST_THREADSAFE ? MUTEX_alloc() : nullptr,
             .pool = MEM_poolGetCurrent(),
             .entrySize = entrySize,
             .expansion = expansion,
             .usedFlag = usedFlag,
             .flags = flags,
             .allocated = allocate};
    // Must follow the assignment above, which gives openBlock the entry size and flag and would
    // otherwise wipe the block it sets up.
    openBlock(list, list->first, memory, entries, offset);
    return list;
}

BLOCKLIST* BLOCKLIST_initList(void* memory, int32_t entries, int32_t entrySize, uint32_t usedFlag, int32_t expansion,
                              uint32_t flags)
{
    return BLOCKLIST_init(memory, entries, entrySize, usedFlag, expansion, flags, nullptr);
}

void* BLOCKLIST_alloc(BLOCKLIST* list)
{
    if (!DEBUG_require(list, "(list != NULL)", "BLOCKLIST_alloc() list ptr is NULL\n"))
        return nullptr;
    // Reported without the list's lock, here and below: the log opens a file, and open files are such a list.
    void* entry = BLOCKLIST_tryAlloc(list);
    // A full list that may not grow is an expected outcome and goes unreported; null from one with
    // an expansion means that memory ran out.
    DEBUG_require(entry || list->expansion == 0, "current_list", "BLOCKLIST_alloc: Unable to allocate new BLOCKLIST\n");
    return entry;
}

void* BLOCKLIST_tryAlloc(BLOCKLIST* list)
{
    MUTEX_LOCK lock(list->mutex);
    BLOCK* block = &list->first;
    // Earlier blocks are filled first. A new block is linked at the end and has room, so the loop
    // stops there; if none could be made, `next` stays null and a later call tries again.
    while (block->used == block->capacity) {
        if (!block->next)
            block->next = makeExpansion(list);
        block = block->next;
        if (!block)
            return nullptr;
    }
    return takeEntry(list, *block);
}

void BLOCKLIST_free(BLOCKLIST* list, void* entry)
{
    if (!DEBUG_require(list, "(list != NULL)", "BLOCKLIST_free() list ptr is NULL\n"))
        return;
    // In both error cases the list is left as it was.
    const RELEASE result = releaseEntry(list, entry);
    if (result == RELEASE::NotInList)
        DEBUG_printf("BLOCKLIST_free: Could not find object in lists\n");
    DEBUG_require(result != RELEASE::FreeAlready, "*usedFlagPtr != 0", "BLOCKLIST entry is already free!\n");
}

void* BLOCKLIST_apply(BLOCKLIST* list, BLOCKLIST_FUNCTION function, void* userData)
{
    if (!DEBUG_require(list, "(list != NULL)", "BLOCKLIST_apply() list ptr is NULL\n") || !function)
        return nullptr;
    MUTEX_LOCK lock(list->mutex);
    // A count rather than a flag, because the function may start another walk of the same list.
    // Only the end of the outermost one frees the empty expansions.
    list->walks++;
    void* found = findUsed(list, [&](void* entry) { return function(list, entry, userData) != 0; });
    if (--list->walks == 0)
        releaseEmptyExpansions(list);
    return found;
}

bool BLOCKLIST_isInList(BLOCKLIST* list, const void* address)
{
    if (!DEBUG_require(list, "(list != NULL)", "BLOCKLIST_isInList() list ptr is NULL\n"))
        return false;
    MUTEX_LOCK lock(list->mutex);
    // Tests whole blocks, headers and bits included, so free entries and addresses inside an entry
    // pass too. BLOCKLIST_isUsed is the stricter test.
    const BLOCK* block = &list->first;
    while (block && (address < block || address > block->usedBits + BLOCKLIST_bitWords(block->capacity)))
        block = block->next;
    return block;
}

bool BLOCKLIST_isUsed(BLOCKLIST* list, const void* address)
{
    MUTEX_LOCK lock(list->mutex);
    const auto [block, index] = findEntry(list, address);
    return block && isUsed(*block, index);
}

// The index counts used entries, not places: with places 0, 2 and 5 used, index 1 gives place 2.
// Releasing an earlier entry shifts the result, and each call walks from the start.
void* BLOCKLIST_getAddrFromIndex(BLOCKLIST* list, int32_t index)
{
    if (!DEBUG_require(list, "(list != NULL)", "BLOCKLIST_getAddrFromIndex() list ptr is NULL\n") || index < 0)
        return nullptr;
    MUTEX_LOCK lock(list->mutex);
    return findUsed(list, [&](void*) { return index-- == 0; });
}

uint32_t BLOCKLIST_count(BLOCKLIST* list)
{
    MUTEX_LOCK lock(list->mutex);
    uint32_t count = 0;
    for (const BLOCK* block = &list->first; block; block = block->next)
        count += block->used;
    return count;
}

void* BLOCKLIST_destroy(BLOCKLIST* list)
{
    if (!DEBUG_require(list, "(list != NULL)", "BLOCKLIST_destroy() list ptr is NULL\n"))
        return nullptr;
    // `next` is read before its block is freed. Entries still in use are not reported; they go
    // with their blocks.
    for (BLOCK* block = list->first.next; block;) {
        BLOCK* next = block->next;
        MEM_free(block);
        block = next;
    }
    if (list->mutex)
        MUTEX_free(list->mutex);
    if (list->allocated) {
        MEM_free(list);
        return nullptr;
    }
    // Free entries are still poisoned, and the caller must be able to use the whole memory again.
    MEM_unpoison(list, BLOCKLIST_memorySize(list->first.capacity, list->entrySize));
    return list;
}

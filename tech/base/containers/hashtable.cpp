/*
 * Keeps text keys with their values in an open-addressed array that shares one memory block with
 * its header. Work by key goes through makeKey and findBucket, which probes onward from the bucket
 * the hash picks; a removed entry leaves a marker, so that probes for keys behind it do not end
 * early. Inserts report HASH_FULL and removals HASH_REBUILD, and the caller answers with
 * HASH_resize, which moves the live entries to a new block without the markers. A key's text must
 * stay alive and unchanged while its entry is in the table.
 */
#include "base/containers/hashtable.h"

#include <algorithm>
#include <bit>
#include <cstring>

#include "base/containers/hashname.h"
#include "base/debug/debug.h"
#include "base/memory/memory.h"
#include "base/strings/strings.h"

struct HASH_TABLE {
    // Live entries, and buckets that hold the marker of a removed one.
    uint32_t num_entries, deleted;
    // The bucket count minus one. The count is a power of two, so the mask wraps a hash into
    // range: with 128 buckets, hash 300 lands in 300 & 127 = 44.
    uint32_t mask;
    uint32_t flags;
    HASH_BUCKET* buckets;
    bool owned;
};
// The buckets begin HASH_HEADER_SIZE bytes into the block, so a larger struct would overlap the
// first of them.
static_assert(sizeof(HASH_TABLE) <= HASH_HEADER_SIZE);

namespace {

const char* const HASH_INVALID_STR = reinterpret_cast<const char*>(~uintptr_t{0});  // the key of a deleted bucket

/// What makes a bucket the one that is looked for.
struct KEY {
    const char *str, *data;
    uint32_t hash;
};

// The hash of str seeds that of data, so one number covers both. Texts that equalTexts takes for
// equal must hash alike, which is why the flags matter in both places.
KEY makeKey(const HASH_TABLE* table, const char* data, const char* str)
{
    uint32_t hash = HASH_string(str, static_cast<uint32_t>(std::strlen(str)), 0, table->flags);
    if (data)
        hash = HASH_string(data, static_cast<uint32_t>(std::strlen(data)), hash, table->flags);
    return {str, data, hash};
}

bool isUsed(const HASH_BUCKET& bucket)
{
    return bucket.str && bucket.str != HASH_INVALID_STR;
}

// A null text equals only another null. HASH_find therefore misses an entry that was stored with a
// data text, even when its str matches.
bool equalTexts(const HASH_TABLE* table, const char* a, const char* b)
{
    if (!a || !b)
        return a == b;
    return table->flags & HASH_IGNORE_CASE ? STRING_compareNoCase(a, b) == 0 : std::strcmp(a, b) == 0;
}

/// The bucket of a key; or else, when asked for, the one where it would go.
HASH_BUCKET* findBucket(HASH_TABLE* table, const KEY& key, HASH_BUCKET** free = nullptr)
{
    // The bound ends the search when no bucket is empty: a table of 8 can hold 8 entries.
    for (uint32_t i = 0; i <= table->mask; ++i) {
        HASH_BUCKET& bucket = table->buckets[(key.hash + i) & table->mask];
        if (isUsed(bucket)) {
            if (bucket.hash == key.hash && equalTexts(table, bucket.str, key.str) &&
                equalTexts(table, bucket.data, key.data))
                return &bucket;
            continue;
        }
        // The first reusable bucket is noted, but the search goes on past a marker, because the
        // key itself may lie further along.
        if (free && !*free)
            *free = &bucket;
        // A bucket without even a marker ends the chain: an insert of this key would have gone no
        // further.
        if (!bucket.str)
            return nullptr;
    }
    return nullptr;
}

// Fills in the header alone. The memory must come zeroed, since a null str is what makes a bucket
// empty, and the bucket count must be a power of two.
HASH_TABLE* openTable(void* memory, uint32_t buckets, uint32_t flags, bool owned)
{
    auto* table = static_cast<HASH_TABLE*>(memory);
    *table = {.mask = buckets - 1,
              .flags = flags,
              .buckets = reinterpret_cast<HASH_BUCKET*>(static_cast<char*>(memory) + HASH_HEADER_SIZE),
              .owned = owned};
    return table;
}

}  // namespace

HASH_TABLE* HASH_create(uint32_t size, uint32_t flags)
{
    // A size of 100 gives 110 + 1 = 111, rounded up to 128 buckets.
    const uint32_t buckets = std::bit_ceil(static_cast<uint32_t>(std::max(size, 2u) * 1.1) + 1);
    void* memory = MEM_doAlloc(HASH_memorySize(buckets), MEM_ZEROFILL);
    return memory ? openTable(memory, buckets, flags, true) : nullptr;
}

HASH_TABLE* HASH_initInMemory(size_t bytes, void* memory, uint32_t flags)
{
    if (bytes < HASH_memorySize(2))
        return nullptr;
    std::memset(memory, 0, bytes);
    const auto buckets = static_cast<uint32_t>((bytes - HASH_HEADER_SIZE) / sizeof(HASH_BUCKET));
    // Room for 100 buckets yields a table of 64; the memory behind them stays unused.
    return openTable(memory, std::bit_floor(buckets), flags, false);
}

void HASH_destroy(HASH_TABLE* table)
{
    if (table->owned)
        MEM_free(table);
    else
        std::memset(static_cast<void*>(table), 0, HASH_memorySize(table->mask + 1));
}

HASH_RESULT HASH_insert(HASH_TABLE* table, const char* key, void* value)
{
    return HASH_insertPair(table, nullptr, key, value);
}

HASH_RESULT HASH_insertPair(HASH_TABLE* table, const char* data, const char* str, void* value)
{
    if (!DEBUG_require(str, "str != NULL") || !DEBUG_require(str != HASH_INVALID_STR, "(str != HASH_INVALID_STR)",
                                                             "HASH_INVALID_STR - isn't as invalid as it should be"))
        return HASH_NOT_FOUND;

    // With 128 buckets the limit is 127 * 0.9 + 1 = 115.3, so the 116th entry still goes in and
    // the next does not, as HASH_capacity says. This comes before the search: a full table answers
    // HASH_FULL even for a key it holds.
    if (table->num_entries > table->mask * 0.9 + 1)
        return HASH_FULL;
    const KEY key = makeKey(table, data, str);
    HASH_BUCKET* free = nullptr;
    if (findBucket(table, key, &free))
        return HASH_EXISTS;
    if (!free)
        return HASH_FULL;

    // Subtracts 1 when the entry overwrites a marker, and 0 when the bucket was empty.
    table->deleted -= free->str == HASH_INVALID_STR;
    table->num_entries++;
    *free = {str, data, value, key.hash};
    return HASH_OK;
}

HASH_BUCKET* HASH_find(HASH_TABLE* table, const char* str)
{
    if (!DEBUG_require(str, "str != NULL"))
        return nullptr;
    return findBucket(table, makeKey(table, nullptr, str));
}

HASH_RESULT HASH_remove(const char* str, HASH_TABLE* table)
{
    if (HASH_BUCKET* bucket = HASH_find(table, str))
        return HASH_removeBucket(table, bucket);
    DEBUG_printf("HASH: tried to delete entry not in table\n");
    return HASH_NOT_FOUND;
}

HASH_RESULT HASH_removeBucket(HASH_TABLE* table, HASH_BUCKET* bucket)
{
    if (!DEBUG_require(bucket->str != HASH_INVALID_STR, "bkt->str != HASH_INVALID_STR") ||
        !DEBUG_require(bucket->str, "bkt->str != NULL") ||
        !DEBUG_require(table->num_entries > 0, "table->num_entries > 0"))
        return HASH_NOT_FOUND;
    *bucket = {.str = HASH_INVALID_STR};
    table->deleted++;
    table->num_entries--;
    // The entry is gone with either result. HASH_REBUILD says that markers have begun to lengthen
    // the probes: with mask 127 and 67 entries left, 60 is less than twice the markers from the
    // 31st on.
    return table->mask - table->num_entries < 2 * table->deleted ? HASH_REBUILD : HASH_OK;
}

// The bucket just returned may be removed during a walk, since HASH_removeBucket moves no other
// entry.
HASH_BUCKET* HASH_next(HASH_TABLE* table, HASH_BUCKET* bucket)
{
    HASH_BUCKET* end = table->buckets + table->mask + 1;
    HASH_BUCKET* next = std::find_if(bucket ? bucket + 1 : table->buckets, end, isUsed);
    return next == end ? nullptr : next;
}

// If the new table can't be allocated, the old one stays intact. The size must cover the live
// entries, because HASH_copy does not look at what HASH_insertPair answers. The result owns its
// memory even when the old table lay in the caller's.
HASH_TABLE* HASH_resize(uint32_t size, HASH_TABLE* table)
{
    HASH_TABLE* resized = HASH_create(size, table->flags);
    if (!resized)
        return nullptr;
    HASH_copy(resized, table);
    HASH_destroy(table);
    return resized;
}

void HASH_copy(HASH_TABLE* destination, HASH_TABLE* source)
{
    for (HASH_BUCKET* bucket = HASH_next(source, nullptr); bucket; bucket = HASH_next(source, bucket))
        HASH_insertPair(destination, bucket->data, bucket->str, bucket->value);
}

uint32_t HASH_capacity(const HASH_TABLE* table)
{
    return static_cast<uint32_t>(table->mask * 0.9) + 2;
}

uint32_t HASH_nextPow2(uint32_t value)
{
    return std::bit_ceil(value);
}

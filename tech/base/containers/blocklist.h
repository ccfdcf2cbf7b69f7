/// Pools of fixed-size records that never move: most tables of the program are block lists.
/// An entry is used while the `usedFlag` bits of its first word are set; with usedFlag 0 the list keeps flags of its
/// own.
#pragma once
#include <cstddef>
#include <cstdint>

constexpr uint32_t BLOCKLIST_KEEP_FIRST = 0x10, BLOCKLIST_KEEP_ALL = 0x20, BLOCKLIST_THREADSAFE = 0x40;

struct BLOCKLIST;
using BLOCKLIST_FUNCTION = int32_t (*)(BLOCKLIST* list, void* entry, void* userData);

/// Bytes of caller memory for a static list of that many entries: a header, the entries, and a bit for each.
constexpr size_t BLOCKLIST_HEADER_SIZE = 128;
constexpr size_t BLOCKLIST_entryBytes(size_t entries, size_t entrySize)
{
    return (entries * entrySize + 7) / 8 * 8;
}
constexpr size_t BLOCKLIST_bitWords(size_t entries)
{
    return (entries + 63) / 64;
}
constexpr size_t BLOCKLIST_memorySize(size_t entries, size_t entrySize)
{
    return BLOCKLIST_HEADER_SIZE + BLOCKLIST_entryBytes(entries, entrySize) + BLOCKLIST_bitWords(entries) * 8;
}

/// `memory` is zeroed memory of BLOCKLIST_memorySize bytes, aligned as the records need it, or null to allocate.
BLOCKLIST* BLOCKLIST_init(void* memory, int32_t entries, int32_t entrySize, uint32_t usedFlag, int32_t expansion,
                          uint32_t flags, const char* name);
BLOCKLIST* BLOCKLIST_initList(void* memory, int32_t entries, int32_t entrySize, uint32_t usedFlag, int32_t expansion,
                              uint32_t flags);
void* BLOCKLIST_alloc(BLOCKLIST* list);     ///< Not cleared. Null when the list is full and may not grow.
void* BLOCKLIST_tryAlloc(BLOCKLIST* list);  ///< Reports nothing, for callers with a lock that the log may wait for.
void BLOCKLIST_free(BLOCKLIST* list, void* entry);
/// Calls the function for every used entry until it answers non-zero; returns that entry.
void* BLOCKLIST_apply(BLOCKLIST* list, BLOCKLIST_FUNCTION function, void* userData);
bool BLOCKLIST_isInList(BLOCKLIST* list, const void* address);  ///< Anywhere in the list's memory.
bool BLOCKLIST_isUsed(BLOCKLIST* list, const void* address);    ///< Exactly at the beginning of a used entry.
void* BLOCKLIST_getAddrFromIndex(BLOCKLIST* list, int32_t index);
uint32_t BLOCKLIST_count(BLOCKLIST* list);  ///< Used entries.
void* BLOCKLIST_destroy(BLOCKLIST* list);   ///< Returns the caller's memory, if the list began in it.

/// Tables keyed by text. They keep the caller's pointers and copy nothing; a full table refuses inserts, and its owner
/// makes a larger one with HASH_resize.
#pragma once
#include <cstddef>
#include <cstdint>

enum HASH_RESULT : uint32_t { HASH_OK = 0, HASH_FULL = 1, HASH_NOT_FOUND = 2, HASH_EXISTS = 3, HASH_REBUILD = 4 };
constexpr uint32_t HASH_IGNORE_CASE = 1;

struct HASH_BUCKET {
    const char* str;   ///< The key.
    const char* data;  ///< With HASH_insertPair, a second text that belongs to the key.
    void* value;
    uint32_t hash;
};
struct HASH_TABLE;

HASH_TABLE* HASH_create(uint32_t size, uint32_t flags);
HASH_TABLE* HASH_initInMemory(size_t bytes, void* memory, uint32_t flags);
constexpr size_t HASH_HEADER_SIZE = 64;
constexpr size_t HASH_memorySize(size_t buckets) { return HASH_HEADER_SIZE + buckets * sizeof(HASH_BUCKET); }
void HASH_destroy(HASH_TABLE* table);
HASH_RESULT HASH_insert(HASH_TABLE* table, const char* key, void* value);
HASH_RESULT HASH_insertPair(HASH_TABLE* table, const char* data, const char* key, void* value);
HASH_BUCKET* HASH_find(HASH_TABLE* table, const char* key);
HASH_RESULT HASH_remove(const char* key, HASH_TABLE* table);
HASH_RESULT HASH_removeBucket(HASH_TABLE* table, HASH_BUCKET* bucket);
HASH_BUCKET* HASH_next(HASH_TABLE* table, HASH_BUCKET* bucket);  ///< The first for null.
HASH_TABLE* HASH_resize(uint32_t size, HASH_TABLE* table);       ///< Destroys the old table.
void HASH_copy(HASH_TABLE* destination, HASH_TABLE* source);
uint32_t HASH_capacity(const HASH_TABLE* table);
uint32_t HASH_nextPow2(uint32_t value);

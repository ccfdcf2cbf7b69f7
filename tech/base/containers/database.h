/// Asset tables: each data file is loaded once and shared by reference count. Spellings of one file share one asset.
#pragma once
#include <cstdint>

#include "base/containers/hashname.h"

constexpr uint32_t DATABASE_ASSET_OWNED = 0x80000000, DATABASE_ASSET_UNIQUE = 0x20000,
                   DATABASE_ASSET_PERMANENT = 0x10000;

struct DATABASE;
struct DATABASE_ASSET {
    void* data;
    uint32_t size;
    uint32_t references;
    uint32_t flags;
    DATABASE* database;
    HASHNAME name;
};
struct DATABASE {
    HASHNAME_TABLE* m_table;
    struct BLOCKLIST* m_asset_list;
    DATABASE* next;
};

void DATABASE_create(DATABASE* table, const char* name, int32_t entries, int32_t expansion);
DATABASE* DATABASE_get();  ///< The shared table, made on first use.
DATABASE_ASSET* DATABASE_load(DATABASE* table, const char* fileName, uint32_t assetFlags, uint32_t loadFlags,
                              uint32_t* size, int32_t extraBytes);
DATABASE_ASSET* DATABASE_add(DATABASE* table, uint32_t assetFlags, const char* name, void* data, uint32_t size);
DATABASE_ASSET* DATABASE_find(DATABASE* table, const char* name, uint32_t* size);  ///< Adds a reference.
DATABASE_ASSET* DATABASE_locate(DATABASE* table, const char* name);                ///< Adds none.
void DATABASE_release(DATABASE_ASSET* asset);
void DATABASE_destroy(DATABASE* table);
void DATABASE_remove(DATABASE* table);
void DATABASE_closeAll();  ///< For the platform's close: the shared table goes before the memory manager.

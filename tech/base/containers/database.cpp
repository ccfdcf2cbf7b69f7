/*
 * Keeps loaded data under the hash of its resolved file name and shares it by counting references.
 * A block list holds the asset records, and a hash table beside it leads from name to record.
 * DATABASE_load looks for a shared asset first and otherwise reads the file and passes it to
 * DATABASE_add; DATABASE_release undoes this at the last reference. Neither structure has a lock,
 * so a table must not be used by two threads at once.
 */
#include "base/containers/database.h"

#include "base/containers/blocklist.h"
#include "base/debug/debug.h"
#include "base/files/files.h"

namespace {

constexpr int32_t SHARED_ENTRIES = 128;

// Head of the chain through `next`, by which DATABASE_closeAll reaches the tables.
constinit DATABASE* s_databases = nullptr;
constinit DATABASE s_shared = {};

HASHNAME pathName(const char* fileName)
{
    char path[FILE_MAX_FILENAME];
    return FILE_getFilename(fileName, path) ? HASHNAME(path) : HASHNAME();
}

// Answers 0 so that the walk goes on to the next asset.
int32_t releaseOnce(BLOCKLIST*, void* asset, void*)
{
    DATABASE_release(static_cast<DATABASE_ASSET*>(asset));
    return 0;
}

}  // namespace

// The list gets used flag 0 because a flag would be written over the first word of each record,
// which belongs to `data`.
void DATABASE_create(DATABASE* table, const char* name, int32_t entries, int32_t expansion)
{
    *table = {.m_table = new HASHNAME_TABLE(entries + expansion),
              .m_asset_list = BLOCKLIST_init(nullptr, entries, sizeof(DATABASE_ASSET), 0, expansion,
                                             BLOCKLIST_KEEP_FIRST, name),
              .next = s_databases};
    DEBUG_require(table->m_table, "m_table", "DATABASE > Cannot create database %s", name);
    DEBUG_require(table->m_asset_list, "m_asset_list", "DATABASE > Cannot create blocklist %s", name);
    s_databases = table;
}

DATABASE* DATABASE_get()
{
    // DATABASE_destroy clears the struct, so a call after that makes the table anew.
    if (!s_shared.m_table)
        DATABASE_create(&s_shared, "DATABASE", SHARED_ENTRIES, SHARED_ENTRIES);
    return &s_shared;
}

DATABASE_ASSET* DATABASE_load(DATABASE* table, const char* fileName, uint32_t assetFlags, uint32_t loadFlags,
                              uint32_t* size, int32_t extraBytes)
{
    // A unique asset is neither looked up here nor entered by name in DATABASE_add, so later loads
    // do not share it.
    if (!(assetFlags & DATABASE_ASSET_UNIQUE)) {
        if (DATABASE_ASSET* loaded = DATABASE_find(table, fileName, size))
            return loaded;
    }
    uint32_t bytes = 0;
    MEM_PTR<void> data(FILE_loadEx(fileName, loadFlags, &bytes, extraBytes));
    if (!data)
        return nullptr;
    if (size)
        *size = bytes;
    DATABASE_ASSET* asset = DATABASE_add(table, assetFlags | DATABASE_ASSET_OWNED, fileName, data.get(), bytes);
    // Until the asset exists `data` owns the memory and frees it on failure; from here on the
    // asset does.
    if (asset)
        data.release();
    return asset;
}

// The asset starts with one reference, the caller's. Without DATABASE_ASSET_OWNED the data is
// never freed here.
DATABASE_ASSET* DATABASE_add(DATABASE* table, uint32_t assetFlags, const char* name, void* data, uint32_t size)
{
    if (!DEBUG_require(name, "asset_name"))
        return nullptr;
    auto* asset = static_cast<DATABASE_ASSET*>(BLOCKLIST_alloc(table->m_asset_list));
    if (!asset)
        return nullptr;
    *asset = {.data = data,
              .size = size,
              .references = 1,
              .flags = assetFlags,
              .database = table,
              .name = pathName(name)};
    if (!(assetFlags & DATABASE_ASSET_UNIQUE))
        table->m_table->Add(asset->name, asset);  // an earlier asset of that name stays
    return asset;
}

DATABASE_ASSET* DATABASE_find(DATABASE* table, const char* name, uint32_t* size)
{
    DATABASE_ASSET* asset = DATABASE_locate(table, name);
    if (!asset)
        return nullptr;
    asset->references++;
    if (size)
        *size = asset->size;
    return asset;
}

DATABASE_ASSET* DATABASE_locate(DATABASE* table, const char* name)
{
    return static_cast<DATABASE_ASSET*>(table->m_table->Locate(pathName(name)));
}

void DATABASE_release(DATABASE_ASSET* asset)
{
    if (asset->references == 0) {
        DEBUG_printf("DATABASE ERROR: asset ref count < 0\n");
        return;
    }
    // A permanent asset stays in the table with no references, and DATABASE_find can raise it to 1
    // again.
    if (--asset->references > 0 || asset->flags & DATABASE_ASSET_PERMANENT)
        return;

    const DATABASE* table = asset->database;
    if (asset->flags & DATABASE_ASSET_OWNED)
        MEM_free(asset->data);
    if (table->m_table->Locate(asset->name) == asset)  // or else it belongs to an earlier one
        table->m_table->Remove(asset->name);
    // Must come last, since the name is read from the record until then.
    BLOCKLIST_free(table->m_asset_list, asset);
}

void DATABASE_destroy(DATABASE* table)
{
    if (!MEM_isOpen() || !table->m_table)
        return;  // a static object that ends after the platform
    DEBUG_require(BLOCKLIST_count(table->m_asset_list) == 0, "!m_asset_list->numAllocd",
                  "DATABASE > Attempting to destroy populated BlockLists!");
    // Releasing during the walk is allowed: the list keeps emptied blocks until BLOCKLIST_apply is
    // done.
    BLOCKLIST_apply(table->m_asset_list, releaseOnce, nullptr);
    BLOCKLIST_destroy(table->m_asset_list);
    delete table->m_table;
    *table = {};
}

void DATABASE_remove(DATABASE* table)
{
    DATABASE** link = &s_databases;
    while (*link && *link != table)
        link = &(*link)->next;
    if (*link)
        *link = table->next;
    // Only after unlinking, because destroying clears `next`.
    DATABASE_destroy(table);
}

void DATABASE_closeAll()
{
    while (s_databases)
        DATABASE_remove(s_databases);
}

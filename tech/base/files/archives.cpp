// Mounted archives.
#include <algorithm>
#include <cstring>
#include <span>

#include "base/containers/blocklist.h"
#include "base/containers/hashname.h"
#include "base/debug/debug.h"
#include "base/debug/reading.h"
#include "base/files/archives.h"
#include "base/files/files.h"
#include "base/strings/strings.h"

namespace {

// Null until the first MFS_Open creates the list, and again after MFS_forget, so users of the list
// test it first.
constinit BLOCKLIST* s_volumes = nullptr;

// Travels through BLOCKLIST_apply as user data: the hash goes in, and the matching entry comes
// out.
struct SEARCH {
    uint32_t hash;
    MFS_ENTRY* found;
};

/// Reads the table of an archive whose header has been read. False when the file cannot hold it.
bool readTable(BFILE* file, const char* name, const MFS_HEADER& header, MEM_PTR<MFS_ENTRY>& table)
{
    // Computed in 64 bits, because the count comes from the file: 300,000,000 entries of 20 bytes
    // are 6,000,000,000 bytes, which would wrap in 32.
    const uint64_t size = uint64_t{header.entryCount} * sizeof(MFS_ENTRY);
    // An archive without entries is valid and keeps a null table. FILE_read would assert on a size
    // of 0.
    if (size == 0)
        return true;
    // Compared with the file's length before memory is asked for, so a damaged count can't request
    // a huge block.
    if (!DEBUG_require(sizeof header + size <= FILE_realSizeHandle(file), "read==size",
                       "MFS_Open: %s : Failed to read TOC", name))
        return false;
    table.reset(static_cast<MFS_ENTRY*>(MEM_doAlloc(size, MEM_ZEROFILL)));
    return DEBUG_require(table, "toc != NULL", "MFS_Open: %s : Failed to allocate memory TOC Entry Table\n", name) &&
           DEBUG_require(FILE_read(file, table.get(), static_cast<int32_t>(size)) == size, "read==size",
                         "MFS_Open: %s : Failed to read TOC", name);
}

/// Opening a file that the archive no longer holds fails. Who mounts it hears that before.
void reportCut(BFILE* file, const char* name, const MFS_HEADER& header, const MFS_ENTRY* table)
{
    const uint64_t size = FILE_realSizeHandle(file);
    const auto missing = std::ranges::count_if(std::span(table, header.entryCount), [&](const MFS_ENTRY& entry) {
        // An entry is missing when its end lies past the file. With blocks of 2048, first block 3
        // and size 5000 it ends at 6144 + 5000 = 11144, too far for a file of 11000 bytes. The
        // archive is still mounted, and its other entries can be found.
        return uint64_t{entry.firstBlock} * header.blockSize + entry.size > size;
    });
    if (missing)
        DEBUG_printf("MFS_Open: %s is damaged: %d of its files are missing\n", name, static_cast<int>(missing));
}

MFS_VOLUME* mount(BFILE* file, const char* name)
{
    MFS_HEADER header;
    MEM_PTR<MFS_ENTRY> table;
    if (!DEBUG_require(FILE_read(file, &header, sizeof header) == sizeof header, "read==size",
                       "MFS_Open: %s : Failed to read TOC header\n", name) ||
        !readTable(file, name, header, table))
        return nullptr;
    reportCut(file, name, header, table.get());
    // The record is taken last, so a header or table that can't be read leaves nothing to give
    // back. Until release() hands the table to the volume, MEM_PTR frees it on an early return.
    auto* volume = static_cast<MFS_VOLUME*>(BLOCKLIST_alloc(s_volumes));
    if (!DEBUG_require(volume, "volume != NULL", "MFS_Open: %s : Failed to allocate memory for volume record\n", name))
        return nullptr;
    *volume = {.flags = 0, .header = header, .entries = table.release()};
    // MFS_Open has checked that the name fits, including its closing zero.
    strcpy(volume->name, name);
    return volume;
}

// Returning 1 ends the walk with this volume as its result, and 0 moves on to the next. Only
// hashes are compared, as entries hold no path.
int32_t MFS_searchVolume(BLOCKLIST*, void* entry, void* userData)
{
    const auto* volume = static_cast<MFS_VOLUME*>(entry);
    auto* search = static_cast<SEARCH*>(userData);
    const std::span entries(volume->entries, volume->header.entryCount);
    const auto isBefore = [](const MFS_ENTRY& a, const MFS_ENTRY& b) { return MFS_compareHash(&a, &b) < 0; };
    // Archives with the magic are sorted and get a binary search; others are searched from front
    // to back.
    const auto found = volume->header.magic == MFS_MAGIC
                           ? std::ranges::lower_bound(entries, MFS_ENTRY{.hash = search->hash}, isBefore)
                           : std::ranges::find(entries, search->hash, &MFS_ENTRY::hash);
    // The binary search yields the first entry that isn't smaller: looking for 25 among 10, 20 and
    // 30 stops at 30, so the hash has to be compared again.
    if (found == entries.end() || found->hash != search->hash)
        return 0;
    // Points into the volume's table, so it is valid only until MFS_Close frees that.
    search->found = &*found;
    return 1;
}

int32_t MFS_reportVolume(BLOCKLIST*, void* entry, void*)
{
    const auto* volume = static_cast<MFS_VOLUME*>(entry);
    DEBUG_printf("volume %s contains %d files\n", volume->name, static_cast<int>(volume->header.entryCount));
    return 0;
}

}  // namespace

MFS_VOLUME* MFS_Open(const char* name)
{
    // Loader threads look for files at the same time, so the list has a lock.
    if (!s_volumes)
        s_volumes = BLOCKLIST_init(nullptr, 32, sizeof(MFS_VOLUME), 0, 16, BLOCKLIST_KEEP_FIRST | BLOCKLIST_THREADSAFE,
                                   "MFS_LIST");
    if (!s_volumes || !DEBUG_require(strlen(name) < sizeof MFS_VOLUME::name, "strlen(name)<sizeof(volume->name)",
                                     "MFS_Open: %s : The name is too long\n", name))
        return nullptr;
    const DEBUG_READING reading({name});
    // The flag keeps FILE_open from reporting a missing file itself; the check below does so with
    // its own message.
    BFILE* file = FILE_open(name, FILEFLAG_IGNOREASSERTS);
    if (!DEBUG_require(file, "file != NULL", "MFS_Open: %s :Failed to find MFS file", name))
        return nullptr;
    MFS_VOLUME* volume = mount(file, name);
    // Reached whether mounting worked or not. The header and table are in memory by now, so the
    // handle isn't needed.
    FILE_close(file);
    return volume;
}

bool MFS_Close(MFS_VOLUME* volume)
{
    if (!volume || !s_volumes || !BLOCKLIST_isInList(s_volumes, volume))
        return false;
    if (volume->entries)
        MEM_free(volume->entries);
    // The table goes before the record, since the record holds the pointer to it.
    volume->entries = nullptr;
    BLOCKLIST_free(s_volumes, volume);
    return true;
}

bool MFS_isActive()
{
    // The list stays when its last volume is closed, so its existence alone doesn't mean that
    // something is mounted.
    return s_volumes && BLOCKLIST_count(s_volumes) > 0;
}

bool MFS_exists(const char* path)
{
    MFS_VOLUME* volume;
    MFS_ENTRY* entry;
    return MFS_findFile(path, &volume, &entry);
}

bool MFS_findFile(const char* path, MFS_VOLUME** volume, MFS_ENTRY** entry)
{
    // Returns before touching the two results, so callers must test the return value before they
    // use them.
    if (!MFS_isActive())
        return false;
    char relative[FILE_MAX_FILENAME];
    FILE_stripDevice(nullptr, path, relative);
    // Hashes are of upper-case paths without a device, so a loose file's name is brought to that
    // form in a local copy.
    return MFS_findEntry(STRING_toUpper(relative), volume, entry);
}

// Sets both results to null when nothing matches. The path is hashed as it stands, so lower case
// would miss.
bool MFS_findEntry(const char* relativePath, MFS_VOLUME** volume, MFS_ENTRY** entry)
{
    SEARCH search = {.hash = MFS_hashPath(relativePath)};
    *volume = s_volumes ? static_cast<MFS_VOLUME*>(BLOCKLIST_apply(s_volumes, MFS_searchVolume, &search)) : nullptr;
    *entry = search.found;
    return *volume != nullptr;
}

int32_t MFS_compareHash(const MFS_ENTRY* a, const MFS_ENTRY* b)
{
    // A plain difference would fail for distant hashes: 0xFFFFFFFF - 1 taken as signed is -2,
    // though the first is larger. Here it is 1 - 0 = 1.
    return (a->hash > b->hash) - (a->hash < b->hash);
}

uint32_t MFS_hashPath(const char* text)
{
    return HASH_hashString(text);
}

void MFS_report()
{
    if (s_volumes)
        BLOCKLIST_apply(s_volumes, MFS_reportVolume, nullptr);
}

void MFS_forget()
{
    if (!s_volumes)
        return;
    // Closing a volume removes it from the list, so index 0 gives another one until none is left.
    while (void* volume = BLOCKLIST_getAddrFromIndex(s_volumes, 0))
        MFS_Close(static_cast<MFS_VOLUME*>(volume));
    BLOCKLIST_destroy(s_volumes);
    s_volumes = nullptr;
}

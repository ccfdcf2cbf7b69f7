/// MFS archives: one file that holds many, found by a hash of their path. While one is mounted, FILE_open and its
/// relatives find its files under the names they would have as loose ones.
#pragma once
#include <cstdint>

struct MFS_HEADER {
    uint32_t entryCount;
    uint32_t unused[2];
    uint32_t magic;  ///< MFS_MAGIC: the entries are sorted by hash.
    uint32_t blockSize;
    uint32_t reserved[11];
};
struct MFS_ENTRY {
    uint32_t hash;
    uint32_t firstBlock;
    uint32_t size;
    uint32_t reserved[2];
};
static_assert(sizeof(MFS_HEADER) == 64 && sizeof(MFS_ENTRY) == 20);
constexpr uint32_t MFS_MAGIC = 0x3453464D;  // "MFS4"

struct MFS_VOLUME {
    uint32_t flags;
    char name[64];
    MFS_HEADER header;
    MFS_ENTRY* entries;
};

MFS_VOLUME* MFS_Open(const char* name);  ///< At most 63 characters.
bool MFS_Close(MFS_VOLUME* volume);

bool MFS_isActive();
bool MFS_exists(const char* path);
bool MFS_findFile(const char* path, MFS_VOLUME** volume, MFS_ENTRY** entry);
/// The same for a path below the program folder, in upper case and with backslashes.
bool MFS_findEntry(const char* relativePath, MFS_VOLUME** volume, MFS_ENTRY** entry);
int32_t MFS_compareHash(const MFS_ENTRY* a, const MFS_ENTRY* b);  ///< -1, 0 or 1: the order of a sorted archive.
uint32_t MFS_hashPath(const char* text);  ///< Entries are stored under "GLOBAL\VQ\X.VSO".
void MFS_report();
void MFS_forget();

/// MFS archives: one file that holds many, found by a hash of their path. While one is mounted, FILE_open and its
/// relatives find its files under the names they would have as loose ones.
#pragma once
#include <cstdint>

#pragma pack(push, 1)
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
#pragma pack(pop)
static_assert(sizeof(MFS_HEADER) == 64 && sizeof(MFS_ENTRY) == 20);
constexpr uint32_t MFS_MAGIC = 0x3453464D;  // "MFS4"

struct MFS_VOLUME {
    uint32_t flags;
    char name[64];
    MFS_HEADER header;
    MFS_ENTRY* entries;
};

MFS_VOLUME* MFS_Open(const char* name);
bool MFS_Close(MFS_VOLUME* volume);

bool MFS_isActive();
bool MFS_exists(const char* path);
bool MFS_findFile(const char* path, MFS_VOLUME** volume, MFS_ENTRY** entry);
bool MFS_findEntry(const char* relativePath, MFS_VOLUME** volume, MFS_ENTRY** entry);
uint32_t MFS_hashPath(const char* text);  ///< Of the upper-cased path below the program folder.
void MFS_report();
void MFS_forget();

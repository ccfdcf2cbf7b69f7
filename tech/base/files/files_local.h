/// What the files of this module share: the records behind a BFILE, and the only calls to the system's files.
#pragma once
#include <windows.h>

#include "base/files/files.h"

/// An open file of the system, or a part of one: an entry of an archive.
struct PLATFORM_FILE {
    HANDLE handle = INVALID_HANDLE_VALUE;
    uint64_t start = 0;  ///< Where the data begins in the system's file.
    uint32_t size = 0;
    uint32_t position = 0;
};

constexpr uint32_t FILE_CACHE_SIZE = 16384;
struct FILE_CACHE {
    uint32_t fileSize;
    uint32_t position;
    uint32_t bufferStart;   ///< Position in the file of the first byte buffered.
    uint32_t bufferSize;    ///< Bytes that the buffer holds now.
    const uint8_t* memory;  ///< Of a memory file, all of it; null for the buffer that follows this record.

    uint8_t* Buffer() { return reinterpret_cast<uint8_t*>(this + 1); }
};

constexpr uint32_t FILE_VALID_TAG = 0x46694C65, FILE_IS_USED = 0x80000000;
struct alignas(64) BFILE {
    uint32_t flags = FILE_IS_USED;
    uint32_t tag = 0;  ///< FILE_VALID_TAG while the file is open.
    FILE_CACHE* cache = nullptr;
    PLATFORM_FILE system;
};

uint32_t FILECACHE_read(BFILE* file, uint8_t* destination, uint32_t size);

struct FILE_DEVICE {
    const char* name;
    const char* folder;  ///< Below the program folder; null is the program folder itself.
    const char* note;    ///< Logged at each use.
};

// ---- Paths below are the platform's, as FILE_getFilename makes them ----
bool PLATFORM_fileOpen(PLATFORM_FILE* file, const char* path, uint32_t flags);
uint32_t PLATFORM_fileRead(PLATFORM_FILE* file, void* destination, uint32_t size);
uint32_t PLATFORM_fileWrite(PLATFORM_FILE* file, const void* source, uint32_t size);
void PLATFORM_fileSeek(PLATFORM_FILE* file, uint32_t position);
void PLATFORM_fileClose(PLATFORM_FILE* file);
bool PLATFORM_fileDelete(const char* path);
/// The content lies in a file beside it until all of it is on the disk.
bool PLATFORM_fileReplace(const char* path, std::span<const std::byte> content);
void PLATFORM_fileRemoveDrafts(const char* path);  ///< Of processes that no longer live.
uint32_t PLATFORM_fileSize(const char* path);
uint32_t PLATFORM_fileHandleSize(const PLATFORM_FILE* file);
bool PLATFORM_fileExists(const char* path);
/// The folder of a device, ending in a slash.
void PLATFORM_fileGetPrifix(char* destination, const FILE_DEVICE* device);
const char* PLATFORM_getExecDir();
void PLATFORM_folderEnsure(const char* path);
bool PLATFORM_dirExists(const char* path);
bool PLATFORM_dirCreate(const char* path);

/// Every file of the program is read and written here. Names are the program's own: they may hold path variables,
/// "$(GLOBAL)/inis/a.ini", may begin with a device, "//hd_temp/x", and use either slash and any letter case.
/// A file inside a mounted archive is found before a loose one. No name leads out of its device's folder.
/// Life cycle: FILE_sysConfig, FILE_sysOpen, FILE_sysClose.
#pragma once
#include <cstddef>
#include <cstdint>
#include <span>

#include "base/memory/memory.h"

struct BFILE;

constexpr uint32_t FILEFLAG_WRITE = 0x1, FILEFLAG_IGNOREASSERTS = 0x4, FILEFLAG_CACHED = 0x10;
constexpr uint32_t FILE_MAX_FILENAME = 260;
enum FILE_ORIGIN : int32_t { FILE_FROM_START = 0, FILE_FROM_CURRENT = 1, FILE_FROM_END = 2 };

/// The folder that names without a device lie in, for each thread.
struct FILE_THREAD {
    char device[FILE_MAX_FILENAME];
};

void FILE_sysConfig();
void FILE_sysOpen();
void FILE_sysClose();
void FILE_initThread(FILE_THREAD* thread);
bool FILE_isOpen();

/// The whole file in a new block, with `extraBytes` zeros behind it; null when it is missing, empty or cut short.
/// The flags are those of the allocation, and FILEFLAG_IGNOREASSERTS for a file that may be missing.
void* FILE_loadEx2(const char* name, uint32_t flags, const char* poolName, uint32_t* size, int32_t extraBytes);
void* FILE_loadEx(const char* name, uint32_t flags, uint32_t* size, int32_t extraBytes);
void* FILE_load(const char* name, uint32_t flags);
void* FILE_loadPool(const char* name, uint32_t flags, const char* poolName);
uint32_t FILE_loadAt(const char* name, void* destination, uint32_t size);

BFILE* FILE_open(const char* name, uint32_t flags);         ///< Writing keeps what the file holds: delete it first.
BFILE* FILE_openCached(const void* memory, uint32_t size);  ///< Reads a block of memory as a file.
uint32_t FILE_read(BFILE* file, void* destination, int32_t size);
uint32_t FILE_write(BFILE* file, const void* source, uint32_t size);
int32_t FILE_seek(BFILE* file, int32_t offset, int32_t origin);  ///< From the end, the offset counts backwards.
char* FILE_gets(BFILE* file, char* buffer, int32_t size);        ///< A line that does not fit is cut and ends the file.
uint32_t FILE_realSizeHandle(BFILE* file);
void FILE_close(BFILE* file);
struct FILE_CLOSER {
    void operator()(BFILE* file) const { FILE_close(file); }
};
using FILE_PTR = std::unique_ptr<BFILE, FILE_CLOSER>;

/// For what may not be lost: the file holds its old or its new content, whatever happens meanwhile. False: the old one.
bool FILE_replace(const char* name, std::span<const std::byte> content);
/// A process that is killed meanwhile leaves its draft beside the file. This takes it away, and so does the next FILE_replace.
void FILE_removeDrafts(const char* name);
bool FILE_exists(const char* name);
uint32_t FILE_size(const char* name);
bool FILE_delete(const char* name);
bool DIR_exists(const char* name);
bool DIR_create(const char* name);

// ---- Names: every destination holds FILE_MAX_FILENAME characters ----

/// The platform's path of a name. False when it does not fit or names an unknown device.
bool FILE_getFilename(const char* name, char* destination);
/// Replaces path variables, also inside their values. False when the result does not fit or never ends.
bool FILE_expandEnvVars(const char* name, char* destination);
/// One pass of it: 1 when the name held a variable, 0 when it held none, -1 when the result was cut.
int32_t FILE_checkForEnvVars(const char* name, char* destination);
char* FILE_deviceBuildFilename(char* destination, const char* name, const char* devicePath);  ///< The end; or null.
void FILE_setThreadDevice(const char* name);
const char* FILE_getThreadDevice();
/// A path without the folder of the device in front; null is the thread's current device.
void FILE_stripDevice(const char* deviceName, const char* path, char* destination);
void FILE_stripExtension(char* name);
void FILE_stripPath(const char* path, char* destination);      ///< Leaves "a.txt" of "folder\a.txt".
void FILE_stripFilename(const char* path, char* destination);  ///< Leaves "folder", or ".".

// The module's life, and open files.
#include <algorithm>
#include <cstring>

#include "base/containers/blocklist.h"
#include "base/debug/debug.h"
#include "base/files/archives.h"
#include "base/files/files_local.h"
#include "base/threads/threads.h"

namespace {

// FILE_sysConfig sets the first and FILE_sysOpen adds the second. FILE_sysClose clears both, so
// opening again needs FILE_sysConfig first.
constexpr uint32_t FILESYSFLAG_CONFIGURED = 1, FILESYSFLAG_OPENED = 2;
constexpr int32_t FIRST_FILES = 32;
constexpr uint32_t ALIGN_64 = 5;

// The state shared by the functions below. The thread record in it serves those threads for which
// THREAD_getFileState returns null.
struct FILE_MODULE {
    uint32_t flags;
    FILE_THREAD thread;  ///< Of threads without a record.
    BLOCKLIST* files;
    // The log opens its file before there is a memory manager.
    alignas(BFILE) unsigned char firstFiles[BLOCKLIST_memorySize(FIRST_FILES, sizeof(BFILE))];
};
constinit FILE_MODULE file_module{};

bool checkOpen()
{
    return DEBUG_require(file_module.flags & FILESYSFLAG_OPENED, "file_module.flags & FILESYSFLAG_OPENED",
                         "FILE_open() called when module hasn't been opened\n");
}

/// Also of a file that was closed already: its entry is free, but still ours to read.
__attribute__((no_sanitize_address)) uint32_t readTag(const BFILE* file)
{
    return file->tag;
}

bool checkHandle(const BFILE* file, const char* caller)
{
    // The order matters: the null test has to come before the tag is read.
    return checkOpen() && DEBUG_require(file, "file != NULL", "%s: NULL handle passed\n", caller) &&
           DEBUG_require(readTag(file) == FILE_VALID_TAG, "file->tag==FILE_VALID_TAG", "%s: Invalid file handle\n",
                         caller);
}

/// The platform's path of a name that a caller passed.
bool checkName(const char* name, const char* caller, char* path)
{
    return checkOpen() && DEBUG_require(name, "filename != NULL", "%s: NULL name passed\n", caller) &&
           FILE_getFilename(name, path);
}

BFILE* takeFile(const char* caller)
{
    void* entry = BLOCKLIST_alloc(file_module.files);
    if (!DEBUG_require(entry, "file != NULL", "%s: Cannot find or allocate a new BFILE\n", caller))
        return nullptr;
    // List memory is raw or was used before, so the record is constructed anew. The caller sets
    // the tag once the file is really open, and until then checkHandle refuses it.
    return new (entry) BFILE;
}

void returnFile(BFILE* file)
{
    // Cleared before the entry goes back, because after that another thread may take it. A cleared
    // tag makes checkHandle report a file that is closed twice.
    file->tag = 0;
    BLOCKLIST_free(file_module.files, file);
}

BFILE* openFile(const char* name, uint32_t flags, const char* caller)
{
    BFILE* file = takeFile(caller);
    if (!file)
        return nullptr;
    char path[FILE_MAX_FILENAME];
    if (FILE_getFilename(name, path) && PLATFORM_fileOpen(&file->system, path, flags)) {
        file->tag = FILE_VALID_TAG;
        return file;
    }
    // The entry is given back before the message, so a failed open leaves no record in use.
    returnFile(file);
    DEBUG_expect(flags & FILEFLAG_IGNOREASSERTS, "(flags & FILEFLAG_IGNOREASSERTS)", "%s: Cannot open file '%s'\n", caller,
                 path[0] ? path : name);
    return nullptr;
}

/// The whole of an open file in a new block.
void* loadFile(BFILE* file, uint32_t flags, const char* poolName, int32_t extraBytes)
{
    const uint32_t size = file->system.size;
    // An empty file gives null without a message, so a null result doesn't have to mean an error.
    if (size == 0)
        return nullptr;
    // The sum is made in size_t so that a size near the 32-bit limit doesn't wrap. A file of 1000
    // bytes with 1 extra needs 1001.
    const size_t needed = size_t{size} + static_cast<uint32_t>(extraBytes);
    void* memory = poolName ? MEM_doAllocPool(needed, flags, poolName) : MEM_doAlloc(needed, flags);
    if (!memory) {
        DEBUG_printf("FILE_loadEx: There is no memory for a file of %d bytes\n", size);
        DEBUG_expect(flags & FILEFLAG_IGNOREASSERTS, "memory != NULL", "FILE_loadEx: NULL memory pointer\n");
        return nullptr;
    }
    // A short read counts as a failure: the caller gets the whole file or nothing.
    if (PLATFORM_fileRead(&file->system, memory, size) != size) {
        MEM_free(memory);
        return nullptr;
    }
    // The extra bytes are zeroed whatever the memory flags say, so one extra byte makes a text
    // file a terminated string.
    memset(static_cast<char*>(memory) + size, 0, needed - size);
    return memory;
}

// Goes through FILE_close so that caches are freed as well. Returning 0 keeps the walk going.
int32_t closeEntry(BLOCKLIST*, void* file, void*)
{
    FILE_close(static_cast<BFILE*>(file));
    return 0;
}

}  // namespace

void FILE_sysConfig()
{
    DEBUG_require(!(file_module.flags & FILESYSFLAG_CONFIGURED), "!(file_module.flags & FILESYSFLAG_CONFIGURED)");
    DEBUG_require(!(file_module.flags & FILESYSFLAG_OPENED), "!(file_module.flags & FILESYSFLAG_OPENED)");
    file_module = {};
    file_module.flags = FILESYSFLAG_CONFIGURED;
}

void FILE_sysOpen()
{
    if (!DEBUG_require(file_module.flags & FILESYSFLAG_CONFIGURED, "file_module.flags & FILESYSFLAG_CONFIGURED",
                       "FILE_sysOpen() called when module not configured (must call FILE_sysConfig())\n") ||
        !DEBUG_require(!(file_module.flags & FILESYSFLAG_OPENED), "!(file_module.flags & FILESYSFLAG_OPENED)",
                       "FILE_sysOpen() called when module already opened (must call FILE_sysClose() first)\n"))
        return;
    // The first 32 records lie in the module's own static memory, so the list can start before the
    // memory manager does.
    file_module.files = BLOCKLIST_init(file_module.firstFiles, FIRST_FILES, sizeof(BFILE), FILE_IS_USED, FIRST_FILES,
                                       BLOCKLIST_THREADSAFE | ALIGN_64, "BFILE");
    file_module.flags |= FILESYSFLAG_OPENED;
    FILE_THREAD* thread = THREAD_getFileState();
    FILE_initThread(thread ? thread : &file_module.thread);
}

void FILE_sysClose()
{
    if (!DEBUG_require(file_module.flags & FILESYSFLAG_OPENED, "file_module.flags & FILESYSFLAG_OPENED"))
        return;
    MFS_forget();
    // Files still open are closed while the opened flag is set, because FILE_close checks it. The
    // list has to outlive them, and the module is cleared last.
    BLOCKLIST_apply(file_module.files, closeEntry, nullptr);
    BLOCKLIST_destroy(file_module.files);
    file_module = {};
}

bool FILE_isOpen()
{
    return file_module.flags & FILESYSFLAG_OPENED;
}

void FILE_initThread(FILE_THREAD* thread)
{
    *thread = {};
    // A thread starts with the path that "//exec" resolves to as its device.
    FILE_deviceBuildFilename(thread->device, "//exec", nullptr);
}

const char* FILE_getThreadDevice()
{
    const FILE_THREAD* thread = THREAD_getFileState();
    return thread ? thread->device : file_module.thread.device;
}

void FILE_setThreadDevice(const char* name)
{
    FILE_THREAD* thread = THREAD_getFileState();
    char path[FILE_MAX_FILENAME];
    // Resolved into a local buffer first, so a name that fails leaves the old device in place.
    if (FILE_getFilename(name, path))
        strcpy((thread ? thread : &file_module.thread)->device, path);
}

BFILE* FILE_open(const char* name, uint32_t flags)
{
    if (!checkOpen() || !DEBUG_require(name, "name != NULL", "FILE_open: NULL name paramater passed\n"))
        return nullptr;
    BFILE* file = openFile(name, flags, "FILE_open");
    // A cache is added only when caching is asked for and writing isn't, because FILE_write goes
    // past the cache.
    if (!file || (flags & (FILEFLAG_CACHED | FILEFLAG_WRITE)) != FILEFLAG_CACHED)
        return file;

    // Without memory for a cache the file is read directly.
    file->cache = static_cast<FILE_CACHE*>(MEM_doAlloc(sizeof(FILE_CACHE) + FILE_CACHE_SIZE, MEM_TOPDOWN));
    // The other fields become zero, so the buffer counts as empty and the first read fills it. The
    // buffer shares the record's block, and FILE_close frees both at once.
    if (file->cache)
        *file->cache = {.fileSize = file->system.size};
    return file;
}

// Makes a handle that reads from the caller's memory. The bytes aren't copied, so they must stay
// until FILE_close, which frees just the cache record.
BFILE* FILE_openCached(const void* memory, uint32_t size)
{
    if (!checkOpen() || !DEBUG_require(memory, "memory != NULL", "FILE_openCached: NULL memory passed\n"))
        return nullptr;
    BFILE* file = takeFile("FILE_openCached");
    if (!file)
        return nullptr;
    file->cache = static_cast<FILE_CACHE*>(MEM_doAlloc(sizeof(FILE_CACHE), MEM_TOPDOWN));
    // Unlike in FILE_open, the cache can't be done without here: there is no system file to read
    // from instead.
    if (!DEBUG_require(file->cache, "file->cache", "FILE_openCached: Cannot allocate FILE_CACHE entry\n")) {
        returnFile(file);
        return nullptr;
    }
    *file->cache = {.fileSize = size, .bufferSize = size, .memory = static_cast<const uint8_t*>(memory)};
    file->tag = FILE_VALID_TAG;
    return file;
}

void FILE_close(BFILE* file)
{
    if (!checkHandle(file, "FILE_close"))
        return;
    if (file->cache)
        MEM_free(file->cache);
    PLATFORM_fileClose(&file->system);
    returnFile(file);
}

// Returns the bytes read, which may be fewer than asked for near the end. Refused arguments give
// 0, just as the end of the file does.
uint32_t FILE_read(BFILE* file, void* destination, int32_t size)
{
    if (!checkHandle(file, "FILE_read") ||
        !DEBUG_require(destination, "dest != NULL", "FILE_read: NULL dest passed\n") ||
        !DEBUG_require(size > 0, "size>0", "FILE_read: Attempting to read zero or less bytes\n"))
        return 0;
    return file->cache ? FILECACHE_read(file, static_cast<uint8_t*>(destination), size)
                       : PLATFORM_fileRead(&file->system, destination, size);
}

uint32_t FILE_write(BFILE* file, const void* source, uint32_t size)
{
    if (!checkHandle(file, "FILE_write") ||
        !DEBUG_require(source, "source != NULL", "FILE_write: NULL source passed\n"))
        return 0;
    return PLATFORM_fileWrite(&file->system, source, size);
}

int32_t FILE_seek(BFILE* file, int32_t offset, int32_t origin)
{
    if (!checkHandle(file, "FILE_seek"))
        return 0;
    const FILE_CACHE* cache = file->cache;
    // Kept in 64 bits so that adding the offset can't overflow before the clamp below.
    int64_t position = offset;
    if (origin == FILE_FROM_CURRENT)
        position += cache ? cache->position : file->system.position;
    else if (origin == FILE_FROM_END)
        position = int64_t{cache ? cache->fileSize : file->system.size} - offset;
    // Positions before the start become 0. The file's size is no limit here; a cached read from
    // beyond it returns 0 bytes.
    position = std::clamp<int64_t>(position, 0, INT32_MAX);

    if (cache)
        file->cache->position = static_cast<uint32_t>(position);
    else
        PLATFORM_fileSeek(&file->system, static_cast<uint32_t>(position));
    return static_cast<int32_t>(position);
}

// Reads a block, looks for the line's end in it, and seeks back over what belongs to later lines.
// The line is returned without its line ending, and null means that nothing could be read.
char* FILE_gets(BFILE* file, char* buffer, int32_t size)
{
    if (!DEBUG_require(buffer, "buffer != NULL", "FILE_gets: NULL buffer passed\n"))
        return nullptr;
    // One byte is held back for the closing zero.
    const auto read = static_cast<int32_t>(FILE_read(file, buffer, size - 1));
    if (read == 0)
        return nullptr;
    buffer[read] = 0;
    char* lineFeed = static_cast<char*>(memchr(buffer, '\n', read));
    if (!lineFeed) {
        FILE_seek(file, 0, FILE_FROM_END);
        return buffer;
    }
    // With "AB\r\nCD" six bytes are read and the line feed is at 3, so the seek is 3 + 1 - 6 = -2,
    // to the C. The buffer then holds "AB".
    FILE_seek(file, static_cast<int32_t>(lineFeed + 1 - buffer) - read, FILE_FROM_CURRENT);
    // The first test keeps an empty line from looking at the byte before the buffer.
    if (lineFeed > buffer && lineFeed[-1] == '\r')
        --lineFeed;
    *lineFeed = 0;
    return buffer;
}

uint32_t FILE_realSizeHandle(BFILE* file)
{
    // Null gives 0 without an assertion, unlike in the other functions that take a handle.
    if (!file)
        return 0;
    return file->cache ? file->cache->fileSize : PLATFORM_fileHandleSize(&file->system);
}

void* FILE_loadEx2(const char* name, uint32_t flags, const char* poolName, uint32_t* size, int32_t extraBytes)
{
    // Set first, so that each failure below leaves 0 for the caller.
    if (size)
        *size = 0;
    if (!DEBUG_require(file_module.flags & FILESYSFLAG_OPENED, "file_module.flags & FILESYSFLAG_OPENED",
                       "FILE_loadEx2() called when module hasn't been opened\n") ||
        !DEBUG_require(name, "name != NULL", "FILE_loadEx2: NULL name passed\n") ||
        !DEBUG_require(extraBytes >= 0, "extraBytes >= 0", "FILE_loadEx2: extraBytes < 0 (%d)\n", extraBytes))
        return nullptr;
    // The flags serve both the file and its memory. Only this one is passed on for opening;
    // loadFile gives the whole set to the allocator.
    BFILE* file = openFile(name, flags & FILEFLAG_IGNOREASSERTS, "FILE_loadEx");
    if (!file)
        return nullptr;
    void* memory = loadFile(file, flags, poolName, extraBytes);
    // The size of the file without the extra bytes. It has to be read before FILE_close gives the
    // record back.
    if (memory && size)
        *size = file->system.size;
    FILE_close(file);
    return memory;
}

void* FILE_loadEx(const char* name, uint32_t flags, uint32_t* size, int32_t extraBytes)
{
    return FILE_loadEx2(name, flags, nullptr, size, extraBytes);
}

void* FILE_load(const char* name, uint32_t flags)
{
    return FILE_loadEx2(name, flags, nullptr, nullptr, 0);
}

void* FILE_loadPool(const char* name, uint32_t flags, const char* poolName)
{
    return FILE_loadEx2(name, flags, poolName, nullptr, 0);
}

// Copies at most size bytes into the caller's block and returns how many arrived, so a longer file
// is cut. A file that can't be opened gives 0.
uint32_t FILE_loadAt(const char* name, void* destination, uint32_t size)
{
    if (!DEBUG_require(name, "name != NULL", "FILE_loadAt: NULL name passed\n"))
        return 0;
    BFILE* file = FILE_open(name, 0);
    if (!file)
        return 0;
    const uint32_t read = FILE_read(file, destination, static_cast<int32_t>(size));
    FILE_close(file);
    return read;
}

bool FILE_replace(const char* name, std::span<const std::byte> content)
{
    char path[FILE_MAX_FILENAME];
    if (!checkName(name, "FILE_replace", path))
        return false;
    // Works on the path rather than a handle, so it takes no entry in the file list.
    const bool isReplaced = PLATFORM_fileReplace(path, content);
    if (!isReplaced)
        DEBUG_printf("FILE_replace: '%s' could not be written, and stays as it was\n", name);
    return isReplaced;
}

void FILE_removeDrafts(const char* name)
{
    char path[FILE_MAX_FILENAME];
    if (checkName(name, "FILE_removeDrafts", path))
        PLATFORM_fileRemoveDrafts(path);
}

bool FILE_exists(const char* name)
{
    char path[FILE_MAX_FILENAME];
    // False also when the module is closed or the name can't be resolved, so it doesn't prove that
    // the file is absent.
    return checkName(name, "FILE_exists", path) && PLATFORM_fileExists(path);
}

uint32_t FILE_size(const char* name)
{
    char path[FILE_MAX_FILENAME];
    return checkName(name, "FILE_size", path) ? PLATFORM_fileSize(path) : 0;
}

bool FILE_delete(const char* name)
{
    char path[FILE_MAX_FILENAME];
    return checkName(name, "FILE_delete", path) && PLATFORM_fileDelete(path);
}

bool DIR_exists(const char* name)
{
    char path[FILE_MAX_FILENAME];
    // Makes the same tests as checkName, but with the condition text of its own parameter.
    return checkOpen() && DEBUG_require(name, "dirPath != NULL") && FILE_getFilename(name, path) &&
           PLATFORM_dirExists(path);
}

bool DIR_create(const char* name)
{
    char path[FILE_MAX_FILENAME];
    return checkOpen() && DEBUG_require(name, "dir != NULL") && FILE_getFilename(name, path) &&
           PLATFORM_dirCreate(path);
}

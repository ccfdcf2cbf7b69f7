// The system's file calls. Archives are looked through here, so that nothing above knows of them.
#include <cstdio>
#include <cstdlib>
#include <cstring>

#include "base/debug/debug.h"
#include "base/files/archives.h"
#include "base/files/files_local.h"

namespace {

// Others may read the file meanwhile, but nobody can open it for writing until the handle is
// closed.
HANDLE openForReading(const char* path)
{
    return CreateFileA(path, GENERIC_READ, FILE_SHARE_READ, nullptr, OPEN_EXISTING, 0, nullptr);
}

uint64_t handleSize(HANDLE handle)
{
    DWORD high = 0;
    const DWORD low = GetFileSize(handle, &high);
    // The low half alone cannot tell a failure from a large file, so the high half is looked at
    // too. A failed call counts as size 0.
    return low == INVALID_FILE_SIZE && high == 0 ? 0 : uint64_t{high} << 32 | low;
}

/// Opens the archive itself and places the file on the entry's bytes.
bool openEntry(PLATFORM_FILE* file, const MFS_VOLUME* volume, const MFS_ENTRY* entry)
{
    char archive[FILE_MAX_FILENAME];
    if (!FILE_getFilename(volume->name, archive))
        return false;
    file->handle = openForReading(archive);
    // Widened before the multiplication, because an archive may be larger than 32 bits can count:
    // block 3,000,000 of 2,048 bytes begins at 6,144,000,000.
    file->start = uint64_t{entry->firstBlock} * volume->header.blockSize;
    file->size = entry->size;
    if (file->handle == INVALID_HANDLE_VALUE)
        return false;
    // An entry that reaches beyond the end of its archive is refused here, before anything is read
    // from it.
    if (file->start + file->size <= handleSize(file->handle)) {
        // Moves the system's pointer from the start of the archive to the start of the entry, and
        // sets the position to 0.
        PLATFORM_fileSeek(file, 0);
        return true;
    }
    PLATFORM_fileClose(file);
    return false;
}

bool openArchived(PLATFORM_FILE* file, const char* path)
{
    MFS_VOLUME* volume;
    MFS_ENTRY* entry;
    // A file that is in no archive is no fault and passes silently; one that is listed but cannot
    // be opened is reported. Both give false, and the caller then tries the loose file.
    return MFS_findFile(path, &volume, &entry) &&
           DEBUG_require(openEntry(file, volume, entry), "handle != INVALID_HANDLE_VALUE",
                         "PLATFORM_fileOpen: Failed to create handle for %s in MFS volume %s\n", path, volume->name);
}

}  // namespace

bool PLATFORM_fileOpen(PLATFORM_FILE* file, const char* path, uint32_t flags)
{
    // Writing goes past the archives, straight to the loose file. Such a file is created when it
    // is missing and otherwise kept, with the position at its beginning.
    const bool write = flags & FILEFLAG_WRITE;
    if (!write && openArchived(file, path))
        return true;
    *file = {};
    file->handle =
        write ? CreateFileA(path, GENERIC_READ | GENERIC_WRITE, FILE_SHARE_READ, nullptr, OPEN_ALWAYS, 0, nullptr)
              : openForReading(path);
    if (file->handle == INVALID_HANDLE_VALUE)
        return false;
    file->size = static_cast<uint32_t>(handleSize(file->handle));
    return true;
}

uint32_t PLATFORM_fileRead(PLATFORM_FILE* file, void* destination, uint32_t size)
{
    // Reading stops at the end of the entry, since the bytes of other entries may follow in the
    // same archive. With size 100 and position 90, a request for 32 bytes gives 10. A position
    // beyond the end gives 0, as a failed read does.
    const uint32_t left = file->position < file->size ? file->size - file->position : 0;
    DWORD read = 0;
    if (left == 0 || !ReadFile(file->handle, destination, size < left ? size : left, &read, nullptr))
        return 0;
    file->position += read;
    return read;
}

uint32_t PLATFORM_fileWrite(PLATFORM_FILE* file, const void* source, uint32_t size)
{
    DWORD written = 0;
    if (!WriteFile(file->handle, source, size, &written, nullptr))
        return 0;
    file->position += written;
    // Writing over earlier bytes leaves the size alone; it grows only when the position passes the
    // old end.
    if (file->size < file->position)
        file->size = file->position;
    return written;
}

void PLATFORM_fileSeek(PLATFORM_FILE* file, uint32_t position)
{
    // Positions count from the start of the entry. The sum is made in 64 bits and handed over in
    // two halves.
    const uint64_t target = file->start + position;
    LONG high = static_cast<LONG>(target >> 32);
    SetFilePointer(file->handle, static_cast<LONG>(target), &high, FILE_BEGIN);
    file->position = position;
}

void PLATFORM_fileClose(PLATFORM_FILE* file)
{
    // The record is reset afterwards, so a second call does nothing.
    if (file->handle != INVALID_HANDLE_VALUE)
        CloseHandle(file->handle);
    *file = {};
}

bool PLATFORM_fileDelete(const char* path)
{
    // Only a loose file goes. An entry of the same name in a mounted archive is still found
    // afterwards.
    return DeleteFileA(path);
}

/// Each process has its own: others may write the same file.
struct DRAFT_NAME {
    DRAFT_NAME(const char* path, DWORD process) { std::snprintf(text, sizeof text, "%s.%u.new", path, process); }
    // The longest path has 259 characters; a dot, ten digits, ".new" and the closing zero make 275
    // of the 276.
    char text[FILE_MAX_FILENAME + 16];
};

void PLATFORM_fileRemoveDrafts(const char* path)
{
    char name[FILE_MAX_FILENAME], drafts[FILE_MAX_FILENAME + 8];
    std::snprintf(drafts, sizeof drafts, "%s.*.new", path);
    WIN32_FIND_DATAA found;
    const HANDLE search = FindFirstFileA(drafts, &found);
    if (search == INVALID_HANDLE_VALUE)
        return;
    // The search gives names without their folder, so the length to skip is that of the bare file
    // name.
    FILE_stripPath(path, name);
    do {
        // In "a.ini.1234.new" the number begins after 5 + 1 characters and ends at the next dot.
        const DWORD writer = std::strtoul(found.cFileName + strlen(name) + 1, nullptr, 10);
        // A process that can be opened may still be writing, so its draft stays. This one's own
        // stays too, and PLATFORM_fileReplace deletes that itself.
        if (const HANDLE process = OpenProcess(SYNCHRONIZE, FALSE, writer))
            CloseHandle(process);
        else
            DeleteFileA(DRAFT_NAME(path, writer).text);
    } while (FindNextFileA(search, &found));
    FindClose(search);
}

bool PLATFORM_fileReplace(const char* path, std::span<const std::byte> content)
{
    PLATFORM_fileRemoveDrafts(path);
    const DRAFT_NAME name(path, GetCurrentProcessId());
    const char* const draft = name.text;
    // OPEN_ALWAYS keeps what a file holds: a leftover draft of 500 bytes would keep its last 300
    // behind a new content of 200.
    DeleteFileA(draft);
    const HANDLE handle = CreateFileA(draft, GENERIC_WRITE, 0, nullptr, OPEN_ALWAYS, 0, nullptr);
    if (handle == INVALID_HANDLE_VALUE)
        return false;
    const auto size = static_cast<DWORD>(content.size());
    DWORD written = 0;
    // The order counts: the content is flushed to the disk before the draft takes the file's name,
    // so the name never stands for bytes that are still on their way.
    const bool isWhole =
        WriteFile(handle, content.data(), size, &written, nullptr) && written == size && FlushFileBuffers(handle);
    // Closed before the move, because the handle shares the draft with nobody, and the move would
    // fail while it is open.
    const bool isClosed = CloseHandle(handle);
    if (isWhole && isClosed && MoveFileExA(draft, path, MOVEFILE_REPLACE_EXISTING | MOVEFILE_WRITE_THROUGH))
        return true;
    // Up to here the old file was not touched, so taking the draft away is enough.
    DeleteFileA(draft);
    return false;
}

uint32_t PLATFORM_fileHandleSize(const PLATFORM_FILE* file)
{
    return file->size;
}

// A missing file and an empty one both give 0; FILE_exists tells them apart.
uint32_t PLATFORM_fileSize(const char* path)
{
    MFS_VOLUME* volume;
    MFS_ENTRY* entry;
    if (MFS_findFile(path, &volume, &entry))
        return entry->size;
    // No access is asked for, since the size can be had without reading.
    const HANDLE handle = CreateFileA(path, 0, FILE_SHARE_READ, nullptr, OPEN_EXISTING, 0, nullptr);
    if (handle == INVALID_HANDLE_VALUE)
        return 0;
    const uint64_t size = handleSize(handle);
    CloseHandle(handle);
    return static_cast<uint32_t>(size);
}

// The test is an attempt to open, so a folder, or a file that somebody holds without sharing it,
// counts as missing.
bool PLATFORM_fileExists(const char* path)
{
    if (MFS_exists(path))
        return true;
    const HANDLE handle = openForReading(path);
    if (handle == INVALID_HANDLE_VALUE)
        return false;
    CloseHandle(handle);
    return true;
}

void PLATFORM_fileGetPrifix(char* destination, const FILE_DEVICE* device)
{
    if (device->note)
        DEBUG_printf("%s", device->note);
    if (!device->folder) {
        strcpy(destination, PLATFORM_getExecDir());
        return;
    }
    // The folder is made at its first use, so a file can be created in it straight away.
    PLATFORM_folderEnsure(device->folder);
    strcpy(destination, device->folder);
    strcat(destination, "\\");
}

const char* PLATFORM_getExecDir()
{
    static char folder[FILE_MAX_FILENAME];
    // Found once and kept: a later change of the working folder does not alter the answer.
    if (folder[0])
        return folder;

    // Deep folders would leave no room for the names in them; the working folder is always the program's.
    char working[FILE_MAX_FILENAME];
    const DWORD length = GetCurrentDirectoryA(sizeof working, working);
    // A failed call gives 0, and a buffer that is too small gives the length needed, which is over
    // 260. Both end in ".", as does a folder of more than 130 characters.
    if (length < 2 || length > FILE_MAX_FILENAME / 2)
        strcpy(working, ".");
    for (char* character = working; *character; ++character)
        if (*character == '/')
            *character = '\\';
    strcat(working, "\\");
    return strcpy(folder, working);
}

void PLATFORM_folderEnsure(const char* path)
{
    if (!PLATFORM_dirExists(path))
        PLATFORM_dirCreate(path);
}

bool PLATFORM_dirExists(const char* path)
{
    char folder[FILE_MAX_FILENAME];
    strcpy(folder, path);
    // The search finds nothing for a path that ends in a slash. A lone "\" is left alone.
    if (const size_t length = strlen(folder); length > 1 && folder[length - 1] == '\\')
        folder[length - 1] = 0;
    WIN32_FIND_DATAA data;
    const HANDLE find = FindFirstFileA(folder, &data);
    if (find == INVALID_HANDLE_VALUE)
        return false;
    FindClose(find);
    // A file of that name is found as well, but is no folder.
    return data.dwFileAttributes & FILE_ATTRIBUTE_DIRECTORY;
}

bool PLATFORM_dirCreate(const char* path)
{
    // Makes one level only, and fails when the folder is already there, which is why
    // PLATFORM_folderEnsure asks first.
    if (CreateDirectoryA(path, nullptr))
        return true;
    DEBUG_printf("PLATFORM_dirCreate(): Error creating directory '%s' - code %u\n", path, GetLastError());
    return false;
}

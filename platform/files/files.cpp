/*
 * Carries out Windows file calls with POSIX ones. Names pass through FILES_findPath on their way
 * to the system, and what gets opened lives behind a handle as a FILE_OBJECT or a SEARCH_OBJECT,
 * which later calls get back with fromHandle; a null result there means failure. System results go
 * through report and other refusals through fail, and both leave a number that GetLastError reads
 * on the same thread. A search gathers its matching names when it is created, then hands them out
 * one per call.
 */
#include "platform/files/findpath.h"
#include "platform/process/handles.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <dirent.h>
#include <fcntl.h>
#include <iterator>
#include <strings.h>
#include <sys/stat.h>
#include <unistd.h>
#include <utility>
#include <vector>

namespace {

// Written on failure only: a success leaves the older number standing, so it says something only
// right after a call that failed.
thread_local DWORD t_lastError;

constexpr DWORD ERROR_ACCESS_DENIED = 5, ERROR_INVALID_HANDLE = 6, ERROR_GEN_FAILURE = 31;
constexpr struct ERROR_NUMBER {
    int system;
    DWORD number;
} ERROR_NUMBERS[] = {
    {0, 0},
    {ENOENT, 2},
    {ENOTDIR, 3},
    {EMFILE, 4},
    {EACCES, ERROR_ACCESS_DENIED},
    {EPERM, ERROR_ACCESS_DENIED},
    {EISDIR, ERROR_ACCESS_DENIED},
    {EROFS, 19},
    {EINVAL, 87},
    {ENOSPC, 112},
    {EEXIST, 183},
    {ENAMETOOLONG, 206},
};

// Reads errno, so no other system call may come between the one that failed and this. ENOENT gives
// 2; an errno without a row, such as EIO, gives 31.
BOOL report(bool succeeded)
{
    if (succeeded)
        return TRUE;
    const auto row = std::ranges::find(ERROR_NUMBERS, errno, &ERROR_NUMBER::system);
    t_lastError = row == std::end(ERROR_NUMBERS) ? ERROR_GEN_FAILURE : row->number;
    return FALSE;
}

BOOL fail(DWORD error)
{
    t_lastError = error;
    return FALSE;
}

class FILE_OBJECT : public KERNEL_OBJECT
{
public:
    explicit FILE_OBJECT(int descriptor) : descriptor(descriptor) {}
    // The object owns its descriptor, so nothing else may close it once the object exists.
    ~FILE_OBJECT() override { close(descriptor); }

    const int descriptor;
};

/// The files that a name means, one after the other.
class SEARCH_OBJECT : public KERNEL_OBJECT
{
public:
    explicit SEARCH_OBJECT(const std::string& path)
    {
        // Without a slash, npos + 1 wraps to 0 and the whole path is the name. For "save/ab*.txt",
        // name is 5 and star is 7, which gives the folder "save/", the beginning "ab" and the end
        // ".txt". A second star would count as an ordinary character of the end.
        const size_t name = path.find_last_of('/') + 1, star = path.find('*', name);
        m_folder = path.substr(0, name);
        if (star == path.npos)
            m_names = {path.substr(name)};
        else
            findNames(path.substr(name, star - name), path.substr(star + 1));
    }
    BOOL next(WIN32_FIND_DATAA* data)
    {
        struct stat status;
        while (!m_names.empty()) {
            const std::string name = std::move(m_names.back());
            m_names.pop_back();
            // A file may have vanished since its name was gathered, so it is passed over and the
            // search goes on. Names that would leave no room for the closing zero are skipped too,
            // which keeps the strcpy below within cFileName.
            if (!report(stat((m_folder + name).c_str(), &status) == 0) || name.size() >= sizeof data->cFileName)
                continue;
            data->dwFileAttributes = S_ISDIR(status.st_mode) ? FILE_ATTRIBUTE_DIRECTORY : FILE_ATTRIBUTE_NORMAL;
            std::strcpy(data->cFileName, name.c_str());
            return TRUE;
        }
        return FALSE;
    }

private:
    void findNames(const std::string& begin, const std::string& end)
    {
        DIR* const folder = opendir(m_folder.empty() ? "." : m_folder.c_str());
        while (const dirent* entry = folder ? readdir(folder) : nullptr) {
            const std::string name = entry->d_name;
            // The length test comes first: it keeps the subtraction below from wrapping, and the
            // two parts from sharing characters. "ab*ba" must not match "aba", as 3 is less than
            // 4.
            if (name.size() >= begin.size() + end.size() &&
                strncasecmp(name.c_str(), begin.c_str(), begin.size()) == 0 &&
                strcasecmp(name.c_str() + name.size() - end.size(), end.c_str()) == 0)
                m_names.push_back(name);
        }
        if (folder)
            closedir(folder);
    }

    std::string m_folder;  ///< With its slash.
    std::vector<std::string> m_names;
};

bool isRegularFile(int descriptor)
{
    struct stat status;
    return fstat(descriptor, &status) == 0 && S_ISREG(status.st_mode);
}

int openFlags(DWORD access, DWORD creation)
{
    // Without GENERIC_WRITE the file is opened for reading, even if no access was asked for. Only
    // OPEN_ALWAYS makes a missing file.
    const int direction = !(access & GENERIC_WRITE) ? O_RDONLY : access & GENERIC_READ ? O_RDWR : O_WRONLY;
    // A pipe in the place of a file must not hold the program up.
    return direction | (creation == OPEN_ALWAYS ? O_CREAT : 0) | O_NONBLOCK | O_NOCTTY | O_CLOEXEC;
}

/// Calls read or write until all is done, and stops early at the end of the file or at an error.
template<class Transfer, class Byte>
BOOL transferAll(HANDLE handle, Transfer transfer, Byte* data, DWORD size, DWORD* done)
{
    *done = 0;
    const auto file = fromHandle<FILE_OBJECT>(handle);
    if (!file)
        return fail(ERROR_INVALID_HANDLE);
    while (*done < size) {
        const ssize_t count = transfer(file->descriptor, data + *done, size - *done);
        // A signal came before any byte was moved, so the same piece is tried again.
        if (count < 0 && errno == EINTR)
            continue;
        // A count of 0 is the end of the file and still a success: the caller sees it from *done
        // being less than size. After an error, *done keeps what was moved before it.
        if (count <= 0)
            return report(count == 0);
        *done += static_cast<DWORD>(count);
    }
    return TRUE;
}

/// The low half; the high half goes where the caller wants it.
DWORD split(int64_t value, DWORD* high)
{
    if (high)
        *high = static_cast<DWORD>(value >> 32);
    return static_cast<DWORD>(value);
}

}  // namespace

HANDLE CreateFileA(const char* name, DWORD access, DWORD, void*, DWORD creation, DWORD, HANDLE)
{
    const int descriptor = open(FILES_findPath(name).c_str(), openFlags(access, creation), 0666);
    if (!report(descriptor >= 0))
        return INVALID_HANDLE_VALUE;
    // A folder can be opened for reading, and so can a pipe or a device; all of these are turned
    // away here. Asking the descriptor rather than the name tests the very file that was opened.
    if (!isRegularFile(descriptor)) {
        close(descriptor);
        fail(ERROR_ACCESS_DENIED);
        return INVALID_HANDLE_VALUE;
    }
    return toHandle(new FILE_OBJECT(descriptor));
}

BOOL ReadFile(HANDLE file, void* data, DWORD size, DWORD* read, void*)
{
    return transferAll(file, ::read, static_cast<char*>(data), size, read);
}

BOOL WriteFile(HANDLE file, const void* data, DWORD size, DWORD* written, void*)
{
    return transferAll(file, ::write, static_cast<const char*>(data), size, written);
}

DWORD SetFilePointer(HANDLE handle, LONG distance, LONG* distanceHigh, DWORD method)
{
    constexpr int ORIGINS[] = {SEEK_SET, SEEK_CUR, SEEK_END};
    const auto file = fromHandle<FILE_OBJECT>(handle);
    if (!file || method >= std::size(ORIGINS)) {
        fail(ERROR_INVALID_HANDLE);
        return INVALID_SET_FILE_POINTER;
    }
    // With a high half, the low one must be taken unsigned, or its sign would fill the upper bits:
    // high 0 and distance -1 mean 4294967295. Without a high half, distance is signed and -1 is
    // one byte back.
    const int64_t offset = distanceHigh ? int64_t{*distanceHigh} << 32 | static_cast<DWORD>(distance) : distance;
    const int64_t position = lseek(file->descriptor, offset, ORIGINS[method]);
    if (!report(position >= 0))
        return INVALID_SET_FILE_POINTER;
    // The caller's high half is overwritten with that of the new position.
    return split(position, reinterpret_cast<DWORD*>(distanceHigh));
}

DWORD GetFileSize(HANDLE handle, DWORD* sizeHigh)
{
    const auto file = fromHandle<FILE_OBJECT>(handle);
    struct stat status;
    if (!file || fstat(file->descriptor, &status) != 0) {
        fail(ERROR_INVALID_HANDLE);
        return INVALID_FILE_SIZE;
    }
    return split(status.st_size, sizeHigh);
}

BOOL FlushFileBuffers(HANDLE handle)
{
    const auto file = fromHandle<FILE_OBJECT>(handle);
    return file ? report(fsync(file->descriptor) == 0) : fail(ERROR_INVALID_HANDLE);
}

/// The folder, too, is flushed: it says which of the files has the name.
BOOL MoveFileExA(const char* name, const char* newName, DWORD)
{
    const std::string path = FILES_findPath(newName);
    if (!report(rename(FILES_findPath(name).c_str(), path.c_str()) == 0))
        return FALSE;
    const size_t slash = path.find_last_of('/');
    // Keeping the slash makes the folder of "/a" come out as "/" instead of an empty name.
    const std::string folder = slash == path.npos ? "." : path.substr(0, slash + 1);
    const int descriptor = open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    // The rename has already happened, so a folder that can't be opened or flushed does not turn
    // the result into a failure.
    if (descriptor >= 0) {
        fsync(descriptor);
        close(descriptor);
    }
    return TRUE;
}

BOOL DeleteFileA(const char* name)
{
    return report(unlink(FILES_findPath(name).c_str()) == 0);
}

BOOL CreateDirectoryA(const char* name, void*)
{
    return report(mkdir(FILES_findPath(name).c_str(), 0777) == 0);
}

HANDLE FindFirstFileA(const char* name, WIN32_FIND_DATAA* data)
{
    auto* const search = new SEARCH_OBJECT(FILES_findPath(name));
    if (search->next(data))
        return toHandle(search);
    // No handle was made for this search, so its reference has to be given up here.
    search->release();
    return INVALID_HANDLE_VALUE;
}

BOOL FindNextFileA(HANDLE find, WIN32_FIND_DATAA* data)
{
    const auto search = fromHandle<SEARCH_OBJECT>(find);
    return search ? search->next(data) : fail(ERROR_INVALID_HANDLE);
}

BOOL FindClose(HANDLE find)
{
    return CloseHandle(find);
}

DWORD GetCurrentDirectoryA(DWORD size, char* name)
{
    char path[4096];
    if (!report(getcwd(path, sizeof path)))
        return 0;
    // The program would take a backslash for a slash, and "$(" for the start of a variable.
    if (std::strchr(path, '\\') || std::strstr(path, "$("))
        std::strcpy(path, "/proc/self/cwd");
    const auto length = static_cast<DWORD>(std::strlen(path));
    // When the buffer is too small, name stays untouched and the result counts the closing zero.
    // For "/home", a size of 5 returns 6, while a size of 6 copies six bytes and returns 5.
    if (length >= size)
        return length + 1;
    std::memcpy(name, path, length + 1);
    return length;
}

BOOL SetCurrentDirectoryA(const char* name)
{
    // The name is tried exactly as given first; if both attempts fail, the error number comes from
    // the second.
    return report(chdir(name) == 0 || chdir(FILES_findPath(name).c_str()) == 0);
}

DWORD GetLastError()
{
    return t_lastError;
}

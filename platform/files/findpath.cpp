#include "platform/files/findpath.h"

#include <algorithm>
#include <climits>
#include <ctime>
#include <dirent.h>
#include <mutex>
#include <strings.h>
#include <sys/stat.h>
#include <unordered_map>
#include <vector>

namespace {

bool exists(const std::string& path)
{
    struct stat unused;
    return stat(path.c_str(), &unused) == 0;
}

bool isBefore(const std::string& first, const std::string& second)
{
    return strcasecmp(first.c_str(), second.c_str()) < 0;
}

/// A folder's real path, and the names in it as they were when it last changed.
class FOLDER
{
public:
    std::string path;

    /// False when the folder is gone.
    bool update()
    {
        struct stat now = {};
        const bool isThere = stat(path.c_str(), &now) == 0;
        // The same relative path means another folder after a change of the working folder.
        const bool isSame = now.st_ino == m_read.st_ino && now.st_dev == m_read.st_dev &&
                            now.st_mtim.tv_sec == m_read.st_mtim.tv_sec &&
                            now.st_mtim.tv_nsec == m_read.st_mtim.tv_nsec;
        if (isSame && m_isSettled)
            return isThere;
        // File systems stamp changes coarsely, so a folder changed just now may change again under the same stamp.
        m_isSettled = now.st_mtim.tv_sec + COARSEST_STAMP_SECONDS < time(nullptr);
        m_read = now;
        readNames();
        return isThere;
    }

    /// How the folder spells a name; the name itself when it has none like it.
    const std::string& spellingOf(const std::string& name) const
    {
        const auto [first, last] = std::equal_range(m_names.begin(), m_names.end(), name, isBefore);
        return first == last || std::find(first, last, name) != last ? name : *first;
    }

private:
    void readNames()
    {
        m_names.clear();
        DIR* const directory = opendir(path.c_str());
        if (!directory)
            return;
        while (const dirent* entry = readdir(directory))
            m_names.emplace_back(entry->d_name);
        closedir(directory);
        std::ranges::sort(m_names);
        std::ranges::stable_sort(m_names, isBefore);
    }

    static constexpr time_t COARSEST_STAMP_SECONDS = 2;
    struct stat m_read = {};
    bool m_isSettled = false;
    std::vector<std::string> m_names;
};

/// The folders by the names that the program gives them.
class FOLDERS
{
public:
    static std::string match(const std::string& path)
    {
        // Never destroyed: threads may still open files while the process ends.
        static FOLDERS& folders = *new FOLDERS;
        const std::lock_guard lock(folders.m_mutex);
        return folders.matchName(path);
    }

private:
    std::string matchName(const std::string& path)
    {
        const size_t slash = path.find_last_of('/');
        const size_t folderEnd = path.find_last_not_of('/', slash) + 1;
        const std::string folder = slash == path.npos ? "." : folderEnd == 0 ? "/" : path.substr(0, folderEnd);
        const FOLDER& found = findFolder(folder);
        return found.path + '/' + found.spellingOf(path.substr(slash + 1));
    }

    const FOLDER& findFolder(const std::string& name)
    {
        FOLDER& folder = m_folders[name];
        if (!folder.path.empty() && folder.update())
            return folder;
        const bool isFirst = name == "." || name == "/";
        folder.path = isFirst || exists(name) ? name : matchName(name);
        folder.update();
        return folder;
    }

    std::mutex m_mutex;
    std::unordered_map<std::string, FOLDER> m_folders;
};

}  // namespace

std::string FILES_findPath(std::string_view name)
{
    std::string path(name);
    std::ranges::replace(path, '\\', '/');
    return path.empty() || path.size() >= PATH_MAX || exists(path) ? path : FOLDERS::match(path);
}

#include "platform/files/findpath.h"

#include <algorithm>
#include <ctime>
#include <dirent.h>
#include <mutex>
#include <strings.h>
#include <sys/stat.h>
#include <unordered_map>
#include <vector>

namespace {

bool isBefore(const std::string& first, const std::string& second)
{
    return strcasecmp(first.c_str(), second.c_str()) < 0;
}

/// The names in a folder, read again when the folder has changed.
class LISTING
{
public:
    /// How the folder spells a name; the name itself when it has none like it.
    std::string_view spellingOf(const char* folder, const std::string& name)
    {
        update(folder);
        const auto [first, last] = std::equal_range(m_names.begin(), m_names.end(), name, isBefore);
        if (first == last || std::find(first, last, name) != last)
            return name;
        return *first;
    }

private:
    void update(const char* folder)
    {
        struct stat now = {};
        stat(folder, &now);
        // The same relative name means another folder after a change of the working folder.
        const bool isSame = now.st_ino == m_read.st_ino && now.st_dev == m_read.st_dev &&
                            now.st_mtim.tv_sec == m_read.st_mtim.tv_sec &&
                            now.st_mtim.tv_nsec == m_read.st_mtim.tv_nsec;
        if (isSame && m_isSettled)
            return;
        // File systems stamp changes coarsely, so a folder changed just now may change again under the same stamp.
        m_isSettled = now.st_mtim.tv_sec + COARSEST_STAMP_SECONDS < time(nullptr);
        m_read = now;
        read(folder);
    }

    void read(const char* folder)
    {
        m_names.clear();
        DIR* const directory = opendir(folder);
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

class LISTINGS
{
public:
    static LISTINGS& get()
    {
        // Never destroyed: threads may still open files while the process ends.
        static LISTINGS& listings = *new LISTINGS;
        return listings;
    }

    std::string match(std::string_view path)
    {
        const std::lock_guard lock(m_mutex);
        std::string found = path.starts_with('/') ? "/" : "./";
        while (!path.empty()) {
            const size_t end = std::min(path.find('/'), path.size());
            if (end > 0) {
                const std::string name(path.substr(0, end));
                found += m_folders[found].spellingOf(found.c_str(), name);
                found += '/';
            }
            path.remove_prefix(std::min(end + 1, path.size()));
        }
        found.pop_back();
        return found;
    }

private:
    std::mutex m_mutex;
    std::unordered_map<std::string, LISTING> m_folders;
};

}  // namespace

std::string FILES_findPath(std::string_view name)
{
    std::string path(name);
    std::ranges::replace(path, '\\', '/');
    struct stat unused;
    const bool isThere = path.empty() || stat(path.c_str(), &unused) == 0;
    return isThere ? path : LISTINGS::get().match(path);
}

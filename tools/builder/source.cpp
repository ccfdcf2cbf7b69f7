/*
 * Reads source files, and finds them by paths that may differ from the disk in letter case and
 * slashes. BUILD_findInGame climbs up from a source and lets BUILD_find search each folder on the
 * way.
 */
#include "tools/builder/source.h"

#include <algorithm>
#include <cctype>
#include <fstream>

#include "tools/builder/report.h"

bool BUILD_readSource(const std::filesystem::path& file, std::string& content)
{
    std::ifstream in(file, std::ios::binary);
    content.assign(std::istreambuf_iterator<char>(in), {});
    // The iterators leave the stream's state alone, so this tells whether the file was opened; an
    // empty one is fine.
    return in || BUILD_fail("%s cannot be read.", file.c_str());
}

std::filesystem::path BUILD_find(const std::filesystem::path& folder, std::string path)
{
    std::ranges::replace(path, '\\', '/');
    std::filesystem::path found = folder;
    for (const std::filesystem::path& part : std::filesystem::path(path)) {
        // An exact name wins over one that differs in case.
        if (std::filesystem::exists(found / part)) {
            found /= part;
            continue;
        }
        std::error_code none;
        // With an error code, something that is no folder gives an empty list instead of an
        // exception.
        const std::filesystem::directory_iterator files(found, none);
        const auto isMeant = [&](const auto& file) { return BUILD_lower(file.path().filename()) == BUILD_lower(part); };
        const auto file = std::find_if(begin(files), end(files), isMeant);
        if (file == end(files))
            return {};
        found = *file;
    }
    return found;
}

std::filesystem::path BUILD_findInGame(const std::filesystem::path& source, const char* path)
{
    std::filesystem::path folder = std::filesystem::absolute(source).parent_path(), found;
    // For /a/b/c.txt this tries /a/b, /a and /; the nearest wins.
    while ((found = BUILD_find(folder, path)).empty() && folder.has_relative_path())
        folder = folder.parent_path();
    return found;
}

std::string BUILD_lower(std::string name)
{
    // tolower must not get negative values, hence the unsigned char.
    std::ranges::transform(name, name.begin(), [](unsigned char c) { return static_cast<char>(std::tolower(c)); });
    return name;
}

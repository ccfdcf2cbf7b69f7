#include "tools/builder/source.h"

#include <algorithm>
#include <cctype>
#include <fstream>

#include "tools/builder/report.h"

bool BUILD_readSource(const std::filesystem::path& file, std::string& content)
{
    std::ifstream in(file, std::ios::binary);
    content.assign(std::istreambuf_iterator<char>(in), {});
    return in || BUILD_fail("%s cannot be read.", file.c_str());
}

std::filesystem::path BUILD_findInGame(const std::filesystem::path& source, const char* path)
{
    std::filesystem::path folder = std::filesystem::absolute(source).parent_path();
    while (!std::filesystem::exists(folder / path)) {
        if (!folder.has_relative_path())
            return {};
        folder = folder.parent_path();
    }
    return folder / path;
}

std::string BUILD_lower(std::string name)
{
    std::ranges::transform(name, name.begin(), [](unsigned char c) { return static_cast<char>(std::tolower(c)); });
    return name;
}

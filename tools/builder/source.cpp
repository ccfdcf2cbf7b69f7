#include "tools/builder/source.h"

#include <fstream>

#include "tools/builder/report.h"

bool BUILD_readSource(const std::filesystem::path& file, std::string& content)
{
    std::ifstream in(file, std::ios::binary);
    content.assign(std::istreambuf_iterator<char>(in), {});
    return in || BUILD_fail("%s cannot be read.", file.c_str());
}

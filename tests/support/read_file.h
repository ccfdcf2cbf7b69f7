#pragma once
#include <fstream>
#include <iterator>
#include <string>

/// The whole content of a file; nothing when there is none.
inline std::string readFile(const std::string& name)
{
    std::ifstream file(name, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

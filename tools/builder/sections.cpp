#include "tools/builder/sections.h"

#include <algorithm>
#include <cstdlib>
#include <sstream>

#include "tools/builder/source.h"

namespace {

std::vector<std::string> splitWords(std::string line)
{
    line.resize(std::min(line.find(';'), line.size()));
    std::ranges::replace_if(line, [](char c) { return c == '=' || c == '[' || c == ']'; }, ' ');
    std::ranges::transform(line, line.begin(), [](unsigned char c) { return static_cast<char>(std::tolower(c)); });
    std::vector<std::string> words;
    std::istringstream values(line);
    for (std::string word; values >> word;)
        words.push_back(word);
    return words;
}

}  // namespace

std::string BUILD_TEXT_LINE::Get(size_t word) const
{
    return word < words.size() ? words[word] : "";
}

float BUILD_TEXT_LINE::GetNumber(size_t word) const
{
    return std::strtof(Get(word).c_str(), nullptr);
}

const BUILD_TEXT_LINE* BUILD_SECTION::Find(const std::string& key) const
{
    const auto line = std::ranges::find(lines, key, [](const BUILD_TEXT_LINE& its) { return its.words[0]; });
    return line == lines.end() ? nullptr : &*line;
}

std::string BUILD_SECTION::Get(const std::string& key) const
{
    const BUILD_TEXT_LINE* const line = Find(key);
    return line ? line->Get(1) : "";
}

float BUILD_SECTION::GetNumber(const std::string& key) const
{
    return std::strtof(Get(key).c_str(), nullptr);
}

VEC3 BUILD_SECTION::GetPoint(const std::string& key) const
{
    const BUILD_TEXT_LINE* const line = Find(key);
    return line ? VEC3{line->GetNumber(1), line->GetNumber(2), line->GetNumber(3)} : VEC3{};
}

std::vector<BUILD_SECTION> BUILD_readSections(const std::filesystem::path& file)
{
    std::vector<BUILD_SECTION> sections;
    std::string text;
    BUILD_readSource(file, text);
    std::istringstream in(text);
    int number = 0;
    for (std::string line; std::getline(in, line);) {
        BUILD_TEXT_LINE its = {file.string() + ", line " + std::to_string(++number), splitWords(line)};
        if (its.words.empty())
            continue;
        if (line[line.find_first_not_of(" \t")] == '[')
            sections.push_back({std::move(its), {}});
        else if (!sections.empty())
            sections.back().lines.push_back(std::move(its));
    }
    return sections;
}

#include "tools/builder/sections.h"

#include <algorithm>
#include <cctype>
#include <cstdlib>

#include "base/ini/ini.h"
#include "base/ini/items.h"
#include "tools/builder/source.h"

namespace {

/// As the program splits it, but in lower case. Returns where the next line begins.
const char* readWords(const char* position, const char* end, std::vector<std::string>& words)
{
    constexpr size_t LONGEST_LINE = 8192;  // of the program's reader
    position += position < end && *position == '[';
    position = INI_skipBlanks(position, end);
    while (!INI_isLineOver(position, end)) {
        if (*position != '=' && *position != ']') {
            char word[LONGEST_LINE], *out = word;
            position = INI_copyItem(position, end, out, std::end(word));
            std::transform(word, out, word, [](unsigned char c) { return static_cast<char>(std::tolower(c)); });
            words.emplace_back(word, out);
        }
        position = INI_skipSeparator(position, end);
    }
    return INI_skipLine(position, end);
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
    const auto line =
        std::find_if(lines.rbegin(), lines.rend(), [&](const BUILD_TEXT_LINE& its) { return its.words[0] == key; });
    return line == lines.rend() ? nullptr : &*line;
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

bool BUILD_SECTION::IsOn(const std::string& key) const
{
    const INIFILE_ENUM* word = INIFILE_BOOL_WORDS;
    for (const std::string value = Get(key); word->name && value != word->name;)
        ++word;
    return word->name && word->value;
}

std::vector<BUILD_SECTION> BUILD_readSections(const std::filesystem::path& file)
{
    std::vector<BUILD_SECTION> sections;
    std::string text;
    BUILD_readSource(file, text);
    const char *const end = text.data() + text.size(), *counted = text.data();
    int number = 1;
    for (const char* position = INI_skipByteOrderMark(counted, end); position < end;) {
        position = INI_skipBlanks(position, end);
        number += static_cast<int>(std::count(counted, position, '\n'));
        counted = position;
        const bool isHead = position < end && *position == '[';
        BUILD_TEXT_LINE line = {file.string() + ", line " + std::to_string(number), {}};
        position = readWords(position, end, line.words);
        if (line.words.empty())
            continue;
        if (isHead)
            sections.push_back({std::move(line), {}});
        else if (!sections.empty())
            sections.back().lines.push_back(std::move(line));
    }
    return sections;
}

#include "tools/builder/programs.h"

#include <algorithm>
#include <string_view>
#include <vector>

#include <d3dx9.h>

#include "tools/builder/archive.h"
#include "tools/builder/report.h"
#include "tools/builder/source.h"

namespace {

bool assemble(const std::string& text, const char* name, std::string& code)
{
    ID3DXBuffer *program = nullptr, *errors = nullptr;
    D3DXAssembleShader(text.data(), static_cast<UINT>(text.size()), nullptr, nullptr, 0, &program, &errors);
    if (program) {
        code.assign(static_cast<const char*>(program->GetBufferPointer()), program->GetBufferSize());
        program->Release();
        return true;
    }
    BUILD_fail("%s%s", name, static_cast<const char*>(errors->GetBufferPointer()));
    errors->Release();
    return false;
}

std::vector<std::string_view> split(std::string_view text, char mark)
{
    std::vector<std::string_view> parts;
    for (size_t end; (end = text.find(mark)) != text.npos; text.remove_prefix(end + 1))
        parts.push_back(text.substr(0, end));
    parts.push_back(text);
    return parts;
}

/// "a{1,2}b" becomes "a1b" and "a2b".
void expand(const std::string& name, std::vector<std::string>& names)
{
    const size_t open = name.find('{'), close = name.find('}');
    if (open == name.npos || close == name.npos) {
        names.push_back(name);
        return;
    }
    for (const std::string_view choice : split(std::string_view(name).substr(open + 1, close - open - 1), ','))
        expand(name.substr(0, open) + std::string(choice) + name.substr(close + 1), names);
}

/// Takes the words in brackets off the line. Without any, it is for every program.
bool isFor(const std::vector<std::string_view>& nameParts, std::string_view& line)
{
    const size_t close = line.find(']');
    if (!line.starts_with('[') || close == line.npos)
        return true;
    const auto words = split(line.substr(1, close - 1), ' ');
    line.remove_prefix(close + 1);
    return std::ranges::find_first_of(words, nameParts) != words.end();
}

/// Lines keep their numbers, which the assembler reports.
std::string writeProgram(const std::vector<std::string_view>& lines, const std::string& name)
{
    const auto nameParts = split(name, '_');
    std::string text;
    for (std::string_view line : lines) {
        if (isFor(nameParts, line))
            text += line;
        text += '\n';
    }
    return text;
}

}  // namespace

bool BUILD_vertexPrograms(const std::filesystem::path& source, std::string& image)
{
    constexpr std::string_view PROGRAM = "program ";
    std::string text;
    if (!BUILD_readSource(source, text))
        return false;
    std::vector<std::string_view> lines = split(text, '\n');
    std::vector<std::string> names;
    for (std::string_view& line : lines) {
        if (!line.starts_with(PROGRAM))
            continue;
        expand(std::string(line.substr(PROGRAM.size())), names);
        line = {};
    }
    std::vector<BUILD_FILE> files;
    for (const std::string& name : names) {
        BUILD_FILE& file = files.emplace_back("vertex shaders/" + name + ".vso", "");
        if (!assemble(writeProgram(lines, name), (source.string() + ", " + name).c_str(), file.data))
            return false;
    }
    return BUILD_archive(files, image);
}

bool BUILD_program(const std::filesystem::path& source, std::string& image)
{
    std::string text;
    return BUILD_readSource(source, text) && assemble(text, source.c_str(), image);
}

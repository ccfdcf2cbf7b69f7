/*
 * Assembles shader programs from text, either one from a file of its own or many from a shared
 * text, which are packed into an archive. For the shared text, PROGRAM_TEXT first reads all lines,
 * follows includes and collects the names of the programs; then it puts together a text for each
 * name from the lines meant for it. Each stored line remembers its file and number, so that a
 * fault found in the assembled text can be reported where it was written.
 */
#include "tools/builder/programs.h"

#include <algorithm>
#include <cstdlib>
#include <string_view>
#include <vector>

#include <d3dx9.h>

#include "tools/builder/archive.h"
#include "tools/builder/report.h"
#include "tools/builder/source.h"

namespace {

/// Returns the faults: "(line): what is wrong", a line each.
std::string assemble(const std::string& text, std::string& code)
{
    ID3DXBuffer *program = nullptr, *errors = nullptr;
    D3DXAssembleShader(text.data(), static_cast<UINT>(text.size()), nullptr, nullptr, 0, &program, &errors);
    // A program comes back only on success; otherwise the other buffer holds the faults. The
    // content is copied because Release gives up the buffer, and `code` stays as it was on
    // failure.
    const bool isGood = program;
    ID3DXBuffer* result = isGood ? program : errors;
    const std::string content(static_cast<const char*>(result->GetBufferPointer()), result->GetBufferSize());
    result->Release();
    if (isGood)
        code = content;
    return isGood ? "" : content;
}

// Empty parts are kept, and there is at least one, so words[0] exists even for an empty line. The
// parts are views: the text must outlive them.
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
    // Replaces the first group and leaves later ones to the next call: "a{1,2}_{x,y}" gives a1_x,
    // a1_y, a2_x and a2_y. An empty choice is one too.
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
    // One word in common is enough: "[fog sun]" suits every name that has "fog" or "sun" among its
    // parts.
    return std::ranges::find_first_of(words, nameParts) != words.end();
}

/// A text for many programs, with those that it includes.
class PROGRAM_TEXT
{
public:
    bool Read(const std::filesystem::path& file);
    bool Assemble(const std::string& name, std::string& code) const;
    const std::vector<std::string>& GetNames() const { return m_names; }

private:
    struct LINE {
        std::string text;
        std::filesystem::path file;
        size_t number;
    };
    bool ReadLine(const std::filesystem::path& file, size_t number, std::string line);

    std::vector<LINE> m_lines;
    std::vector<std::string> m_names;
    // No line contains a line break, so until the first "let" nothing is replaced.
    std::string m_word = "\n", m_value;  ///< What the last "let" replaces, and by what.
};

bool PROGRAM_TEXT::Read(const std::filesystem::path& file)
{
    std::string text;
    if (!BUILD_readSource(file, text))
        return false;
    size_t number = 0;
    // Stops at the first line that fails. Numbers start at 1 for each file, also for an included
    // one.
    return std::ranges::all_of(split(text, '\n'),
                               [&](std::string_view line) { return ReadLine(file, ++number, std::string(line)); });
}

bool PROGRAM_TEXT::ReadLine(const std::filesystem::path& file, size_t number, std::string line)
{
    // Words are counted strictly: a second space or a trailing one makes a further, empty word,
    // and the line is then taken for an instruction.
    const auto words = split(line, ' ');
    if (words[0] == "program" && words.size() == 2) {
        expand(std::string(words[1]), m_names);
        m_lines.push_back({"", file, number});
    } else if (words[0] == "include" && words.size() == 2) {
        // The path starts from the folder of the including file. A "let" stays in force across the
        // border, both ways.
        return Read(file.parent_path() / words[1]);
    } else if (words[0] == "let" && words.size() == 3) {
        m_word = words[1];
        m_value = words[2];
    } else {
        // Only the first place in a line is replaced, and only by the latest "let". This happens
        // before brackets are looked at, so it can change them too.
        if (const size_t place = line.find(m_word); place != line.npos)
            line.replace(place, m_word.size(), m_value);
        m_lines.push_back({line, file, number});
    }
    return true;
}

bool PROGRAM_TEXT::Assemble(const std::string& name, std::string& code) const
{
    const auto nameParts = split(name, '_');
    std::string text;
    for (const LINE& line : m_lines) {
        std::string_view instruction = line.text;
        if (isFor(nameParts, instruction))
            text += instruction;
        // Also for lines left out: line n of the assembled text must be m_lines[n - 1], or faults
        // would be reported at the wrong place.
        text += '\n';
    }
    const std::string faults = assemble(text, code);
    if (faults.empty())
        return true;
    // Faults begin with "(12): ...": reading from the second character gives 12, and so entry 11.
    // The place is that of the first fault.
    const LINE& line = m_lines[std::strtoul(&faults[1], nullptr, 10) - 1];
    return BUILD_fail("%s(%zu), for %s%s", line.file.c_str(), line.number, name.c_str(), &faults[faults.find(':')]);
}

}  // namespace

bool BUILD_vertexPrograms(const std::filesystem::path& source, std::string& image)
{
    PROGRAM_TEXT text;
    if (!text.Read(source))
        return false;
    std::vector<BUILD_FILE> files;
    for (const std::string& name : text.GetNames())
        if (!text.Assemble(name, files.emplace_back("vertex shaders/" + name + ".vso", "").data))
            return false;
    return BUILD_archive(files, image);
}

bool BUILD_program(const std::filesystem::path& source, std::string& image)
{
    std::string text;
    if (!BUILD_readSource(source, text))
        return false;
    // Here the text goes to the assembler as it is, without "let", "include" or brackets, so the
    // line numbers in its faults fit the file and can follow its name directly.
    const std::string faults = assemble(text, image);
    return faults.empty() || BUILD_fail("%s%s", source.c_str(), faults.c_str());
}

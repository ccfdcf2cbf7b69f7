/*
 * Tracks which kinds of draws have happened and which listed ones are still to come. The same kind
 * has two forms here: m_known holds its programs by number, while m_listed and the text lines hold
 * them by name. The constructor parses the lines, Note strikes a drawn kind off the list, and Take
 * hands out listed kinds once their programs turn up.
 */
#include "draws.h"
#include <algorithm>
#include <bit>
#include <sstream>

namespace direct3d {

/// A kind as text: its words, and a sum of them, in hexadecimal digits.
using WORDS = std::array<uint32_t, sizeof(DRAW_KIND) / sizeof(uint32_t)>;

static std::string write(const DRAW_KIND& kind)
{
    const WORDS words = std::bit_cast<WORDS>(kind);
    std::ostringstream line;
    line << std::hex;
    for (const uint32_t word : words)
        line << word << ' ';
    line << computeName(words) << '\n';
    return line.str();
}

/// False for a damaged line.
static bool read(const std::string& line, DRAW_KIND* kind)
{
    WORDS words;
    uint32_t sum = 0;
    std::istringstream in(line);
    in >> std::hex;
    for (uint32_t& word : words)
        in >> word;
    *kind = std::bit_cast<DRAW_KIND>(words);
    // A line with too few words leaves the stream failed, so the sum is not even compared.
    return in >> sum && sum == computeName(words);
}

DRAWS::DRAWS(PROGRAMS& programs, std::string_view list) : m_programs(programs)
{
    std::istringstream lines{std::string(list)};
    DRAW_KIND kind;
    for (std::string line; std::getline(lines, line);)
        if (read(line, &kind))
            m_listed.push_back(kind);
}

void DRAWS::Note(const DRAW_KIND& kind)
{
    if (!m_known.insert(kind).second)
        return;
    DRAW_KIND named = kind;
    named.program.vertex.program = m_programs.GetName(kind.program.vertex.program);
    named.program.pixel.program = m_programs.GetName(kind.program.pixel.program);
    if (std::erase(m_listed, named))
        return;
    ++m_unlistedCount;
    OutputDebugStringA(("A draw that is not in the list: " + write(named)).c_str());
}

std::optional<DRAW_KIND> DRAWS::Take()
{
    for (size_t i = 0; i < m_listed.size();) {
        // A copy, since FindNumber overwrites names with numbers; an entry that has to wait keeps
        // its names.
        DRAW_KIND kind = m_listed[i];
        if (!m_programs.FindNumber(&kind.program.vertex.program) || !m_programs.FindNumber(&kind.program.pixel.program))
        {
            ++i;
            continue;
        }
        // The index stays, because the next entry moves into this place.
        m_listed.erase(m_listed.begin() + static_cast<ptrdiff_t>(i));
        if (m_known.insert(kind).second)
            return kind;
    }
    return std::nullopt;
}

}  // namespace direct3d

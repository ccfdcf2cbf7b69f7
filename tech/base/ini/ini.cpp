// The ini class and its lines.
#include "base/ini/ini.h"

#include <algorithm>
#include <charconv>
#include <cstdarg>
#include <cstdio>
#include <cstring>
#include <string>

#include "base/debug/debug.h"
#include "base/files/files.h"
#include "base/ini/items.h"
#include "base/strings/strings.h"

// The row without a name ends the table; findWord gives it back when no word fits.
constinit const INIFILE_ENUM INIFILE_BOOL_WORDS[] = {
    {"1", 1}, {"0", 0}, {"on", 1}, {"off", 0}, {"yes", 1}, {"no", 0}, {"true", 1}, {"false", 0}, {nullptr, 0},
};

namespace {

/// A decimal number, whatever the locale, and 0 for anything else, also for "0x10", "inf" and "nan". False: there is more
/// than a number.
bool parseNumber(const char* text, double* number)
{
    // The sign is taken off by hand, because from_chars accepts neither a plus nor blanks. So "-
    // 5" is -5 and "+5" is 5.
    const double sign = *text == '-' ? -1 : 1;
    text += *text == '-';
    text += strspn(text, " \t");
    text += *text == '+';
    const char first = text[*text == '-'];
    *number = 0;
    // from_chars would read "inf" and "nan" as numbers, so a digit or a dot is demanded first.
    if ((first < '0' || first > '9') && first != '.')
        return false;
    // The number stays 0 when the text is out of range, as "1e999" is. "12abc" gives 12, and
    // "0x10" gives the 0 in front of the x; both return false because something is left over.
    const auto [rest, error] = std::from_chars(text, text + strlen(text), *number);
    *number *= sign;
    return error == std::errc() && !*rest;
}

// Never gives null: without a match the result is the closing row, whose name is null.
const INIFILE_ENUM* findWord(const INIFILE_ENUM* words, const char* text)
{
    while (words->name && STRING_compareNoCase(words->name, text) != 0)
        ++words;
    return words;
}

/// Every item, joined by blanks.
void joinItems(const char* const* items, uint32_t count, char* text, size_t size)
{
    size_t length = 0;
    text[0] = 0;
    // snprintf returns the length the text would have had, so after a cut the length is at or
    // above the size. The loop must end then, or size - length would wrap around.
    for (uint32_t i = 0; i < count && length < size; ++i)
        length += static_cast<size_t>(snprintf(text + length, size - length, i ? " %s" : "%s", items[i]));
}

/// Up to its end, or to its comment.
bool isQuoteOpen(std::string_view line)
{
    bool isOpen = false;
    for (const char letter : line) {
        // A semicolon between quotes is part of the text and begins no comment.
        if (letter == ';' && !isOpen)
            break;
        isOpen ^= letter == '"';
    }
    return isOpen;
}

}  // namespace

double INIFILE_readNumber(const char* text)
{
    // Set in every case, so the result of parseNumber is not needed here.
    double number;
    parseNumber(text, &number);
    return number;
}

const INIFILE_KEYWORD* INIFILE_findRow(const INIFILE_KEYWORD* table, const char* keyword)
{
    // Keyword tables are long and searched for every line, so the first letters are compared before the words.
    constexpr int CASE_BIT = 0x20;
    // 'a' and 'A' differ only in the masked bit, so both pass the first test. The full comparison
    // decides, and the first of two equal rows wins.
    for (const INIFILE_KEYWORD* row = table; row->keyword; ++row)
        if (((row->keyword[0] ^ keyword[0]) & ~CASE_BIT) == 0 && STRING_compareNoCase(row->keyword, keyword) == 0)
            return row;
    return nullptr;
}

// One block holds both: the item pointers in front, where they are aligned, and the line's text
// behind them. Freeing m_sections frees the text too.
INIFILE_LINE_DATA::INIFILE_LINE_DATA(uint32_t maximumItems, uint32_t bufferSize)
    : m_max_sections(maximumItems),
      m_line_size(bufferSize),
      m_sections(static_cast<const char**>(MEM_doAlloc(maximumItems * sizeof(char*) + bufferSize, MEM_TOPDOWN)))
{
    // Without a block the maximum becomes 0, so Read refuses the first item before it writes
    // anything.
    if (DEBUG_require(m_sections, "m_sections", "INIFILE_LINE_DATA -> Cannot allocate buffer"))
        m_buffer = reinterpret_cast<char*>(m_sections.get() + maximumItems);
    else
        m_max_sections = 0;
}

// Splits one line into items and returns where the next line begins. The items point into m_buffer
// and are overwritten by the next call, so whoever needs a text longer must copy it.
const char* INIFILE_LINE_DATA::Read(const char* position, const char* end)
{
    m_num_sections = 0;
    char* out = m_buffer;
    const char* const limit = m_buffer + m_line_size;

    position = INI_skipBlanks(position, end);
    // The bracket is skipped, so the section's name becomes item 0, in the place of a keyword.
    // Process has to look for the bracket itself, before this call.
    if (position < end && *position == '[')
        position = INI_skipBlanks(position + 1, end);
    while (!INI_isLineOver(position, end)) {
        // A second "=" is no item, but a second "," is an empty one.
        if (*position != '=' && *position != ']') {
            if (!DEBUG_require(m_num_sections < m_max_sections, "m_num_sections<=m_max_sections",
                               "INIFILE_LINE_DATA -> Too many items on line"))
                break;
            char* const item = out;
            position = INI_copyItem(position, end, out, limit);
            // Room must be left for the closing zero. An item that fills the buffer is dropped,
            // because it is counted only after this test.
            if (!DEBUG_require(out < limit, "dest<m_buffer+m_line_size",
                               "INIFILE_LINE_DATA -> Buffer overrun copying line from source"))
                break;
            *out++ = 0;
            m_sections.get()[m_num_sections++] = item;
        }
        position = INI_skipSeparator(position, end);
    }
    // Also reached when an item was refused: what is left of the line is skipped and not taken for
    // a line of its own.
    return INI_skipLine(position, end);
}

const char* INIFILE_LINE_DATA::GetArg(uint32_t item) const
{
    // Values are counted from behind the keyword: in "size = 3, 4" item 0 is "3", which is the
    // second pointer.
    return item < GetCount() ? m_sections.get()[item + 1] : nullptr;
}

const char* INIFILE_LINE_DATA::GetChecked(uint32_t item, const char* type) const
{
    // A value that is there costs only this test; the line is joined again only for the report.
    if (const char* text = GetArg(item))
        return text;
    char line[1024];
    joinItems(m_sections.get(), m_num_sections, line, sizeof line);
    const DEBUG_READING reading(m_place);
    DEBUG_expect(false, "item<m_num_sections", "INIFILE_LINE_DATA -> Getting %s past end of line\n     line=%s\n", type,
                 line);
    return nullptr;
}

// Never null, so callers can compare or copy at once. A missing value is reported and reads as an
// empty text.
const char* INIFILE_LINE_DATA::GetString(uint32_t item) const
{
    const char* const text = GetChecked(item, "string");
    return text ? text : "";
}

double INIFILE_LINE_DATA::GetNumber(uint32_t item, const char* type) const
{
    double number;
    const char* const text = GetChecked(item, type);
    // GetChecked has already reported the missing value.
    if (!text)
        return 0;
    // The part that could be read is still used: "12abc" is reported and counts as 12.
    if (!parseNumber(text, &number)) {
        char fault[160];
        std::snprintf(fault, sizeof fault, "%s is no number, and counts as %g", text, number);
        Report(fault);
    }
    return number;
}

int32_t INIFILE_LINE_DATA::GetInt(uint32_t item) const
{
    // Colours and masks use all 32 bits.
    const double number = GetNumber(item, "int");
    // The way through 64 bits is needed, since a double above 2147483647 has no defined conversion
    // to int32_t. 4294967295 becomes -1, which has all 32 bits set, and 2.9 becomes 2.
    if (number >= -0x1p31 && number < 0x1p32)
        return static_cast<int32_t>(static_cast<int64_t>(number));
    Report((std::string(GetString(item)) + " is too large a number").c_str());
    return 0;
}

float INIFILE_LINE_DATA::GetFloat(uint32_t item) const
{
    return static_cast<float>(GetNumber(item, "float"));
}

// An unknown word is reported and gives the closing row, so a caller can tell it by the missing
// name. GetEnum does not look and returns that row's value.
const INIFILE_ENUM* INIFILE_LINE_DATA::GetWord(uint32_t item, const INIFILE_ENUM* words) const
{
    const INIFILE_ENUM* word = findWord(words, GetString(item));
    if (!word->name)
        Report((std::string(GetString(item)) + " is none of the words that can stand here").c_str());
    return word;
}

int32_t INIFILE_LINE_DATA::GetEnum(uint32_t item, const INIFILE_ENUM* words) const
{
    return GetWord(item, words)->value;
}

bool INIFILE_LINE_DATA::GetBool(uint32_t item, bool otherwise) const
{
    const INIFILE_ENUM* word = GetWord(item, INIFILE_BOOL_WORDS);
    // The closing row also has the value 0, so the name must be tested to tell "off" from an
    // unknown word.
    return word->name ? word->value : otherwise;
}

void INIFILE_LINE_DATA::Shift(uint32_t count)
{
    // The count is unsigned, and taking away more than there is would wrap around.
    if (count > m_num_sections)
        count = m_num_sections;
    m_num_sections -= count;
    // Only the pointers move; the texts stay where they are. After Shift(1) the first value stands
    // in the keyword's place and value 1 has become value 0. Source and target overlap, hence
    // memmove.
    memmove(m_sections.get(), m_sections.get() + count, m_num_sections * sizeof(char*));
}

// Writes one line into the record, at the offset that the keyword's row gives. An unknown keyword
// is passed over silently, and a missing number is written as 0. TryProcess is the stricter way
// in.
void INIFILE_LINE_DATA::Process(void* record, const INIFILE_KEYWORD* table)
{
    const INIFILE_KEYWORD* row = INIFILE_findRow(table, GetKeyword());
    if (!row)
        return;
    void* const field = static_cast<char*>(record) + row->offset;
    auto* const integers = static_cast<int32_t*>(field);
    // Its meaning depends on the type: the number of values for Int and Float, the mask for Bits,
    // the bound for Text. Enum and Function read other members of it.
    const uintptr_t parameter = row->parameter.value;
    switch (row->type) {
    case INI_TYPE::Int:
        for (uint32_t i = 0; i < parameter; ++i)
            integers[i] = GetInt(i);
        return;
    case INI_TYPE::Float:
        for (uint32_t i = 0; i < parameter; ++i)
            static_cast<float*>(field)[i] = GetFloat(i);
        return;
    // The field is a whole int32_t, not a bool, so the record needs four bytes there.
    case INI_TYPE::Bool:
        *integers = GetBool(0);
        return;
    // Bits outside the mask keep their value: with mask 2, a field of 5 becomes 7 when switched on
    // and stays 5 when switched off.
    case INI_TYPE::Bits:
        *integers = static_cast<int32_t>(GetBool(0) ? *integers | parameter : *integers & ~parameter);
        return;
    case INI_TYPE::Text:
        STRING_copyBounded(static_cast<char*>(field), GetString(0), parameter);
        return;
    case INI_TYPE::Enum:
        *integers = GetEnum(0, row->parameter.words);
        return;
    case INI_TYPE::Function:
        row->parameter.function(field, this);
        return;
    }
    // Each case returns, so only a type that is not listed gets here.
    DEBUG_abortPrintf("INFILE_LINE_DATA: Unknown Process type\n");
}

// False means one thing only, that values are missing; the record is then unchanged. An unknown
// keyword is reported and still gives true.
bool INIFILE_LINE_DATA::TryProcess(void* record, const INIFILE_KEYWORD* table)
{
    const INIFILE_KEYWORD* row = INIFILE_findRow(table, GetKeyword());
    if (!row) {
        ReportUnknown();
        return true;
    }
    const bool isList = row->type == INI_TYPE::Int || row->type == INI_TYPE::Float;
    const uint32_t count = isList ? static_cast<uint32_t>(row->parameter.value) : 1;
    // Tested before Process, which would write zeros for the missing values. A function checks its
    // own values, as the table does not say how many it takes.
    if (row->type != INI_TYPE::Function && !HasValues(count))
        return false;
    if (row->type != INI_TYPE::Function)
        ReportBeyond(count);
    Process(record, table);
    return true;
}

bool INIFILE_LINE_DATA::HasValues(uint32_t count) const
{
    if (GetCount() >= count)
        return true;
    char text[128];
    // The keyword is cut at 100 characters, so the rest of the sentence fits even with a count of
    // ten digits.
    std::snprintf(text, sizeof text, "%.100s needs %u value%s", GetKeyword(), count, count == 1 ? "" : "s");
    Report(text);
    return false;
}

void INIFILE_LINE_DATA::ReportBeyond(uint32_t count) const
{
    if (GetCount() > count)
        Report("nothing reads the last values");
}

void INIFILE_LINE_DATA::SetPlace(const char* fileName, std::string_view textBefore)
{
    const bool goesOn = textBefore.data() == m_textBefore.data() && textBefore.size() >= m_textBefore.size();
    const std::string_view more = goesOn ? textBefore.substr(m_textBefore.size()) : textBefore;
    // After "a\nb\n" the line is 1 + 2 = 3. When "c\n" has been added, one more break makes it 4.
    m_place = {fileName, (goesOn ? m_place.line : 1) + static_cast<int32_t>(std::ranges::count(more, '\n'))};
    m_textBefore = textBefore;
}

void INIFILE_LINE_DATA::Log(const char* format, ...) const
{
    char text[512];
    va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(text, sizeof text, format, arguments);
    va_end(arguments);
    if (m_place.line)
        DEBUG_printf("%s (%d): %s\n", m_place.file, m_place.line, text);
    else
        DEBUG_printf("%s: %s\n", m_place.file, text);
}

void INIFILE_LINE_DATA::Report(const char* fault) const
{
    char line[256];
    // Shows the items as they were read, without separators or comment, and cut to 255 characters.
    joinItems(m_sections.get(), m_num_sections, line, sizeof line);
    Log("%s: '%s'", fault, line);
}

void INIFILE_LINE_DATA::ReportUnknown() const
{
    Report("there is no such word here");
}

INIFILE::INIFILE(const char* fileName, uint32_t loadFlags) : m_name(fileName)
{
    // Loading gives null for an empty file as well as for a missing one. The empty one is sorted
    // out here and gets a text that is not null, so Process can tell it from a file that failed to
    // load.
    if (FILE_exists(fileName) && FILE_size(fileName) == 0) {
        m_text = "";
        return;
    }
    uint32_t size = 0;
    m_owned.reset(static_cast<char*>(FILE_loadEx2(fileName, loadFlags, nullptr, &size, 0)));
    if (DEBUG_expect(m_owned, "m_text", "INIFILE -> File not loaded '%s'\n", fileName))
        m_text = {m_owned.get(), size};
}

// Nothing is owned here: the text must live as long as the object does.
INIFILE::INIFILE(std::string_view text, const char* name) : m_name(name), m_text(text) {}

const char* INIFILE::FindFirstSection()
{
    const char* const textEnd = m_text.data() + m_text.size();
    const char* position = INI_skipBlanks(INI_skipByteOrderMark(m_text.data(), textEnd), textEnd);
    bool wasTold = false;
    while (position < textEnd && *position != '[') {
        // Empty lines and comments may stand above the first section. Of the others only the first
        // is reported.
        if (!wasTold && !INI_isLineOver(position, textEnd)) {
            m_line.SetPlace(m_name, {m_text.data(), position});
            m_line.Log("nothing reads what stands above the first [section]");
            wasTold = true;
        }
        position = INI_skipBlanks(INI_skipLine(position, textEnd), textEnd);
    }
    // Without any section this is the end of the text, and the loop in Process does not run at
    // all.
    return position;
}

int32_t INIFILE::Process(INIFILE_READER& reader)
{
    // The text is null only when loading failed. The reader hears nothing then, not even OnEnd.
    if (!m_text.data())
        return 0;
    int32_t sections = 0;
    const char* const textEnd = m_text.data() + m_text.size();
    for (const char* position = FindFirstSection(); position < textEnd;) {
        position = INI_skipBlanks(position, textEnd);
        const bool isSection = position < textEnd && *position == '[';
        // Set before the line is read, so that faults found by Read, or later by the reader, carry
        // the right line number.
        m_line.SetPlace(m_name, {m_text.data(), position});
        const DEBUG_READING reading(m_line.GetPlace());
        // Read fills m_line and returns the next line's start, so this view spans the raw line,
        // with the brackets and quotes that the items no longer show.
        const std::string_view line(position, m_line.Read(position, textEnd));
        // Moved on before the tests below, because an empty line leaves through continue.
        position = line.data() + line.size();
        if (m_line.IsEmpty()) {
            if (isSection)
                m_line.Log("[] begins no section");
            continue;
        }
        // Only reported: the line still begins a section.
        if (isSection && line.find(']') == line.npos)
            m_line.Report("there is no ] behind it");
        // An open quote swallows the line breaks behind it, so it shows only once the text has run
        // out.
        if (position == textEnd && isQuoteOpen(line))
            m_line.Log("a quote is missing here or above, so this line goes on to the end of the file");
        sections += isSection;
        isSection ? reader.OnSection(&m_line) : reader.OnLine(&m_line);
    }
    if (sections == 0)
        DEBUG_printf("%s: there is no [section] in it\n", m_name);
    // Called even when there was no section, so a reader can finish its work here.
    reader.OnEnd();
    return sections;
}

// The older reader: lines as records of fixed size.
#include "base/debug/debug.h"
#include "base/ini/ini.h"
#include "base/ini/items.h"

namespace {

template<size_t SIZE>
const char* readItem(const char* position, const char* end, char (&text)[SIZE])
{
    // The limit leaves room for the terminator: of an item longer than 127 characters the rest is
    // skipped, not handed over as another item.
    char* out = text;
    position = INI_copyItem(position, end, out, text + SIZE - 1);
    *out = 0;
    return INI_skipSeparator(position, end);
}

/// Fills the record from a line and returns where its last item ended.
const char* readLine(const char* position, const char* end, INIFILE_LINE* line)
{
    // The record is reused for each line, so whatever lies beyond data_count may be left over from
    // earlier ones.
    line->data_count = 0;
    position = readItem(position, end, line->keyword);
    while (!INI_isLineOver(position, end)) {
        if (!DEBUG_expect(line->data_count < INIFILE_MAX_DATA_COUNT, "eol_flag || line->data_count<INIFILE_MAX_DATA_COUNT",
                          "INIFILE_read: Line exceeds current INIFILE_MAX_DATA_COUNT (%d) items", INIFILE_MAX_DATA_COUNT))
            break;
        char* item = line->data[line->data_count];
        position = readItem(position, end, line->data[line->data_count]);
        // An empty item is not counted, so the next one overwrites it: a = 1,,2 gives data_count
        // 2, with 2 in data[1].
        line->data_count += item[0] != 0;
    }
    return position;
}

}  // namespace

int32_t INIFILE_read(const char* text, uint32_t length, INIFILE_READ_CALLBACK section, INIFILE_READ_CALLBACK line)
{
    const MEM_PTR<INIFILE_LINE> record(
        static_cast<INIFILE_LINE*>(MEM_doAlloc(sizeof(INIFILE_LINE), MEM_TOPDOWN | MEM_ZEROFILL)));
    if (!DEBUG_require(record, "line != NULL", "INIFILE_read: Cannot allocate line\n"))
        return 0;
    int32_t sections = 0;
    const char* const end = text + length;
    text = INI_skipByteOrderMark(text, end);
    for (const char* position = INI_skipBlanks(text, end); position < end; position = INI_skipBlanks(position, end)) {
        const bool isSection = *position == '[';
        // Lines ahead of the first section are dropped, like blank and comment lines.
        if ((sections == 0 && !isSection) || INI_isLineOver(position, end)) {
            position = INI_skipLine(position, end);
            continue;
        }
        sections += isSection;
        // Stepping over the bracket makes the section's name the keyword; the closing bracket then
        // counts as a separator.
        position = readLine(isSection ? INI_skipBlanks(position + 1, end) : position, end, record.get());
        const INIFILE_READ_CALLBACK callback = isSection ? section : line;
        if (callback && callback(record.get()) != 0)
            break;
        // readLine may stop early, at a comment or after 128 items; this drops the rest of the
        // line.
        position = INI_skipLine(position, end);
    }
    return sections;
}

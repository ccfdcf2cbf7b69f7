/// Ini files: sections in brackets, then lines of a keyword and its items. Nearly every data file is one.
///
///     [player]                    ; a section line: its name is the keyword
///     speed = 2.5, 4              ; items are separated by blanks, "=" and ","
///     title "Night watch"         ; quotes keep blanks
///
///     struct PLAYER_READER : INIFILE_READER {   // holds what it is reading
///         PLAYER* player = nullptr;
///         void OnSection(INIFILE_LINE_DATA* line) override { player = PLAYER::Find(line->GetArg(0)); }
///         void OnLine(INIFILE_LINE_DATA* line) override { if (player) line->TryProcess(player, PLAYER_KEYS); }
///     } reader;
///     INIFILE("player.ini").Process(reader);
///
/// INIFILE_read is the older reader, which skips empty items and hands over at most 128 items of 127 characters.
#pragma once
#include <cstddef>
#include <cstdint>
#include <string_view>

#include "base/debug/debug.h"
#include "base/debug/reading.h"
#include "base/memory/memory.h"

constexpr uint32_t INIFILE_MAX_DATA_COUNT = 128;
struct INIFILE_LINE {
    char keyword[128];
    uint32_t data_count;
    char data[INIFILE_MAX_DATA_COUNT][128];
};
using INIFILE_READ_CALLBACK = int32_t (*)(INIFILE_LINE* line);  ///< Non-zero stops the reading.
int32_t INIFILE_read(const char* text, uint32_t length, INIFILE_READ_CALLBACK section, INIFILE_READ_CALLBACK line);

struct INIFILE_ENUM {
    const char* name;  ///< Null ends a table, with the value of all other words.
    int32_t value;
};
extern const INIFILE_ENUM INIFILE_BOOL_WORDS[];

/// The decimal number that a text begins with, whatever the locale; else 0, also for "0x10", "inf" and "nan".
double INIFILE_readNumber(const char* text);

class INIFILE_LINE_DATA;

enum class INI_TYPE : uint32_t { Int = 0, Float = 1, Bool = 2, Bits = 3, Text = 4, Enum = 5, Function = 6 };
using INIFILE_KEYWORD_FUNCTION = void (*)(void* field, INIFILE_LINE_DATA* line);

/// A row of a keyword table: where a line's items go in a record. A null keyword ends the table.
/// Every type but Text writes whole 32-bit fields: a bool would be too small.
///     {"speed", INI_TYPE::Float, 2, offsetof(PLAYER, speed)}
struct INIFILE_KEYWORD {
    union Parameter {
        uintptr_t value;  ///< Item count, bit mask or size.
        const INIFILE_ENUM* words;
        INIFILE_KEYWORD_FUNCTION function;
        constexpr Parameter() : value(0) {}
        constexpr Parameter(uintptr_t number) : value(number) {}
        constexpr Parameter(const INIFILE_ENUM* table) : words(table) {}
        constexpr Parameter(INIFILE_KEYWORD_FUNCTION call) : function(call) {}
    };
    const char* keyword;
    INI_TYPE type;
    Parameter parameter;
    size_t offset;
};

const INIFILE_KEYWORD* INIFILE_findRow(const INIFILE_KEYWORD* table, const char* keyword);  ///< Null: there is none.

/// One line, split into items. Item numbers count from the first one after the keyword.
class INIFILE_LINE_DATA
{
public:
    explicit INIFILE_LINE_DATA(uint32_t maximumItems = 2048, uint32_t bufferSize = 8192);

    const char* Read(const char* position, const char* end);  ///< Returns where the next line begins.

    bool IsEmpty() const { return m_num_sections == 0; }
    const char* GetKeyword() const { return m_num_sections ? m_sections.get()[0] : ""; }
    uint32_t GetCount() const { return m_num_sections ? m_num_sections - 1 : 0; }  ///< Items after the keyword.
    const char* GetArg(uint32_t item) const;                                       ///< Null past the end of the line.
    /// These report an item that the line lacks, and give 0 or "". A number that cannot be read is reported, and 0. GetEnum
    /// reports a word that the table lacks.
    const char* GetString(uint32_t item) const;
    int32_t GetInt(uint32_t item) const;
    float GetFloat(uint32_t item) const;
    int32_t GetEnum(uint32_t item, const INIFILE_ENUM* words) const;
    bool GetBool(uint32_t item, bool otherwise = false) const;  ///< "yes", "off" and the like; else what a mistyped word is.

    void Shift(uint32_t count);                                ///< Drops leading items, the keyword first.
    void Process(void* record, const INIFILE_KEYWORD* table);  ///< Stores the line in a record.
    /// The same for lines that people write: an unknown keyword is reported, and so are values that nothing reads, or
    /// missing ones, which store nothing. False: values are missing.
    bool TryProcess(void* record, const INIFILE_KEYWORD* table);
    bool HasValues(uint32_t count) const;  ///< False, with a report, when fewer items follow the keyword.
    void ReportBeyond(uint32_t count) const;  ///< Values behind so many: nothing reads them.
    void Report(const char* fault) const;  ///< Logs what is wrong with the line, and where it stands.
    void ReportUnknown() const;            ///< Its keyword means nothing here.
    void Log(const char* format, ...) const PRINTF_LIKE(2, 3);  ///< Logs a line that begins with the place of this one.
    // ---- For reports: where it comes from ----
    const DEBUG_PLACE& GetPlace() const { return m_place; }
    void SetPlace(const DEBUG_PLACE& place) { m_place = place, m_textBefore = {}; }
    void SetPlace(const char* fileName, std::string_view textBefore);  ///< The text of that file up to this line.

private:
    const INIFILE_ENUM* GetWord(uint32_t item, const INIFILE_ENUM* words) const;  ///< The last row for all others.
    const char* GetChecked(uint32_t item, const char* type) const;
    double GetNumber(uint32_t item, const char* type) const;

    uint32_t m_num_sections = 0;  ///< Items, the keyword among them.
    uint32_t m_max_sections;
    uint32_t m_line_size;
    MEM_PTR<const char*> m_sections;  ///< One block holds the items' pointers and then their text.
    char* m_buffer = nullptr;
    DEBUG_PLACE m_place = {"Console"};
    std::string_view m_textBefore = {};  ///< In which the lines have been counted.
};

/// Receives the lines of a file.
class INIFILE_READER
{
public:
    virtual ~INIFILE_READER() = default;
    virtual void OnSection(INIFILE_LINE_DATA* /*line*/) {}
    virtual void OnLine(INIFILE_LINE_DATA* /*line*/) {}
    virtual void OnEnd() {}  ///< Behind the last line of a file that is there.
};

class INIFILE
{
public:
    /// An empty file has no sections. A missing one asserts and reads the same.
    explicit INIFILE(const char* fileName, uint32_t loadFlags = 0);  ///< The caller keeps the name.
    /// The caller keeps the text, and the name by which reports call it.
    explicit INIFILE(std::string_view text, const char* name = "text");

    int32_t Process(INIFILE_READER& reader);  ///< Returns the number of sections.

private:
    const char* FindFirstSection();

    const char* m_name;
    INIFILE_LINE_DATA m_line;
    MEM_PTR<char> m_owned;  ///< The text, when it was loaded here.
    std::string_view m_text;
};

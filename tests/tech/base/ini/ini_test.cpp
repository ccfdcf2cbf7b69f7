/*
 * Runs two INI readers over the same texts: a class that calls virtual methods per section and
 * line, and an older function that takes callbacks. Both collect keyword and items into lists of
 * strings, so a table can hold the expected result of each and show where they differ. Further
 * tests use a single line directly: turning items into numbers and words, storing them in a record
 * by a keyword table, and dropping leading items. Problems are checked through the log, announced
 * assertions or the exit of a child process.
 */
#include "base/ini/ini.h"

#include "base/debug/debug.h"
#include "tests/support/platform_test.h"

namespace {

using Items = std::vector<std::string>;

/// What the callbacks of the test in progress have been given.
std::vector<Items> s_lines;

// The keyword comes first, then the items. GetArg gives null behind the last one, while an empty
// item is a pointer to an empty text and is kept.
Items items(const INIFILE_LINE_DATA& line)
{
    Items items{line.GetKeyword()};
    for (uint32_t i = 0; const char* item = line.GetArg(i); ++i)
        items.push_back(item);
    return items;
}

struct KEEPER : INIFILE_READER {
    std::vector<Items> lines;
    void OnSection(INIFILE_LINE_DATA* line) override { lines.push_back(items(*line)); }
    void OnLine(INIFILE_LINE_DATA* line) override { lines.push_back(items(*line)); }
};

int32_t keepOlder(INIFILE_LINE* line)
{
    s_lines.push_back({line->keyword});
    for (uint32_t i = 0; i < line->data_count; ++i)
        s_lines.back().push_back(line->data[i]);
    // A result other than 0 ends the reading. The string_view makes this compare characters rather
    // than pointers.
    return line->keyword == std::string_view("stop");
}

std::vector<Items> readWithClass(std::string_view text)
{
    KEEPER keeper;
    // A string_view is taken as the text itself; the char pointers in later tests are taken as
    // file names.
    INIFILE(text).Process(keeper);
    return keeper.lines;
}

std::vector<Items> readWithOlder(std::string_view text)
{
    s_lines.clear();
    INIFILE_read(text.data(), static_cast<uint32_t>(text.size()), keepOlder, keepOlder);
    // Hands over the lines and leaves the list empty for the next reading.
    return std::exchange(s_lines, {});
}

using IniTest = PlatformTest;

TEST_F(IniTest, SplitsLines)
{
    // The class keeps an empty item between two commas or in quotes, and the older reader drops
    // it: \"a 1,,2\" gives three items in one and two in the other. A comma at the end adds none
    // in either. Quoted text next to plain text forms one item with it, as in b\"= ;\"c.
    const struct {
        const char* line;
        Items items, older;
    } cases[] = {
        {"a=1,2 ; note", {"a", "1", "2"}, {"a", "1", "2"}},
        {"\t a\t1  2\t", {"a", "1", "2"}, {"a", "1", "2"}},
        {"a \"two words\" b\"= ;\"c", {"a", "two words", "b= ;c"}, {"a", "two words", "b= ;c"}},
        {"a \"two\nlines\" b", {"a", "two\nlines", "b"}, {"a", "two\nlines", "b"}},
        {"a 1,,2", {"a", "1", "", "2"}, {"a", "1", "2"}},
        {"a 1 , , 2,", {"a", "1", "", "2"}, {"a", "1", "2"}},
        {"a == 5", {"a", "5"}, {"a", "5"}},
        {"a \"\" 5", {"a", "", "5"}, {"a", "5"}},
        {"[name two]", {"name", "two"}, {"name", "two"}},
        {"[ name ] rest", {"name", "rest"}, {"name", "rest"}},
        {"caf\xe9 \xff", {"caf\xe9", "\xff"}, {"caf\xe9", "\xff"}},
    };
    for (const auto& [line, items, older] : cases) {
        // What surrounds the line must leave no trace: the entry above the first section, the
        // blank lines, the note and the \\x1a. The closing \"last\" shows that reading went on in
        // the right place.
        const std::string text = std::string("before=1\n[s]\r\n\r\n ; all of it a note\n") + line + "\x1a\nlast";
        EXPECT_EQ(readWithClass(text), (std::vector<Items>{{"s"}, items, {"last"}})) << line;
        EXPECT_EQ(readWithOlder(text), (std::vector<Items>{{"s"}, older, {"last"}})) << line;
    }
}

TEST_F(IniTest, CountsAndStops)
{
    KEEPER keeper;
    INIFILE file(writeFile("a.ini", "x\n[a]\nb\nc\n[d]\n;\n[]\ne"));
    // Counts the sections a and d. The x above the first section is not passed on, and [] counts
    // as none, though the e behind it still arrives.
    EXPECT_EQ(file.Process(keeper), 2);
    EXPECT_EQ(keeper.lines, (std::vector<Items>{{"a"}, {"b"}, {"c"}, {"d"}, {"e"}}));

    const std::string_view text = "[a]\nb\n[stop]\nc\n[d]";
    s_lines.clear();
    // Without a line callback b is passed over. The section that stops the reading is counted, so
    // the result is 2, and d is not reached.
    EXPECT_EQ(INIFILE_read(text.data(), static_cast<uint32_t>(text.size()), keepOlder, nullptr), 2);
    EXPECT_EQ(s_lines, (std::vector<Items>{{"a"}, {"stop"}}));

    // The one attempt raises two assertions, the first from the file layer and the second from the
    // reader.
    expectAssert("FILE_loadEx: Cannot open file");
    expectAssert("INIFILE -> File not loaded 'missing.ini'");
    EXPECT_EQ(INIFILE("missing.ini").Process(keeper), 0);
    EXPECT_EQ(INIFILE(writeFile("empty.ini", "")).Process(keeper), 0);
}

TEST_F(IniTest, AByteOrderMarkHidesNothing)
{
    // If the three bytes of the mark were kept, the [ would not begin the line and the section
    // would be lost.
    constexpr std::string_view text = "\xEF\xBB\xBF[s]\na";
    EXPECT_EQ(readWithClass(text), (std::vector<Items>{{"s"}, {"a"}}));
    EXPECT_EQ(readWithOlder(text), (std::vector<Items>{{"s"}, {"a"}}));
}

TEST_F(IniTest, ReportsNameFileAndLine)
{
    struct : INIFILE_READER {
        void OnLine(INIFILE_LINE_DATA* line) override { line->HasValues(2); }
    } reader;
    INIFILE(writeFile("b.ini", "; a note\r\n[s]\r\n\r\n  size 1 2\r\n  size 5\r\n[t\r\n[]")).Process(reader);
    INIFILE(writeFile("c.ini", "; a note\r\n\r\nlost 1\r\nlost 2\r\n[s]")).Process(reader);
    INIFILE(writeFile("d.ini", "[s]\r\nsize \"1\r\n2\" 3\r\nsize 1 \"2\r\nsize 5\r\n")).Process(reader);
    EXPECT_THAT(log(), testing::HasSubstr("b.ini (5): size needs 2 values: 'size 5'"));
    EXPECT_THAT(log(), testing::HasSubstr("b.ini (6): there is no ] behind it: 't'"));
    EXPECT_THAT(log(), testing::HasSubstr("b.ini (7): [] begins no section"));
    EXPECT_THAT(log(), testing::HasSubstr("c.ini (3): nothing reads what stands above the first [section]"));
    EXPECT_THAT(log(), testing::HasSubstr("d.ini (4): a quote is missing here or above"));
    EXPECT_THAT(log(), testing::Not(testing::HasSubstr("(2)")));
    EXPECT_THAT(log(), testing::Not(testing::HasSubstr("b.ini (4)")));
    EXPECT_THAT(log(), testing::Not(testing::HasSubstr("size 1 2")));
}

TEST_F(IniTest, ReadsNumbersAndWords)
{
    // Integers are cut towards zero, so -2.9 is -2. 4294967295 still fits in 32 bits and reads as
    // -1, while one more gives 0 and a report. Reading stops at the first character that is no
    // part of a number, so 0x10 is 0 and 3o.5 is 3.
    const struct {
        std::string item;
        int32_t integer;
        float number;
        bool word;
    } cases[] = {
        {"2.9", 2, 2.9f, false},    {"-2.9", -2, -2.9f, false}, {"+.5", 0, .5f, false},
        {"1e3", 1000, 1000, false}, {"0x10", 0, 0, false},      {"4294967295", -1, 4294967295.f, false},
        {"1e30", 0, 1e30f, false},  {"-nan", 0, 0, false},      {"inf", 0, 0, false},
        {"1", 1, 1, true},          {"YES", 0, 0, true},        {"off", 0, 0, false},
        {"4294967296", 0, 4294967296.f, false},                 {"3o.5", 3, 3, false},
    };
    INIFILE_LINE_DATA line;
    for (const auto& [item, integer, number, word] : cases) {
        const std::string text = "key " + item;
        line.Read(text.data(), text.data() + text.size());
        EXPECT_EQ(line.GetInt(0), integer) << item;
        EXPECT_EQ(line.GetFloat(0), number) << item;
        EXPECT_EQ(line.GetBool(0), word) << item;
    }
    EXPECT_THAT(log(), testing::HasSubstr("4294967296 is too large a number"));
    EXPECT_THAT(log(), testing::HasSubstr("3o.5 is no number, and counts as 3"));
}

struct RECORD {
    int32_t integers[2];
    float numbers[3];
    int32_t on;
    uint32_t bits;
    char text[4];
    int32_t colour;
    uint32_t items;
};

// The empty entry ends the list.
constexpr INIFILE_ENUM COLOURS[] = {{"red", 7}, {"blue", 8}, {}};

void countItems(void* field, INIFILE_LINE_DATA* line)
{
    *static_cast<uint32_t*>(field) = line->GetCount();
}

// The third value depends on the type: how many numbers, the mask, the size of the text, the list
// of words or the function to call. \"in\" shares its offset with \"integers\" and begins like it,
// so keywords have to match as a whole. The empty entry ends the table.
constexpr INIFILE_KEYWORD KEYWORDS[] = {
    {"integers", INI_TYPE::Int, 2, offsetof(RECORD, integers)},
    {"in", INI_TYPE::Int, 1, offsetof(RECORD, integers)},
    {"numbers", INI_TYPE::Float, 3, offsetof(RECORD, numbers)},
    {"on", INI_TYPE::Bool, {}, offsetof(RECORD, on)},
    {"bit", INI_TYPE::Bits, 0x30, offsetof(RECORD, bits)},
    {"text", INI_TYPE::Text, sizeof RECORD::text, offsetof(RECORD, text)},
    {"colour", INI_TYPE::Enum, COLOURS, offsetof(RECORD, colour)},
    {"items", INI_TYPE::Function, countItems, offsetof(RECORD, items)},
    {"broken", static_cast<INI_TYPE>(7), {}, 0},
    {},
};

void fill(RECORD* record, std::string_view text)
{
    INIFILE_LINE_DATA line;
    for (const char *position = text.data(), *end = position + text.size(); position < end;) {
        // Read returns where the next line begins, which carries the loop to the end of the text.
        position = line.Read(position, end);
        line.Process(record, KEYWORDS);
    }
}

TEST_F(IniTest, StoresLinesInARecord)
{
    // The dashes leave no null in the text, so the one behind \"ove\" has to come from the reader.
    RECORD record{.bits = 0x11, .text = {'-', '-', '-', '-'}};
    fill(&record,
         "Integers 1 -2\nNUMBERS=1,2.5,3\non Yes\nbit on\ntext = overlong\ncolour BLUE\nitems 1,,3\nunknown 1");
    EXPECT_THAT(record.integers, testing::ElementsAre(1, -2));
    EXPECT_THAT(record.numbers, testing::ElementsAre(1, 2.5f, 3));
    EXPECT_EQ(record.on, 1);
    // Setting the mask 0x30 in 0x11 gives 0x31; clearing it further down leaves 0x01, as the
    // lowest bit is outside the mask.
    EXPECT_EQ(record.bits, 0x31u);
    EXPECT_STREQ(record.text, "ove");
    EXPECT_EQ(record.colour, 8);
    // The empty item between the commas is counted.
    EXPECT_EQ(record.items, 3u);

    fill(&record, "bit off\ncolour green\nin 5");
    EXPECT_EQ(record.bits, 0x01u);
    // A word that is not in the list stores 0 in place of the 8.
    EXPECT_EQ(record.colour, 0);
    // \"in\" stores one number and leaves the second as it was.
    EXPECT_THAT(record.integers, testing::ElementsAre(5, -2));
}

TEST_F(IniTest, AMissingItemIsReported)
{
    // What stands behind the semicolon is a note, so the first line really has one number for two
    // places.
    const struct {
        const char *line, *message;
    } cases[] = {
        {"integers 1 ; 2", "Getting int past end of line\n     line=integers 1"},
        {"numbers", "Getting float past end of line\n     line=numbers"},
        {"text =", "Getting string past end of line\n     line=text"},
    };
    for (const auto& [line, message] : cases) {
        RECORD record;
        expectAssert(message, ANY_NUMBER);  // a line may lack several
        fill(&record, line);
        EXPECT_THAT(log(), testing::HasSubstr(message));
    }
    RECORD record;
    // A type that Process does not know ends the program, so this runs in a child process.
    EXPECT_EXIT(fill(&record, "broken"), testing::ExitedWithCode(DEBUG_EXIT_CODE), "Unknown Process type");
}

TEST_F(IniTest, ReportsWhatPeopleWroteWrongly)
{
    RECORD record{.integers = {5, 6}, .on = 1, .colour = 8};
    INIFILE_LINE_DATA line;
    // The place has a file name but no line number, so the reports begin with \"a.ini:\" alone.
    line.SetPlace({"a.ini"});
    const struct {
        std::string_view line;
        const char* report;
    } cases[] = {
        {"integers 1", "a.ini: integers needs 2 values: 'integers 1'"},
        {"in 5 7", "a.ini: nothing reads the last values: 'in 5 7'"},
        {"on", "a.ini: on needs 1 value: 'on'"},
        {"colour", "a.ini: colour needs 1 value: 'colour'"},
        {"color green", "a.ini: there is no such word here: 'color green'"},
    };
    for (const auto& [text, report] : cases) {
        line.Read(text.data(), text.data() + text.size());
        line.TryProcess(&record, KEYWORDS);
        EXPECT_THAT(log(), testing::HasSubstr(report));
    }
    // Unlike Process, which stored 0 for an unknown colour above, TryProcess leaves the fields of
    // a faulty line as they were.
    EXPECT_THAT(record.integers, testing::ElementsAre(5, 6));
    EXPECT_EQ(record.on, 1);
    EXPECT_EQ(record.colour, 8);
}

TEST_F(IniTest, ShiftDropsLeadingItems)
{
    INIFILE_LINE_DATA line;
    const std::string_view text = "debug set level 3";
    line.Read(text.data(), text.data() + text.size());
    // The keyword counts as an item here: \"debug\" and \"set\" go, and \"level\" becomes the
    // keyword.
    line.Shift(2);
    EXPECT_EQ(items(line), (Items{"level", "3"}));
    // Dropping more than there is leaves an empty line.
    line.Shift(9);
    EXPECT_TRUE(line.IsEmpty());
    EXPECT_EQ(line.GetArg(0), nullptr);
}

}  // namespace

// Texts that no editor wrote: endless lines, open quotes, random bytes.
#include <random>

#include "base/ini/ini.h"
#include "tests/support/platform_test.h"

namespace {

// Counts items over all tests here, which also keeps the reads below from being idle.
int s_items;

struct COUNTER : INIFILE_READER {
    void OnSection(INIFILE_LINE_DATA* line) override { OnLine(line); }
    void OnLine(INIFILE_LINE_DATA* line) override
    {
        // strlen walks each item to its null, so an item that is not terminated is read too far.
        for (uint32_t i = 0; const char* item = line->GetArg(i); ++i)
            s_items += strlen(item) > 0;
    }
};

int32_t countOlderItems(INIFILE_LINE* line)
{
    // The last slot is read whatever data_count says, so it has to hold a text on short lines as
    // well.
    s_items += static_cast<int>(line->data_count + strlen(line->data[INIFILE_MAX_DATA_COUNT - 1]));
    return 0;
}

/// Reads the text with both readers, from memory of exactly its size.
void readBoth(const std::string& text)
{
    // Unlike a std::string, the vector has no null behind its last character, so a reader that
    // goes one too far leaves the block.
    const std::vector<char> exact(text.begin(), text.end());
    COUNTER counter;
    INIFILE(std::string_view(exact.data(), exact.size())).Process(counter);
    INIFILE_read(exact.data(), static_cast<uint32_t>(exact.size()), countOlderItems, countOlderItems);
}

using DamagedIniTest = PlatformTest;

TEST_F(DamagedIniTest, EndlessLinesAreReported)
{
    std::string manyItems = "[s]\n";
    for (int i = 0; i < 3000; ++i)
        manyItems += "1 ";
    // A null message means that no assertion is expected. Line breaks inside quotes belong to the
    // item, so the 100000 of them make one line that does not fit.
    const struct {
        std::string text;
        const char *message, *olderMessage;
    } cases[] = {
        {manyItems + "\nnext 1", "Too many items on line", "Line exceeds current INIFILE_MAX_DATA_COUNT (128) items"},
        {"[s]\nkey " + std::string(100000, 'x') + "\nnext 1", "Buffer overrun copying line from source", nullptr},
        {"[s]\nkey \"" + std::string(100000, '\n'), "Buffer overrun copying line from source", nullptr},
        {"[s]\nkey \"open", nullptr, nullptr},
    };
    for (const auto& [text, message, olderMessage] : cases) {
        if (message)
            expectAssert(message);
        if (olderMessage)
            expectAssert(olderMessage);
        readBoth(text);
    }
}

TEST_F(DamagedIniTest, AnyBytesAreSafe)
{
    // The length is given because the set contains a null, at which the view would otherwise end.
    constexpr std::string_view BYTES("[]=,;\" \t\n\r\0ab1-.\xff", 17);
    // The fixed seed gives the same texts in each run.
    std::mt19937 random(1);
    for (int i = 0; i < 20000; ++i) {
        std::string text = "[";
        for (size_t length = random() % 60; text.size() < length;)
            text += BYTES[random() % BYTES.size()];
        readBoth(text);
    }
    // Makes sure that the random texts did yield items.
    EXPECT_GT(s_items, 20000);
}

}  // namespace

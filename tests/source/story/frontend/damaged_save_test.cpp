#include "frontend/savegames.h"

#include <filesystem>
#include <fstream>

#include "tests/support/platform_test.h"
#include "tests/support/read_file.h"
#include "tests/tech/text/database_file.h"
#include "text/language.h"

namespace fs = std::filesystem;

namespace {

class SaveGameTest : public PlatformTest
{
protected:
    SaveGameTest()
    {
        LANGUAGE_config();
        LANGUAGE_open();
        LANGUAGE_loadDatabase(
            writeFile("slots.tdb", makeDatabase({{453, u"TEST 1"}, {454, u"TEST 2"}, {455, u"TEST 3"}})), true);
    }
    ~SaveGameTest() override
    {
        LANGUAGE_close();
        fs::remove(FILE);
    }

    static void Write(const std::string& content) { std::ofstream(FILE, std::ios::binary) << content; }
    static uint32_t ReadLevel()
    {
        FE_SaveGame::ReadSlots();
        return slot.record.level;
    }

    static constexpr char FILE[] = "SaveGame/TEST 1.dat";
    static inline SAVE_SLOT& slot = FE_SaveGame::GetSlot(0);
    const SAVE_RECORD record = {.level = 7, .player = {.section = 2, .checkpointSection = 1}, .mouseSensitivity = 0.5f};
};

}  // namespace

TEST_F(SaveGameTest, OnlyWholeFilesLoad)
{
    ASSERT_TRUE(FE_SaveGame::Write(slot, record));
    const std::string file = readFile(FILE);
    ASSERT_EQ(file.size(), 172u);
    EXPECT_EQ(ReadLevel(), 7u);
    Write(file + "and more");
    EXPECT_EQ(ReadLevel(), 7u) << "what lies behind it does no harm";

    for (size_t size = 0; size < file.size(); ++size) {
        Write(file.substr(0, size));
        EXPECT_EQ(ReadLevel(), 0u) << size;
        std::string changed = file;
        changed[size] ^= 0x10;
        Write(changed);
        EXPECT_EQ(ReadLevel(), 0u) << size;
    }
    EXPECT_THAT(log(), testing::HasSubstr("TEST 1.dat' is damaged"));
    EXPECT_TRUE(FE_SaveGame::Write(slot, record)) << "the next one replaces it";
    EXPECT_EQ(readFile(FILE), file);
}

TEST_F(SaveGameTest, ASlotKeepsWhatItHadWhenNothingWasWritten)
{
    ASSERT_TRUE(FE_SaveGame::Write(slot, record));
    fs::remove(FILE);
    fs::create_directory(FILE);  // no file can take its place
    EXPECT_FALSE(FE_SaveGame::Write(slot, {.level = 8}));
    EXPECT_EQ(slot.record.level, 7u);
}

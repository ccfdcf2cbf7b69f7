/*
 * Exercises the file layer: reading, seeking, reading by line, loading, writing and closing. A
 * helper opens the same content directly, through the cache and from memory, and runs one test
 * body on each handle, so the three ways have to agree on positions and bytes. Other tests work on
 * files in the scratch area and compare return values, the log and announced assertions. The last
 * one runs in a process of its own, since it closes the whole module.
 */
#include "base/files/files.h"

#include <filesystem>
#include <windows.h>

#include "base/debug/debug.h"
#include "tests/support/platform_test.h"

namespace {

std::string readAll(BFILE* file, int32_t pieces)
{
    std::string text, piece(static_cast<size_t>(pieces), 0);
    // A read of 0 bytes ends the loop. The last piece may be short, so just the bytes that were
    // read are appended.
    while (const uint32_t count = FILE_read(file, piece.data(), pieces))
        text.append(piece, 0, count);
    return text;
}

// The text differs all along its length, so a block that is skipped, repeated or misplaced shows
// up in a comparison.
std::string numbers(int count)
{
    std::string text;
    for (int i = 0; i < count; ++i)
        text += std::to_string(i) + ",";
    return text;
}

/// The same file as the system reads it, through the cache, and as a block of memory.
class FilesTest : public PlatformTest
{
protected:
    template<class Test>
    void forEachWayToRead(std::string_view content, Test test)
    {
        const char* name = writeFile("file.txt", content);
        // All three handles are open together. The one from memory is given the length, since a
        // string_view need not end in a null.
        const struct {
            const char* way;
            BFILE* file;
        } cases[] = {{"direct", FILE_open(name, 0)},
                     {"cached", FILE_open(name, FILEFLAG_CACHED)},
                     {"memory", FILE_openCached(content.data(), static_cast<uint32_t>(content.size()))}};
        for (const auto& [way, file] : cases) {
            SCOPED_TRACE(way);
            ASSERT_TRUE(file);
            test(file);
            FILE_close(file);
        }
    }
};

TEST_F(FilesTest, ReadTheSameInPiecesOfAnySize)
{
    const std::string content = numbers(12000);
    forEachWayToRead(content, [&](BFILE* file) {
        EXPECT_EQ(FILE_realSizeHandle(file), content.size());
        // The content is 60890 bytes long, so the pieces go from many small reads to one that asks
        // for more than the whole file.
        for (const int32_t pieces : {7, 16384, 20000, 1 << 20}) {
            // The round before left the position at the end.
            EXPECT_EQ(FILE_seek(file, 0, FILE_FROM_START), 0);
            EXPECT_EQ(readAll(file, pieces), content) << pieces;
        }
    });
}

TEST_F(FilesTest, SeekStaysInsideTheFile)
{
    forEachWayToRead("0123456789", [&](BFILE* file) {
        const struct {
            int32_t offset, origin, position;
            const char* rest;
        } cases[] = {
            {4, FILE_FROM_START, 4, "456789"},       {-3, FILE_FROM_CURRENT, 7, "789"},    {3, FILE_FROM_END, 7, "789"},
            {-99, FILE_FROM_START, 0, "0123456789"}, {50, FILE_FROM_END, 0, "0123456789"}, {0, FILE_FROM_END, 10, ""},
            {99, FILE_FROM_START, 99, ""},
        };
        // The cases share a handle and build on each other: reading the rest leaves the position
        // at 10, so -3 from there is 7. From the end, the offset counts backwards, so 3 is 7 as
        // well. A target before the start becomes 0, while one behind the end is kept and reads
        // nothing.
        for (const auto& [offset, origin, position, rest] : cases) {
            EXPECT_EQ(FILE_seek(file, offset, origin), position);
            EXPECT_EQ(readAll(file, 100), rest) << position;
        }
    });
}

TEST_F(FilesTest, GetsReadsLines)
{
    forEachWayToRead("ab\r\ncd", [&](BFILE* file) {
        char line[100];
        EXPECT_STREQ(FILE_gets(file, line, sizeof line), "ab");
        // Both characters of the line break are consumed though neither is returned: 2 + 2 = 4.
        EXPECT_EQ(FILE_seek(file, 0, FILE_FROM_CURRENT), 4);
        EXPECT_STREQ(FILE_gets(file, line, sizeof line), "cd");
        EXPECT_EQ(FILE_gets(file, line, sizeof line), nullptr);
    });
    forEachWayToRead("abcdef\nx", [&](BFILE* file) {
        char line[4];
        // Four bytes hold three characters and the closing null.
        EXPECT_STREQ(FILE_gets(file, line, sizeof line), "abc");
        EXPECT_EQ(FILE_gets(file, line, sizeof line), nullptr);
    });
}

TEST_F(FilesTest, LoadsWholeFiles)
{
    const char* name = writeFile("Ten.txt", "0123456789");
    uint32_t size = 99;
    // The last argument asks for a byte beyond the file's content, which ends the text; the
    // reported size leaves it out.
    const MEM_PTR<char> text(static_cast<char*>(FILE_loadEx(name, 0, &size, 1)));
    EXPECT_STREQ(text.get(), "0123456789");
    EXPECT_EQ(size, 10u);

    // An empty file gives null, like a missing one, but sets the size to 0.
    EXPECT_EQ(FILE_loadEx(writeFile("empty", ""), 0, &size, 1), nullptr);
    EXPECT_EQ(size, 0u);

    // Upper case and backslashes have to lead to the same file, even where the file system tells
    // cases apart.
    std::string otherSpelling = name;
    for (char& character : otherSpelling)
        character = character == '/' ? '\\' : static_cast<char>(toupper(character));
    EXPECT_TRUE(FILE_exists(otherSpelling.c_str()));
    EXPECT_EQ(FILE_size(otherSpelling.c_str()), 10u);
}

TEST_F(FilesTest, ReportsAMissingFileUnlessToldNotTo)
{
    for (const char* name : {"missing.txt", "//exec"}) {  // a folder is no file
        EXPECT_FALSE(FILE_exists(name));
        EXPECT_EQ(FILE_size(name), 0u);
        EXPECT_EQ(FILE_open(name, FILEFLAG_IGNOREASSERTS), nullptr);
        EXPECT_EQ(FILE_load(name, FILEFLAG_IGNOREASSERTS), nullptr);
    }
    uint32_t size;
    // The extra room of INT32_MAX bytes on top of the 10 cannot be had, so the load fails with a
    // line in the log.
    EXPECT_EQ(FILE_loadEx2(writeFile("a", "0123456789"), FILEFLAG_IGNOREASSERTS, nullptr, &size, INT32_MAX), nullptr);
    EXPECT_THAT(log(), testing::HasSubstr("There is no memory for a file of 10 bytes"));

    expectAssert("FILE_open: Cannot open file '");
    EXPECT_EQ(FILE_open("missing.txt", 0), nullptr);
    expectAssert("FILE_loadEx: Cannot open file '");
    EXPECT_EQ(FILE_load("missing.txt", 0), nullptr);
}

TEST_F(FilesTest, WritingKeepsOldBytesAndItsPlace)
{
    const char* name = writeFile("written", "old text");
    BFILE* file = FILE_open(name, FILEFLAG_WRITE);
    EXPECT_EQ(FILE_write(file, "new", 3), 3u);
    // Skips the old space: \"new\" ends at 3, and 3 + 1 = 4. The 14 bytes written next end at 18,
    // so 6 from the end is 12.
    EXPECT_EQ(FILE_seek(file, 1, FILE_FROM_CURRENT), 4);
    EXPECT_EQ(FILE_write(file, "TEXT is longer", 14), 14u);
    EXPECT_EQ(FILE_seek(file, 6, FILE_FROM_END), 12);
    FILE_close(file);

    const MEM_PTR<char> text(static_cast<char*>(FILE_loadEx(name, 0, nullptr, 1)));
    EXPECT_STREQ(text.get(), "new TEXT is longer");
    EXPECT_TRUE(FILE_delete(name));
    EXPECT_FALSE(FILE_exists(name));
    EXPECT_FALSE(FILE_delete(name));
}

TEST_F(FilesTest, ManyCanBeOpen)
{
    const char* name = writeFile("many", "x");
    std::vector<BFILE*> files;
    for (int i = 0; i < 100; ++i)
        files.push_back(FILE_open(name, FILEFLAG_CACHED));
    for (BFILE* file : files) {
        char character = 0;
        // Each handle keeps its own position, so all of them read the single byte.
        EXPECT_EQ(FILE_read(file, &character, 1), 1u);
        FILE_close(file);
    }
    // The handle was closed in the loop, and closing it again is reported.
    expectAssert("FILE_close: Invalid file handle");
    FILE_close(files[0]);
}

TEST_F(FilesTest, AreClosedWithTheModule)
{
    const char* name = writeFile("left open", "x");
    const auto closeModule = [name] {
        const auto openFiles = [] { return std::distance(std::filesystem::directory_iterator("/proc/self/fd"), {}); };
        // The log's own descriptor is closed first, so that it cannot change the count. The one
        // that the directory iterator opens is in both counts and cancels out.
        DEBUG_setFile(nullptr);
        const auto before = openFiles();
        for (int i = 0; i < 40; ++i)
            FILE_open(name, FILEFLAG_CACHED);
        FILE_sysClose();
        // The exit code carries the result out of the child process.
        ExitProcess(openFiles() == before ? 0 : 1);
    };
    EXPECT_EXIT(closeModule(), testing::ExitedWithCode(0), "");
}

}  // namespace

/*
 * Builds small archives in memory, writes them to disk, mounts them and reads their entries
 * through the ordinary file calls. Each archive holds a header, two entries that carry hashed
 * paths, and 8 bytes of content per file. The tests check how names are matched, that reads stay
 * within one entry, and which volume answers when two hold the same path.
 */
#include "base/files/archives.h"

#include "base/files/files.h"
#include "tests/support/platform_test.h"
#include "tools/builder/bytewriter.h"

namespace {

/// Two files of one block each, in the order in which they are given.
std::string archive(uint32_t magic, std::string_view first, std::string_view second, const char* contents)
{
    ByteWriter out;
    out.write<MFS_HEADER>({.entryCount = 2, .magic = magic, .blockSize = 8});
    // The header takes 64 bytes and the two entries 20 each, so the contents begin at byte 104,
    // which is block 13 of 8 bytes.
    out.write<MFS_ENTRY>({.hash = MFS_hashPath(first.data()), .firstBlock = 13, .size = 8});
    out.write<MFS_ENTRY>({.hash = MFS_hashPath(second.data()), .firstBlock = 14, .size = 8});
    out.write(contents);
    return out.image();
}

class ArchivesTest : public PlatformTest
{
protected:
    std::string content(const char* name)
    {
        const MEM_PTR<char> text(static_cast<char*>(FILE_loadEx(name, FILEFLAG_IGNOREASSERTS, nullptr, 1)));
        return text ? text.get() : "missing";
    }
};

TEST_F(ArchivesTest, HoldFilesUnderTheirLooseNames)
{
    std::string first = "SHADERS\\A.VSO", second = "SHADERS\\B.VSO";
    // With the magic number the entries have to stand in rising order of their hashes; the second
    // pass writes them the other way round.
    if (MFS_hashPath(first.c_str()) > MFS_hashPath(second.c_str()))
        std::swap(first, second);
    for (const uint32_t magic : {MFS_MAGIC, 0u}) {
        // Without the magic number the entries need no order.
        const auto& [low, high] = magic ? std::tie(first, second) : std::tie(second, first);
        MFS_VOLUME* volume = MFS_Open(writeFile("two.mfs", archive(magic, low, high, "low-filehighfile")));
        ASSERT_TRUE(volume);
        EXPECT_EQ(content(low.c_str()), "low-file");
        // The path is folded before it is hashed: case, slash direction and the step through
        // \"..\" make no difference.
        EXPECT_EQ(content("shaders/../shaders/b.vso"), second == high ? "highfile" : "low-file");
        EXPECT_EQ(FILE_size(high.c_str()), 8u);
        EXPECT_FALSE(FILE_exists("shaders/c.vso"));

        char bytes[20] = {};
        BFILE* file = FILE_open(low.c_str(), FILEFLAG_CACHED);
        EXPECT_EQ(FILE_seek(file, 4, FILE_FROM_START), 4);
        EXPECT_EQ(FILE_read(file, bytes, sizeof bytes), 4u);  // not into the next file
        EXPECT_STREQ(bytes, "file");
        FILE_close(file);

        EXPECT_TRUE(MFS_Close(volume));
        EXPECT_FALSE(FILE_exists(low.c_str()));
    }
}

TEST_F(ArchivesTest, TheFirstMountedWins)
{
    MFS_VOLUME* one = MFS_Open(writeFile("one.mfs", archive(0, "X", "Y", "from one")));
    MFS_VOLUME* two = MFS_Open(writeFile("two.mfs", archive(0, "X", "Z", "from twoz of two")));
    // 64 zero bytes are just a header with no entries, which mounts as an empty volume.
    MFS_VOLUME* none = MFS_Open(writeFile("none.mfs", std::string(64, 0)));
    EXPECT_EQ(content("x"), "from one");
    EXPECT_EQ(content("z"), "z of two");
    MFS_report();
    EXPECT_THAT(log(), testing::HasSubstr("none.mfs contains 0 files\n"));
    EXPECT_TRUE(MFS_Close(one));
    // Closing the first volume uncovers the entry of the same name in the second.
    EXPECT_EQ(content("x"), "from two");
    EXPECT_TRUE(MFS_Close(two));
    EXPECT_TRUE(MFS_Close(none));
    EXPECT_FALSE(MFS_isActive());
}

}  // namespace

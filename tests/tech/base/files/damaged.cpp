// Archives that lie about what they hold.
#include "base/files/archives.h"
#include "base/files/files.h"
#include "tests/support/platform_test.h"
#include "tools/builder/bytewriter.h"

namespace {

using DamagedArchiveTest = PlatformTest;

// Writes a single entry whatever the count claims, so the image is 64 + 20 = 84 bytes long and a
// count above 1 promises entries that are not there.
std::string archive(uint32_t count, MFS_ENTRY entry)
{
    ByteWriter out;
    out.write<MFS_HEADER>({.entryCount = count, .magic = MFS_MAGIC, .blockSize = 0x10000});
    out.write<MFS_ENTRY>(entry);
    return out.image();
}

TEST_F(DamagedArchiveTest, AreNotMounted)
{
    const struct {
        std::string image;
        const char* message;
    } cases[] = {
        {std::string(63, 0), "Failed to read TOC header"},
        {archive(2, {}), "Failed to read TOC"},
        {archive(0x0CCCCCCD, {}), "Failed to read TOC"},  // 20 times this is 4 in 32 bits
        {archive(0xFFFFFFFF, {}), "Failed to read TOC"},
    };
    for (const auto& [image, message] : cases) {
        // The assertion has to be announced before the call that raises it.
        expectAssert(message);
        EXPECT_EQ(MFS_Open(writeFile("damaged.mfs", image)), nullptr) << message;
    }
    expectAssert("The name is too long");
    EXPECT_EQ(MFS_Open(std::string(64, 'n').c_str()), nullptr);
    expectAssert("Failed to find MFS file");
    EXPECT_EQ(MFS_Open("missing.mfs"), nullptr);
}

TEST_F(DamagedArchiveTest, FilesBeyondTheEndDoNotOpen)
{
    const uint32_t hash = MFS_hashPath("X");
    // The first entry ends one byte behind the 84 of the image. The second starts at 0x10000 *
    // 0x10000 = 2^32, which would be 0 in 32 bits. The third has both numbers at their maximum.
    for (const MFS_ENTRY entry : {MFS_ENTRY{hash, 0, 85}, {hash, 0x10000, 4}, {hash, 0xFFFFFFFF, 0xFFFFFFFF}}) {
        MFS_VOLUME* volume = MFS_Open(writeFile("damaged.mfs", archive(1, entry)));
        // Mounting succeeds, because the bounds of an entry matter when its file is opened.
        ASSERT_TRUE(volume);
        expectAssert("Failed to create handle for");
        EXPECT_EQ(FILE_load("x", FILEFLAG_IGNOREASSERTS), nullptr);
        MFS_Close(volume);
    }
}

}  // namespace

/*
 * Packs files into an archive in memory, writes it out, opens it as a volume and reads the files
 * back through the ordinary file functions. The names mix cases and both kinds of slash, since
 * names that differ only in these count as one.
 */
#include "tools/builder/archive.h"

#include "base/files/archives.h"
#include "base/files/files.h"
#include "tests/support/platform_test.h"

using ArchiveWriterTest = PlatformTest;

TEST_F(ArchiveWriterTest, TheProgramReadsBackWhatWasWritten)
{
    const BUILD_FILE files[] = {
        {"shaders/a.vso", "first"}, {"Shaders\\B.vso", std::string(100, 'b')}, {"c", ""}, {"shaders/d.vso", "fourth"}};
    std::string image;
    ASSERT_TRUE(BUILD_archive(files, image));
    MFS_VOLUME* volume = MFS_Open(writeFile("a.mfs", image));
    ASSERT_TRUE(volume);
    for (const BUILD_FILE& file : files) {
        EXPECT_TRUE(FILE_exists(file.name.c_str())) << file.name;
        std::string data(FILE_size(file.name.c_str()), 0);
        // The file "c" is empty, so there is nothing to load into its string.
        if (!data.empty())
            FILE_loadAt(file.name.c_str(), data.data(), static_cast<uint32_t>(data.size()));
        EXPECT_EQ(data, file.data) << file.name;
    }
    EXPECT_TRUE(MFS_Close(volume));
}

TEST_F(ArchiveWriterTest, RefusesTwoFilesOfOneName)
{
    const BUILD_FILE files[] = {{"shaders/a.vso", "1"}, {"SHADERS\\A.VSO", "2"}};
    std::string image;
    testing::internal::CaptureStderr();
    EXPECT_FALSE(BUILD_archive(files, image));
    EXPECT_THAT(testing::internal::GetCapturedStderr(), testing::HasSubstr("both \"shaders/a.vso\""));
}

/*
 * Builds archives of vertex programs from one annotated source, then mounts them and reads the
 * programs back by name. Each program must equal what BUILD_program makes of the same lines
 * written out by hand. Faults and a source without programs are tried as well.
 */
#include "tools/builder/programs.h"

#include "base/files/archives.h"
#include "base/files/files.h"
#include "tests/support/platform_test.h"

using ProgramWriterTest = PlatformTest;

TEST_F(ProgramWriterTest, OneTextMakesManyPrograms)
{
    // Three values of N times two of L give six programs. A line behind [N2 N3] goes only into
    // those two, so _N1_L0 keeps just the version and the mov.
    constexpr char TEXT[] = R"(
program _N{1,2,3}_L{0,1P}
            vs_1_1   // the first line
[N2 N3]     add r0, v0, v1
[L1P]       mul r0, r0, v2
            mov oPos, r0
)";
    std::string image, expected;
    ASSERT_TRUE(BUILD_vertexPrograms(writeFile("all.vsh", TEXT), image));
    MFS_VOLUME* volume = MFS_Open(writeFile("all.mfs", image));
    ASSERT_TRUE(volume);
    EXPECT_EQ(volume->header.entryCount, 6u);
    const struct { const char* name; const char* text; } cases[] = {
        {"_N1_L0", "vs_1_1\nmov oPos, r0"},
        {"_N3_L0", "vs_1_1\nadd r0, v0, v1\nmov oPos, r0"},
        {"_N2_L1P", "vs_1_1\nadd r0, v0, v1\nmul r0, r0, v2\nmov oPos, r0"},
    };
    for (const auto& [name, text] : cases) {
        ASSERT_TRUE(BUILD_program(writeFile("one.vsh", text), expected));
        // The files are found by name only while the volume is open, hence MFS_Close comes after
        // the loop.
        const std::string file = std::string("vertex shaders\\") + name + ".vso";
        std::string code(FILE_size(file.c_str()), 0);
        FILE_loadAt(file.c_str(), code.data(), static_cast<uint32_t>(code.size()));
        EXPECT_EQ(code, expected) << name;
    }
    MFS_Close(volume);
}

TEST_F(ProgramWriterTest, NamesTheFaultyLine)
{
    std::string image;
    testing::internal::CaptureStderr();
    EXPECT_FALSE(BUILD_vertexPrograms(writeFile("bad.vsh", "program _N{1,2}\nvs_1_1\n[N2] mow oPos, v0\n"), image));
    EXPECT_THAT(testing::internal::GetCapturedStderr(), testing::HasSubstr("bad.vsh(3), for _N2: unknown instruction"));
}

/// The program mounts an archive for each kind, even for one without programs.
TEST_F(ProgramWriterTest, AnArchiveMayBeEmpty)
{
    std::string image;
    ASSERT_TRUE(BUILD_vertexPrograms(writeFile("none.vsh", "// nothing\n"), image));
    EXPECT_TRUE(MFS_Close(MFS_Open(writeFile("none.mfs", image))));
}

#include "world/instance_file.h"

#include "tests/support/platform_test.h"
#include "tools/builder/bytewriter.h"

using testing::HasSubstr;

using InstanceFileTest = PlatformTest;

TEST_F(InstanceFileTest, MakesOneRecordAsFilesHoldThem)
{
    INSTANCE_FILE file;
    file.Make({1, 2, 3}, {-90, 450, 360}, {1, 1, 2}, "crate", "box");
    ASSERT_EQ(file.GetCount(), 1u);
    const INSTANCE box = file.GetRecord(0);
    EXPECT_STREQ(box.name, "crate");
    EXPECT_STREQ(box.model, "box");
    EXPECT_EQ(box.position.y, 2);
    EXPECT_EQ(box.scale.z, 2);
    EXPECT_EQ(box.rotation.x, -90);
    EXPECT_EQ(box.rotation.y, 90);
    EXPECT_EQ(box.rotation.z, 0);
}

TEST_F(InstanceFileTest, ReadsNothingBeyondTheFile)
{
    const auto makeFile = [](uint32_t version, uint32_t count, uint32_t model) {
        ByteWriter out;
        out.write<uint32_t>(version);
        out.write<uint32_t>(count);
        for (const uint32_t offset : {model, 96u}) {
            out.fill(36);
            out.write<uint32_t>(96);
            out.write<uint32_t>(offset);
        }
        out.write("name");  // without its end
        return out.image();
    };
    const struct { std::string file; uint32_t count; const char* complaint; } cases[] = {
        {makeFile(1, 2, 99),               2, ""},
        {makeFile(1, 2, 100),              1, "piece 0 is damaged"},
        {makeFile(1, 3, 96),               0, "is damaged"},
        {makeFile(1, 0x05D1745E, 96),      0, "is damaged"},  // whose size is 0 in 32 bits
        {makeFile(2, 2, 96),               0, "is damaged"},
        {makeFile(1, 2, 96).substr(0, 7),  0, "is damaged"},
    };
    for (const auto& [content, count, complaint] : cases) {
        INSTANCE_FILE file;
        clearLog();
        file.Load(writeFile("a.ins", content), 0);
        ASSERT_EQ(file.GetCount(), count) << complaint;
        EXPECT_THAT(log(), HasSubstr(complaint));
        for (uint32_t i = 0; i < count; ++i)
            EXPECT_STREQ(file.GetRecord(i).name, "name");
    }
    INSTANCE_FILE missing;
    missing.Load("nothing.ins", 0);
    EXPECT_EQ(missing.GetCount(), 0u);
}

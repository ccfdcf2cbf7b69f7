#include "world/collisprim_file.h"

#include "tests/support/platform_test.h"
#include "tools/builder/bytewriter.h"
#include "world/cell.h"

using testing::HasSubstr;

using ShapeFileTest = PlatformTest;

static std::string makeFile(uint32_t version, uint32_t count, uint32_t type, uint32_t name, float radius = 0.2f)
{
    ByteWriter out;
    for (const uint32_t value : {version, count, type, name})
        out.write<uint32_t>(value);
    for (const float value : {1.0f, 2.0f, 3.0f, 1.0f, 1.0f, 1.0f, 0.0f, 0.0f, 0.0f, 0.5f, 1.0f, 0.25f, radius})
        out.write<float>(value);
    if (version != 1)
        out.write<int32_t>(-1);
    out.write("can");  // without its end
    return out.image();
}

TEST_F(ShapeFileTest, ReadsNothingBeyondTheFile)
{
    const struct { std::string file; uint32_t count; } cases[] = {
        {makeFile(1, 1, COLLISPRIM_RECORD::BOX, 68), 1},
        {makeFile(2, 1, COLLISPRIM_RECORD::CAPSULE, 72), 1},
        {makeFile(3, 1, COLLISPRIM_RECORD::BOX, 72), 0},
        {makeFile(2, 2, COLLISPRIM_RECORD::BOX, 72), 0},
        {makeFile(2, 0x04000001, COLLISPRIM_RECORD::BOX, 72), 0},  // whose size is 64 in 32 bits
        {makeFile(2, 1, COLLISPRIM_RECORD::BOX, 75), 0},
        {makeFile(2, 1, COLLISPRIM_RECORD::BOX, 72).substr(0, 50), 0},
        {"x", 0},
    };
    for (const auto& [content, count] : cases) {
        COLLISPRIM_FILE file;
        clearLog();
        std::string name = writeFile("a.cpr", content);
        file.Load(name.substr(0, name.size() - 4).c_str());
        ASSERT_EQ(file.GetCount(), count) << &content - &cases[0].file;
        if (count == 0)
            EXPECT_THAT(log(), HasSubstr("a.cpr' is damaged"));
        else
            EXPECT_STREQ(file.GetName(0), "can");
    }
}

/// Half extents stand in the order x, z, y; a capsule's length holds its caps, too.
TEST_F(ShapeFileTest, BuildsShapes)
{
    const auto build = [this](uint32_t type, float radius) {
        COLLISPRIM_FILE file;
        std::string name = writeFile("b.cpr", makeFile(2, 1, type, 72, radius));
        file.Load(name.substr(0, name.size() - 4).c_str());
        VEC3 centre;
        std::vector<CELL_PRIMITIVE> shapes = file.BuildForModel(&centre, true);
        return shapes.empty() ? nullptr : std::move(shapes[0].shape);
    };
    const auto box = build(COLLISPRIM_RECORD::BOX, 0);
    EXPECT_EQ(static_cast<const CBox&>(*box).halfExtents.y, 0.25f);
    EXPECT_EQ(static_cast<const CBox&>(*box).halfExtents.z, 1);
    EXPECT_FLOAT_EQ(static_cast<const CCapsule&>(*build(COLLISPRIM_RECORD::CAPSULE, 0.2f)).length, 0.6f);
    EXPECT_EQ(static_cast<const CCapsule&>(*build(COLLISPRIM_RECORD::CAPSULE, 3)).length, 0) << "a ball";
    expectAssert("Unknown primitive type");
    EXPECT_EQ(build(4, 0), nullptr);
}

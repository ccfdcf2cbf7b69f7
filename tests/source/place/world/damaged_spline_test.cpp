#include "world/spline_file.h"

#include "tests/support/platform_test.h"
#include "tools/builder/bytewriter.h"

using testing::HasSubstr;

using SplineFileTest = PlatformTest;

/// Objects "a" with one curve and "b" with two, of two points each; `offset` is that of the last one.
static std::string makeFile(uint32_t count, uint32_t points, uint32_t name, uint32_t offset)
{
    constexpr uint32_t NAMES = 4 + 2 * 8 + 3 * 8, POINTS = NAMES + 4;
    ByteWriter out;
    for (const uint32_t value : {count, NAMES, 1u, 2u, POINTS, name, 2u, 2u, POINTS + 24, points, offset})
        out.write<uint32_t>(value);
    for (const char letter : {'a', '\0', 'b', '\0'})
        out.write<char>(letter);
    for (int curve = 0; curve < 3; ++curve)
        for (const float x : {0.0f, 10.0f})
            for (const float value :
                 {x, 0.0f, static_cast<float>(curve), x > 0 ? -3.33f : 0, 0.0f, 0.0f, x > 0 ? 0 : 3.33f, 0.0f, 0.0f})
                out.write<float>(value);
    return out.image();
}

TEST_F(SplineFileTest, ReadsNothingBeyondTheFile)
{
    const std::string whole = makeFile(2, 2, 46, 96);
    const struct { std::string file; size_t objects; } cases[] = {
        {whole, 2},
        {makeFile(3, 2, 46, 96), 0},
        {makeFile(0x20000000, 2, 46, 96), 0},
        {makeFile(2, 3, 46, 96), 0},
        {makeFile(2, 0x071C71C8, 46, 96), 0},
        {makeFile(2, 2, 4000, 96), 0},
        {makeFile(2, 2, 46, 0), 0},
        {makeFile(2, 2, 46, 0xFFFFFFF0), 0},
        {whole.substr(0, 30), 0},
        {whole.substr(0, 3), 0},
    };
    for (const auto& [content, objects] : cases) {
        SPLINE_FILE file;
        clearLog();
        file.Load(writeFile("a.spl", content));
        EXPECT_EQ(file.GetObjectCount(), objects) << &content - &cases[0].file;
        EXPECT_THAT(log(), HasSubstr(objects == 0 ? "damaged" : ""));
    }
    SPLINE_FILE file;
    file.Load(writeFile("a.spl", whole));
    const SPLINE_FILE::OBJECT* const b = file.FindObject(0, "b");
    ASSERT_TRUE(b && file.GetCurve(2));
    EXPECT_EQ(file.GetCurve(2), &b->curves[1]);
    EXPECT_EQ(b->curves[1][1].position.z, 2);
    EXPECT_NEAR(SPLINE_FILE::GetLength(b->curves[1]), 10, 0.01f);
    EXPECT_FALSE(file.FindObject(0, "B") || file.GetCurve(3));
    EXPECT_EQ(file.GetCurveCount(0, "b"), b->curves.size());
    EXPECT_EQ(file.GetPoints(0, 1, "b").data(), b->curves[1].data());
    EXPECT_EQ(file.GetPointCount(0, 9), 0u);
    file.Load("nothing.spl");
    EXPECT_EQ(file.GetObjectCount(), 0u);
}

/*
 * Loads texture and font files that are cut short or hold impossible values. In nearly every case
 * the loader has to report the fault, name the file in the log and hand out the default texture
 * instead. The expected messages are announced before the load that causes them.
 */
#include "tests/support/render_test.h"

#include <cstring>

#include "render/textures/textures.h"
#include "tests/tech/render/textures/wimfile.h"

using testing::HasSubstr;

namespace {

class DamagedTextureTest : public RenderTest
{
protected:
    /// Every name is used once, so that no earlier file of the same name is taken.
    VQ_Texture* Load(const std::string& file, const char* extension)
    {
        const std::string name = "damaged" + std::to_string(++s_count);
        writeFile(name + "." + extension, file);
        return VQ_DB_getTexture(("$(VQ)/" + name).c_str());
    }
    void ExpectDefault(const std::string& file, const char* extension)
    {
        // With the log emptied, the name found in it below must come from this load.
        clearLog();
        VQ_Texture* texture = Load(file, extension);
        EXPECT_EQ(texture, VQ_DB_findTexture("$(VQ)/default"));
        EXPECT_THAT(log(), HasSubstr("damaged" + std::to_string(s_count)));
        // The default was handed out with a reference, which is given back here.
        VQ_DB_deleteTexture(texture);
    }

private:
    static inline int s_count = 0;
};

const WIM_PICTURE PLAIN = {.width = 4, .height = 2, .levels = 2}, BLOCKS = {.width = 8, .height = 8, .fourCC = "DXT1"};

}  // namespace

TEST_F(DamagedTextureTest, FilesThatAreCutShort)
{
    const struct { const char* extension; std::string file; } cases[] = {
        {"wim", makeWim({PLAIN})},
        {"wim", makeWim({BLOCKS, BLOCKS, BLOCKS, BLOCKS, BLOCKS, BLOCKS})},
        {"wff", makeFont(2, PLAIN)},
    };
    int files = 0;
    // Counts the sizes 1, 12, 23 and so on below the file's size, rounding up. A file of 24 bytes
    // gives (23 + 10) / 11 = 3 of them. The loop below has to use the same step.
    for (const auto& [extension, file] : cases)
        files += static_cast<int>(file.size() - 1 + 10) / 11;
    expectAssert("FILE ERROR", files);
    for (const auto& [extension, file] : cases)
        for (size_t size = 1; size < file.size(); size += 11)
            ExpectDefault(file.substr(0, size), extension);
}

TEST_F(DamagedTextureTest, ValuesThatCannotBe)
{
    constexpr size_t PICTURE = 24;  // where the one picture's header begins
    // Each row overwrites bytes at one place of a good file. Two zero bytes need the constructor
    // with a count, since a literal would end at the first zero.
    const struct { size_t place; std::string bytes; const char* message; } cases[] = {
        {0,            "WOMG",             "invalid file ID!"},
        {8,            "\xFF\xFF\xFF\xFF", "what kind of texture this is!"},
        {16,           "\xF0\xFF\xFF\xFF", "shorter than its picture!"},
        {PICTURE,      "\x05",             "WIM image type 0x05 is not supported yet!"},
        {PICTURE,      "\x02",             "Paletted textures are not supported"},
        {PICTURE,      "\x80",             "WIM image type 0x80 is not supported yet!"},
        {PICTURE + 2,  std::string(2, 0),  "shorter than its picture!"},
        {PICTURE + 2,  "\xFF\xFF",         "shorter than its picture!"},
        {PICTURE + 8,  "\xFF\xFF",         "shorter than its picture!"},
    };
    for (const auto& [place, bytes, message] : cases) {
        SCOPED_TRACE(message);
        expectAssert(message);
        // The report on palettes is checked by its message alone, without asking for the file's
        // name or the default.
        const bool hasName = !std::strstr(message, "Paletted");
        // As many bytes are replaced as are put in, so everything behind them keeps its place.
        const std::string file = makeWim({PLAIN}).replace(place, bytes.size(), bytes);
        if (hasName)
            ExpectDefault(file, "wim");
        else
            VQ_DB_deleteTexture(Load(file, "wim"));
    }

    // More levels than the size has: the surplus ones are empty.
    VQ_Texture* texture = Load(makeWim({PLAIN}).replace(PICTURE + 18, 1, "\xFF"), "wim");
    // 4 x 2, 2 x 1 and 1 x 1 are all the levels that this size has.
    EXPECT_EQ(texture->d3d->GetLevelCount(), 3u);
    VQ_DB_deleteTexture(texture);

    expectAssert("FONT FILE ERROR");
    ExpectDefault(makeFont(2, PLAIN).replace(4, 2, "\xFF\xFF"), "wff");
    expectAssert("Failed to create IDirect3DCubeTexture8 resource!");
    // The sixth face is 4 x 2 while the others are 8 x 8, and a cube needs square faces of one
    // size.
    ExpectDefault(makeWim({BLOCKS, BLOCKS, BLOCKS, BLOCKS, BLOCKS, PLAIN}), "wim");
    expectAssert("Invalid data");
    expectAssert("Failed to load texture file");
    ExpectDefault("no picture", "tga");
}

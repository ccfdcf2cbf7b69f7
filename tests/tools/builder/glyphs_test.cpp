/*
 * Turns a font that is named in a source file into a texture, loads that texture as the program
 * does and measures its glyphs. The first test needs the font to be installed at the given path.
 */
#include "tools/builder/glyphs.h"

#include "tests/support/render_test.h"

#include "render/textures/textures.h"

using GlyphsWriterTest = RenderTest;

TEST_F(GlyphsWriterTest, TheProgramFindsTheGlyphs)
{
    const char* source = writeFile("arial.glyphs", "/usr/share/fonts/truetype/dejavu/DejaVuSans-Bold.ttf\n");
    std::string image;
    ASSERT_TRUE(BUILD_glyphs(source, image));
    writeFile("arial.tga", image);
    VQ_GLYPH_GRID glyphs = {.texture = VQ_DB_getTexture("$(VQ)/arial"), .perRow = 10, .perColumn = 10};
    VQ_RENDER_measureGlyphs(&glyphs);
    // The grid begins with '!', which is character 33. Up to '~', 126, that makes 94 glyphs, which
    // fit into the 10 by 10 places.
    const auto getWidth = [&](char character) { return glyphs.right[character - 33] - glyphs.left[character - 33]; };
    for (char character = '!'; character <= '~'; ++character)
        EXPECT_GT(getWidth(character), 0) << character;
    EXPECT_GT(getWidth('W'), getWidth('!') * 2);
    VQ_DB_deleteTexture(glyphs.texture);
}

TEST_F(GlyphsWriterTest, SaysWhichFontIsMissing)
{
    std::string image;
    testing::internal::CaptureStderr();
    EXPECT_FALSE(BUILD_glyphs(writeFile("bad.glyphs", "/nowhere.ttf"), image));
    EXPECT_THAT(testing::internal::GetCapturedStderr(), testing::HasSubstr("/nowhere.ttf is no font file"));
}

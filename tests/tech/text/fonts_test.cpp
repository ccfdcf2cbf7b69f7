/*
 * Checks that a font is shared by name and stays loaded until its last release, and that a font
 * whose file is missing can still be set and printed, with nothing shown.
 */
#include "tests/tech/text/text_test.h"

TEST_F(TextTest, SharesFontsByName)
{
    std::string name = WriteFont("shared");
    FONT* font = FONT_get(name.c_str());
    std::ranges::replace(name, '/', '\\');
    EXPECT_EQ(FONT_get(name.c_str()), font);
    // Two calls of FONT_get need two releases, so the font is still found after this one.
    FONT_release(font);
    EXPECT_EQ(FONT_find(name.c_str()), font);
    EXPECT_EQ(FONT_getHeight(font), CELL_HEIGHT);
    for (const auto& glyph : GLYPHS)
        EXPECT_EQ(FONT_findGlyph(font, glyph.letter)->code, glyph.letter);
    EXPECT_EQ(FONT_findGlyph(font, 'x'), nullptr);
    EXPECT_EQ(FONT_findGlyph(font, 0x1234), nullptr);
    EXPECT_THAT(log(), testing::HasSubstr("Chosen Character Not Found in Selected Font\n"));
    FONT_release(font);
    EXPECT_EQ(FONT_find(name.c_str()), nullptr);
    EXPECT_EQ(FONT_findLoaded(font), nullptr);
    FONT_release(nullptr);
}

TEST_F(TextTest, AMissingFontHasNoGlyphs)
{
    FONT* font = FONT_get("$(VQ)/nowhere");
    TEXT_setFont(font);
    TEXT_print(0, 0, u"ab");
    EXPECT_EQ(ReadScreen(), "");
    FONT_release(font);
}

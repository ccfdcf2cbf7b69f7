/*
 * Checks debug text by what it leaves on the screen: control characters, wrapping and clipping,
 * colours, separate windows and full buffers. The font is plain white, so each glyph is a solid
 * block, and Show turns the screen into a string with one letter per block. Window text and loose
 * text have buffers of their own, and rendering uses both up, so a second Show without new text
 * gives an empty string.
 */
#include "render/debugdraw/text.h"

#include "tests/tech/render/debugdraw/debugdraw_test.h"

namespace {

/// Glyphs are blocks of 8 x 8 pixels, so the screen has 8 columns and 6 lines.
class TextTest : public DebugDrawTest
{
protected:
    static constexpr int BLOCK = 8;
    // Sizes are in screen units, two across: 2 * 8 / 64 = 0.25 for a column. With 1.99 instead of
    // 2 in the height, six lines take a little less than the whole screen.
    static constexpr VQ_TEXT_STYLE STYLE = {.characterWidth = 2.0f * BLOCK / WIDTH,
                                            .characterHeight = 1.99f * BLOCK / HEIGHT,
                                            .fixedWidth = true,
                                            .characterGap = 0,
                                            .spaceWidth = 2.0f * BLOCK / WIDTH,
                                            .tabWidth = 3};

    TextTest()
    {
        writeFile("arial.tga", makeTga(64, 64, std::vector<uint32_t>(64 * 64, WHITE)));
        // Room for 100 characters in the main window and 200 for loose text;
        // WhatHasNoRoomIsLeftOut counts on these sizes.
        VQ_TEXT_open("$(VQ)/arial", STYLE, 100, 200);
    }
    ~TextTest() override { VQ_TEXT_close(); }

    /// The colour of each block; lines end with "/".
    std::string Show()
    {
        VQ_IMMEDIATE_newFrame();
        ClearFrame();
        VQ_TEXT_render();
        const std::vector<uint32_t> pixels = ReadScreen();
        std::string blocks;
        // Samples the centre of each block, starting at pixel 4.
        for (int y = BLOCK / 2; y < HEIGHT; y += BLOCK) {
            for (int x = BLOCK / 2; x < WIDTH; x += BLOCK) {
                const uint32_t pixel = pixels[y * WIDTH + x];
                blocks += pixel == BLACK ? ' ' : pixel == WHITE ? 'w' : pixel == RED ? 'r' : pixel == GREEN ? 'g' : 'o';
            }
            // Trims the empty blocks at the end of the line. The "/" of the line before stops the
            // search, and on an empty string npos + 1 is 0.
            blocks.resize(blocks.find_last_not_of(' ') + 1);
            blocks += '/';
        }
        return blocks.substr(0, blocks.find_last_not_of('/') + 1);
    }
};

}  // namespace

TEST_F(TextTest, ThePenMovesOverTheWindow)
{
    // The tab moves the pen from column 3 to 6. "\r", "\x7F" and "\xFF" take no room, and the
    // literal is split there because "\xFFB" would be read as one character. "\b" starts a colour
    // of four bytes, which uses 1 for the low ones as 0 would end the string; that is nearly red,
    // hence "o".
    const struct {
        const char *text, *shown;
        bool wrap = false, clip = true;
    } cases[] = {
        {"A\nB", "w/w"},
        {"A B\tC", "w w   w"},
        {"\rA\x7F\xFF"
         "B",
         "ww"},
        {"1234567890\nA", "wwwwwwww/w"},
        {"1234567890\nA", "wwwwwwww/ww/w", true},
        {"1\n2\n3\n4\n5\n6\n7", "w/w/w/w/w/w"},
        {"\b\xFF\x01\x01\xFFR", "o"},
        {"1\b\xFF\x01\x01", "w"},  // a colour that is cut off
        {"1\b", "w"},
    };
    for (const auto& [text, shown, wrap, clip] : cases) {
        gpMainWindow->style.wrap = wrap;
        gpMainWindow->style.clip = clip;
        VQ_TEXT_printf(gpMainWindow, "%s", text);
        EXPECT_EQ(Show(), shown) << text;
        EXPECT_EQ(Show(), "") << "shown once";
    }
}

TEST_F(TextTest, LooseTextAndColours)
{
    VQ_TEXT_setColour(0, 1, 0, 1);
    VQ_TEXT_printf(gpMainWindow, "a");
    VQ_TEXT_printLoosePlain(-1, 0, "under the red one");
    VQ_TEXT_printLoose(1, 0, 0, 1, 0, 0, "%d", 12);
    RENDSYS_printf(0, 400, "abc");
    EXPECT_EQ(Show(), "g///oooooooo//ggg") << "a colour lasts until the next one";
    EXPECT_EQ(Show(), "");
}

TEST_F(TextTest, WindowsOfTheirOwn)
{
    // The right half, lower two thirds.
    const VQ_TEXT_RECTANGLE rectangle = {0, 1.0f / 3, 1, 4.0f / 3};
    VQ_TEXT_WINDOW* window = VQ_TEXT_createWindow("$(VQ)/arial", STYLE, 20, rectangle, false);
    // The window is four columns wide, so the "5" is clipped: 4 + 1 = 5 blocks.
    VQ_TEXT_printf(window, "12345\n1");
    VQ_TEXT_printLooseWindowPlain(window, 0, 0, "1");
    EXPECT_EQ(Show(), "") << "its owner draws it";
    // Loose text outside the window, which VQ_TEXT_renderWindow must not draw along with it.
    VQ_TEXT_printLoosePlain(-1, 1, "another text in the same place");
    VQ_TEXT_renderWindow(window);
    const std::vector<uint32_t> pixels = ReadScreen();
    EXPECT_EQ(std::ranges::count(pixels, WHITE), 5 * BLOCK * BLOCK) << "loose text lasts no longer than a frame";
    VQ_TEXT_deleteWindow(window);
}

TEST_F(TextTest, WhatHasNoRoomIsLeftOut)
{
    // Of the 100 characters 98 can be used. The next one is refused with a message in the log, and
    // the length stays as it was.
    VQ_TEXT_printf(gpMainWindow, "%98s", "");
    VQ_TEXT_printf(gpMainWindow, "1");
    EXPECT_THAT(log(), testing::HasSubstr("Out of text window mem!\n"));
    EXPECT_EQ(gpMainWindow->length, 98u);
    expectAssert("Out of main text window mem!");
    VQ_TEXT_printfColoured(1, 1, 1, 1, "1");
    EXPECT_EQ(Show(), "");

    expectAssert("str_len >= 0");
    // Too long to be formatted, which the assertion reports as a negative length.
    VQ_TEXT_printf(gpMainWindow, "%2049s", "");
    // These 183 characters already leave no room for another loose text among the 200. Only the
    // first of the two calls below asserts; both leave the text out.
    VQ_TEXT_printLoosePlain(0, 0, "%183s", "");
    expectAssert("Out of loose text memory!");
    VQ_TEXT_printLoosePlain(0, 0, "1");
    VQ_TEXT_printLooseWindowPlain(gpMainWindow, 0, 0, "1");
    EXPECT_THAT(log(), testing::HasSubstr("Out of loose text memory!\n"));
    EXPECT_EQ(Show(), "");
    // Rendering has emptied the buffer, so there is room again.
    VQ_TEXT_printLoosePlain(-1, 0, "1");
    EXPECT_EQ(Show(), "///w");
}

TEST_F(TextTest, ProportionalGlyphsAreAsWideAsTheirInk)
{
    // One column of ink in each cell of five, one more texel comes with it: 2 / 5 of a block's width.
    std::vector<uint32_t> texels(64 * 64);
    // The column within the row, then within its cell of five.
    for (size_t i = 0; i < texels.size(); ++i)
        texels[i] = i % 64 % 5 == 3 ? WHITE : 0;
    writeFile("arial_narrow.tga", makeTga(64, 64, texels));
    VQ_TEXT_setFont(gpMainWindow, "$(VQ)/arial_narrow");
    gpMainWindow->style.fixedWidth = false;
    // Makes up for the narrow ink: 2 / 5 * 2.5 = 1, so each glyph fills one block again.
    gpMainWindow->style.characterWidth *= 2.5f;
    VQ_TEXT_printf(gpMainWindow, "!!!");
    EXPECT_EQ(Show(), "ooo");
}

TEST_F(TextTest, OpenedTwiceOrWithBadSizes)
{
    expectAssert("Expecting main window to be null!");
    // Asserts only because a window is open already; 10922 characters are still accepted.
    VQ_TEXT_open("$(VQ)/arial", STYLE, 10922, 0);
    VQ_TEXT_close();
    expectAssert("Buffer size must be lower than 10922 chars");
    // One character more asserts, but the window opens nevertheless and shows text even though its
    // font has no file.
    VQ_TEXT_open("$(VQ)/nothing", STYLE, 10923, 0);
    VQ_TEXT_printf(gpMainWindow, "text in a font that is missing");
    VQ_TEXT_printLoosePlain(0, 0, "no room for any");
    EXPECT_NE(Show(), "");
}

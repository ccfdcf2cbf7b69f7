/*
 * Prints texts and compares them with the letters that ReadScreen finds. In its answer a slash
 * starts the next row, a leading blank is an empty cell, 4 wide and 5 high, and a reading does not
 * show what was read before. Scale, flags, box and font are state that lasts from one print to the
 * next, so the order of the calls within a test matters. The later tests register extensions,
 * which have to be removed before their memory goes.
 */
#include "tests/tech/text/text_test.h"

#include "render/textures/textures.h"

TEST_F(TextTest, PrintsAtAPoint)
{
    TEXT_print(4, 5, u"a%sb%d", u"c.", 7);  // the font has no 7
    EXPECT_EQ(ReadScreen(), "/ ac.b");

    TEXT_setFlags(TEXT_RIGHT);
    // The point is the right edge: 14 blanks of 4 and 8 for the letters make 64.
    TEXT_print(WIDTH, 0, u"ab");
    TEXT_setFlags(TEXT_CENTRE);
    TEXT_print(WIDTH / 2, 5, u"abbc");
    TEXT_setFlags(TEXT_CENTRE | TEXT_RIGHT);  // not one of the alignments
    TEXT_print(0, 10, u"c");
    EXPECT_EQ(ReadScreen(), "              ab/      abbc/c");
}

TEST_F(TextTest, WrapsAndAlignsInABox)
{
    constexpr uint32_t CENTRED = TEXT_CENTRE | TEXT_MIDDLE;
    const struct { const char16_t* text; float width; uint32_t flags; const char* screen; } cases[] = {
        {u"aa bb cc",     24, TEXT_LEFT,    "aa bb/cc"},  // the blank at the break is gone
        {u"aa bb cc",     22, TEXT_LEFT,    "aa bb/cc"},
        {u"aa bb cc",     20, TEXT_LEFT,    "aa/bb/cc"},  // a line must stay below the width
        {u"aa.bb",        14, TEXT_LEFT,    "aa./bb"},
        {u"aaa.b",        16, TEXT_LEFT,    "aaa./b"},    // reaches the limit, but stays with its word
        {u"abcabc",       14, TEXT_LEFT,    "abc/abc"},
        {u"a\nb\n\nc",    60, TEXT_LEFT,    "a/b//c"},
        {u"aa\nbbbb\ncc", 64, CENTRED,      "///       aa/      bbbb/       cc"},
        {u"aa\nb",        64, TEXT_RIGHT,   "              aa/               b"},
        {u"aa\nb",        64, TEXT_BOTTOM,  "///////aa/b"},
        {u"aaa",           4, TEXT_LEFT,    ""},          // narrower than one glyph
    };
    TEXT_setBoxMode(true);
    TEXT_setWrap(true);
    for (const auto& [text, width, flags, screen] : cases) {
        // 45 is nine rows of 5. Two lines at the bottom leave seven empty rows above them, and
        // three in the middle leave three.
        TEXT_setBox(0, 0, width, 45);
        TEXT_setFlags(flags);
        TEXT_print(0, 0, text);
        EXPECT_EQ(ReadScreen(), screen);
    }

    TEXT_setWrap(false);
    TEXT_setFlags(TEXT_LEFT);
    TEXT_print(0, -16 * CELL_HEIGHT, u"a\na\na\na\na\na\na\na\na\na\na\na\na\na\na\na\nb\nb\nb\nb\nc\nc");
    EXPECT_EQ(ReadScreen(), "b/b/b/b") << "a box shows 20 lines";
}

TEST_F(TextTest, KeepsItsState)
{
    const TEXT_STATE state = *TEXT_getState();
    TEXT_setScale(2);
    TEXT_setColour(0, 1, 1, 1);
    TEXT_getState()->background = true;
    TEXT_getState()->backgroundColour = {0, 1, 0, 1};
    TEXT_print(0, 0, u". a");
    // Twice as large on a green ground, and the red glyph shows none of the colour.
    EXPECT_EQ(ReadScreen().substr(0, 2), "??");
    EXPECT_EQ(TEXT_getWidth(u".a"), 14);

    TEXT_setState(state);
    TEXT_print(0, 0, u"a");
    EXPECT_EQ(ReadScreen(), "a");
    EXPECT_EQ(TEXT_getWidth(u"ab"), 8);
    EXPECT_EQ(TEXT_getWidth(u""), 0);

    // Two ways to show nothing, no alpha and then no font, and one reading covers both.
    TEXT_scaleAlpha(0);
    TEXT_print(0, 0, u"a");
    TEXT_setState(state);
    TEXT_setFont(nullptr);
    TEXT_print(0, 0, u"a");
    EXPECT_EQ(TEXT_getWidth(u"a"), 0);
    EXPECT_EQ(ReadScreen(), "");
}

TEST_F(TextTest, CutsATextThatIsTooLong)
{
    TEXT_setScale(0.01f);
    // 1022 characters still fit and raise no assert, but 5000 go over the limit.
    TEXT_print(0, 0, u"%1022d", 7);
    expectAssert("index<(MAX_TEXT_LENGTH-1)");
    TEXT_print(0, 0, u"%5000d", 7);
}

TEST_F(TextTest, DrawsPicturesAndTextsInPlaceOfCharacters)
{
    writeFile("button.tga", makeTga(1, 1, {BLUE}));
    FONT_addImageExtension(new FONT_EXTENSION, 0xE000, "$(VQ)/button");
    // If its own character were followed, this text would hold itself without end. What is left is
    // b and the picture, which reads as c.
    FONT_addStringExtension(new FONT_EXTENSION, 0xE001, u"\uE001b\uE000");  // its own character is left out
    TEXT_print(0, 0, u"a\uE001");
    EXPECT_EQ(ReadScreen(), "abc");
    auto* own = new FONT_EXTENSION;
    FONT_addStringExtension(own, 'a', u"b");
    TEXT_print(0, 0, u"a");
    EXPECT_EQ(ReadScreen(), "a") << "a font's own glyph comes first";
    FONT_addStringExtension(own, 0xE001, u"c");  // takes the character of another, and leaves its old one
    TEXT_print(0, 0, u"\uE001");
    EXPECT_EQ(ReadScreen(), "c");
    FONT_removeExtension(own);
    delete own;
    FONT_addStringExtension(own = new FONT_EXTENSION, 0xE000, u"a");
    EXPECT_EQ(VQ_DB_findTexture("$(VQ)/button"), nullptr) << "the picture went with its character";
    FONT_removeExtension(own);

    FONT_EXTENSION extensions[MAX_EXTENSIONS + 1];
    expectAssert("s_num_extensions<MAX_EXTENSIONS");
    // Goes one past the room there is: 0xE120 is refused, so the three characters printed below
    // show two letters.
    for (uint32_t i = 0; i <= MAX_EXTENSIONS; ++i)
        FONT_addStringExtension(&extensions[i], 0xE100 + i, u"a");
    TEXT_print(0, 0, u"%c%c%c", 0xE100, 0xE120, 0xE11F);
    EXPECT_EQ(ReadScreen(), "aa");
    expectAssert("s_num_extensions<MAX_EXTENSIONS");
    FONT_addImageExtension(&extensions[MAX_EXTENSIONS], 0xE120, "$(VQ)/button");
    EXPECT_EQ(VQ_DB_findTexture("$(VQ)/button"), nullptr) << "what has no room keeps no picture";
    // The array is about to go out of scope, so those that were accepted must leave the list
    // first.
    for (uint32_t i = 0; i < MAX_EXTENSIONS; ++i)
        FONT_removeExtension(&extensions[i]);
    delete own;
}

TEST_F(TextTest, TextsWithinTextsEndWhereTheListIsFull)
{
    // Each text holds the next one twice: the first stands for a thousand million letters.
    FONT_EXTENSION extensions[30];
    // The third element stays 0 and ends the text.
    char16_t texts[30][3] = {};
    for (char16_t i = 0; i < 30; ++i) {
        // Text 29 is two letters and each one before it doubles that, which makes 2 to the power
        // of 30 for the first. The row read back has 16, as many cells as the screen is wide.
        texts[i][0] = texts[i][1] = i == 29 ? u'a' : static_cast<char16_t>(0xE001 + i);
        FONT_addStringExtension(&extensions[i], 0xE000 + i, texts[i]);
    }
    TEXT_print(0, 0, u"\uE000");
    EXPECT_EQ(ReadScreen(), "aaaaaaaaaaaaaaaa");
    for (FONT_EXTENSION& extension : extensions)
        FONT_removeExtension(&extension);
}

// Fonts and text databases, read back by the program.
#include "tests/support/render_test.h"

#include "base/strings/strings.h"
#include "text/fonts.h"
#include "text/language.h"
#include "tools/builder/font.h"
#include "tools/builder/texts.h"

namespace {

using FontWriterTest = RenderTest;
using TextWriterTest = PlatformTest;

}  // namespace

TEST_F(FontWriterTest, TheProgramReadsBackWhatWasWritten)
{
    std::string image;
    const char* source = writeFile("sans.font", "/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf 16\n");
    ASSERT_TRUE(BUILD_font(source, image));
    writeFile("sans.wff", image);
    // The font is asked for by its name without .wff, so the file has to be written first.
    FONT* font = FONT_get("$(VQ)/sans");
    EXPECT_EQ(FONT_getHeight(font), 16);
    const FONT_GLYPH *i = FONT_findGlyph(font, 'i'), *m = FONT_findGlyph(font, 'M'), *g = FONT_findGlyph(font, 'g');
    // Letters keep their own widths, and g must reach below the line on which M stands.
    EXPECT_LT(i->advance, m->advance);
    EXPECT_LT(m->bottom, g->bottom);
    // Glyphs may extend this far beyond the height of the line, above as well as below.
    constexpr float SHADOW = 2;
    EXPECT_LE(g->bottom, 16 + SHADOW);
    // The dots make this one of the tallest letters, a good test of the upper limit.
    EXPECT_GE(FONT_findGlyph(font, u'Ä')->top, -SHADOW);
    // A blank moves the pen but has no picture, so its width there is 0.
    EXPECT_EQ(FONT_findGlyph(font, ' ')->right, 0);
    FONT_release(font);
}

TEST_F(FontWriterTest, SaysWhatIsWrongWithAFont)
{
    std::string image;
    testing::internal::CaptureStderr();
    EXPECT_FALSE(BUILD_font(writeFile("lost.font", "nowhere.ttf 16"), image));
    EXPECT_FALSE(BUILD_font(writeFile("size.font", "nowhere.ttf"), image));
    // MatchesRegex has to fit the whole output, so these two messages must come in this order and
    // with nothing else. The second source also names a font that does not exist, but the missing
    // height is what gets reported.
    EXPECT_THAT(testing::internal::GetCapturedStderr(),
                testing::MatchesRegex(".*lost.font: nowhere.ttf is no font file of this machine.\n"
                                      ".*size.font: a height from 1 to 100 must stand behind the font file.\n"));
}

TEST_F(TextWriterTest, TheProgramReadsBackWhatWasWritten)
{
    std::vector<BUILD_FILE> databases;
    // The literal is split behind \x9F because the e after it would be taken for another hex
    // digit. Blanks and \r at the end of a line are dropped, the written \n becomes a line break,
    // and a tab may follow the number. A semicolon inside a text belongs to the text.
    ASSERT_TRUE(BUILD_texts(writeFile("english.texts", "; all texts\n[menus]\n7  Gr\xC3\xBC\xC3\x9F"
                                                       "e,\\nworld \r\n\n[hud]\n9\t; 100 %%\n"),
                            databases));
    // One database for each section. Its name is made of the section and the name of the source.
    ASSERT_EQ(databases.size(), 2u);
    LANGUAGE_config();
    LANGUAGE_open();
    // The language system has to be configured and open before a database is loaded, and texts of
    // both are then found by number alone.
    for (const BUILD_FILE& database : databases)
        EXPECT_TRUE(LANGUAGE_loadDatabase(writeFile(database.name, database.data), false));
    EXPECT_EQ(databases[1].name, "hud_english.tdb");
    EXPECT_EQ(UNICODE_strcmp(LANGUAGE_getString(7), u"Grüße,\nworld"), 0);
    EXPECT_EQ(UNICODE_strcmp(LANGUAGE_getString(9), u"; 100 %%"), 0);
    LANGUAGE_close();
}

TEST_F(TextWriterTest, SaysInEnglishWhatALanguageLacks)
{
    // Must lie beside german.texts, since the missing texts are taken from there.
    writeFile("english.texts", "[menus]\n1 Play\n2 Leave\n[hud]\n3 Done\n");
    BUILD_LANGUAGE german;
    const std::filesystem::path source = writeFile("german.texts", "[menus]\n2 Verlassen\n");
    ASSERT_TRUE(BUILD_readTexts(source, german));
    // Text 1 is filled in within a section that German has, text 3 from a section it lacks
    // altogether. Text 2 stays German.
    EXPECT_EQ(german, (BUILD_LANGUAGE{{1, u"Play"}, {2, u"Verlassen"}, {3, u"Done"}}));
    std::vector<BUILD_FILE> databases;
    ASSERT_TRUE(BUILD_texts(source, databases));
    // The hud database is written too, although german.texts has no such section.
    EXPECT_EQ(databases.size(), 2u);
}

TEST_F(TextWriterTest, SaysWhatIsWrongWithALine)
{
    // 4294967297 is 2^32 + 1 and would turn into 1 if it were cut to 32 bits. Numbers are unique
    // across all sections, so the 1 under [pc] clashes with the one under [hud]. The dots around
    // "section" stand for brackets, which have a meaning of their own in a regex.
    const struct { const char *text, *fault; } cases[] = {
        {"1 text",              "line 1: a .section. must come first"},
        {"[huds]",              "line 1: the game loads no texts of such a section"},
        {"[hud]\ntext",         "line 2: a text begins with its number and a blank"},
        {"[hud]\n1",            "line 2: a text begins with its number and a blank"},
        {"[hud]\n4294967297 x", "line 2: a text begins with its number and a blank"},
        {"[hud]\n1 x\n[pc]\n1 y", "line 4: this number has a text already"},
        {"[hud]\n1 \xFF\xFF",   "line 2: this is no UTF-8 text"},
        {"[hud]\n1 Łódź",       "line 2: it has a letter or sign that no font has"},
    };
    for (const auto& [text, fault] : cases) {
        // A fresh list for each case, so nothing is carried over from the one before.
        std::vector<BUILD_FILE> databases;
        testing::internal::CaptureStderr();
        EXPECT_FALSE(BUILD_texts(writeFile("wrong.texts", text), databases));
        EXPECT_THAT(testing::internal::GetCapturedStderr(), testing::ContainsRegex(fault));
    }
}

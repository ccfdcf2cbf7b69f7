/*
 * Hands damaged fonts and text databases to the loaders. The fonts need only be printed and
 * released without a crash, as no result is compared, while a cut database must yield no text or
 * one no longer than the true one, and one with a false number must be refused. Each case writes
 * its file under a name of its own.
 */
#include "tests/tech/text/database_file.h"
#include "tests/tech/text/text_test.h"

#include "base/strings/strings.h"
#include "text/language.h"

TEST_F(TextTest, FontsWithATableThatLies)
{
    const struct { size_t place; std::string bytes; } cases[] = {
        {4,       "\xFF"},      // far more glyphs than the file has, but still a picture behind them
        {32 + 2,  "\xFF\xFF"},  // a glyph outside the texture
        {32 + 9,  "\x80\x80"},
    };
    // The picture lies behind 255 glyphs, most of which are zeros.
    std::string file = MakeFontFile();
    // Puts the picture at 32 + 12 * 255 = 3092, where a count of 255 looks for it.
    file.insert(32 + 12 * std::size(GLYPHS), 12 * (255 - std::size(GLYPHS)), '\0');
    for (const auto& [place, bytes] : cases) {
        std::string damaged = file;
        damaged[4] = '\xFF';
        damaged.replace(place, bytes.size(), bytes);
        std::string name = writeFile("damaged" + std::to_string(place) + ".wff", damaged);
        FONT* font = FONT_get(name.substr(0, name.rfind('.')).c_str());
        TEXT_setFont(font);
        TEXT_print(0, 0, u"abc");
        ReadScreen();
        FONT_release(font);
    }
}

TEST_F(TextTest, DamagedDatabasesAreRefused)
{
    LANGUAGE_config();
    LANGUAGE_open();
    const std::string file = makeDatabase({{1, u"one"}, {2, u"two"}});
    for (size_t size = 1; size < file.size(); ++size) {
        const std::string name = "cut" + std::to_string(size) + ".tdb";
        LANGUAGE_loadDatabase(writeFile(name, file.substr(0, size)), true);
        const char16_t* text = LANGUAGE_findString(2);
        EXPECT_LE(text ? UNICODE_strlen(text) : 0, 3u);
    }
    // The header is 48 bytes long. The number of rows lies at 28, and at 52 the place of the first
    // row's text, in characters.
    const struct { size_t place; std::string bytes; } cases[] = {
        {28, "\xFF\xFF\xFF\xFF"},
        {28, std::string("\0\0\0\x20", 4)},  // 8 times this is 0 in 32 bits
        {32, "\xFF\xFF\xFF\xFF"},
        {52, "\xFF\xFF\xFF\xFF"},
    };
    for (const auto& [place, bytes] : cases) {
        // The last byte keeps the names of the two cases at 28 apart.
        const std::string name = "lie" + std::to_string(place) + bytes.substr(3) + ".tdb";
        std::string damaged = file;
        EXPECT_FALSE(LANGUAGE_loadDatabase(writeFile(name, damaged.replace(place, bytes.size(), bytes)), true));
    }
    LANGUAGE_close();
}

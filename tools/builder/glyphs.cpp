/*
 * Draws the characters from 33 to 126 into a square picture of cells and writes it as a TGA file.
 * The glyphs are first collected as coverage alone; colour and outline are made from it when each
 * texel is written, so all glyphs must be in place by then. One glyph that cannot be drawn or is
 * too large for its cell ends the work without a picture.
 */
#include "tools/builder/glyphs.h"

#include <algorithm>
#include <cstdint>
#include <vector>

#include "tools/builder/bytewriter.h"
#include "tools/builder/report.h"
#include "tools/builder/source.h"
#include "tools/builder/typeface.h"

namespace {

constexpr int SIDE = 256, PER_ROW = 10;
// 256 / 10 - 1 is 24, so ten cells take 240 texels.
constexpr int PITCH = SIDE / PER_ROW - 1;  // As the program counts: a rim on the right and below stays empty.
constexpr int MARGIN = 2;                  // Room for the outline, and between neighbours.
constexpr int FIRST = 33, LAST = 126;

/// How much of each texel the glyphs cover, from 0 to 255.
struct COVERAGE {
    std::vector<uint8_t> texels = std::vector<uint8_t>(SIDE * SIDE);

    // Places outside count as empty, so the outline can ask for neighbours at the border, too.
    int Get(int x, int y) const { return x < 0 || y < 0 || x >= SIDE || y >= SIDE ? 0 : texels[y * SIDE + x]; }
};

/// False when the glyph does not fit into its cell.
bool drawGlyph(const FT_GlyphSlot glyph, int cell, int top, COVERAGE& coverage)
{
    const int width = static_cast<int>(glyph->bitmap.width), height = static_cast<int>(glyph->bitmap.rows);
    // Centred in the cell. A glyph of 21 texels begins at 2 and still fits, one of 22 would begin
    // at 1. Below, a row stays free for the outline.
    const int left = (PITCH + 1 - width) / 2;
    if (left < MARGIN || top < 1 || top + height >= PITCH)
        return false;
    // 'A' is cell 65 - 33 = 32, thus row 3 and column 2: its cell begins at x 48, y 72.
    uint8_t* corner = &coverage.texels[(cell / PER_ROW * PITCH + top) * SIDE + cell % PER_ROW * PITCH + left];
    BUILD_copyGlyph(glyph, corner, SIDE);
    return true;
}

bool drawGlyphs(BUILD_TYPEFACE& typeface, COVERAGE& coverage)
{
    for (int character = FIRST; character <= LAST; ++character) {
        const FT_GlyphSlot glyph = typeface.Draw(character);
        if (!glyph || !drawGlyph(glyph, character - FIRST, typeface.FindTop(), coverage))
            return false;
    }
    return true;
}

/// White where the glyph is, black around it.
void writeTexel(const COVERAGE& coverage, int x, int y, ByteWriter& out)
{
    const int glyph = coverage.Get(x, y);
    // The neighbours on the left and above are looked at, so the dark rim falls to the right and
    // below.
    const int shadow = std::max({coverage.Get(x - 1, y), coverage.Get(x, y - 1), coverage.Get(x - 1, y - 1)});
    const int alpha = std::max(glyph, shadow);
    // A glyph of 100 beside one of 200 gives a grey of 127 at an alpha of 200.
    for (int channel = 0; channel < 3; ++channel)
        out.write<uint8_t>(alpha ? glyph * 255 / alpha : 0);
    out.write<uint8_t>(alpha);
}

std::string writeTga(const COVERAGE& coverage)
{
    // The head has 18 bytes. Its origin bit says that the top row comes first, as the loop writes
    // it.
    constexpr uint8_t TRUE_COLOUR = 2, BITS = 32, ALPHA_BITS = 8, FROM_THE_TOP = 0x20;
    ByteWriter out;
    out.fill(2);
    out.write<uint8_t>(TRUE_COLOUR);
    out.fill(9);
    out.write<uint16_t>(SIDE);
    out.write<uint16_t>(SIDE);
    out.write<uint8_t>(BITS);
    out.write<uint8_t>(ALPHA_BITS | FROM_THE_TOP);
    for (int y = 0; y < SIDE; ++y)
        for (int x = 0; x < SIDE; ++x)
            writeTexel(coverage, x, y, out);
    return out.image();
}

}  // namespace

bool BUILD_glyphs(const std::filesystem::path& source, std::string& image)
{
    std::string font;
    if (!BUILD_readSource(source, font))
        return false;
    // When there are only blanks, npos + 1 is 0 and the name becomes empty.
    font.resize(font.find_last_not_of(" \r\n") + 1);

    BUILD_TYPEFACE typeface(font, PITCH - MARGIN);
    if (!typeface.IsOpen())
        return BUILD_fail("%s: %s is no font file of this machine.", source.c_str(), font.c_str());
    COVERAGE coverage;
    if (!drawGlyphs(typeface, coverage))
        return BUILD_fail("%s: the characters of %s do not fit into their cells.", source.c_str(), font.c_str());
    image = writeTga(coverage);
    return true;
}

/*
 * Makes a font file from a source of one line: it draws the characters with FreeType, packs them
 * into the rows of a picture, and writes a table of glyphs with the picture behind it. The source
 * is read and checked first, then each character is added in the order of the ranges, and the file
 * is made last, when the height of the picture is known. A fineness above 1 enlarges the picture,
 * margins and gaps alike.
 */
#include "tools/builder/font.h"

#include <algorithm>
#include <bit>
#include <sstream>

#include "text/fontfile.h"
#include "tools/builder/bytewriter.h"
#include "tools/builder/report.h"
#include "tools/builder/source.h"
#include "tools/builder/texture.h"
#include "tools/builder/typeface.h"

namespace {

constexpr int MAX_HEIGHT = 100;                  // Glyph records count in signed bytes.
constexpr int WIDTH = 256, GAP = 2, SHADOW = 2;  // As it is shown: of the picture, between glyphs, round them.
// The ranges include both ends, ascend and do not overlap, so the table is sorted by code and has
// each character once.
constexpr struct {
    int first, last;
} CHARACTERS[] = {{0x20, 0x7E},     {0xA0, 0xFF},     {0x152, 0x153},  // of the Western languages
                  {0x2013, 0x2014}, {0x2018, 0x2019}, {0x201C, 0x201D},
                  {0x2026, 0x2026}, {0x2190, 0x2193}};  // dashes, quotes, arrows

/// The glyphs side by side, in as many rows as they need.
class FONT_PICTURE
{
public:
    explicit FONT_PICTURE(int fineness) : m_fineness(fineness), m_width(WIDTH * fineness) {}
    void Add(int code, const FT_GlyphSlot glyph, int top);
    std::string MakeFile(int height);

private:
    void AddShadows(BUILD_PICTURE& picture) const;

    const int m_fineness, m_width;
    std::vector<FONT_GLYPH_RECORD> m_glyphs;
    std::vector<uint8_t> m_coverage;  ///< Of each texel, row by row.
    int m_x = 0, m_y = 0, m_rowHeight = 0;
};

void FONT_PICTURE::Add(int code, const FT_GlyphSlot glyph, int top)
{
    // The shadow needs a margin.
    const int margin = glyph->bitmap.width ? SHADOW * m_fineness : 0, gap = GAP * m_fineness;
    const int width = static_cast<int>(glyph->bitmap.width) + 2 * margin;
    const int height = static_cast<int>(glyph->bitmap.rows) + 2 * margin;
    // A new row begins below the highest glyph of the last one.
    if (m_x + width > m_width) {
        m_x = 0;
        m_y += m_rowHeight + gap;
        m_rowHeight = 0;
    }
    m_rowHeight = std::max(m_rowHeight, height);
    // Grows as rows get higher, with new texels empty. This must come before the copy, because it
    // may move the memory that the copy writes to.
    m_coverage.resize((m_y + m_rowHeight) * m_width);
    BUILD_copyGlyph(glyph, m_coverage.data() + (m_y + margin) * m_width + m_x + margin, m_width);

    const int drawnGap = m_fineness;  // Text drawing adds one to every glyph, at any scale.
    const int advance = static_cast<int>(glyph->advance.x / 64) - drawnGap;
    // The offsets lead from the pen to the corner of the picture, margin included. With a margin
    // of 2, a bitmap_left of 1 and an advance of 11, xOffset is 1 and advanceEdge 12: their
    // difference is the advance again.
    m_glyphs.push_back({.code = static_cast<char16_t>(code),
                        .x = static_cast<uint16_t>(m_x),
                        .y = static_cast<uint16_t>(m_y),
                        .width = static_cast<uint8_t>(width),
                        .height = static_cast<uint8_t>(height),
                        .xOffset = static_cast<int8_t>(margin - glyph->bitmap_left),
                        .yOffset = static_cast<int8_t>(margin - top),
                        .advanceEdge = static_cast<int8_t>(advance + margin - glyph->bitmap_left)});
    m_x += width + gap;
}

std::string FONT_PICTURE::MakeFile(int height)
{
    ByteWriter out;
    out.write("WFFG");
    out.write<uint16_t>(m_glyphs.size());
    out.fill(2);
    out.write<uint8_t>(height);
    out.fill(23);
    out.write({reinterpret_cast<const char*>(m_glyphs.data()), m_glyphs.size() * sizeof(FONT_GLYPH_RECORD)});

    // The height is rounded up to a power of two: 300 rows become 512. The coverage is filled up
    // to the same size, since the shadows make one pixel of each texel.
    BUILD_PICTURE picture = {
        static_cast<uint32_t>(m_width), std::bit_ceil(static_cast<uint32_t>(m_coverage.size() / m_width)), {}};
    m_coverage.resize(picture.width * picture.height);
    AddShadows(picture);
    BUILD_writeLevels(std::move(picture), out);
    return out.image();
}

/// Every texel becomes the mean of its row's or column's neighbours.
std::vector<uint8_t> blur(const std::vector<uint8_t>& values, int step, int reach)
{
    std::vector<uint8_t> result(values.size());
    const int size = static_cast<int>(values.size());
    // A step of 1 goes along the rows, a step of the width along the columns. Values too near to
    // either end stay 0, because their neighbours would lie outside the vector.
    for (int i = reach * step; i < size - reach * step; ++i) {
        int sum = 0;
        for (int neighbour = -reach; neighbour <= reach; ++neighbour)
            sum += values[i + neighbour * step];
        result[i] = static_cast<uint8_t>(sum / (2 * reach + 1));
    }
    return result;
}

/// Letters stay readable over a bright sky, because a little darkness surrounds them.
void FONT_PICTURE::AddShadows(BUILD_PICTURE& picture) const
{
    constexpr int STRENGTH = 3, DARKEST = 215;
    // Two passes in each direction spread the shadow by twice the reach, which is just the margin:
    // at a fineness of 4 the reach is 4 and the margin 8. A wider reach would run into neighbours.
    const int reach = std::max(1, SHADOW * m_fineness / 2);
    std::vector<uint8_t> shadow = m_coverage;
    for (const int step : {1, m_width, 1, m_width})
        shadow = blur(shadow, step, reach);
    for (size_t i = 0; i < m_coverage.size(); ++i) {
        // The shadow fills only what the letter leaves open, so the sum stays within a byte.
        // Beside a letter, a blurred 100 gives 300, limited to 215; under a full letter it gives
        // 0.
        const int letter = m_coverage[i], dark = std::min(shadow[i] * STRENGTH, DARKEST) * (255 - letter) / 255;
        const int alpha = letter + dark;
        // One colour must stand for white letter and black shadow together, so it is the letter's
        // part of the alpha: a letter of 128 with a shadow of 107 gives 138 at an alpha of 235.
        const auto brightness = static_cast<uint8_t>(alpha ? letter * 255 / alpha : 0);
        picture.pixels.insert(picture.pixels.end(), {brightness, brightness, brightness, static_cast<uint8_t>(alpha)});
    }
}

bool drawCharacters(BUILD_TYPEFACE& typeface, FONT_PICTURE& picture)
{
    for (const auto& [first, last] : CHARACTERS) {
        for (int code = first; code <= last; ++code) {
            const FT_GlyphSlot glyph = typeface.Draw(code);
            if (!glyph)
                return false;
            picture.Add(code, glyph, typeface.FindTop());
        }
    }
    return true;
}

}  // namespace

bool BUILD_isInFonts(char16_t letter)
{
    return std::ranges::any_of(CHARACTERS, [=](const auto& row) { return letter >= row.first && letter <= row.last; });
}

bool BUILD_font(const std::filesystem::path& source, std::string& image)
{
    std::string words, file;
    int height = 0, fineness = 1;
    if (!BUILD_readSource(source, words))
        return false;
    std::istringstream in(words);
    in >> file >> height;
    // The fineness may be left out and is 1 then. Only when something else than blanks follows the
    // height must it be a number.
    if (!(in >> std::ws).eof() && !(in >> fineness))
        return BUILD_fail("%s: what stands behind the height is no number.", source.c_str());
    if (height < 1 || height > MAX_HEIGHT)
        return BUILD_fail("%s: a height from 1 to %d must stand behind the font file.", source.c_str(), MAX_HEIGHT);
    // The test for less than 1 comes first, or a 0 would be divided by.
    if (fineness < 1 || height % fineness != 0)
        return BUILD_fail("%s: the last number must divide the height.", source.c_str());

    BUILD_TYPEFACE typeface(file, height);
    FONT_PICTURE picture(fineness);
    if (!typeface.IsOpen() || !drawCharacters(typeface, picture))
        return BUILD_fail("%s: %s is no font file of this machine.", source.c_str(), file.c_str());
    image = picture.MakeFile(height);
    return true;
}

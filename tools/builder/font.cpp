#include "tools/builder/font.h"

#include <algorithm>
#include <bit>
#include <sstream>

#include <ft2build.h>
#include FT_FREETYPE_H

#include "text/fontfile.h"
#include "tools/builder/bytewriter.h"
#include "tools/builder/report.h"
#include "tools/builder/source.h"
#include "tools/builder/texture.h"

namespace {

constexpr int WIDTH = 256, GAP = 2;
constexpr int MAX_HEIGHT = 100;  // Glyph records count in signed bytes.
constexpr struct { int first, last; } CHARACTERS[] = {{0x20, 0x7E}, {0xA1, 0xFF}};

/// The glyphs side by side, in as many rows as they need.
class FONT_PICTURE
{
public:
    void Add(int code, const FT_GlyphSlot slot, int ascender);
    std::string MakeFile(int height);

private:
    std::vector<FONT_GLYPH_RECORD> m_glyphs;
    std::vector<uint8_t> m_coverage;  ///< Of each texel, row by row.
    int m_x = 0, m_y = 0, m_rowHeight = 0;
};

void FONT_PICTURE::Add(int code, const FT_GlyphSlot slot, int ascender)
{
    const FT_Bitmap& bitmap = slot->bitmap;
    const int width = static_cast<int>(bitmap.width), height = static_cast<int>(bitmap.rows);
    if (m_x + width > WIDTH) {
        m_x = 0;
        m_y += m_rowHeight + GAP;
        m_rowHeight = 0;
    }
    m_rowHeight = std::max(m_rowHeight, height);
    m_coverage.resize((m_y + m_rowHeight) * WIDTH);
    for (int y = 0; y < height; ++y)
        std::copy_n(bitmap.buffer + y * bitmap.pitch, width, &m_coverage[(m_y + y) * WIDTH + m_x]);

    constexpr int DRAWN_GAP = 1;  // Text drawing adds it to every glyph.
    const int advance = static_cast<int>(slot->advance.x / 64) - DRAWN_GAP;
    m_glyphs.push_back({.code = static_cast<char16_t>(code),
                        .x = static_cast<uint16_t>(m_x),
                        .y = static_cast<uint16_t>(m_y),
                        .width = static_cast<uint8_t>(width),
                        .height = static_cast<uint8_t>(height),
                        .xOffset = static_cast<int8_t>(-slot->bitmap_left),
                        .yOffset = static_cast<int8_t>(slot->bitmap_top - ascender),
                        .advanceEdge = static_cast<int8_t>(advance - slot->bitmap_left)});
    m_x += width + GAP;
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

    BUILD_PICTURE picture = {WIDTH, std::bit_ceil(static_cast<uint32_t>(m_coverage.size() / WIDTH)), {}};
    m_coverage.resize(picture.width * picture.height);
    for (const uint8_t coverage : m_coverage)
        picture.pixels.insert(picture.pixels.end(), {0xFF, 0xFF, 0xFF, coverage});
    BUILD_writeLevels(std::move(picture), out);
    return out.image();
}

bool drawCharacters(FT_Face face, int height, FONT_PICTURE& picture)
{
    FT_Size_RequestRec size = {FT_SIZE_REQUEST_TYPE_REAL_DIM, 0, height * 64, 0, 0};
    if (FT_Request_Size(face, &size))
        return false;
    const int ascender = static_cast<int>(face->size->metrics.ascender / 64);
    for (const auto& [first, last] : CHARACTERS) {
        for (int code = first; code <= last; ++code) {
            if (FT_Load_Char(face, code, FT_LOAD_RENDER))
                return false;
            picture.Add(code, face->glyph, ascender);
        }
    }
    return true;
}

}  // namespace

bool BUILD_font(const std::filesystem::path& source, std::string& image)
{
    std::string words, file;
    int height = 0;
    if (!BUILD_readSource(source, words))
        return false;
    std::istringstream(words) >> file >> height;
    if (height < 1 || height > MAX_HEIGHT)
        return BUILD_fail("%s: a height from 1 to %d must stand behind the font file.", source.c_str(), MAX_HEIGHT);

    FT_Library library = nullptr;
    FT_Face face = nullptr;
    FONT_PICTURE picture;
    const bool isDrawn = !FT_Init_FreeType(&library) && !FT_New_Face(library, file.c_str(), 0, &face) &&
                         drawCharacters(face, height, picture);
    FT_Done_FreeType(library);
    if (!isDrawn)
        return BUILD_fail("%s: %s is no font file of this machine.", source.c_str(), file.c_str());
    image = picture.MakeFile(height);
    return true;
}

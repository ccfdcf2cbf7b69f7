/*
 * Draws single characters with FreeType at a given line height. `Draw` fills the one glyph slot of
 * the face, which `FindTop` then reads, so a character must be drawn first.
 */
#include "tools/builder/typeface.h"

#include <algorithm>

BUILD_TYPEFACE::BUILD_TYPEFACE(const std::string& file, int lineHeight)
{
    FT_Size_RequestRec size = {FT_SIZE_REQUEST_TYPE_REAL_DIM, 0, lineHeight * 64, 0, 0};
    m_isOpen = !FT_Init_FreeType(&m_library) && !FT_New_Face(m_library, file.c_str(), 0, &m_face) &&
               !FT_Request_Size(m_face, &size);
}

FT_GlyphSlot BUILD_TYPEFACE::Draw(int character)
{
    return FT_Load_Char(m_face, character, FT_LOAD_RENDER) ? nullptr : m_face->glyph;
}

int BUILD_TYPEFACE::FindTop() const
{
    // Both heights count up from the baseline: an ascender of 1280 / 64 = 20 and a top of 15 give
    // 5.
    return static_cast<int>(m_face->size->metrics.ascender / 64) - m_face->glyph->bitmap_top;
}

void BUILD_copyGlyph(const FT_GlyphSlot glyph, unsigned char* corner, int pitch)
{
    const FT_Bitmap& bitmap = glyph->bitmap;
    for (unsigned y = 0; y < bitmap.rows; ++y)
        std::copy_n(bitmap.buffer + static_cast<int>(y) * bitmap.pitch, bitmap.width,
                    corner + static_cast<int>(y) * pitch);
}

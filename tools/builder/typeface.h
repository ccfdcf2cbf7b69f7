/// Draws characters with a font file of this machine.
#pragma once
#include <string>

#include <ft2build.h>
#include FT_FREETYPE_H

class BUILD_TYPEFACE
{
public:
    BUILD_TYPEFACE(const std::string& file, int lineHeight);
    ~BUILD_TYPEFACE() { FT_Done_FreeType(m_library); }
    BUILD_TYPEFACE(const BUILD_TYPEFACE&) = delete;
    BUILD_TYPEFACE& operator=(const BUILD_TYPEFACE&) = delete;

    bool IsOpen() const { return m_isOpen; }
    FT_GlyphSlot Draw(int character);  ///< Null when the font cannot. Valid until the next call.
    int FindTop() const;               ///< Where the drawn character begins below the line's top.

private:
    FT_Library m_library = nullptr;
    FT_Face m_face = nullptr;
    bool m_isOpen;
};

/// Puts the drawn character into a picture of one byte a texel.
void BUILD_copyGlyph(const FT_GlyphSlot glyph, unsigned char* corner, int pitch);

/// What the files of the text drawing share.
#pragma once
#include <span>

#include "text/fonts.h"

using GLYPHS = std::span<const FONT_GLYPH* const>;

constexpr char16_t LINE_FEED = 10;

/// How far the pen moves.
inline float TEXT_getAdvance(const FONT* font, const FONT_GLYPH* glyph, float scale)
{
    return (glyph->isExtension ? font->height : glyph->advance) * scale + 1;
}

/// Cuts a text into lines, without what is not drawn at their ends. The width is 0 when only line feeds count; returns
/// how many lines there are.
uint32_t TEXT_splitLines(const FONT* font, GLYPHS glyphs, float width, float scale, std::span<GLYPHS> lines);

/// Font files: "WFFG", a header, the glyphs, and the picture that they lie in, as in texture files.
#pragma once
#include <cstdint>

constexpr uint32_t FONT_COUNT_OFFSET = 4, FONT_HEIGHT_OFFSET = 8, FONT_HEADER_SIZE = 32;

struct FONT_GLYPH_RECORD {
    char16_t code;
    uint16_t x, y;  ///< In the picture.
    uint8_t width, height;
    uint8_t unused;
    int8_t xOffset, yOffset;  ///< How far left of the pen and above the line's top it begins.
    int8_t advanceEdge;       ///< The next pen, from the glyph's left edge.
};
static_assert(sizeof(FONT_GLYPH_RECORD) == 12);

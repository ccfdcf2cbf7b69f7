/*
 * Looks up rows of one constant table, by the device's format or by a number that stands for the
 * row. Callers get pointers and references into the table itself, so these stay valid and can be
 * turned back into numbers.
 */
#include "formats.h"
#include <algorithm>
#include <iterator>

namespace direct3d {

static constexpr PICTURE_FORMAT FORMATS[] = {
    {D3DFMT_A8R8G8B8, GL_RGBA8,                         GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV, 1, 4,  true,  false},
    {D3DFMT_X8R8G8B8, GL_RGBA8,                         GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV, 1, 4,  false, false},
    {D3DFMT_R5G6B5,   GL_RGB565,                        GL_RGB,  GL_UNSIGNED_SHORT_5_6_5,     1, 2,  false, false},
    {D3DFMT_DXT1,     GL_COMPRESSED_RGBA_S3TC_DXT1_EXT, 0,       0,                           4, 8,  true,  false},
    {D3DFMT_DXT3,     GL_COMPRESSED_RGBA_S3TC_DXT3_EXT, 0,       0,                           4, 16, true,  false},
    {D3DFMT_DXT5,     GL_COMPRESSED_RGBA_S3TC_DXT5_EXT, 0,       0,                           4, 16, true,  false},
    {D3DFMT_D24S8,    GL_DEPTH24_STENCIL8,              0,       0,                           1, 4,  false, true},
    {D3DFMT_D16,      GL_DEPTH_COMPONENT16,             0,       0,                           1, 2,  false, true},
};

const PICTURE_FORMAT* findFormat(D3DFORMAT format)
{
    const auto* row = std::ranges::find(FORMATS, format, &PICTURE_FORMAT::format);
    return row == std::end(FORMATS) ? nullptr : row;
}

uint32_t getFormatNumber(const PICTURE_FORMAT& format)
{
    // The row's index plus one, so D3DFMT_R5G6B5 is 3. The argument must be a row of FORMATS
    // itself, as a copy has another address.
    return static_cast<uint32_t>(&format - FORMATS + 1);
}

const PICTURE_FORMAT& getFormat(uint32_t number)
{
    // With eight rows, 9 wraps to the first, and 0 underflows to 4294967295 and ends at the last.
    return FORMATS[(number - 1) % std::size(FORMATS)];
}

}  // namespace direct3d

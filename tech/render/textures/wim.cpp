/*
 * Turns the header of a picture into a Direct3D format and sizes, then fills single levels of a
 * locked device texture from the stored texels. Read has to succeed first, since it sets the
 * fields from which the other methods calculate. CountUnits gives what a device level needs,
 * StoredSize what the file holds of it. Where the file holds less, CopyLevel goes unit by unit and
 * FindUnit looks for a substitute in the larger levels.
 */
#include <algorithm>
#include <bit>
#include <cstring>

#include "base/debug/debug.h"
#include "render/textures/textures_local.h"

namespace {

constexpr uint8_t COMPRESSED = 0x80, ROUND_UP = 1;

struct WIM_FORMAT {
    uint32_t code;  ///< The type byte, or the four characters of a compressed format.
    D3DFORMAT format;
    uint32_t sizeModifier;
    uint32_t unitSize;
};
// The paletted format is listed although Read refuses it; it thus gets a message of its own and
// not the one for unknown types.
constexpr WIM_FORMAT FORMATS[] = {
    {2,          D3DFMT_P8,       1, 1},
    {3,          D3DFMT_R5G6B5,   2, 2},
    {10,         D3DFMT_A8R8G8B8, 4, 4},
    {7,          D3DFMT_A8R8G8B8, 4, 4},
    {0x44585431, D3DFMT_DXT1,     2, 8},
    {0x44585433, D3DFMT_DXT3,     1, 16},
    {0x44585435, D3DFMT_DXT5,     1, 16},
};

uint32_t shrink(uint32_t side, uint32_t level)
{
    // Shifting a 32-bit value by 32 or more is undefined, and the level byte allows up to 256
    // levels.
    return level < 32 ? side >> level : 0;
}

}  // namespace

bool WIM_IMAGE::Read(ByteReader in, const char* fileKind, const char* fileName)
{
    const auto type = in.read<uint8_t>();
    const auto flags = in.read<uint8_t>();
    imageWidth = in.read<uint16_t>();
    in.skip(4);
    imageHeight = in.read<uint16_t>();
    in.skip(8);
    levels = in.read<uint8_t>() + 1;
    in.skip(1);
    m_compressed = type & COMPRESSED;
    const uint32_t code = m_compressed ? in.read<uint32_t>() : type;

    const auto row = std::ranges::find(FORMATS, code, &WIM_FORMAT::code);
    // A header that is cut off passes here whatever its code, and fails at the last check with the
    // message about length. Until then row may be the end, so in.ok() must be tested before it is
    // used.
    if (!DEBUG_require(!in.ok() || row != std::end(FORMATS), "format",
                       "\n%s FILE ERROR: \"%s\"\n WIM image type 0x%02x is not supported yet!", fileKind, fileName,
                       type))
        return false;
    const bool hasPalette = in.ok() && row->format == D3DFMT_P8;
    if (!DEBUG_require(!hasPalette, "format!=D3DFMT_P8", "Paletted textures are not supported\n"))
        return false;

    uint64_t size = 0;
    if (in.ok()) {
        format = row->format;
        m_sizeModifier = row->sizeModifier;
        m_unitSize = row->unitSize;
        width = flags & ROUND_UP ? std::bit_ceil(imageWidth) : imageWidth;
        height = flags & ROUND_UP ? std::bit_ceil(imageHeight) : imageHeight;
        for (uint32_t level = 0; level < levels; ++level)
            size += StoredSize(level);
    }
    m_texels = in.take(size);
    return DEBUG_require(in.ok() && width && height, "size<=fileSize",
                         "\n%s FILE ERROR: \"%s\"\n The file is shorter than its picture!", fileKind, fileName);
}

WIM_IMAGE::GRID WIM_IMAGE::CountUnits(uint32_t level) const
{
    const uint32_t columns = std::max(shrink(width, level), 1u), rows = std::max(shrink(height, level), 1u);
    return m_compressed ? GRID{(columns + 3) / 4, (rows + 3) / 4} : GRID{columns, rows};
}

uint64_t WIM_IMAGE::StoredSize(uint32_t level) const
{
    // Sides can reach 65536 after rounding up, so the product needs 64 bits. Unlike in CountUnits
    // a side may fall to 0, and blocks are not rounded up: a DXT1 level of 2 x 2 stores 4 / 2 = 2
    // bytes, but needs a block of 8.
    const uint64_t texels = uint64_t{shrink(width, level)} * shrink(height, level);
    return m_compressed ? texels / m_sizeModifier : texels * m_sizeModifier;
}

const uint8_t* WIM_IMAGE::FindUnit(uint32_t level, uint32_t column, uint32_t row) const
{
    const GRID grid = CountUnits(level);
    const uint64_t offset =
        (uint64_t{std::min(row, grid.rows - 1)} * grid.columns + std::min(column, grid.columns - 1)) * m_unitSize;
    // An 8 x 8 DXT1 picture stores 32, 8, 2 and 0 bytes, so levels 2 and 3 both end at the one
    // block of level 1. Level 0 has nothing larger: null, which CopyLevel turns into zeros.
    if (offset + m_unitSize > StoredSize(level))
        return level ? FindUnit(level - 1, column * 2, row * 2) : nullptr;
    const uint8_t* texels = m_texels;
    for (uint32_t larger = 0; larger < level; ++larger)
        texels += StoredSize(larger);
    return texels + offset;
}

void WIM_IMAGE::CopyLevel(uint32_t level, const D3DLOCKED_RECT& destination) const
{
    const GRID grid = CountUnits(level);
    auto* line = static_cast<uint8_t*>(destination.pBits);
    for (uint32_t row = 0; row < grid.rows; ++row, line += destination.Pitch) {
        const uint64_t lineSize = uint64_t{grid.columns} * m_unitSize;
        if ((row + 1) * lineSize <= StoredSize(level)) {
            std::memcpy(line, FindUnit(level, 0, row), lineSize);
            continue;
        }
        for (uint32_t column = 0; column < grid.columns; ++column) {
            uint8_t* unit = line + column * m_unitSize;
            if (const uint8_t* source = FindUnit(level, column, row))
                std::memcpy(unit, source, m_unitSize);
            else
                std::memset(unit, 0, m_unitSize);
        }
    }
}

#pragma once

#include "base/files/bytereader.h"
#include "render/textures/textures.h"

/// A record of its own for the file of that name, with one of the known extensions; null when there is none, or when it
/// is damaged. The name is a tidied one.
VQ_Texture* VQ_TEXTURE_load(const char* tidyName);

/// A picture of a WIM or font file. Its levels lie one behind the other, the largest first, without padding: the smallest
/// may have no bytes at all, or less than a compressed block.
class WIM_IMAGE
{
public:
    /// False, with an assertion that names the file, for an unknown format or for less data than the sizes promise.
    bool Read(ByteReader in, const char* fileKind, const char* fileName);
    /// Writes a level of the device texture. What the file does not cover comes from the next larger level.
    void CopyLevel(uint32_t level, const D3DLOCKED_RECT& destination) const;

    D3DFORMAT format;
    uint32_t width, height;  ///< Of the device texture.
    uint32_t imageWidth, imageHeight;
    uint32_t levels;

private:
    /// A level in units: texels, or blocks of 4 x 4.
    struct GRID { uint32_t columns, rows; };

    GRID CountUnits(uint32_t level) const;
    uint64_t StoredSize(uint32_t level) const;
    const uint8_t* FindUnit(uint32_t level, uint32_t column, uint32_t row) const;

    bool m_compressed;
    uint32_t m_unitSize;
    uint32_t m_sizeModifier;  ///< Bytes per texel, or texels per byte.
    const uint8_t* m_texels;
};

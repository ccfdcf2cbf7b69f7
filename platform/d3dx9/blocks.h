/// The blocks of 4 x 4 pixels that make up DXT1, DXT3 and DXT5 pictures.
#pragma once
#include <d3d9.h>
#include <span>

namespace direct3d {

using BLOCK_PIXELS = std::span<D3DCOLOR, 16>;  ///< Row by row.

D3DCOLOR widen(WORD colour);  ///< R5G6B5 to A8R8G8B8.
void compressDxt5(std::span<const D3DCOLOR, 16> pixels, uint8_t block[16]);
/// `block` has 8 bytes for DXT1, else 16.
void decompressBlock(D3DFORMAT format, const uint8_t* block, BLOCK_PIXELS pixels);

struct BLOCK_PICTURE {
    UINT width, height;
    D3DCOLOR* pixels;  ///< Row by row.
};
/// A row of blocks is four rows of pixels, from `top` on. What reaches over the picture's edge is dropped.
void decompressBlockRow(D3DFORMAT format, const uint8_t* blocks, UINT top, const BLOCK_PICTURE& picture);

}  // namespace direct3d

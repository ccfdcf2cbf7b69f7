/// Picture files in memory: TGA and BMP.
#pragma once
#include <d3d9.h>
#include <span>
#include <vector>

namespace direct3d {

struct IMAGE {
    UINT width = 0, height = 0;
    std::vector<D3DCOLOR> pixels;  ///< Row by row from the top.
};

/// False when the file is neither, or damaged.
bool readImage(std::span<const uint8_t> file, IMAGE* image);
IMAGE halve(const IMAGE& image);  ///< The next smaller level: each pixel is the mean of those that it covers.

}  // namespace direct3d

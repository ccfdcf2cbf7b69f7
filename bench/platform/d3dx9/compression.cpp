// What loading a texture costs that is stored as pixels: 256 x 256 of them to DXT5.
#include <vector>

#include "bench/support/comparison.h"
#include "platform/d3dx9/blocks.h"

namespace {

constexpr int BLOCK_COUNT = 64 * 64;

/// Blocks of soft colours with some grain, as in a photograph.
std::vector<D3DCOLOR> makePixels()
{
    std::vector<D3DCOLOR> pixels;
    uint32_t grain = 1;
    for (int i = 0; i < BLOCK_COUNT * 16; ++i) {
        grain = grain * 1664525 + 1013904223;
        const int x = i / 16 % 64 * 4 + i % 4, y = i / 1024 * 4 + i / 4 % 4;
        const D3DCOLOR red = x / 2 + (grain >> 28), green = y / 2 + (grain >> 27), blue = (x + y) / 4 + (grain >> 29);
        pixels.push_back(static_cast<D3DCOLOR>(255 - x / 4) << 24 | red << 16 | green << 8 | blue);
    }
    return pixels;
}

void ours(benchmark::State& state)
{
    const std::vector<D3DCOLOR> pixels = makePixels();
    uint8_t block[16];
    for (auto _ : state) {
        for (int i = 0; i < BLOCK_COUNT; ++i) {
            direct3d::compressDxt5(std::span<const D3DCOLOR, 16>(&pixels[i * 16], 16), block);
            benchmark::DoNotOptimize(block);
        }
    }
}

}  // namespace

#if __has_include(<squish.h>)
#include <squish.h>
static void squishRangeFit(benchmark::State& state)
{
    const std::vector<D3DCOLOR> pixels = makePixels();
    uint8_t block[16];
    for (auto _ : state) {
        for (int i = 0; i < BLOCK_COUNT; ++i) {
            squish::Compress(reinterpret_cast<const squish::u8*>(&pixels[i * 16]), block,
                             squish::kDxt5 | squish::kColourRangeFit);
            benchmark::DoNotOptimize(block);
        }
    }
}
#endif

static const COMPARISON s_compression("compress 256 x 256 pixels", {
    {"the layer", ours},
#if __has_include(<squish.h>)
        {"squish", squishRangeFit},
#endif
});

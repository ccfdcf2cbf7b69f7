/*
 * Tests the reading of TGA and BMP files, the halving of pictures into smaller levels, and the
 * packing and unpacking of DXT blocks. Image files are put together in memory from a header and a
 * few named colours, so a case shows its bytes beside the pixels they must give. Compression is
 * judged by unpacking the block again and bounding the largest error, while blocks written by hand
 * pin the decoder to exact pixels.
 */
#include <algorithm>
#include <cmath>
#include <gtest/gtest.h>

#include "platform/d3dx9/blocks.h"
#include "platform/d3dx9/images.h"

using namespace direct3d;
using BYTES = std::vector<uint8_t>;

static BYTES join(std::initializer_list<BYTES> parts)
{
    BYTES whole;
    for (const BYTES& part : parts)
        whole.insert(whole.end(), part.begin(), part.end());
    return whole;
}

// Eighteen bytes of TGA header for three by two pixels, then two bytes of identification,
// announced by the leading 2, which a reader has to skip. In flags, 0x20 puts the first row at the
// top, 0x10 starts rows at the right, and the low four bits count the alpha bits.
static BYTES makeTgaHeader(uint8_t kind, uint8_t bits, uint8_t flags, uint8_t paletteLength = 0)
{
    return {2, paletteLength > 0, kind, 0, 0, paletteLength, 0, 24, 0, 0, 0, 0, 3, 0, 2, 0, bits, flags, 'i', 'd'};
}

// T differs in its four channels, 0x40, 0x10, 0x20 and 0x30, so a swapped order shows.
constexpr D3DCOLOR R = 0xFFFF0000, G = 0xFF00FF00, B = 0xFF0000FF, W = 0xFFFFFFFF, K = 0xFF000000, T = 0x40102030;

/// Each file holds the same picture of three by two pixels.
TEST(Images, EveryKindOfFile)
{
    // The files store blue first and alpha last, hence the reversed bytes.
    const BYTES r = {0, 0, 255}, g = {0, 255, 0}, b = {255, 0, 0}, w = {255, 255, 255}, k = {0, 0, 0};
    const BYTES opaque = {255}, t = {0x30, 0x20, 0x10, 0x40};
    // 78 is 54 bytes of header plus 24 of pixels: a row of nine bytes is padded to twelve, hence
    // the three zeros after each row in the BMP case.
    const BYTES bmpHeader = {'B', 'M', 78, 0, 0, 0, 0, 0,  0, 0, 54, 0, 0, 0, 40, 0, 0, 0, 3, 0, 0, 0, 2, 0, 0, 0, 1,
                             0,   24,  0,  0, 0, 0, 0, 24, 0, 0, 0,  0, 0, 0, 0,  0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0};
    // In the packed case, 0 announces one literal pixel and 0x83 four copies of the next, a run
    // that crosses from the first row into the second. The top bit of a 16-bit pixel counts only
    // where the flags announce alpha: 0x0000 is K without it and fully transparent with it.
    const struct {
        const char* what;
        BYTES file;
        std::vector<D3DCOLOR> pixels;
    } cases[] = {
        {"from the bottom", join({makeTgaHeader(2, 24, 0), w, k, b, r, g, b}), {R, G, B, W, K, B}},
        {"from the top", join({makeTgaHeader(2, 24, 0x20), r, g, b, w, k, b}), {R, G, B, W, K, B}},
        {"from the right", join({makeTgaHeader(2, 24, 0x30), b, g, r, b, k, w}), {R, G, B, W, K, B}},
        {"alpha", join({makeTgaHeader(2, 32, 0x28), r, opaque, t, t, t, t, b, opaque}), {R, T, T, T, T, B}},
        {"packed", join({makeTgaHeader(10, 32, 0x28), {0}, r, opaque, {0x83}, t, {0}, b, opaque}), {R, T, T, T, T, B}},
        {"grey", join({makeTgaHeader(3, 8, 0x20), {0, 255, 0, 255, 0, 255}}), {K, W, K, W, K, W}},
        {"palette", join({makeTgaHeader(1, 8, 0x20, 2), r, g, {0, 1, 0, 1, 1, 0}}), {R, G, R, G, G, R}},
        {"unused palette", join({makeTgaHeader(2, 24, 0x20, 1), w, r, g, b, w, k, b}), {R, G, B, W, K, B}},
        {"16 bits",
         join({makeTgaHeader(2, 16, 0x20), {0, 0x7C, 0xE0, 3, 31, 0, 0xFF, 0x7F, 0, 0, 31, 0x80}}),
         {R, G, B, W, K, B}},
        {"16 bits with alpha",
         join({makeTgaHeader(2, 16, 0x21), {0, 0xFC, 0, 0, 0, 0, 0xFF, 0xFF, 0, 0x80, 31, 0x80}}),
         {R, 0, 0, W, K, B}},
        {"BMP", join({bmpHeader, w, k, b, {0, 0, 0}, r, g, b, {0, 0, 0}}), {R, G, B, W, K, B}},
    };
    for (const auto& [what, file, pixels] : cases) {
        IMAGE image;
        ASSERT_TRUE(readImage(file, &image)) << what;
        EXPECT_EQ(image.width, 3u) << what;
        EXPECT_EQ(image.height, 2u) << what;
        EXPECT_EQ(image.pixels, pixels) << what;
        for (size_t size = 0; size < file.size() - 1; ++size) {
            const BYTES cut(file.begin(), file.begin() + size);  // Its own memory, so that a sanitizer sees the end.
            const bool isRead = readImage(cut, &image);
            // A BMP may still be read when cut, as its last three bytes only pad the row. The TGA
            // files must be refused at each of these lengths.
            EXPECT_TRUE(!isRead || what == std::string_view("BMP")) << what << " cut at " << size;
        }
    }
    // 16383 x 16383 pixels in 20 bytes.
    BYTES huge = makeTgaHeader(10, 32, 0);
    // Bytes 12 to 15 hold width and height, low byte first, and 0x3FFF is 16383.
    huge[12] = huge[14] = 0xFF;
    huge[13] = huge[15] = 0x3F;
    IMAGE image;
    EXPECT_FALSE(readImage(huge, &image));
    BYTES hugeBmp = join({bmpHeader, BYTES(10)});
    // These are the second bytes of width and height, which become 0x4E03 and 0x4E02, or 19971 x
    // 19970 pixels, with ten bytes to fill them.
    hugeBmp[19] = hugeBmp[23] = 0x4E;
    EXPECT_FALSE(readImage(hugeBmp, &image));
}

TEST(Images, SmallerLevelsAreMeans)
{
    // An odd last column is dropped: the blue of the one pixel left is (0 + 4 + 8 + 12) / 4 = 6,
    // and the zeros at the right do not thin its alpha.
    const IMAGE image = {3, 2, {0xFF000000, 0xFF000004, 0, 0xFF000008, 0xFF00000C, 0}};
    const IMAGE half = halve(image);
    EXPECT_EQ(half.width, 1u);
    EXPECT_EQ(half.height, 1u);
    EXPECT_EQ(half.pixels, std::vector<D3DCOLOR>{0xFF000006});
    // A side of one pixel stays one, so here the means are taken of two pixels instead of four:
    // (0x10 + 0x20) / 2 = 0x18.
    const IMAGE column = halve({1, 4, {0xFF000000, 0xFF000004, 0x10, 0x20}});
    EXPECT_EQ(column.pixels, (std::vector<D3DCOLOR>{0xFF000002, 0x00000018}));
}

// ---- Blocks ---------------------------------------------------------------------------------------------------------

/// The largest difference of a channel after compression.
static int compress(const D3DCOLOR (&pixels)[16])
{
    uint8_t block[16];
    D3DCOLOR result[16];
    compressDxt5(pixels, block);
    decompressBlock(D3DFMT_DXT5, block, result);
    int worst = 0;
    // Sixteen pixels of four channels: i / 4 is the pixel and i % 4 the channel, alpha included.
    for (int i = 0; i < 64; ++i) {
        const int shift = i % 4 * 8;
        worst = std::max(worst, std::abs(int(pixels[i / 4] >> shift & 255) - int(result[i / 4] >> shift & 255)));
    }
    return worst;
}

TEST(Blocks, CompressionKeepsTheColours)
{
    D3DCOLOR pixels[16];
    for (int value = 0; value < 256; ++value) {
        // The multiplication puts the value into all four channels. Red and blue are stored in
        // five bits, about 8 apart, so the nearest stored colour may miss by 4; staying within 2
        // takes two end colours with the wanted one mixed between them.
        std::ranges::fill(pixels, value * 0x01010101u);
        EXPECT_LE(compress(pixels), 2) << "one colour: " << value;
    }
    for (int i = 0; i < 16; ++i)
        pixels[i] = i % 2 ? 0xFFFFFFFF : 0x00FF0000;
    EXPECT_EQ(compress(pixels), 0) << "two colours that the format has";
    // Alpha climbs by 16 a pixel, red by 4, green by 2 and blue by 3. No channel spills into its
    // neighbour: red, for one, ends at 32 + 15 * 4 = 92.
    for (int i = 0; i < 16; ++i)
        pixels[i] = 0x10000000u * i + 0x203010 + 0x040203 * i;
    EXPECT_LE(compress(pixels), 19) << "a gradient of sixteen steps, for which there are four";
}

TEST(Blocks, DecompressionOfEachFormat)
{
    const uint8_t colours[] = {0x00, 0xF8, 0x1F, 0x00, 0b11100100, 0, 0, 0};  // Red, blue, and between them.
    // With the smaller end colour first, DXT1 has one mean and a transparent black in place of the
    // two mixtures by thirds. DXT3 pays no heed to the order.
    const uint8_t turned[] = {0x1F, 0x00, 0x00, 0xF8, 0b11100100, 0, 0, 0};
    // DXT3 alphas are four bits, low half first: 0xF0, 0x84 give 0, F, 4, 8. DXT5 has two ends and
    // three-bit indices. With 70 before 0 there are six steps between, so indices 2 and 3 give 70
    // * 6 / 7 = 60 and 70 * 5 / 7 = 50. With 0 before 50 there are four, index 2 giving 10, while
    // 6 and 7 mean 0 and 255.
    const struct { D3DFORMAT format; BYTES alphas; const uint8_t* colours; std::vector<D3DCOLOR> firstRow; } cases[] = {
        {D3DFMT_DXT1, {}, colours, {0xFFFF0000, 0xFF0000FF, 0xFFAA0055, 0xFF5500AA}},
        {D3DFMT_DXT1, {}, turned, {0xFF0000FF, 0xFFFF0000, 0xFF7F007F, 0x00000000}},
        {D3DFMT_DXT3, {0xF0, 0x84, 0, 0, 0, 0, 0, 0}, turned, {0x000000FF, 0xFFFF0000, 0x445500AA, 0x88AA0055}},
        {D3DFMT_DXT5, {70, 0, 0b10001000, 0b110, 0, 0, 0, 0}, colours,
         {0x46FF0000, 0x000000FF, 0x3CAA0055, 0x325500AA}},
        {D3DFMT_DXT5, {0, 50, 0b10111010, 0b1111, 0, 0, 0, 0}, colours,
         {0x0AFF0000, 0xFF0000FF, 0x00AA0055, 0xFF5500AA}},
    };
    for (const auto& [format, alphas, colourPart, firstRow] : cases) {
        BYTES block = alphas;
        block.insert(block.end(), colourPart, colourPart + 8);
        D3DCOLOR pixels[16];
        decompressBlock(format, block.data(), pixels);
        EXPECT_EQ(std::vector(pixels, pixels + 4), firstRow) << format;
    }
}

/*
 * Packs blocks of 4 by 4 pixels as DXT5 and unpacks DXT1, DXT3 and DXT5. For the colours, packing
 * finds the line through the pixels' main direction, rounds its ends to 16 bits, puts each pixel
 * on one of four steps and improves the ends while the error falls. Blocks whose ends round to the
 * same colour take them from tables built at first use. Alphas are packed on their own into the
 * first half of the block. Unpacking writes whole pixels from the colour half first, and the alpha
 * readers then replace the top byte, so that order matters.
 */
#include "blocks.h"
#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>

namespace direct3d {
namespace {

constexpr int COUNT = 16;

/// A colour of a block's end: 5, 6 and 5 bits.
WORD pack(int red, int green, int blue)
{
    return static_cast<WORD>(red << 11 | green << 5 | blue);
}
int widen5(int value)
{
    // The top bits are repeated at the bottom, so the range is filled evenly: 0 stays 0, 16
    // becomes 128 + 4 = 132 and 31 becomes 255.
    return value << 3 | value >> 2;
}
int widen6(int value)
{
    return value << 2 | value >> 4;
}

struct COLOUR {
    float channels[3];
};
COLOUR unpack(WORD colour)
{
    return {{static_cast<float>(widen5(colour >> 11)), static_cast<float>(widen6(colour >> 5 & 63)),
             static_cast<float>(widen5(colour & 31))}};
}

// ---- Compression ----------------------------------------------------------------------------------------------------
// The pixels' colours are put on a line, of which the block keeps the ends.

/// Four pixels are worked on at a time.
using FLOATS = float __attribute__((vector_size(16)));
using WHOLES = int __attribute__((vector_size(16)));
constexpr int GROUPS = COUNT / 4;
// Channels lie apart, so that one vector holds the same channel of four pixels. Pixel i is at [i /
// 4][i % 4], with values from 0 to 255.
struct PIXEL_SET {
    FLOATS channels[3][GROUPS];
};

struct LINE {
    // Step 0 is the first end and step 3 the second.
    WORD ends[2];
    FLOATS steps[GROUPS];  ///< Where each pixel lies on it: 0 to 3.
    float error;
};

float sum(const FLOATS& values)
{
    return values[0] + values[1] + values[2] + values[3];
}

FLOATS clamp(const FLOATS& values, float lowest, float highest)
{
    // The comparison and the choice work on each of the four values by itself; adding to an empty
    // vector spreads the limit over all four.
    const FLOATS raised = values > lowest ? values : FLOATS{} + lowest;
    return raised < highest ? raised : FLOATS{} + highest;
}

float dot(const COLOUR& a, const COLOUR& b)
{
    return a.channels[0] * b.channels[0] + a.channels[1] * b.channels[1] + a.channels[2] * b.channels[2];
}

/// Of each pixel in the group with the colour.
FLOATS dot(const PIXEL_SET& pixels, int group, const COLOUR& colour)
{
    return pixels.channels[0][group] * colour.channels[0] + pixels.channels[1][group] * colour.channels[1] +
           pixels.channels[2][group] * colour.channels[2];
}

// Clamps first, because ends computed by findLine and refine can lie outside 0 to 255. The half
// rounds to the nearest: 128 in five bits is 15.56 + 0.5, cut to 16.
WORD quantise(const COLOUR& colour)
{
    const auto round = [](float value, int highest) {
        return static_cast<int>(std::clamp(value, 0.0f, 255.0f) * static_cast<float>(highest) / 255 + 0.5f);
    };
    return pack(round(colour.channels[0], 31), round(colour.channels[1], 63), round(colour.channels[2], 31));
}

COLOUR findMean(const PIXEL_SET& pixels)
{
    COLOUR mean;
    for (int channel = 0; channel < 3; ++channel) {
        const FLOATS* const values = pixels.channels[channel];
        mean.channels[channel] = sum(values[0] + values[1] + values[2] + values[3]) / COUNT;
    }
    return mean;
}

/// The direction in which the colours differ most.
COLOUR findAxis(const PIXEL_SET& pixels, const COLOUR& mean)
{
    // The sums of products of the channels' distances from the mean. They are not divided by the
    // pixel count, since only the direction matters. The table is symmetric, so one half is
    // computed and the other copied.
    float spread[3][3];
    for (int row = 0; row < 3; ++row) {
        for (int column = row; column < 3; ++column) {
            FLOATS products = {};
            for (int group = 0; group < GROUPS; ++group)
                products += (pixels.channels[row][group] - mean.channels[row]) *
                            (pixels.channels[column][group] - mean.channels[column]);
            spread[row][column] = sum(products);
        }
    }
    spread[1][0] = spread[0][1];
    spread[2][0] = spread[0][2];
    spread[2][1] = spread[1][2];
    // Starts from the row of the channel that varies most, which is not zero unless all pixels are
    // equal.
    const int widest =
        spread[0][0] > spread[1][1] ? (spread[0][0] > spread[2][2] ? 0 : 2) : (spread[1][1] > spread[2][2] ? 1 : 2);
    COLOUR axis = {{spread[widest][0], spread[widest][1], spread[widest][2]}};
    // Multiplying by the table again and again turns the axis towards the direction of greatest
    // spread. Scaling by the largest component keeps the numbers from growing, and the lower bound
    // avoids a division by zero: for equal pixels the axis simply stays 0.
    for (int round = 0; round < 4; ++round) {
        const float scale = 1 / std::max({std::fabs(axis.channels[0]), std::fabs(axis.channels[1]),
                                          std::fabs(axis.channels[2]), 1e-6f});
        COLOUR next;
        for (int row = 0; row < 3; ++row)
            next.channels[row] = scale * (spread[row][0] * axis.channels[0] + spread[row][1] * axis.channels[1] +
                                          spread[row][2] * axis.channels[2]);
        axis = next;
    }
    return axis;
}

/// Puts each pixel on the nearest of the line's four colours.
LINE fit(const PIXEL_SET& pixels, WORD first, WORD last)
{
    LINE line = {.ends = {first, last}};
    const COLOUR from = unpack(first), to = unpack(last);
    COLOUR direction;
    for (int channel = 0; channel < 3; ++channel)
        direction.channels[channel] = to.channels[channel] - from.channels[channel];
    const float length = dot(direction, direction);
    // Scaled so that the first end falls on 0 and the last on 3. Equal ends have no direction, and
    // the scale 0 then puts all pixels on step 0.
    const float scale = length > 0 ? 3 / length : 0;
    // The half is there because the steps are cut to whole numbers below. Between black and white
    // a grey of 100 gives 1.18 + 0.5 = 1.68, so step 1, which shows 85.
    const float start = 0.5f - dot(from, direction) * scale;
    FLOATS errors = {};
    for (int group = 0; group < GROUPS; ++group) {
        const FLOATS places = clamp(start + scale * dot(pixels, group, direction), 0, 3);
        line.steps[group] = __builtin_convertvector(__builtin_convertvector(places, WHOLES), FLOATS);
        for (int channel = 0; channel < 3; ++channel) {
            const FLOATS shown = from.channels[channel] + direction.channels[channel] / 3 * line.steps[group];
            const FLOATS difference = shown - pixels.channels[channel][group];
            errors += difference * difference;
        }
    }
    line.error = sum(errors);
    return line;
}

/// The ends that suit the pixels best when each stays on its step (least squares).
LINE refine(const PIXEL_SET& pixels, const LINE& line)
{
    FLOATS firstSquares = {}, lastSquares = {}, products = {}, firstSums[3] = {}, lastSums[3] = {};
    for (int group = 0; group < GROUPS; ++group) {
        // The shares of the two ends in the pixel's colour: step 0 is all first, step 1 is two
        // thirds first and one third last.
        const FLOATS last = line.steps[group] / 3, first = 1 - last;
        firstSquares += first * first;
        lastSquares += last * last;
        products += first * last;
        for (int channel = 0; channel < 3; ++channel) {
            firstSums[channel] += first * pixels.channels[channel][group];
            lastSums[channel] += last * pixels.channels[channel][group];
        }
    }
    const float a = sum(firstSquares), b = sum(lastSquares), c = sum(products);
    const float determinant = a * b - c * c;
    // When all pixels share one step, there is no single best pair of ends. The line goes back
    // unchanged, and findLine stops because the error did not fall.
    if (determinant < 1e-3f)
        return line;
    COLOUR first, last;
    for (int channel = 0; channel < 3; ++channel) {
        const float firstSum = sum(firstSums[channel]), lastSum = sum(lastSums[channel]);
        first.channels[channel] = (firstSum * b - lastSum * c) / determinant;
        last.channels[channel] = (lastSum * a - firstSum * c) / determinant;
    }
    // Rounding moves the ends, so the steps and the error are worked out anew.
    return fit(pixels, quantise(first), quantise(last));
}

/// For each value of a channel the two ends whose first step comes closest to it: finer than the ends themselves.
using END_PAIRS = std::array<std::array<BYTE, 2>, 256>;
END_PAIRS findPairs(int count, int (*widen)(int))
{
    END_PAIRS pairs;
    for (int value = 0; value < 256; ++value) {
        // Larger than any distance that can occur, so each value gets a pair.
        int nearest = 1000;
        for (int first = 0; first < count; ++first) {
            for (int last = 0; last < count; ++last) {
                // The same sum as mix makes for two parts and one part, so the tables predict what
                // unpacking shows. In five bits the ends offer 0 and 8, but the pair 0 and 2 gives
                // (0 + 16) / 3 = 5.
                const int distance = std::abs((2 * widen(first) + widen(last)) / 3 - value);
                if (distance < nearest) {
                    nearest = distance;
                    pairs[value] = {static_cast<BYTE>(first), static_cast<BYTE>(last)};
                }
            }
        }
    }
    return pairs;
}

LINE describeEqualPixels(const COLOUR& colour)
{
    // Built once, at the first call, and kept; C++ makes other threads wait for that.
    static const END_PAIRS PAIRS5 = findPairs(32, widen5), PAIRS6 = findPairs(64, widen6);
    const auto find = [&](const END_PAIRS& pairs, int channel) {
        return pairs[static_cast<int>(colour.channels[channel] + 0.5f)];
    };
    const auto red = find(PAIRS5, 0), green = find(PAIRS6, 1), blue = find(PAIRS5, 2);
    // The ends may come out in either order. That is fine for DXT5, where the order of the colours
    // has no meaning.
    LINE line = {.ends = {pack(red[0], green[0], blue[0]), pack(red[1], green[1], blue[1])}};
    // Step 1 is the one for which findPairs chose the ends.
    std::ranges::fill(line.steps, FLOATS{1, 1, 1, 1});
    return line;
}

LINE findLine(const PIXEL_SET& pixels)
{
    const COLOUR mean = findMean(pixels), axis = findAxis(pixels, mean);
    const float length = dot(axis, axis);
    // The places are not divided by the axis's length yet; the lowest and highest are kept for
    // each lane and joined after the loop.
    FLOATS lows = dot(pixels, 0, axis), highs = lows;
    for (int group = 1; group < GROUPS; ++group) {
        const FLOATS places = dot(pixels, group, axis);
        lows = places < lows ? places : lows;
        highs = places > highs ? places : highs;
    }
    const float middle = dot(mean, axis);
    const float lowest = std::min({lows[0], lows[1], lows[2], lows[3]});
    const float highest = std::max({highs[0], highs[1], highs[2], highs[3]});
    COLOUR first = mean, last = mean;
    // Dividing by the squared length turns a distance along the axis into a multiple of it. With a
    // length of 0 both ends stay at the mean, and the test below catches them.
    for (int channel = 0; channel < 3 && length > 0; ++channel) {
        first.channels[channel] += axis.channels[channel] * (lowest - middle) / length;
        last.channels[channel] += axis.channels[channel] * (highest - middle) / length;
    }
    if (quantise(first) == quantise(last))
        return describeEqualPixels(mean);
    LINE best = fit(pixels, quantise(first), quantise(last));
    // At most two rounds, and a new line is kept only if its error is smaller, so refining cannot
    // make the block worse.
    for (int round = 0; round < 2; ++round) {
        const LINE next = refine(pixels, best);
        if (next.error >= best.error)
            break;
        best = next;
    }
    return best;
}

void writeColours(std::span<const D3DCOLOR, COUNT> pixels, uint8_t block[8])
{
    PIXEL_SET set;
    for (int i = 0; i < COUNT; ++i) {
        for (int channel = 0; channel < 3; ++channel)
            set.channels[channel][i / 4][i % 4] = static_cast<float>(pixels[i] >> (16 - 8 * channel) & 0xFF);
    }
    const LINE line = findLine(set);
    static constexpr DWORD CODES[] = {0, 2, 3, 1};  // The ends come first.
    DWORD codes = 0;
    for (int i = 0; i < COUNT; ++i)
        codes |= CODES[static_cast<int>(line.steps[i / 4][i % 4])] << 2 * i;
    // Copies the words as the machine holds them, lowest byte first, which is also the order in
    // the block. Pixel i has its code in bits 2 * i and up.
    std::memcpy(block, line.ends, 4);
    std::memcpy(block + 4, &codes, 4);
}

/// Eight steps from the highest to the lowest alpha.
void writeAlphas(std::span<const D3DCOLOR, COUNT> pixels, uint8_t block[8])
{
    int lowest = 255, highest = 0;
    for (const D3DCOLOR pixel : pixels) {
        lowest = std::min<int>(lowest, pixel >> 24);
        highest = std::max<int>(highest, pixel >> 24);
    }
    uint64_t codes = 0;
    // At least 1, so that equal alphas do not divide by zero; they all get step 0.
    const int range = std::max(highest - lowest, 1);
    for (int i = 0; i < COUNT; ++i) {
        // Half the range is added to round to the nearest step. With alphas from 0 to 255 a value
        // of 100 gives (155 * 7 + 127) / 255 = 4, hence code 5, which readAlphas turns into 109.
        const int step = ((highest - static_cast<int>(pixels[i] >> 24)) * 7 + range / 2) / range;
        const uint64_t code = step == 0 ? 0 : step == 7 ? 1 : step + 1;
        codes |= code << 3 * i;
    }
    // The highest alpha goes first, which tells the reader that there are seven steps. If both are
    // equal it assumes five, but code 0 still means the first alpha.
    const uint64_t packed = static_cast<uint64_t>(highest) | static_cast<uint64_t>(lowest) << 8 | codes << 16;
    std::memcpy(block, &packed, 8);
}

// ---- Decompression --------------------------------------------------------------------------------------------------

D3DCOLOR mix(D3DCOLOR a, D3DCOLOR b, int partsOfA, int partsOfB)
{
    D3DCOLOR result = 0xFF000000;
    for (int shift = 0; shift < 24; shift += 8)
        result |= ((a >> shift & 0xFF) * partsOfA + (b >> shift & 0xFF) * partsOfB) / (partsOfA + partsOfB) << shift;
    return result;
}

/// In DXT1 the order of the ends tells whether the last colour is a transparent one.
void readColours(const uint8_t block[8], bool mayBeTransparent, BLOCK_PIXELS pixels)
{
    WORD ends[2];
    DWORD codes;
    std::memcpy(ends, block, 4);
    std::memcpy(&codes, block + 4, 4);
    D3DCOLOR colours[4];
    for (int i = 0; i < 2; ++i)
        colours[i] = widen(ends[i]);
    // DXT1 with the first end not above the second has three colours: code 2 is the even mix and
    // code 3 is transparent black. The other formats pass false and have four colours in either
    // order.
    const bool isTransparent = mayBeTransparent && ends[0] <= ends[1];
    colours[2] = isTransparent ? mix(colours[0], colours[1], 1, 1) : mix(colours[0], colours[1], 2, 1);
    colours[3] = isTransparent ? 0 : mix(colours[0], colours[1], 1, 2);
    for (int i = 0; i < COUNT; ++i)
        pixels[i] = colours[codes >> 2 * i & 3];
}

void readAlphas(const uint8_t block[8], BLOCK_PIXELS pixels)
{
    uint64_t packed;
    std::memcpy(&packed, block, 8);
    const int first = packed & 0xFF, last = packed >> 8 & 0xFF;
    const int steps = first > last ? 7 : 5;
    // With five steps the loop fills places 2 to 5, and codes 6 and 7 keep the 0 and 255 set here.
    // With seven steps it overwrites those as well.
    int alphas[8] = {first, last, 0, 0, 0, 0, 0, 255};
    for (int i = 1; i < steps; ++i)
        alphas[i + 1] = (first * (steps - i) + last * i) / steps;
    for (int i = 0; i < COUNT; ++i)
        pixels[i] = (pixels[i] & 0xFFFFFF) | static_cast<D3DCOLOR>(alphas[packed >> (16 + 3 * i) & 7]) << 24;
}

void readPlainAlphas(const uint8_t block[8], BLOCK_PIXELS pixels)
{
    uint64_t packed;
    std::memcpy(&packed, block, 8);
    // Times 17 spreads four bits over eight: 15 becomes 255 and 8 becomes 136.
    for (int i = 0; i < COUNT; ++i)
        pixels[i] = (pixels[i] & 0xFFFFFF) | static_cast<D3DCOLOR>((packed >> 4 * i & 15) * 17) << 24;
}

}  // namespace

D3DCOLOR widen(WORD colour)
{
    return 0xFF000000 | widen5(colour >> 11) << 16 | widen6(colour >> 5 & 63) << 8 | widen5(colour & 31);
}

void compressDxt5(std::span<const D3DCOLOR, 16> pixels, uint8_t block[16])
{
    writeAlphas(pixels, block);
    writeColours(pixels, block + 8);
}

void decompressBlock(D3DFORMAT format, const uint8_t* block, BLOCK_PIXELS pixels)
{
    // A DXT1 block is 8 bytes of colours alone; in the others they follow 8 bytes of alphas.
    readColours(format == D3DFMT_DXT1 ? block : block + 8, format == D3DFMT_DXT1, pixels);
    if (format == D3DFMT_DXT3)
        readPlainAlphas(block, pixels);
    else if (format == D3DFMT_DXT5)
        readAlphas(block, pixels);
}

void decompressBlockRow(D3DFORMAT format, const uint8_t* block, UINT top, const BLOCK_PICTURE& picture)
{
    // Expects a block for each 4 pixels of width begun, one behind the other.
    for (UINT left = 0; left < picture.width; left += 4, block += format == D3DFMT_DXT1 ? 8 : 16) {
        D3DCOLOR pixels[16];
        decompressBlock(format, block, pixels);
        // Blocks at the right and bottom edges are cut to the picture: with a width of 10 the
        // third block starts at 8 and gives 2 pixels a row. The row's start is computed as size_t,
        // so it cannot overflow 32 bits where size_t is wider.
        for (UINT y = top; y < std::min(top + 4, picture.height); ++y)
            std::copy_n(&pixels[(y - top) * 4], std::min(4u, picture.width - left),
                        &picture.pixels[size_t{y} * picture.width + left]);
    }
}

}  // namespace direct3d

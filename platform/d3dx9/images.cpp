/*
 * Decodes TGA and BMP pictures held in memory into A8R8G8B8 pixels, and shrinks a picture to half
 * its size for the next mip level. The first two bytes decide which decoder gets the file. Each
 * decoder compares the size that the header claims with the size of the file before it takes
 * memory for the pixels. TGA data is consumed from the front by a reader that remembers whether
 * anything went wrong, so that one question at the end settles the result. BMP data goes through
 * SDL and is copied out row by row.
 */
#include "images.h"
#include <SDL.h>
#include <algorithm>
#include <cstring>

namespace direct3d {
namespace {

constexpr UINT LONGEST_SIDE = 16384;

// ---- TGA ------------------------------------------------------------------------------------------------------------

struct TGA_HEADER {
    uint8_t nameLength, hasPalette, kind;
    uint8_t paletteStart[2], paletteLength[2], paletteBits;
    uint8_t left[2], bottom[2], width[2], height[2], bits, flags;
};
// The header is copied from the file as it stands, so there must be no padding. That is why the
// numbers of 16 bits are pairs of bytes, put together by read16.
static_assert(sizeof(TGA_HEADER) == 18);

constexpr int TGA_PALETTE = 1, TGA_COLOUR = 2, TGA_GREY = 3, TGA_PACKED = 8;
constexpr int TGA_FROM_TOP = 0x20, TGA_FROM_RIGHT = 0x10, TGA_ALPHA_BITS = 0xF;

UINT read16(const uint8_t bytes[2])
{
    return bytes[0] | bytes[1] << 8;
}

/// Takes colours off the front of a file; what lies beyond its end is black.
class TGA_READER
{
public:
    // The palette lies before the pixels and is taken off here, so `data` must start right behind
    // the picture's name. m_hasAlpha has to be set by then, because palette entries of 16 bits
    // depend on it.
    TGA_READER(std::span<const uint8_t> data, const TGA_HEADER& header)
        : m_data(data), m_kind(header.kind & ~TGA_PACKED)
    {
        m_bits = header.bits;
        m_hasAlpha = header.flags & TGA_ALPHA_BITS;
        if (!header.hasPalette)
            return;  // Pictures in full colour may have one, too, and don't use it.
        // Pixel values count from the palette's start, so the entries before it are filled with 0.
        // With a start of 16 and a length of 240, the first colour in the file lands at index 16
        // of 256.
        m_palette.resize(read16(header.paletteStart));
        for (UINT i = 0; i < read16(header.paletteLength); ++i)
            m_palette.push_back(TakeColour(header.paletteBits));
    }
    bool IsGood() const { return m_isGood; }
    uint8_t TakeByte()
    {
        // Once false, it stays false, however many bytes are asked for afterwards.
        m_isGood &= !m_data.empty();
        if (m_data.empty())
            return 0;
        const uint8_t byte = m_data[0];
        m_data = m_data.subspan(1);
        return byte;
    }
    D3DCOLOR TakePixel()
    {
        if (m_kind == TGA_COLOUR)
            return TakeColour(m_bits);
        const uint8_t value = TakeByte();
        // The factor copies the grey value into red, green and blue: 0x80 becomes 0xFF808080.
        if (m_kind == TGA_GREY)
            return 0xFF000000 | value * 0x10101;
        // An index beyond the palette spoils the whole file, but still yields a colour, so the
        // caller can go on.
        m_isGood &= value < m_palette.size();
        return value < m_palette.size() ? m_palette[value] : 0;
    }

private:
    D3DCOLOR TakeColour(UINT bits)
    {
        if (bits <= 16)
            return TakeShortColour();
        // Declarators are evaluated from left to right, which keeps the bytes in file order. Calls
        // within one expression would have no fixed order.
        const D3DCOLOR blue = TakeByte(), green = TakeByte(), red = TakeByte();
        const D3DCOLOR alpha = bits == 32 ? TakeByte() : 0xFF;
        return alpha << 24 | red << 16 | green << 8 | blue;
    }
    /// Five bits each; the highest one is the alpha, if the file has any.
    D3DCOLOR TakeShortColour()
    {
        const UINT low = TakeByte(), colour = low | TakeByte() << 8;
        // Widens 5 bits to 8 so that both ends of the range are reached: 31 * 33 >> 2 is 255, and
        // 16 becomes 132.
        const auto widen = [=](int shift) { return (colour >> shift & 31) * 33 >> 2; };
        const D3DCOLOR alpha = m_hasAlpha && !(colour & 0x8000) ? 0 : 0xFF000000;
        return alpha | widen(10) << 16 | widen(5) << 8 | widen(0);
    }

    std::span<const uint8_t> m_data;
    const int m_kind;
    UINT m_bits;
    bool m_hasAlpha;
    std::vector<D3DCOLOR> m_palette;
    bool m_isGood = true;
};

bool isTgaUsable(const TGA_HEADER& header)
{
    // Packed and unpacked pictures of a kind share their rules, so the packed bit is taken off
    // first: 10 is checked as 2.
    const int kind = header.kind & ~TGA_PACKED;
    const auto isColourSize = [](int bits) { return bits == 15 || bits == 16 || bits == 24 || bits == 32; };
    const bool isColour = kind == TGA_COLOUR && isColourSize(header.bits);
    const bool isPalette = kind == TGA_PALETTE && header.bits == 8 && isColourSize(header.paletteBits);
    return isColour || isPalette || (kind == TGA_GREY && header.bits == 8);
}

/// Runs of equal pixels and runs of different ones take turns; the first byte says which, and how many.
void unpackTga(TGA_READER* reader, std::vector<D3DCOLOR>* pixels)
{
    // The size of `pixels` sets how much is unpacked, so it must be final before the call. A
    // spoiled reader ends the loop early.
    for (size_t i = 0; i < pixels->size() && reader->IsGood();) {
        const uint8_t run = reader->TakeByte();
        // The low seven bits hold the length less one: 0x83 stands for four equal pixels, 0x03 for
        // four different ones. A run that goes past the picture's end is cut there.
        const size_t end = std::min<size_t>(i + (run & 0x7F) + 1, pixels->size());
        if (run & 0x80) {
            std::fill(pixels->begin() + i, pixels->begin() + end, reader->TakePixel());
            i = end;
        }
        while (i < end)
            (*pixels)[i++] = reader->TakePixel();
    }
}

// Brings the rows into order from the top and the pixels from the left. In a picture of five rows,
// 0 and 1 change places with 4 and 3, and the middle one stays.
void turnTga(const TGA_HEADER& header, IMAGE* image)
{
    const auto row = [&](UINT y) { return image->pixels.begin() + size_t{y} * image->width; };
    for (UINT y = 0; y < image->height / 2 && !(header.flags & TGA_FROM_TOP); ++y)
        std::swap_ranges(row(y), row(y + 1), row(image->height - 1 - y));
    for (UINT y = 0; y < image->height && header.flags & TGA_FROM_RIGHT; ++y)
        std::reverse(row(y), row(y + 1));
}

bool readTga(std::span<const uint8_t> file, IMAGE* image)
{
    TGA_HEADER header;
    if (file.size() < sizeof header)
        return false;
    std::memcpy(&header, file.data(), sizeof header);
    image->width = read16(header.width);
    image->height = read16(header.height);
    // The name's length is checked here because the reader's data is cut off behind it further
    // down.
    if (!isTgaUsable(header) || file.size() < sizeof header + header.nameLength || !image->width || !image->height ||
        std::max(image->width, image->height) > LONGEST_SIDE)
        return false;
    // Packed data holds at most 128 pixels for two bytes: a small file cannot ask for a huge picture.
    const uint64_t count = uint64_t{image->width} * image->height;
    if (count > file.size() * (header.kind & TGA_PACKED ? 64 : 1))
        return false;
    image->pixels.resize(count);
    TGA_READER reader(file.subspan(sizeof header + header.nameLength), header);
    if (header.kind & TGA_PACKED)
        unpackTga(&reader, &image->pixels);
    else
        std::ranges::generate(image->pixels, [&] { return reader.TakePixel(); });
    turnTga(header, image);
    // On failure the image may already have its size and some of its pixels, so callers must go by
    // the result.
    return reader.IsGood();
}

// ---- BMP ------------------------------------------------------------------------------------------------------------

/// Whether the file can hold as many pixels as it claims, before memory is taken for them.
bool isBmpLargeEnough(std::span<const uint8_t> file)
{
    constexpr size_t HEADER_SIZE = 14, WIDTH = 18, HEIGHT = 22, BITS = 28, PACKING = 30, END = 34;
    constexpr uint64_t PIXELS_OF_A_BYTE = 128;  // when it is packed
    if (file.size() < END)
        return false;
    if (file[HEADER_SIZE] == 12)  // the first version, with numbers of 16 bits
        return uint64_t{read16(&file[WIDTH])} * read16(&file[WIDTH + 2]) * read16(&file[WIDTH + 6]) / 8 <= file.size();
    int32_t width, height;
    std::memcpy(&width, &file[WIDTH], sizeof width);
    std::memcpy(&height, &file[HEIGHT], sizeof height);
    // Heights may be negative, for rows that run from the top. Going to 64 bits before std::abs
    // matters for the lowest 32-bit number, which has no positive counterpart in 32 bits.
    const uint64_t pixels = static_cast<uint64_t>(std::abs(int64_t{width}) * std::abs(int64_t{height}));
    return pixels / 8 * read16(&file[BITS]) <= file.size() * (file[PACKING] ? PIXELS_OF_A_BYTE : 1);
}

bool readBmp(std::span<const uint8_t> file, IMAGE* image)
{
    if (!isBmpLargeEnough(file))
        return false;
    // The 1 makes SDL close the stream, whether loading succeeds or not.
    SDL_Surface* const read = SDL_LoadBMP_RW(SDL_RWFromConstMem(file.data(), static_cast<int>(file.size())), 1);
    SDL_Surface* const surface = read ? SDL_ConvertSurfaceFormat(read, SDL_PIXELFORMAT_ARGB8888, 0) : nullptr;
    // The conversion made a surface of its own, so the loaded one can go. SDL accepts null here.
    SDL_FreeSurface(read);
    if (!surface)
        return false;
    image->width = surface->w;
    image->height = surface->h;
    image->pixels.resize(size_t{image->width} * image->height);
    // A surface's rows may be padded, so each is found by the pitch and copied without the
    // padding.
    for (UINT y = 0; y < image->height; ++y)
        std::memcpy(&image->pixels[size_t{y} * image->width], static_cast<char*>(surface->pixels) + y * surface->pitch,
                    image->width * sizeof(D3DCOLOR));
    SDL_FreeSurface(surface);
    return true;
}

}  // namespace

bool readImage(std::span<const uint8_t> file, IMAGE* image)
{
    // TGA has no mark at its front, so whatever doesn't start with "BM" is tried as TGA.
    const bool isBmp = file.size() > 2 && file[0] == 'B' && file[1] == 'M';
    return isBmp ? readBmp(file, image) : readTga(file, image);
}

// Needs at least one pixel. A side of 1 stays 1, and the last column or row of an odd side is left
// out: a width of 5 gives 2 pixels, made from columns 0 to 3.
IMAGE halve(const IMAGE& image)
{
    IMAGE half = {std::max(image.width / 2, 1u), std::max(image.height / 2, 1u), {}};
    // Along a side of 1 the step is 0, so the same pixel counts twice instead of one outside being
    // read.
    const UINT stepX = image.width > 1 ? 1 : 0, stepY = image.height > 1 ? image.width : 0;
    for (UINT y = 0; y < half.height; ++y) {
        for (UINT x = 0; x < half.width; ++x) {
            // In a picture 4 pixels wide, x = 1 and y = 1 lead to index 10, and the mean covers
            // 10, 11, 14 and 15.
            const D3DCOLOR* const corner = &image.pixels[size_t{y} * 2 * stepY + x * 2 * stepX];
            D3DCOLOR mean = 0;
            for (int shift = 0; shift < 32; shift += 8) {
                const auto channel = [&](UINT offset) { return corner[offset] >> shift & 0xFF; };
                // Adding 2 rounds to the nearest: 1, 2, 2 and 2 give 9 / 4 = 2, not 1.
                mean |= (channel(0) + channel(stepX) + channel(stepY) + channel(stepX + stepY) + 2) / 4 << shift;
            }
            half.pixels.push_back(mean);
        }
    }
    return half;
}

}  // namespace direct3d

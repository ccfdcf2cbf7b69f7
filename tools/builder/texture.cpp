/*
 * Reads pictures into rows of four-byte pixels, from top to bottom and without gaps, and writes
 * them as textures or as a bitmap. Vector pictures are first drawn to PNG by another program, so
 * that one decoder serves both kinds. A texture gets a short header and then the picture at ever
 * smaller sizes from `BUILD_writeLevels`; the icon gets the full size alone.
 */
#include "tools/builder/texture.h"

#include <algorithm>
#include <bit>
#include <cstdio>
#include <cstdint>
#include <vector>

#include <png.h>

#include "tools/builder/bytewriter.h"
#include "tools/builder/report.h"
#include "tools/builder/source.h"

namespace {

constexpr uint32_t MAX_SIDE = 4096;
constexpr uint8_t TRUE_COLOUR = 10;  // Blue, green, red and alpha, a byte each.
constexpr size_t CHANNELS = 4;

/// One word for the shell, whatever is in it.
std::string quote(const std::string& text)
{
    std::string word = "'";
    // A quote ends the word, adds an escaped quote and opens the word again: it's becomes
    // 'it'\''s'.
    for (const char letter : text)
        word += letter == '\'' ? "'\\''" : std::string(1, letter);
    return word + "'";
}

/// As a PNG file. "night.svg#two" is the part of that name.
bool drawVectors(const std::string& source, std::string& file)
{
    // Looks behind the last slash, so a "#" in a folder's name counts for nothing. Without a
    // slash, `npos` + 1 starts the search at 0.
    const size_t part = source.find('#', source.rfind('/') + 1);
    const std::string option = part == std::string::npos ? "" : "-i " + quote(source.substr(part + 1)) + " ";
    const std::string command = "rsvg-convert " + option + quote(source.substr(0, part));
    FILE* drawing = popen(command.c_str(), "r");
    char bytes[4096];
    for (size_t size; drawing && (size = std::fread(bytes, 1, sizeof bytes, drawing)) > 0;)
        file.append(bytes, size);
    // The program may fail after it has written something, so its exit status decides and not the
    // bytes that came.
    return (drawing && pclose(drawing) == 0) || BUILD_fail("%s cannot be drawn.", source.c_str());
}

/// Half as wide and high; each pixel is the mean of four.
BUILD_PICTURE shrink(const BUILD_PICTURE& large)
{
    BUILD_PICTURE small = {large.width / 2, large.height / 2, {}};
    for (size_t y = 0; y < small.height; ++y)
        for (size_t x = 0; x < small.width * CHANNELS; ++x) {
            const size_t pitch = large.width * CHANNELS;
            // `x` counts bytes, not pixels: 6 is channel 2 of pixel 1, whose corner begins at byte
            // 8 of the large row, which gives byte 10. An odd last row or column is left out, as
            // the halves are rounded down.
            const uint8_t* corner = &large.pixels[y * 2 * pitch + x / CHANNELS * 2 * CHANNELS + x % CHANNELS];
            const int sum = corner[0] + corner[CHANNELS] + corner[pitch] + corner[pitch + CHANNELS];
            small.pixels.push_back(static_cast<uint8_t>((sum + 2) / 4));
        }
    return small;
}

}  // namespace

bool BUILD_readPicture(const std::filesystem::path& source, BUILD_PICTURE& picture)
{
    std::string file;
    // Asks for ".png" and not for ".svg", because the extension of "night.svg#two" is ".svg#two".
    if (!(source.extension() != ".png" ? drawVectors(source.string(), file) : BUILD_readSource(source, file)))
        return false;
    png_image png = {.version = PNG_IMAGE_VERSION};
    if (!png_image_begin_read_from_memory(&png, file.data(), file.size()))
        return BUILD_fail("%s is no PNG picture: %s.", source.c_str(), png.message);
    if (png.width > MAX_SIDE || png.height > MAX_SIDE) {
        png_image_free(&png);
        return BUILD_fail("%s is larger than %u x %u.", source.c_str(), MAX_SIDE, MAX_SIDE);
    }
    // Must follow the reading of the header, which sets the file's own format, and precede
    // `PNG_IMAGE_SIZE`, which counts the bytes by this one.
    png.format = PNG_FORMAT_BGRA;
    png.flags |= PNG_IMAGE_FLAG_16BIT_sRGB;  // else 16 bits count as linear light, and come out too light
    picture = {png.width, png.height, std::vector<uint8_t>(PNG_IMAGE_SIZE(png))};
    return png_image_finish_read(&png, nullptr, picture.pixels.data(), 0, nullptr) ||
           BUILD_fail("%s is damaged: %s.", source.c_str(), png.message);
}

void BUILD_writeLevels(BUILD_PICTURE picture, ByteWriter& out)
{
    // The shorter side is halved down to 1: 256 x 64 gives 7 levels, the last of 4 x 1, and the
    // header below stores 6. After the last level `shrink` returns an empty picture, which is not
    // written.
    const int levels = std::bit_width(std::min(picture.width, picture.height));
    out.write<uint8_t>(TRUE_COLOUR);
    out.write<uint8_t>(0);
    out.write<uint16_t>(picture.width);
    out.fill(4);
    out.write<uint16_t>(picture.height);
    out.fill(8);
    out.write<uint8_t>(levels - 1);
    out.write<uint8_t>(0);
    for (int level = 0; level < levels; ++level) {
        out.write({reinterpret_cast<const char*>(picture.pixels.data()), picture.pixels.size()});
        picture = shrink(picture);
    }
}

bool BUILD_texture(const std::filesystem::path& source, std::string& image)
{
    BUILD_PICTURE picture;
    if (!BUILD_readPicture(source, picture))
        return false;
    constexpr uint32_t FILE_HEADER = 16, TABLE_ROW = 8;
    ByteWriter out;
    out.write("WIMG");
    out.fill(4);
    out.write<uint32_t>(1);
    out.fill(4);
    out.write<uint32_t>(FILE_HEADER + TABLE_ROW);
    out.fill(4);
    BUILD_writeLevels(std::move(picture), out);
    image = out.image();
    return true;
}

/// A bitmap: its rows run from the lowest to the highest.
bool BUILD_icon(const std::filesystem::path& source, std::string& image)
{
    BUILD_PICTURE picture;
    if (!BUILD_readPicture(source, picture))
        return false;
    constexpr uint32_t FILE_HEADER = 14, PICTURE_HEADER = 40;
    const auto size = static_cast<uint32_t>(picture.pixels.size());
    ByteWriter out;
    out.write("BM");
    out.write<uint32_t>(FILE_HEADER + PICTURE_HEADER + size);
    out.write<uint32_t>(0);
    out.write<uint32_t>(FILE_HEADER + PICTURE_HEADER);
    out.write<uint32_t>(PICTURE_HEADER);
    out.write<uint32_t>(picture.width);
    out.write<uint32_t>(picture.height);
    out.write<uint16_t>(1);
    out.write<uint16_t>(8 * CHANNELS);
    // 30 of the 54 header bytes are written by now, so this adds 24.
    out.fill(FILE_HEADER + PICTURE_HEADER - out.size());
    // Bitmap rows must fill whole groups of four bytes; with four bytes a pixel they do so without
    // padding.
    const size_t pitch = picture.width * CHANNELS;
    for (size_t row = picture.height; row-- > 0;)
        out.write({reinterpret_cast<const char*>(&picture.pixels[row * pitch]), pitch});
    image = out.image();
    return true;
}

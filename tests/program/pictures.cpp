/*
 * Decodes PNG and BMP files into the same form, rows of red, green and blue bytes from the top, so
 * that pictures of either kind can be compared byte by byte. A picture that cannot be read keeps
 * an empty pixel list, and both comparisons test for that instead of catching an error. One
 * comparison averages the difference over the whole picture and allows a tolerance; the other is
 * exact and returns the smallest rectangle that holds what differs.
 */
#include "tests/program/pictures.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <vector>

#include <png.h>

#include "tests/support/read_file.h"

namespace {

struct PICTURE {
    int width = 0, height = 0;
    std::vector<uint8_t> pixels;  ///< Red, green and blue, row by row from the top.

    explicit PICTURE(const std::filesystem::path& file)
    {
        if (file.extension() == ".bmp")
            ReadBmp(file);
        else
            ReadPng(file);
    }

    void ReadPng(const std::filesystem::path& file)
    {
        // libpng refuses the structure unless its version is set.
        png_image png = {.version = PNG_IMAGE_VERSION};
        if (!png_image_begin_read_from_file(&png, file.c_str()))
            return;
        // Must come after the header is read, which fills in the file's own format, and before
        // PNG_IMAGE_SIZE, which depends on it. Three bytes for a pixel is what the comparisons
        // count on.
        png.format = PNG_FORMAT_RGB;
        pixels.resize(PNG_IMAGE_SIZE(png));
        png_image_finish_read(&png, nullptr, pixels.data(), 0, nullptr);
        width = static_cast<int>(png.width);
        height = static_cast<int>(png.height);
    }

    void ReadBmp(const std::filesystem::path& file)
    {
        // A file header of 14 bytes and an info header of 40; the width stands 4 bytes into the
        // second, at 18.
        constexpr size_t HEADER = 54, SIZES = 18;
        const std::string image = readFile(file);
        if (image.size() < HEADER)
            return;
        std::memcpy(&width, &image[SIZES], sizeof width);
        std::memcpy(&height, &image[SIZES + sizeof width], sizeof height);
        // BMP rows are padded to a multiple of four bytes: 3 pixels take 9 bytes and are stored in
        // 12.
        const size_t rowSize = (size_t{3} * width + 3) / 4 * 4;
        // Only uncompressed files with 24 bits per pixel have exactly this size. Others are left
        // without pixels.
        if (image.size() != HEADER + rowSize * height)
            return;
        // BMP stores the bottom row first and blue before red, so rows and channels are both read
        // backwards to match the PNG order.
        for (int row = height; row-- > 0;)
            for (int column = 0; column < width; ++column)
                for (const int channel : {2, 1, 0})
                    pixels.push_back(image[HEADER + row * rowSize + 3 * column + channel]);
    }
};

}  // namespace

testing::AssertionResult showsSame(const std::filesystem::path& file, const std::filesystem::path& reference,
                                   double tolerance)
{
    const PICTURE picture(file), wanted(reference);
    // Equal widths and equal byte counts imply equal heights.
    if (picture.pixels.empty() || picture.width != wanted.width || picture.pixels.size() != wanted.pixels.size())
        return testing::AssertionFailure() << file << " has another size than " << reference;
    double sum = 0;
    for (size_t i = 0; i < wanted.pixels.size(); ++i)
        sum += std::abs(picture.pixels[i] - wanted.pixels[i]);
    // The mean over all channel values: if a tenth of them are off by 15 and the rest agree, it is
    // 1.5 and just passes by default.
    const double difference = sum / static_cast<double>(wanted.pixels.size());
    if (difference <= tolerance)
        return testing::AssertionSuccess();
    return testing::AssertionFailure() << file << " differs from " << reference << " by " << difference;
}

PICTURE_AREA findDifference(const std::filesystem::path& fileA, const std::filesystem::path& fileB)
{
    const PICTURE a(fileA), b(fileB);
    // An unreadable first PNG has no size, so the area returned below would be empty and look like
    // "no difference". This expectation is what makes the test fail then.
    EXPECT_FALSE(a.pixels.empty()) << fileA;
    if (a.width != b.width || a.pixels.size() != b.pixels.size())
        return {0, 0, a.width, a.height};
    // Inside out at first, with left at the full width and right at 0, so it counts as empty until
    // a difference is found.
    PICTURE_AREA area = {a.width, a.height, 0, 0};
    for (size_t i = 0; i < a.pixels.size(); ++i) {
        if (a.pixels[i] == b.pixels[i])
            continue;
        // Three bytes make a pixel: with a width of 320, byte 1925 belongs to pixel 641, which is
        // x=1, y=2. The area then reaches to 2 and 3, as its right and bottom are exclusive.
        const int x = static_cast<int>(i / 3) % a.width, y = static_cast<int>(i / 3) / a.width;
        area = {std::min(area.left, x), std::min(area.top, y), std::max(area.right, x + 1),
                std::max(area.bottom, y + 1)};
    }
    return area;
}

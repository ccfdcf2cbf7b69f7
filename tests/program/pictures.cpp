#include "tests/program/pictures.h"

#include <cstdlib>
#include <vector>

#include <png.h>

namespace {

struct PICTURE {
    png_image png = {.version = PNG_IMAGE_VERSION};
    std::vector<uint8_t> pixels;

    explicit PICTURE(const std::filesystem::path& file)
    {
        if (!png_image_begin_read_from_file(&png, file.c_str()))
            return;
        png.format = PNG_FORMAT_RGB;
        pixels.resize(PNG_IMAGE_SIZE(png));
        png_image_finish_read(&png, nullptr, pixels.data(), 0, nullptr);
    }
};

}  // namespace

testing::AssertionResult showsSame(const std::filesystem::path& file, const std::filesystem::path& reference,
                                   double tolerance)
{
    const PICTURE picture(file), wanted(reference);
    if (picture.pixels.empty() || picture.png.width != wanted.png.width || picture.png.height != wanted.png.height)
        return testing::AssertionFailure() << file << " (" << picture.png.message << ") has another size than "
                                           << reference << " (" << wanted.png.message << ")";
    double sum = 0;
    for (size_t i = 0; i < wanted.pixels.size(); ++i)
        sum += std::abs(picture.pixels[i] - wanted.pixels[i]);
    const double difference = sum / static_cast<double>(wanted.pixels.size());
    if (difference <= tolerance)
        return testing::AssertionSuccess();
    return testing::AssertionFailure() << file << " differs from " << reference << " by " << difference;
}

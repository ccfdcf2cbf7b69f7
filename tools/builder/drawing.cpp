/*
 * Draws shaded triangles and lines into parts of one sheet and exchanges pictures with PNG files.
 * A view turns points into pixels of its own rectangle, fills the shape there, and hands each
 * pixel with its distance to the sheet. The sheet keeps the nearest, so shapes may come in any
 * order.
 */
#include "tools/builder/drawing.h"

#include <algorithm>
#include <cmath>

#include <png.h>

#include "tools/builder/report.h"

// ---- Pixels ---------------------------------------------------------------------------------------------------------

bool DRAWING_PICTURE::Read(const std::filesystem::path& file)
{
    png_image image = {.version = PNG_IMAGE_VERSION};
    if (!png_image_begin_read_from_file(&image, file.c_str()))
        return BUILD_fail("%s cannot be read: %s.", file.c_str(), image.message);
    // libpng converts to three bytes per pixel, whatever the file holds. The format must be set
    // before PNG_IMAGE_SIZE, which depends on it.
    image.format = PNG_FORMAT_RGB;
    width = static_cast<int>(image.width);
    height = static_cast<int>(image.height);
    rgb.resize(PNG_IMAGE_SIZE(image));
    return png_image_finish_read(&image, nullptr, rgb.data(), 0, nullptr) ||
           BUILD_fail("%s is damaged: %s.", file.c_str(), image.message);
}

bool DRAWING_PICTURE::Write(const std::filesystem::path& file) const
{
    png_image image = {.version = PNG_IMAGE_VERSION,
                       .width = static_cast<png_uint_32>(width),
                       .height = static_cast<png_uint_32>(height),
                       .format = PNG_FORMAT_RGB};
    return png_image_write_to_file(&image, file.c_str(), 0, rgb.data(), 0, nullptr) ||
           BUILD_fail("%s cannot be written: %s.", file.c_str(), image.message);
}

VEC3 DRAWING_PICTURE::Get(float u, float v) const
{
    // The upper limit keeps 1 inside the picture: with a width of 256 it gives column 255, not
    // 256. Coordinates outside take the colour of the border.
    const auto x = static_cast<size_t>(std::clamp(u, 0.0f, 0.9999f) * static_cast<float>(width));
    const auto y = static_cast<size_t>(std::clamp(v, 0.0f, 0.9999f) * static_cast<float>(height));
    const uint8_t* const pixel = &rgb[(y * width + x) * 3];
    return {float(pixel[0]), float(pixel[1]), float(pixel[2])};
}

DRAWING_SHEET::DRAWING_SHEET(int itsWidth, int itsHeight)
    : DRAWING_PICTURE{itsWidth, itsHeight, std::vector<uint8_t>(size_t(itsWidth) * itsHeight * 3, 232)},
      depth(size_t(itsWidth) * itsHeight, 1e9f)
{
}

// The place must lie on the sheet, as it is not checked here: the views clip to their own
// rectangle, which must therefore lie within the sheet. At equal distance the earlier colour
// stays.
void DRAWING_SHEET::Set(int x, int y, float distance, const VEC3& colour)
{
    const size_t place = size_t(y) * width + x;
    if (distance >= depth[place])
        return;
    depth[place] = distance;
    const float channels[] = {colour.x, colour.y, colour.z};
    for (int i = 0; i < 3; ++i)
        rgb[place * 3 + i] = static_cast<uint8_t>(std::clamp(channels[i], 0.0f, 255.0f));
}

// ---- Shapes ---------------------------------------------------------------------------------------------------------

VEC3 DRAWING_VIEW::Project(const VEC3& point) const
{
    // The view is parallel, but what lies a metre farther away appears 0.12 metres higher. The
    // centre comes to 91 % of the height: row 182 of 200. Rows count downwards, so height is
    // subtracted.
    constexpr float FROM_ABOVE = 0.12f, FLOOR = 0.91f;
    const VEC3 p = point - centre;
    const float across = side == LEFT ? p.y : side == BACK ? -p.x : p.x;
    const float away = side == LEFT ? -p.x : side == BACK ? -p.y : p.y;
    return {width / 2 + across * scale, height * FLOOR - (p.z + away * FROM_ABOVE) * scale, away};
}

void DRAWING_VIEW::DrawTriangle(const DRAWING_CORNER (&corners)[3], const DRAWING_PICTURE* texture,
                                const VEC3& colour) const
{
    const VEC3 a = Project(corners[0].point), b = Project(corners[1].point), c = Project(corners[2].point);
    // Twice the area, with a sign for the direction of the corners. The shares below are divided
    // by it, so both directions are drawn; a triangle seen from its edge has none and would divide
    // by zero.
    const float area = (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
    if (area == 0)
        return;
    const auto mix = [&](float DRAWING_CORNER::*value, const float(&shares)[3]) {
        return corners[0].*value * shares[0] + corners[1].*value * shares[1] + corners[2].*value * shares[2];
    };
    const int low = std::max(0, int(std::min({a.x, b.x, c.x}))),
              high = std::min(width - 1, int(std::max({a.x, b.x, c.x})) + 1);
    const int first = std::max(0, int(std::min({a.y, b.y, c.y}))),
              last = std::min(height - 1, int(std::max({a.y, b.y, c.y})) + 1);
    for (int y = first; y <= last; ++y) {
        for (int x = low; x <= high; ++x) {
            // The shares of the first two corners: u is 1 at a and 0 on the opposite side. A
            // negative share, or a sum above 1, means that the pixel lies outside.
            const float u = ((b.x - x) * (c.y - y) - (b.y - y) * (c.x - x)) / area;
            const float v = ((c.x - x) * (a.y - y) - (c.y - y) * (a.x - x)) / area;
            if (u < 0 || v < 0 || u + v > 1)
                continue;
            const float shares[] = {u, v, 1 - u - v};
            const VEC3 own =
                texture ? texture->Get(mix(&DRAWING_CORNER::u, shares), mix(&DRAWING_CORNER::v, shares)) : colour;
            sheet.Set(left + x, top + y, a.z * u + b.z * v + c.z * (1 - u - v),
                      own * mix(&DRAWING_CORNER::light, shares));
        }
    }
}

void DRAWING_VIEW::DrawLine(const VEC3& from, const VEC3& to, float thickness, const VEC3& colour) const
{
    const VEC3 a = Project(from), b = Project(to);
    // At least one step per pixel of the longer direction, so the line has no holes: 10 across and
    // 4 down take 11 steps. The added one also prevents a division by zero when both ends meet.
    const int steps = 1 + int(std::max(std::fabs(b.x - a.x), std::fabs(b.y - a.y)));
    const int half = int(thickness * scale / 2);
    for (int i = 0; i <= steps; ++i) {
        const VEC3 p = a + (b - a) * (float(i) / steps);
        for (int y = int(p.y) - half; y <= int(p.y) + half; ++y)
            for (int x = int(p.x) - half; x <= int(p.x) + half; ++x)
                if (x >= 0 && x < width && y >= 0 && y < height)
                    sheet.Set(left + x, top + y, p.z, colour);
    }
}

/*
 * Draws the scenes as grey PNG files, with several moments of one motion in each picture. Draw
 * steps a world to each listed moment and adds every body as a wire box; Box splits into Line, and
 * Line into Dot, which writes ink into a grid finer than the final picture. Save averages that
 * grid down to pixels, which smooths the lines. Ink runs from 0 for white to 1 for black.
 */
#include "scenes.h"
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <png.h>

#include "base/maths/angles.h"

namespace {

constexpr int SMOOTH = 3;  ///< Lines are drawn this much larger.

/// A picture of lines, seen from the side and a little from above.
class PICTURE
{
public:
    // m_ink is sized from m_width and m_height, so it must stay declared after them. It has nine
    // cells for each pixel: 4.5 m at 160 pixels per metre is 720 pixels, or 2160 cells across.
    PICTURE(const CVector3& corner, float width, float height, float pixelsPerMetre)
        : m_corner(corner),
          m_scale(pixelsPerMetre * SMOOTH),
          m_width(int(width * pixelsPerMetre)),
          m_height(int(height * pixelsPerMetre)),
          m_ink(size_t(m_width) * m_height * SMOOTH * SMOOTH)
    {
    }

    void Line(const CVector3& from, const CVector3& to, float ink)
    {
        const auto [x0, y0] = Place(from);
        const auto [x1, y1] = Place(to);
        const int steps = int(std::max(std::fabs(x1 - x0), std::fabs(y1 - y0))) + 1;
        for (int i = 0; i <= steps; i++) {
            const float t = float(i) / float(steps);
            Dot(int(x0 + (x1 - x0) * t), int(y0 + (y1 - y0) * t), ink);
        }
    }

    void Box(const POSE& pose, const CVector3& size, const CVector3& shift, float ink)
    {
        // The bits of i choose the sides: 1 for x, 2 for y and 4 for z. Corner 5 is thus at +x,
        // -y, +z.
        const auto corner = [&](int i) {
            const CVector3 local = {i & 1 ? size.x : -size.x, i & 2 ? size.y : -size.y, i & 4 ? size.z : -size.z};
            return pose.position + shift + ToWorld(pose.axes, local * 0.5f);
        };
        // Two corners share an edge when their numbers differ in one bit. Starting only where that
        // bit is clear draws each of the 12 edges once.
        for (int i = 0; i < 8; i++)
            for (int axis = 1; axis < 8; axis *= 2)
                if (!(i & axis))
                    Line(corner(i), corner(i | axis), ink);
    }

    void Save(const std::string& file) const
    {
        std::vector<uint8_t> pixels(size_t(m_width) * m_height);
        for (int i = 0; i < m_width * m_height; i++) {
            float sum = 0;
            // Sums the three by three cells of one pixel; j = 5 is the second row and third
            // column. If three of the nine cells have ink 1, the pixel becomes 255 - 85 = 170.
            for (int j = 0; j < SMOOTH * SMOOTH; j++)
                sum += m_ink[size_t(i / m_width * SMOOTH + j / SMOOTH) * m_width * SMOOTH + i % m_width * SMOOTH +
                             j % SMOOTH];
            pixels[i] = uint8_t(255 - 255 * sum / (SMOOTH * SMOOTH));
        }
        png_image image = {.version = PNG_IMAGE_VERSION,
                           .width = png_uint_32(m_width),
                           .height = png_uint_32(m_height),
                           .format = PNG_FORMAT_GRAY};
        // A failed write is reported with libpng's message, and the caller carries on with the
        // next picture.
        if (!png_image_write_to_file(&image, file.c_str(), 0, pixels.data(), 0, nullptr))
            std::printf("%s: %s\n", file.c_str(), image.message);
    }

private:
    struct PLACE {
        float x, y;
    };
    PLACE Place(const CVector3& point) const
    {
        const CVector3 p = point - m_corner;
        // Depth y shifts a point right by 0.4 and up by 0.25 of its length. Rows count downwards,
        // so the height is subtracted, and m_corner lands at the bottom left.
        return {(p.x + 0.4f * p.y) * m_scale, float(m_height * SMOOTH) - (p.z + 0.25f * p.y) * m_scale};
    }

    void Dot(int x, int y, float ink)
    {
        // Fills a block of three by three cells, so a line ends up about one pixel wide. Cells
        // outside the picture are skipped, which lets lines run past its edges.
        for (int i = 0; i < SMOOTH * SMOOTH; i++) {
            const int column = x + i % SMOOTH, row = y + i / SMOOTH;
            if (column >= 0 && row >= 0 && column < m_width * SMOOTH && row < m_height * SMOOTH) {
                float& place = m_ink[size_t(row) * m_width * SMOOTH + column];
                // Taking the maximum keeps crossing lines from adding up, so ink never exceeds the
                // darkest value drawn and Save stays within a byte.
                place = std::max(place, ink);
            }
        }
    }

    CVector3 m_corner;
    float m_scale;
    int m_width, m_height;
    std::vector<float> m_ink;
};

/// The same scene at several moments, each moved on a little and darker than the one before.
struct SHOW {
    const char* file;
    SCENE scene;
    std::vector<int> steps;
    // Added once more for each later moment. Left at zero, the moments are drawn over each other
    // in place.
    CVector3 shift;
    CVector3 corner;
    float width, height, pixelsPerMetre;
    std::vector<CVector3> lines;  ///< In pairs: what stands still.
};

void Draw(const SHOW& show, const std::string& folder)
{
    const std::unique_ptr<WORLD> world = MakeVelomatWorld(show.scene);
    PICTURE picture(show.corner, show.width, show.height, show.pixelsPerMetre);
    for (size_t i = 0; i < show.lines.size(); i += 2)
        picture.Line(show.lines[i], show.lines[i + 1], 0.4f);

    int step = 0;
    for (size_t i = 0; i < show.steps.size(); i++) {
        // The count carries on from one moment to the next, so the steps must be in ascending
        // order: the world cannot go back.
        for (; step < show.steps[i]; step++)
            world->Step();
        // The last moment gets full ink. With three moments the values are about 0.53, 0.77 and 1.
        const float ink = 0.3f + 0.7f * float(i + 1) / float(show.steps.size());
        for (size_t body = 0; body < show.scene.bodies.size(); body++)
            picture.Box(world->GetPose(int(body)), show.scene.bodies[body].size, show.shift * float(i), ink);
    }
    picture.Save(folder + "/" + show.file);
}

}  // namespace

void DrawScenes(const char* folder)
{
    // The tangent is the drop for each metre of x. The ground lines run from x -1 to 2 through the
    // origin, like the slope itself.
    const float slope = std::tan(35 * TO_RADIANS), gentle = std::tan(30 * TO_RADIANS);
    const SHOW shows[] = {
        {"stack.png",
         MakeStacks(1),
         {0, 200, 500},
         {1.5f, 0, 0},
         {-0.7f, 0, -0.2f},
         4.5f,
         3,
         160,
         {{-1, 0, 0}, {5, 0, 0}}},
        {"chain.png", MakeChain(), {0, 15, 30, 45, 60, 75, 90, 105, 120}, {}, {-2.2f, 0, -2.2f}, 4.5f, 2.5f, 200},
        {"flap.png", MakeFlap(), {0, 10, 20, 30, 40, 100, 200}, {}, {-0.3f, 0, -1.1f}, 1.7f, 1.4f, 400},
        {"slope30.png",
         MakeSlope(30),
         {0, 50, 100, 150},
         {},
         {-0.3f, 0, -1},
         1.6f,
         1.3f,
         300,
         {{-1, 0, gentle}, {2, 0, -2 * gentle}}},
        {"slope35.png",
         MakeSlope(35),
         {0, 50, 100, 150},
         {},
         {-0.3f, 0, -1},
         1.6f,
         1.3f,
         300,
         {{-1, 0, slope}, {2, 0, -2 * slope}}},
        {"ragdoll.png", MakeRagdoll(), {0, 20, 40, 60, 80, 100}, {1.4f, 0, 0}, {-1, 0, 3.6f}, 9, 7.4f, 110},
    };
    for (const SHOW& show : shows)
        Draw(show, folder);
}

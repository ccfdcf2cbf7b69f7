/*
 * Draws lines for debugging, in the world and on the screen, and the platform's filled rectangles.
 * Lines either go into one of three persistent batches, where they stay until VQ_PLOT_resetFrame,
 * or are drawn at once as a temporary batch. The batches, the plot colour and the depth test are
 * shared state in s_plot, which has no lock. VQ_PLOT_open must come before the persistent lines:
 * without a batch they are dropped. The depth test in force when a world line is added decides
 * which batch gets it.
 */
#include "render/debugdraw/plot.h"

#include <algorithm>
#include <span>

#include "base/debug/debug.h"
#include "base/startup/rendersystem.h"
#include "render/drawing/drawing.h"
#include "render/immediate/immediate.h"
#include "render/models/models.h"

namespace {

constexpr int32_t PRIORITY = 512;

/// Lines that stay until the reset.
struct PLOT_BATCH {
    VQ_IMMEDIATE_BATCH* batch;  ///< Null: draws nothing.
    // The lines added since the last reset, and the budget; each line takes two vertices of the
    // batch.
    uint32_t lineCount, maxLines;
};

struct VQ_PLOT_STATE {
    PLOT_BATCH lines2D, linesWithZ, linesNoZ;
    VEC4 colour;
    bool depthTest;
};
// Starts with white, no batches and the depth test off, so world lines go to linesNoZ until
// VQ_PLOT_depthTestOn is called.
constinit VQ_PLOT_STATE s_plot{.colour = {1, 1, 1, 1}};

PLOT_BATCH openBatch(uint32_t maxLines, bool screenSpace)
{
    // A budget of 0 is a way to turn this kind of line off: the empty record makes beginLines
    // refuse each request.
    if (!maxLines)
        return {};
    VQ_IMMEDIATE_BATCH* batch =
        VQ_IMMEDIATE_createPersistent(VQ_IMMEDIATE_LINE_LIST, screenSpace, maxLines * 2, 0, nullptr, PRIORITY, true, 0);
    if (!batch)
        return {};
    // Creating the batch also begins it, so it is ended here, still empty.
    VQ_IMMEDIATE_end();
    return {batch, 0, maxLines};
}

void closeBatch(PLOT_BATCH& lines)
{
    if (lines.batch)
        VQ_IMMEDIATE_deletePersistent(lines.batch);
    // Clearing the record turns later lines into no-ops and lets the batch be closed twice without
    // harm.
    lines = {};
}

void emptyBatch(PLOT_BATCH& lines)
{
    if (lines.batch) {
        // Begins with false, where beginLines passes true to add to what is there. Ending at once
        // with no points leaves the batch empty.
        VQ_IMMEDIATE_beginSwitch(lines.batch, false);
        VQ_IMMEDIATE_endSwitch();
    }
    lines.lineCount = 0;
}

PLOT_BATCH& getWorldBatch()
{
    return s_plot.depthTest ? s_plot.linesWithZ : s_plot.linesNoZ;
}

/// False when the lines do not fit: one less than the budget is the most. End with VQ_IMMEDIATE_endSwitch.
bool beginLines(PLOT_BATCH& lines, uint64_t count)
{
    // The sum is made in 64 bits, so a huge count cannot wrap round and pass. With a budget of 100
    // and 90 lines in use, 9 more fit and 10 are refused as a whole; no shape is drawn in part.
    // After false nothing was begun, so VQ_IMMEDIATE_endSwitch must not be called.
    if (!lines.batch || lines.lineCount + count >= lines.maxLines)
        return false;
    lines.lineCount += static_cast<uint32_t>(count);
    VQ_IMMEDIATE_beginSwitch(lines.batch, true);
    return true;
}

void addPoint(const VEC3& point, const VEC4& colour)
{
    VQ_IMMEDIATE_position(point.x, point.y, point.z);
    VQ_IMMEDIATE_colour(colour.x, colour.y, colour.z, colour.w);
}

/// Two points a line, in the plot colour.
void addPoints(std::span<const VEC3> points)
{
    for (const VEC3& point : points)
        addPoint(point, s_plot.colour);
}

void addLines(PLOT_BATCH& lines, std::span<const VEC3> points)
{
    // The points must come in pairs: 24 points of a box count as 12 lines. An odd one would be
    // added without being counted.
    if (!beginLines(lines, points.size() / 2))
        return;
    addPoints(points);
    VQ_IMMEDIATE_endSwitch();
}

void addLine(PLOT_BATCH& lines, const VEC3& a, const VEC4& colourA, const VEC3& b, const VEC4& colourB)
{
    if (!beginLines(lines, 1))
        return;
    addPoint(a, colourA);
    addPoint(b, colourB);
    VQ_IMMEDIATE_endSwitch();
}

void drawThisFrame(std::span<const VEC3> points)
{
    // Takes no part in the budgets, and the reset does not concern it. The depth test is set as a
    // render state here, whereas persistent lines choose between two batches.
    VQ_RS_reset();
    VQ_RS_setZTest(s_plot.depthTest);
    if (!VQ_IMMEDIATE_beginTemporary(VQ_IMMEDIATE_LINE_LIST, false, static_cast<uint32_t>(points.size()), 0, nullptr,
                                     PRIORITY, 0, nullptr, true))
        return;
    addPoints(points);
    VQ_IMMEDIATE_end();
}

constexpr VEC3 onScreen(const VEC2& point)
{
    // Points on the screen have no depth of their own; all get z = 1.
    return {point.x, point.y, 1};
}

// ---- Boxes ----------------------------------------------------------------------------------------------------------

struct BOX { VEC3 corners[8]; };
// Wraps the array because a function cannot return a bare one.
struct BOX_EDGES { VEC3 points[24]; };

// Pairs of corner indices: four edges round the near side (0 to 3), four round the far side (4 to
// 7), then four that join each corner to the one 4 further on. Corners from any source must follow
// this order.
constexpr uint8_t EDGES[24] = {0, 1, 1, 2, 2, 3, 3, 0, 4, 5, 5, 6, 6, 7, 7, 4, 0, 4, 1, 5, 2, 6, 3, 7};

BOX makeBox(const VEC3& a, const VEC3& b)
{
    // Sorting each axis by itself lets the caller give any two opposite corners. From (1, 0, 5)
    // and (0, 2, 3) come x 0 to 1, y 0 to 2 and z 3 to 5.
    const auto [left, right] = std::minmax(a.x, b.x);
    const auto [bottom, top] = std::minmax(a.y, b.y);
    const auto [near, far] = std::minmax(a.z, b.z);
    return {{{left, bottom, near}, {right, bottom, near}, {right, top, near}, {left, top, near},
             {left, bottom, far}, {right, bottom, far}, {right, top, far}, {left, top, far}}};
}

BOX_EDGES getEdges(const VEC3 (&corners)[8])
{
    BOX_EDGES edges;
    std::ranges::transform(EDGES, edges.points, [&](uint8_t corner) { return corners[corner]; });
    return edges;
}

}  // namespace

// ---- Life -----------------------------------------------------------------------------------------------------------

void VQ_PLOT_open(uint32_t lines2D, uint32_t linesWithZ, uint32_t linesNoZ)
{
    // The order matters. The 2D batch and linesNoZ are created while depth test and depth writes
    // are off, linesWithZ after both are on again. Nothing sets these states when lines are added
    // later.
    VQ_RS_reset();
    VQ_RS_zTestOff();
    VQ_RS_zWriteOff();
    s_plot.lines2D = openBatch(lines2D, true);
    s_plot.linesNoZ = openBatch(linesNoZ, false);
    VQ_RS_zTestOn();
    VQ_RS_zWriteOn();
    s_plot.linesWithZ = openBatch(linesWithZ, false);
}

void VQ_PLOT_resetFrame()
{
    // Gives each batch its full budget back as well.
    emptyBatch(s_plot.lines2D);
    emptyBatch(s_plot.linesWithZ);
    emptyBatch(s_plot.linesNoZ);
}

void VQ_PLOT_close()
{
    closeBatch(s_plot.lines2D);
    closeBatch(s_plot.linesWithZ);
    closeBatch(s_plot.linesNoZ);
}

void VQ_PLOT_setColour(float r, float g, float b)
{
    s_plot.colour = {r, g, b, 1};
}

void VQ_PLOT_depthTestOn()
{
    s_plot.depthTest = true;
}

void VQ_PLOT_depthTestOff()
{
    s_plot.depthTest = false;
}

// ---- In the world, until the reset ----------------------------------------------------------------------------------

void VQ_PLOT_line3D(const VEC3& a, const VEC4& colourA, const VEC3& b, const VEC4& colourB)
{
    addLine(getWorldBatch(), a, colourA, b, colourB);
}

void VQ_PLOT_lineColoured(const VEC3 (&segment)[2], const VEC4& colour)
{
    VQ_PLOT_line3D(segment[0], colour, segment[1], colour);
}

void VQ_PLOT_axes(const MTX& matrix, float length)
{
    constexpr VEC4 COLOURS[] = {{1, 0, 0, 1}, {0, 1, 0, 1}, {0, 0, 1, 1}};
    // The first three rows of the matrix are its axes, the fourth is its origin. A scale in the
    // matrix shows: an axis row of length 2 with `length` 3 draws a line of 6.
    const auto getRow = [&](int row) { return VEC3{matrix.m[row][0], matrix.m[row][1], matrix.m[row][2]}; };
    // Reserves three lines, one per colour, which must match the six points added below: red for
    // x, green for y, blue for z.
    if (!beginLines(getWorldBatch(), std::size(COLOURS)))
        return;
    const VEC3 origin = getRow(3);
    for (int axis = 0; axis < 3; ++axis) {
        addPoint(origin, COLOURS[axis]);
        addPoint(origin + getRow(axis) * length, COLOURS[axis]);
    }
    VQ_IMMEDIATE_endSwitch();
}

void VQ_PLOT_box(const VEC3& a, const VEC3& b, const MTX& matrix)
{
    // The box is built before the transform, and all eight corners are moved. Moving just a and b
    // would lose a rotation, as makeBox lines its box up with the axes.
    BOX box = makeBox(a, b);
    for (VEC3& corner : box.corners)
        VQ_transformPoint(&matrix, &corner, &corner);
    VQ_PLOT_boxCorners(box.corners);
}

void VQ_PLOT_boxCorners(const VEC3 (&corners)[8])
{
    addLines(getWorldBatch(), getEdges(corners).points);
}

void VQ_PLOT_sphereNumSegments(const VEC3& centre, uint32_t numSegments, float radius)
{
    // Zero segments would divide by zero below. The count is two lines for each cell of the grid:
    // 12 segments make 288 lines, so the budget must be above that.
    if (!DEBUG_require(numSegments > 0, "numSegments > 0",
                       "VQ_PLOT_sphereNumSegments(): Num segments has to be more than zero") ||
        !beginLines(getWorldBatch(), uint64_t{2} * numSegments * numSegments))
        return;
    const auto addSpherePoint = [&](uint32_t ring, uint32_t meridian) {
        // Rings cover half a turn from the bottom pole to the top, meridians a full turn. With 12
        // segments, ring 0 lies at y = -radius, ring 6 at the height of the centre and ring 12 at
        // y = +radius.
        const float height = static_cast<float>(ring) * MATH_PI / static_cast<float>(numSegments);
        const float around = static_cast<float>(meridian) * 2 * MATH_PI / static_cast<float>(numSegments);
        const VEC3 direction = {std::sin(height) * std::cos(around), -std::cos(height),
                                std::sin(height) * std::sin(around)};
        addPoint(centre + direction * radius, s_plot.colour);
    };
    // Each cell adds one line along its ring and one up to the next ring. The last meridian + 1 is
    // a full turn and so closes the ring; the last ring + 1 is the top pole. On ring 0 the lines
    // along the ring have no length.
    for (uint32_t ring = 0; ring < numSegments; ++ring) {
        for (uint32_t meridian = 0; meridian < numSegments; ++meridian) {
            addSpherePoint(ring, meridian);
            addSpherePoint(ring, meridian + 1);
            addSpherePoint(ring, meridian);
            addSpherePoint(ring + 1, meridian);
        }
    }
    VQ_IMMEDIATE_endSwitch();
}

void VQ_PLOT_sphereColoured(const VQ_SPHERE& sphere, float r, float g, float b, float)
{
    // The colour and the depth test stay changed for whatever is plotted next.
    VQ_PLOT_setColour(r, g, b);
    VQ_PLOT_depthTestOn();
    VQ_PLOT_sphereNumSegments(sphere.centre, 12, sphere.radius);
}

void VQ_PLOT_sphereColourVector(const VQ_SPHERE& sphere, const VEC3& colour)
{
    VQ_PLOT_sphereColoured(sphere, colour.x, colour.y, colour.z, 1);
}

// ---- On the screen --------------------------------------------------------------------------------------------------

void VQ_PLOT_line2D(const VEC2& a, const VEC2& b)
{
    VQ_PLOT_line2DColoured(a, s_plot.colour, b, s_plot.colour);
}

void VQ_PLOT_line2DColoured(const VEC2& a, const VEC4& colourA, const VEC2& b, const VEC4& colourB)
{
    addLine(s_plot.lines2D, onScreen(a), colourA, onScreen(b), colourB);
}

void VQ_PLOT_rect2D(const VEC2& a, const VEC2& b)
{
    // The corners go round the rectangle, not across it. Each one is then used twice, as the end
    // of one side and the start of the next, which makes four lines.
    const VEC3 corners[] = {onScreen(a), onScreen({a.x, b.y}), onScreen(b), onScreen({b.x, a.y})};
    addLines(s_plot.lines2D,
             {{corners[0], corners[1], corners[1], corners[2], corners[2], corners[3], corners[3], corners[0]}});
}

// ---- In the world, in this frame ------------------------------------------------------------------------------------

void VQ_PLOT_line(const VEC3& a, const VEC3& b)
{
    drawThisFrame({{a, b}});
}

void VQ_PLOT_cross(const VEC3& centre, float halfLength)
{
    const VEC3 x = {halfLength, 0, 0}, y = {0, halfLength, 0}, z = {0, 0, halfLength};
    drawThisFrame({{centre - x, centre + x, centre - y, centre + y, centre - z, centre + z}});
}

void VQ_PLOT_aabb(const VEC3& a, const VEC3& b)
{
    drawThisFrame(getEdges(makeBox(a, b).corners).points);
}

// ---- The platform's rectangles --------------------------------------------------------------------------------------

intptr_t VQ_CFG_debugRectangle(void* argument)
{
    constexpr float WIDTH = 640, HEIGHT = 480;
    const auto& rectangle = *static_cast<const RENDSYS_RECT_ARGUMENT*>(argument);
    // Turns pixels of a 640 by 480 screen into the range -1 to 1, with y pointing up. So x = 320
    // becomes 0, y = 0 becomes 1, and a width of 160 becomes 0.5.
    const float left = static_cast<float>(rectangle.x) * 2 / WIDTH - 1;
    const float top = 1 - static_cast<float>(rectangle.y) * 2 / HEIGHT;
    const float right = left + static_cast<float>(rectangle.width) * 2 / WIDTH;
    const float bottom = top - static_cast<float>(rectangle.height) * 2 / HEIGHT;

    VQ_RS_reset();
    VQ_RS_setBlendMode(VQ_BLEND_ALPHA);
    VQ_RS_zTestOff();
    VQ_RS_zWriteOff();
    if (!VQ_IMMEDIATE_beginTemporary(VQ_IMMEDIATE_TRIANGLE_STRIP, true, 4, 0, nullptr, 0, 0, nullptr, true))
        return 1;
    // Zigzag order, as a triangle strip needs: the two triangles share the edge from top right to
    // bottom left.
    const float corners[][2] = {{left, top}, {right, top}, {left, bottom}, {right, bottom}};
    // Swaps the lowest byte with the third and keeps the other two: 0x80112233 becomes 0x80332211.
    const uint32_t colour = rectangle.colour, red = colour & 0xFF, blue = colour >> 16 & 0xFF;
    for (const auto& [x, y] : corners) {
        VQ_IMMEDIATE_positionXY(x, y);
        VQ_IMMEDIATE_colourPacked((colour & 0xFF00FF00) | red << 16 | blue);
    }
    VQ_IMMEDIATE_end();
    // The result is 1 whether or not the rectangle could be drawn.
    return 1;
}

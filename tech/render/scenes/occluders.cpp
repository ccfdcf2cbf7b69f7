/*
 * Finds large flat rectangles in a scene that hide what is behind them, and tests spheres and
 * boxes against the space they hide from a camera. VQ_SM_findOccluders runs when an octree is
 * loaded: it sorts the axis-aligned triangles of solid batches into walls, and each WALL searches
 * its plane for covered rectangles. For a camera, VQ_HIDDEN_SPACES::Add picks the occluders that
 * look largest and makes five planes of each. Hide then tells whether a single such space holds
 * the sphere or box completely.
 */
#include "render/scenes/occluders.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>

#include "render/batches/triangles.h"
#include "render/cameras/cameras.h"
#include "render/materials/materials.h"
#include "render/models/models.h"
#include "render/state/renderstate.h"

namespace {

// x and y are repeated so that axis + 1 and axis + 2 need no wrapping: for z they give x and y.
// The order is cyclic, which makeOccluder needs for the direction of its corners.
constexpr float VEC3::*AXIS[] = {&VEC3::x, &VEC3::y, &VEC3::z, &VEC3::x, &VEC3::y};

bool isSolid(const VQ_PBATCH& batch)
{
    return VQ_MATERIAL_isSolid(batch.material) && !batch.badPasses && batch.material->passes[0]->cullMode != VQ_CULL_CCW;
}

// ---- Rectangles of a scene ------------------------------------------------------------------------------------------

constexpr float SMALLEST = 1.5f;  // square metres

/// On a plane across an axis: along the next axis, and along the one after it.
using POINT = std::array<float, 2>;
using TRIANGLE = std::array<POINT, 3>;

/// Lines through all corners divide a plane into fields. Some of these, in both directions.
struct RANGE {
    // The end is not included. Field i lies between the lines i and i + 1.
    size_t first, end;
    bool operator==(const RANGE&) const = default;
};
using FIELDS = std::array<RANGE, 2>;

/// All that lies on one plane and is seen from the same side.
class WALL
{
public:
    struct RECTANGLE {
        POINT low, high;
        float GetArea() const { return (high[0] - low[0]) * (high[1] - low[1]); }
    };
    void Add(const TRIANGLE& triangle) { m_triangles.push_back(triangle); }
    std::vector<RECTANGLE> FindRectangles();  ///< The large ones that are wholly covered.

private:
    void FindLines(int direction);
    RANGE FindFields(const TRIANGLE& triangle, int direction) const;
    void Cover(const TRIANGLE& triangle);
    bool AreCovered(const FIELDS& fields) const;
    FIELDS Grow(FIELDS fields, int direction) const;
    RECTANGLE GetRectangle(const FIELDS& fields) const;
    void Take(const FIELDS& fields, std::vector<RECTANGLE>& rectangles);

    // There is one field fewer than lines. Without triangles there would be no lines and the count
    // would wrap, but addTriangles makes a wall only to add to it.
    size_t GetCount(int direction) const { return m_lines[direction].size() - 1; }
    uint8_t& GetField(size_t column, size_t row) { return m_covered[row * GetCount(0) + column]; }

    std::vector<TRIANGLE> m_triangles;
    std::vector<float> m_lines[2];
    std::vector<uint8_t> m_covered;  ///< For each field, a bit for each of its probes that lies in a triangle.
};

/// No corner lies in a field, so whatever leaves a part of it open leaves one of these, too.
constexpr POINT PROBES[] = {{0.5f, 0.5f}, {0.01f, 0.01f}, {0.99f, 0.01f}, {0.01f, 0.99f}, {0.99f, 0.99f}};
// Five probes make COVERED 0x1F, which leaves the top bit free for TAKEN.
constexpr uint8_t COVERED = (1 << std::size(PROBES)) - 1, TAKEN = 0x80;

void WALL::FindLines(int direction)
{
    constexpr float NEAREST = 0.001f;
    std::vector<float>& lines = m_lines[direction];
    for (const TRIANGLE& triangle : m_triangles)
        for (const POINT& corner : triangle)
            lines.push_back(corner[direction]);
    std::ranges::sort(lines);
    // Corners less than NEAREST apart share a line, or rounding would leave slivers of fields
    // between triangles that meet.
    const auto isSame = [](float a, float b) { return b - a < NEAREST; };
    lines.erase(std::ranges::unique(lines, isSame).begin(), lines.end());
}

/// Those that it may touch.
RANGE WALL::FindFields(const TRIANGLE& triangle, int direction) const
{
    const auto& [a, b, c] = triangle;
    const auto [low, high] = std::minmax({a[direction], b[direction], c[direction]});
    const auto count = [&](float place) -> size_t {
        // Counts the lines up to a place. With lines at 0, 1, 2 and 5, a triangle from 1 to 2 gets
        // first 2 - 1 = 1 and end 3: fields 1 and 2, though it merely touches the latter.
        return std::ranges::upper_bound(m_lines[direction], place) - m_lines[direction].begin();
    };
    return {std::max<size_t>(count(low), 1) - 1, std::min(count(high), GetCount(direction))};
}

bool isInside(const TRIANGLE& triangle, const POINT& point)
{
    constexpr float HAIR = 0.001f;
    int left = 0, right = 0;
    for (int i = 0; i < 3; ++i) {
        const POINT &a = triangle[i], &b = triangle[(i + 1) % 3], side = {b[0] - a[0], b[1] - a[1]};
        const float area = side[0] * (point[1] - a[1]) - side[1] * (point[0] - a[0]);
        const float hair = HAIR * std::hypot(side[0], side[1]);
        // The area is the side's length times the point's distance from it, so hair stands for the
        // same distance whatever the length. Winding does not matter: a point is outside only if
        // it is clearly left of one side and clearly right of another.
        left += area > hair;
        right += area < -hair;
    }
    return !left || !right;
}

void WALL::Cover(const TRIANGLE& triangle)
{
    const RANGE columns = FindFields(triangle, 0), rows = FindFields(triangle, 1);
    // Bits collect over all triangles, so a field cut by a diagonal is filled by two of them, each
    // taking some of the probes.
    for (size_t row = rows.first; row < rows.end; ++row)
        for (size_t column = columns.first; column < columns.end; ++column)
            for (size_t i = 0; i < std::size(PROBES); ++i)
                if (!(GetField(column, row) & 1 << i) &&
                    isInside(triangle, {std::lerp(m_lines[0][column], m_lines[0][column + 1], PROBES[i][0]),
                                        std::lerp(m_lines[1][row], m_lines[1][row + 1], PROBES[i][1])}))
                    GetField(column, row) |= 1 << i;
}

bool WALL::AreCovered(const FIELDS& fields) const
{
    const auto& [columns, rows] = fields;
    // TAKEN is masked out, so a rectangle may run over the fields of an earlier one.
    for (size_t row = rows.first; row < rows.end; ++row)
        for (size_t column = columns.first; column < columns.end; ++column)
            if ((m_covered[row * GetCount(0) + column] & COVERED) != COVERED)
                return false;
    return true;
}

/// To both sides, as far as the wall goes.
FIELDS WALL::Grow(FIELDS fields, int direction) const
{
    auto& [first, end] = fields[direction];
    const auto isCovered = [&](size_t line) {
        FIELDS next = fields;
        next[direction] = {line, line + 1};
        return AreCovered(next);
    };
    while (first > 0 && isCovered(first - 1))
        --first;
    while (end < GetCount(direction) && isCovered(end))
        ++end;
    return fields;
}

WALL::RECTANGLE WALL::GetRectangle(const FIELDS& fields) const
{
    const auto& [columns, rows] = fields;
    return {{m_lines[0][columns.first], m_lines[1][rows.first]}, {m_lines[0][columns.end], m_lines[1][rows.end]}};
}

void WALL::Take(const FIELDS& fields, std::vector<RECTANGLE>& rectangles)
{
    const auto& [columns, rows] = fields;
    // Marked even if the rectangle turns out too small, or the search would start from these
    // fields again.
    for (size_t row = rows.first; row < rows.end; ++row)
        for (size_t column = columns.first; column < columns.end; ++column)
            GetField(column, row) |= TAKEN;
    if (const RECTANGLE rectangle = GetRectangle(fields); rectangle.GetArea() >= SMALLEST)
        rectangles.push_back(rectangle);
}

/// Each covered field lies in one that is as wide as it can be, and in one that is as high. Over a door they overlap.
std::vector<WALL::RECTANGLE> WALL::FindRectangles()
{
    constexpr size_t MOST = 1 << 20;  // a ground of so many pieces hides little, and takes long
    std::vector<RECTANGLE> rectangles;
    FindLines(0);
    FindLines(1);
    // The first test takes the wall's whole extent, as no rectangle in it can be larger.
    if (GetRectangle({{{0, GetCount(0)}, {0, GetCount(1)}}}).GetArea() < SMALLEST || GetCount(0) * GetCount(1) > MOST)
        return rectangles;
    m_covered.assign(GetCount(0) * GetCount(1), 0);
    for (const TRIANGLE& triangle : m_triangles)
        Cover(triangle);
    for (size_t row = 0; row < GetCount(1); ++row) {
        for (size_t column = 0; column < GetCount(0); ++column) {
            if (GetField(column, row) != COVERED)
                continue;
            // Take a wall 5 wide and 3 high, with a door from 2 to 3 that is 2 high. From the
            // lower left field both ways give the pier of 2 by 3, then the right pier follows, and
            // the field over the door gives the strip of 5 by 1.
            const FIELDS field = {{{column, column + 1}, {row, row + 1}}};
            const FIELDS wide = Grow(Grow(field, 0), 1), high = Grow(Grow(field, 1), 0);
            Take(wide, rectangles);
            if (high != wide)
                Take(high, rectangles);
        }
    }
    return rectangles;
}

/// Where a wall stands, and from where it is seen.
struct SIDE {
    int axis;
    bool isHigh;  ///< Seen from where the axis points to.
    float place;
    auto operator<=>(const SIDE&) const = default;
};

void addTriangles(const VQ_PBATCH& batch, std::map<SIDE, WALL>& walls)
{
    const VQ_TRIANGLES triangles(batch);
    for (uint32_t i = 0; i < triangles.GetCount(); ++i) {
        const auto& [a, b, c] = triangles.Get(i).corners;
        const VEC3 normal = cross(b - a, c - a);
        for (int axis = 0; axis < 3; ++axis) {
            const auto across = AXIS[axis], u = AXIS[axis + 1], v = AXIS[axis + 2];
            // The coordinates must match exactly, so slanted triangles are left out. isnormal
            // drops those without area, whose normal has no usable sign.
            if (a.*across == b.*across && b.*across == c.*across && std::isnormal(normal.*across))
                walls[{axis, normal.*across > 0, a.*across}].Add({{{a.*u, a.*v}, {b.*u, b.*v}, {c.*u, c.*v}}});
        }
    }
}

VQ_OCCLUDER makeOccluder(const SIDE& side, const WALL::RECTANGLE& rectangle)
{
    const auto& [low, high] = rectangle;
    const auto place = [&](float u, float v) {
        VEC3 corner;
        corner.*AXIS[side.axis] = side.place;
        corner.*AXIS[side.axis + 1] = u;
        corner.*AXIS[side.axis + 2] = v;
        return corner;
    };
    VQ_OCCLUDER occluder = {
        .corners = {place(low[0], low[1]), place(high[0], low[1]), place(high[0], high[1]), place(low[0], high[1])},
        .normal = {},
        .area = rectangle.GetArea()};
    occluder.normal.*AXIS[side.axis] = side.isHigh ? 1.0f : -1.0f;
    // The corners must turn the same way about the normal on both sides, as makeSpace gets the
    // direction of its planes from their order.
    if (!side.isHigh)
        std::ranges::reverse(occluder.corners);
    return occluder;
}

// ---- What they hide -------------------------------------------------------------------------------------------------

bool isInView(const VQ_OCCLUDER& occluder, const VQ_Camera& camera)
{
    // A bit is left only if all four corners lie outside the same side of the view. A rectangle
    // whose corners are outside different sides counts as in view, since its middle may show.
    uint32_t common = VQ_SIDES_OF_VIEW;
    for (const VEC3& corner : occluder.corners)
        common &= VQ_FRUSTUM_outcode(&camera, &corner);
    return !common;
}

VEC4 makePlane(const VEC3& normal, const VEC3& point)
{
    constexpr float HAIR = 0.01f;  // so that a wall does not hide itself, nor what touches its edge in the picture
    return {normal.x, normal.y, normal.z, HAIR - dot(normal, point)};
}

VQ_HIDDEN_SPACE makeSpace(const VQ_OCCLUDER& occluder, const VEC3& eye, float size)
{
    // The first plane is the wall itself, the other four go through the eye and one edge each. The
    // hidden space is on their negative side.
    VQ_HIDDEN_SPACE space = {size, {makePlane(occluder.normal, occluder.corners[0])}};
    for (int i = 0; i < 4; ++i) {
        VEC3 normal = cross(occluder.corners[i] - eye, occluder.corners[(i + 1) % 4] - eye);
        // Unit length is needed because HAIR and the radius in Hide are compared as distances.
        VEC3_normalise(&normal, &normal);
        space.planes[i + 1] = makePlane(normal, eye);
    }
    return space;
}

}  // namespace

std::vector<VQ_OCCLUDER> VQ_SM_findOccluders(const VQ_MODEL& scene)
{
    std::map<SIDE, WALL> walls;
    for (const VQ_OBJECT* object : scene.getObjects())
        for (const VQ_PBATCH& batch : std::span(object->batches, object->batchCount))
            if (isSolid(batch))
                addTriangles(batch, walls);
    std::vector<VQ_OCCLUDER> occluders;
    for (auto& [side, wall] : walls)
        for (const WALL::RECTANGLE& rectangle : wall.FindRectangles())
            occluders.push_back(makeOccluder(side, rectangle));
    return occluders;
}

void VQ_HIDDEN_SPACES::Add(std::span<const VQ_OCCLUDER> occluders, const VQ_Camera& camera)
{
    constexpr float LEAST = 0.02f;
    const VEC3 eye = MTX_getRow(camera.matrix, 3);
    for (const VQ_OCCLUDER& occluder : occluders) {
        const float distance = dot(occluder.normal, eye - occluder.corners[0]);
        if (distance <= 2 * camera.nearClip)
            continue;  // behind it, or so near that a part may be cut off
        // About 1 for a square that is as wide as it is far away.
        const VEC3 middle = (occluder.corners[0] + occluder.corners[2]) * 0.5f;
        // This is the area times the cosine of the viewing angle over the distance squared. A wall
        // of 2 by 2 seen straight on from 10 away gives 4 * 10 / 1000 = 0.04 and is kept; from 20
        // it gives 0.01 and is dropped.
        const float size = occluder.area * distance / std::pow(VEC3_distanceSq(&middle, &eye), 1.5f);
        if (size < LEAST || !isInView(occluder, camera))
            continue;
        // Once all places are filled, the smallest space gives way, but only to a larger one.
        VQ_HIDDEN_SPACE* const place =
            count < std::size(spaces) ? &spaces[count++] : std::ranges::min_element(spaces, {}, &VQ_HIDDEN_SPACE::size);
        if (place->size < size)
            *place = makeSpace(occluder, eye, size);
    }
}

bool VQ_HIDDEN_SPACES::Hide(const VEC3& centre, float radius) const
{
    // All planes must belong to the same space, so an object half behind each of two adjoining
    // walls counts as visible. A centre 3 behind a wall gives -2.99 for its plane, which is enough
    // for a radius of 2 but not of 3.
    return std::ranges::any_of(std::span(spaces, count), [&](const VQ_HIDDEN_SPACE& space) {
        return std::ranges::all_of(space.planes, [&](const VEC4& plane) {
            return dot({plane.x, plane.y, plane.z}, centre) + plane.w <= -radius;
        });
    });
}

bool VQ_HIDDEN_SPACES::Hide(const VEC3 (&corners)[8]) const
{
    // The space is convex, so if it holds the eight corners it holds the whole box between them.
    return std::ranges::any_of(std::span(spaces, count), [&](const VQ_HIDDEN_SPACE& space) {
        return std::ranges::all_of(space.planes, [&](const VEC4& plane) {
            return std::ranges::all_of(corners, [&](const VEC3& corner) {
                return dot({plane.x, plane.y, plane.z}, corner) + plane.w <= 0;
            });
        });
    });
}

/*
 * Makes a simpler surface for collisions out of a model's meshes. Each object falls into parts of
 * connected triangles: a part made of rectangles along the axes becomes panels, another small or
 * long one keeps its triangles, and the rest become prisms or are left out. Panels are gathered
 * from all objects before hidden pieces are cut away and the remainder is split into triangles
 * anew. Triangles must keep their order up to readPanels, which takes them in pairs. Once GRID has
 * snapped the panels, their coordinates are compared exactly.
 */
#include "tools/builder/surface.h"

#include <algorithm>
#include <array>
#include <cfloat>
#include <map>
#include <numeric>
#include <tuple>

#include "base/containers/hashname.h"
#include "velomat/collision/geometry.h"

namespace {

/// Coordinates that are nearer to each other are meant to be one.
constexpr float SAME = 1e-3f;

struct SPAN {
    float low, high;
};

/// A rectangle along the axes: a part of a wall or a floor, or the side of a block.
struct PANEL {
    int axis;         ///< Of its normal.
    float direction;  ///< 1 or -1: where its front is.
    float place;      ///< On that axis.
    SPAN sides[2];    ///< On the next two axes.
    uint16_t material;

    // The normal of a floor lies on axis 2, z, so side 0 is x and side 1 is y.
    int GetAxis(int side) const { return side ? Next(Next(axis)) : Next(axis); }
};

struct SOLID {
    SPAN sides[3];
};

/// Triangles that hang together.
struct PART {
    std::vector<SURFACE_TRIANGLE> triangles;

    MODEL_BOX GetBox() const
    {
        // Starts at a corner, because a box that starts at 0 would stretch to the origin. A part
        // must have a triangle; findParts makes no empty ones.
        MODEL_BOX box = {triangles[0].corners[0], triangles[0].corners[0]};
        for (const SURFACE_TRIANGLE& triangle : triangles)
            for (const VEC3& corner : triangle.corners)
                box.Add({corner, corner});
        return box;
    }
};

// Names are compared by their hashes. The result is the place in the list, or UINT16_MAX for a
// name that is not in it.
uint16_t findMaterial(std::span<const std::string> materials, const std::string& name)
{
    const auto isMeant = [&](const std::string& known) { return HASHNAME(known.c_str()) == HASHNAME(name.c_str()); };
    const auto material = std::ranges::find_if(materials, isMeant);
    return material == materials.end() ? UINT16_MAX : static_cast<uint16_t>(material - materials.begin());
}

// ---- Parts ----------------------------------------------------------------------------------------------------------

std::vector<SURFACE_TRIANGLE> listTriangles(const MODEL_OBJECT& object, std::span<const std::string> materials)
{
    std::vector<SURFACE_TRIANGLE> triangles;
    for (const MODEL_BATCH& batch : object.batches) {
        const uint16_t material = findMaterial(materials, batch.material);
        const auto getCorner = [&](size_t i) { return batch.vertices[batch.indices[i]].position; };
        for (size_t i = 0; i < batch.indices.size(); i += 3) {
            const SURFACE_TRIANGLE triangle = {{getCorner(i), getCorner(i + 1), getCorner(i + 2)}, material};
            const auto& [a, b, c] = triangle.corners;
            const VEC3 normal = cross(b - a, c - a);
            // A triangle without area has no normal, which later steps need.
            if (dot(normal, normal) > 0)
                triangles.push_back(triangle);
        }
    }
    return triangles;
}

std::vector<PART> findParts(const std::vector<SURFACE_TRIANGLE>& triangles)
{
    // Each triangle points to another one of its part, or to itself if it leads. findLeader
    // follows these links and shortens them on the way.
    std::vector<size_t> leaders(triangles.size());
    std::iota(leaders.begin(), leaders.end(), size_t{0});
    const auto findLeader = [&](size_t triangle) {
        while (leaders[triangle] != triangle)
            triangle = leaders[triangle] = leaders[leaders[triangle]];
        return triangle;
    };
    // The first triangle that was seen at each corner. Corners must match exactly: pieces that
    // merely come close stay separate parts.
    std::map<std::tuple<float, float, float>, size_t> atCorner;
    // The leader of a triangle is hung under the leader of the one that had the corner first. If 0
    // and 1 share nothing but 2 touches both, 2 is hung under 0 and then 0 under 1, so 1 leads all
    // three.
    for (size_t i = 0; i < triangles.size(); ++i)
        for (const VEC3& corner : triangles[i].corners)
            leaders[findLeader(i)] = findLeader(atCorner.try_emplace({corner.x, corner.y, corner.z}, i).first->second);

    std::map<size_t, PART> parts;
    // Triangles keep their order within a part, so the two halves of a face stay side by side for
    // readPanels.
    for (size_t i = 0; i < triangles.size(); ++i)
        parts[findLeader(i)].triangles.push_back(triangles[i]);
    std::vector<PART> list;
    for (auto& [leader, part] : parts)
        list.push_back(std::move(part));
    return list;
}

/// Nets, sails and leaves are often seen from both sides, and have no inside that could push people out: each side of
/// such a sheet moves a little outwards, unless one walks on it. Where it ends, one side folds back into the other.
void thickenSheets(PART& part)
{
    constexpr float HALF = 0.05f, FOLDED = -0.99f, FLOOR = 0.7071f;
    constexpr float BELOW_FLOOR = 0.2f;  // the dead would sink into a thinner one
    const auto getNormal = [](const SURFACE_TRIANGLE& triangle) {
        const auto& [a, b, c] = triangle.corners;
        return Unit(cross(b - a, c - a));
    };
    const auto getEdge = [](const VEC3& a, const VEC3& b) { return std::array{a.x, a.y, a.z, b.x, b.y, b.z}; };
    // Complete before the first triangle moves, because edges are looked up by their exact
    // coordinates.
    std::multimap<std::array<float, 6>, VEC3> normals;  // by the edges of their triangles
    for (const SURFACE_TRIANGLE& triangle : part.triangles)
        for (const int i : {0, 1, 2})
            normals.emplace(getEdge(triangle.corners[i], triangle.corners[(i + 1) % 3]), getNormal(triangle));
    for (SURFACE_TRIANGLE& triangle : part.triangles) {
        const VEC3 normal = getNormal(triangle);
        bool isSheet = false;
        for (const int i : {0, 1, 2}) {
            // Neighbours run along a common edge in opposite directions, hence the swapped ends.
            // The back of a sheet does so too, but its normal points the other way, and the dot
            // product is about -1.
            const auto [first, last] = normals.equal_range(getEdge(triangle.corners[(i + 1) % 3], triangle.corners[i]));
            isSheet |= std::any_of(first, last, [&](const auto& other) { return dot(other.second, normal) < FOLDED; });
        }
        // An upright sheet moves by 0.05 on both sides and becomes 0.1 thick. Of a level one the
        // top stays where it is, and the underside goes down by 0.2. FLOOR is the z of a normal
        // that leans by 45 degrees.
        if (isSheet && normal.z < FLOOR)
            for (VEC3& corner : triangle.corners)
                corner += normal * (normal.z < -FLOOR ? BELOW_FLOOR : HALF);
    }
}

// ---- Panels ---------------------------------------------------------------------------------------------------------

/// Two triangles of a face, as the builder makes them; false for anything else.
bool readPanel(const SURFACE_TRIANGLE& first, const SURFACE_TRIANGLE& second, PANEL& panel)
{
    // A face a, b, c, d comes as the triangles a, b, c and a, c, d. For a floor with a = (0, 0,
    // 0), b = (2, 0, 0), c = (2, 1, 0) and d = (0, 1, 0), parallel is d - a - (c - b) = 0, the
    // axis is 2, and the sides become 0 to 2 and 0 to 1.
    const auto& [a, b, c] = first.corners;
    const VEC3 normal = Unit(cross(b - a, c - a)), parallel = second.corners[2] - a - (c - b);
    const COORDINATES n = ByAxis(normal), low = ByAxis(a), high = ByAxis(c);
    const auto isSame = [](const VEC3& p, const VEC3& q) { return VEC3_distanceSq(&p, &q) == 0; };
    int axis = 0;
    while (axis < 3 && std::fabs(n[axis]) < 0.99999f)
        ++axis;
    // If one edge runs along an axis and the corner at b is square, the other edge runs along an
    // axis as well.
    const COORDINATES side = ByAxis(b - a);
    const bool isAlongAxes =
        axis < 3 && (side[Next(axis)] == 0 || side[Next(Next(axis))] == 0) && dot(b - a, c - b) == 0;
    if (!isAlongAxes || !isSame(second.corners[0], a) || !isSame(second.corners[1], c) ||
        dot(parallel, parallel) > 1e-8f)
        return false;
    panel = {axis, n[axis] > 0 ? 1.0f : -1.0f, low[axis], {}, first.material};
    for (const int i : {0, 1}) {
        // The face may start at any of its corners, so the ends are sorted.
        const float start = low[panel.GetAxis(i)], end = high[panel.GetAxis(i)];
        panel.sides[i] = {std::min(start, end), std::max(start, end)};
    }
    return true;
}

/// False when not all of the part consists of panels.
bool readPanels(const PART& part, std::vector<PANEL>& panels)
{
    for (size_t i = 0; i < part.triangles.size(); i += 2) {
        PANEL panel;
        // Panels read before a failure stay in the list; the caller then ignores it and uses the
        // triangles.
        if (i + 1 == part.triangles.size() || !readPanel(part.triangles[i], part.triangles[i + 1], panel))
            return false;
        panels.push_back(panel);
    }
    return true;
}

/// Whether the panels are sides of one box, seen from outside.
bool isSolid(std::span<const PANEL> panels, const MODEL_BOX& box, SOLID& solid)
{
    const COORDINATES low = ByAxis(box.minimum), high = ByAxis(box.maximum);
    for (int axis = 0; axis < 3; ++axis)
        solid.sides[axis] = {low[axis], high[axis]};
    // A panel must lie on that side of the box to which it faces, and the box needs some depth
    // there. Six sides are not asked for: a crate without a bottom is solid too.
    const auto isOutside = [&](const PANEL& panel) {
        return panel.place == (panel.direction > 0 ? high : low)[panel.axis] && low[panel.axis] < high[panel.axis];
    };
    return std::ranges::all_of(panels, isOutside);
}

/// What is left of a panel beside a hole.
void cut(const PANEL& panel, const SPAN (&hole)[2], std::vector<PANEL>& left)
{
    for (const int i : {0, 1})
        if (hole[i].low >= panel.sides[i].high - SAME || hole[i].high <= panel.sides[i].low + SAME)
            return left.push_back(panel);
    PANEL rest = panel;
    // First come the strips beside the hole at full height, then rest shrinks to the hole's width
    // and gives the pieces below and above. A panel of 4 by 3 with a hole from 1 to 2 both ways
    // leaves 0 to 1 and 2 to 4 at full height, and between them 0 to 1 and 2 to 3. Strips no wider
    // than SAME are dropped.
    for (const int i : {0, 1}) {
        const auto [low, high] = rest.sides[i];
        if (hole[i].low > low + SAME) {
            rest.sides[i] = {low, hole[i].low};
            left.push_back(rest);
        }
        if (hole[i].high < high - SAME) {
            rest.sides[i] = {hole[i].high, high};
            left.push_back(rest);
        }
        rest.sides[i] = {std::max(low, hole[i].low), std::min(high, hole[i].high)};
    }
}

/// Leaves out what stands in a block, and where two panels face each other; of two that are one, the later one.
std::vector<PANEL> removeHidden(const std::vector<PANEL>& panels, const std::vector<SOLID>& solids)
{
    std::vector<PANEL> visible;
    for (const PANEL& panel : panels) {
        std::vector<PANEL> left = {panel};
        const auto cutAll = [&](const SPAN& first, const SPAN& second) {
            const SPAN hole[2] = {first, second};
            std::vector<PANEL> rest;
            for (const PANEL& piece : left)
                cut(piece, hole, rest);
            left = std::move(rest);
        };
        // A spot 0.002 in front of the panel. For a side of a block it lies outside that block,
        // which therefore does not cut its own sides. For a floor at 0 under a block from 0 to 1
        // it lies inside, and the floor loses the block's footprint.
        const float front = panel.place + panel.direction * 2 * SAME;
        for (const SOLID& solid : solids)
            if (front > solid.sides[panel.axis].low && front < solid.sides[panel.axis].high)
                cutAll(solid.sides[panel.GetAxis(0)], solid.sides[panel.GetAxis(1)]);
        // Panels that face each other cut each other, so both vanish where they overlap. Of two
        // with the same front the earlier one, at the lower address, cuts the later; without this
        // test both would go, and a panel would cut itself.
        for (const PANEL& other : panels)
            if (other.axis == panel.axis && std::fabs(other.place - panel.place) < SAME &&
                (other.direction != panel.direction || &other < &panel))
                cutAll(other.sides[0], other.sides[1]);
        visible.insert(visible.end(), left.begin(), left.end());
    }
    return visible;
}

// ---- Triangles of panels that share all corners ---------------------------------------------------------------------

/// One value for all coordinates of an axis that are nearly the same.
class GRID
{
public:
    float Snap(int axis, float value)
    {
        // The first value met stands for those near it. A new one is added when none is nearer
        // than SAME, so the stored values of an axis keep at least that distance.
        const auto near = std::ranges::find_if(m_values[axis], [&](float v) { return std::fabs(v - value) < SAME; });
        return near != m_values[axis].end() ? *near : m_values[axis].emplace_back(value);
    }

private:
    std::vector<float> m_values[3];
};

struct POINT_2D {
    float u, v;
};

// Twice the area, and positive when the corners run counter-clockwise: (0, 0), (1, 0), (0, 1)
// gives 1.
float getArea(const POINT_2D& a, const POINT_2D& b, const POINT_2D& c)
{
    return (b.u - a.u) * (c.v - a.v) - (b.v - a.v) * (c.u - a.u);
}

/// How blunt a triangle is; 0 without area.
float getQuality(const POINT_2D& a, const POINT_2D& b, const POINT_2D& c)
{
    const auto square = [](const POINT_2D& p, const POINT_2D& q) {
        return (q.u - p.u) * (q.u - p.u) + (q.v - p.v) * (q.v - p.v);
    };
    // A square corner with equal legs gets 0.5, a sliver almost 0, and a clockwise triangle less
    // than 0.
    return getArea(a, b, c) / std::max({square(a, b), square(b, c), square(c, a)});
}

/// Of a convex outline with further points on its sides: cuts off the bluntest corner, as long as something is left.
template<class ADD>
void triangulate(std::vector<POINT_2D> outline, ADD add)
{
    while (outline.size() >= 3) {
        const size_t count = outline.size();
        size_t best = 0;
        float most = 0;
        for (size_t i = 0; i < count; ++i) {
            const POINT_2D &before = outline[(i + count - 1) % count], &after = outline[(i + 1) % count];
            // The largest triangle that the outline would still hold without this corner. At 0 the
            // rest would be a line, and its points would get into no triangle. In (0, 0), (1, 0),
            // (2, 0), (2, 2) the corner (2, 2) is the bluntest with 0.5 but would leave three
            // points in a row, so (2, 0) goes first with 0.4.
            float left = 0;
            for (size_t j = 0; j < count; ++j)
                if (j != i && (j + 1) % count != i)
                    left = std::max(left, getArea(before, outline[j], outline[(j + 1) % count]));
            const float quality = getQuality(before, outline[i], after);
            if (quality > most && (count == 3 || left > 0)) {
                most = quality;
                best = i;
            }
        }
        // What is left has no area; going on would add a flat triangle.
        if (most == 0)
            return;
        add(outline[(best + count - 1) % count], outline[best], outline[(best + 1) % count]);
        outline.erase(outline.begin() + static_cast<ptrdiff_t>(best));
    }
}

/// The corners of a panel and those of others on its sides, counter-clockwise seen along its axis.
std::vector<POINT_2D> getOutline(const PANEL& panel, std::span<const VEC3> corners)
{
    const auto& [u, v] = panel.sides;
    std::vector<std::pair<float, POINT_2D>> points;  // by the way along the outline
    const float width = u.high - u.low, height = v.high - v.low;
    for (const VEC3& corner : corners) {
        const COORDINATES at = ByAxis(corner);
        const POINT_2D point = {at[panel.GetAxis(0)], at[panel.GetAxis(1)]};
        if (at[panel.axis] != panel.place || point.u < u.low || point.u > u.high || point.v < v.low || point.v > v.high)
            continue;
        // The way leads along the low side, up at the high end of u, back, and down again. On a
        // panel of 4 by 3 that starts at (0, 0), the corner (4, 1) comes at 4 + 1 = 5 and (0, 3)
        // at 4 + 3 + 4 = 11. Points within the panel are on no side and drop out. The exact
        // comparisons rely on GRID.
        if (point.v == v.low)
            points.push_back({point.u - u.low, point});
        else if (point.u == u.high)
            points.push_back({width + point.v - v.low, point});
        else if (point.v == v.high)
            points.push_back({width + height + u.high - point.u, point});
        else if (point.u == u.low)
            points.push_back({2 * width + height + v.high - point.v, point});
    }
    // Panels that meet bring the same corner several times; sorting puts these doubles next to
    // each other.
    std::ranges::sort(points, {}, &std::pair<float, POINT_2D>::first);
    std::vector<POINT_2D> outline;
    for (const auto& [way, point] : points)
        if (outline.empty() || point.u != outline.back().u || point.v != outline.back().v)
            outline.push_back(point);
    return outline;
}

VEC3 getPoint(const PANEL& panel, const POINT_2D& point)
{
    COORDINATES at;
    at[panel.axis] = panel.place;
    at[panel.GetAxis(0)] = point.u;
    at[panel.GetAxis(1)] = point.v;
    return ToVector(at);
}

void addPanels(std::vector<PANEL> panels, std::vector<SURFACE_TRIANGLE>& surface)
{
    GRID grid;
    std::vector<VEC3> corners;
    // An outline needs the snapped corners of all panels, so this loop must end before the next
    // one starts. A corner in the middle of another panel's side then becomes a corner there too,
    // and their triangles meet edge to edge.
    for (PANEL& panel : panels) {
        panel.place = grid.Snap(panel.axis, panel.place);
        for (const int i : {0, 1})
            for (float* end : {&panel.sides[i].low, &panel.sides[i].high})
                *end = grid.Snap(panel.GetAxis(i), *end);
        const auto& [u, v] = panel.sides;
        for (const POINT_2D& point : {POINT_2D{u.low, v.low}, {u.high, v.low}, {u.high, v.high}, {u.low, v.high}})
            corners.push_back(getPoint(panel, point));
    }
    for (const PANEL& panel : panels)
        triangulate(getOutline(panel, corners), [&](const POINT_2D& a, const POINT_2D& b, const POINT_2D& c) {
            const VEC3 first = getPoint(panel, a), second = getPoint(panel, b), third = getPoint(panel, c);
            // The outline gives a normal along the positive axis; for a panel that faces the other
            // way two corners are swapped.
            if (panel.direction > 0)
                surface.push_back({{first, second, third}, panel.material});
            else
                surface.push_back({{first, third, second}, panel.material});
        });
}

// ---- Prisms ---------------------------------------------------------------------------------------------------------

/// Round the points, seen from above, with at most eight sides.
std::vector<POINT_2D> findHull(const PART& part)
{
    constexpr int SIDES = 8;
    std::vector<POINT_2D> hull;
    // How far the part extends in a direction. Away from the origin this can be negative, hence
    // the start at -FLT_MAX.
    const auto getReach = [&](float angle) {
        float reach = -FLT_MAX;
        for (const SURFACE_TRIANGLE& triangle : part.triangles)
            for (const VEC3& corner : triangle.corners)
                reach = std::max(reach, corner.x * std::cos(angle) + corner.y * std::sin(angle));
        return reach;
    };
    for (int i = 0; i < SIDES; ++i) {  // where the lines of two sides meet
        const float a = 2 * MATH_PI * static_cast<float>(i) / SIDES, b = a + 2 * MATH_PI / SIDES;
        // A side is the line x * cos + y * sin = reach, and two of them are solved for their
        // common point. A square from -1 to 1 reaches 1 at 0 degrees and 1.414 at 45, which gives
        // (1, 1). The sides at 45 and 90 degrees meet there too, and isNear drops the double, so
        // the square keeps four corners.
        const float reachA = getReach(a), reachB = getReach(b), sine = std::sin(b - a);
        const POINT_2D corner = {(reachA * std::sin(b) - reachB * std::sin(a)) / sine,
                                 (reachB * std::cos(a) - reachA * std::cos(b)) / sine};
        const auto isNear = [&](const POINT_2D& other) {
            return std::hypot(other.u - corner.u, other.v - corner.v) < 0.01f;
        };
        // The last corner can fall together with the first, so both ends of the list are compared.
        if (hull.empty() || (!isNear(hull.back()) && !isNear(hull.front())))
            hull.push_back(corner);
    }
    return hull;
}

void addPrism(const PART& part, std::vector<SURFACE_TRIANGLE>& surface)
{
    const MODEL_BOX box = part.GetBox();
    const uint16_t material = part.triangles[0].material;
    const std::vector<POINT_2D> hull = findHull(part);
    if (hull.size() < 3)
        return;
    const auto at = [](const POINT_2D& point, float z) { return VEC3{point.u, point.v, z}; };
    const float low = box.minimum.z, high = box.maximum.z;
    for (size_t i = 0; i < hull.size(); ++i) {
        const POINT_2D &a = hull[i], &b = hull[(i + 1) % hull.size()];
        // The hull runs counter-clockwise seen from above, so this order of corners faces
        // outwards.
        surface.push_back({{at(a, low), at(b, low), at(b, high)}, material});
        surface.push_back({{at(a, low), at(b, high), at(a, high)}, material});
    }
    triangulate(hull, [&](const POINT_2D& a, const POINT_2D& b, const POINT_2D& c) {
        surface.push_back({{at(a, high), at(b, high), at(c, high)}, material});
        // The order is turned round, so that the bottom faces down.
        surface.push_back({{at(a, low), at(c, low), at(b, low)}, material});
    });
}

/// Hills, bridges, walls with windows, fences: people walk on them, below them and through them.
bool isLong(const PART& part)
{
    constexpr float LEAST_LENGTH = 2;
    const MODEL_BOX box = part.GetBox();
    const AXIS axis = box.FindLongestSide();
    return box.maximum.*axis - box.minimum.*axis > LEAST_LENGTH;
}

/// Hoops round a barrel, and the like.
bool isInsideAnother(const PART& part, std::span<const PART> parts)
{
    constexpr float MARGIN = 0.02f;
    const MODEL_BOX own = part.GetBox();
    return std::ranges::any_of(parts, [&](const PART& other) {
        MODEL_BOX box = other.GetBox();
        box.minimum -= VEC3{MARGIN, MARGIN, MARGIN};
        box.maximum += VEC3{MARGIN, MARGIN, MARGIN};
        // Asking for more triangles keeps two parts of the same size from removing each other. A
        // long part does not count, as its box can hold things that stand free, such as a barrel
        // under a bridge.
        return &other != &part && other.triangles.size() > part.triangles.size() && box.Contains(own.minimum) &&
               box.Contains(own.maximum) && !isLong(other);
    });
}

}  // namespace

std::vector<SURFACE_TRIANGLE> BUILD_makeSurface(std::span<const MODEL_OBJECT> objects,
                                                std::span<const std::string> materials)
{
    constexpr size_t FEW = 12;  // as many as a box has
    std::vector<SURFACE_TRIANGLE> surface;
    std::vector<PANEL> panels;
    std::vector<SOLID> solids;
    for (const MODEL_OBJECT& object : objects) {
        std::vector<PART> parts = findParts(listTriangles(object, materials));
        for (PART& part : parts) {
            const bool keepsShape = part.triangles.size() <= FEW || isLong(part);
            // Has to come before readPanels: a flat wall seen from both sides gets its depth here,
            // without which isSolid would refuse it.
            if (keepsShape)
                thickenSheets(part);
            std::vector<PANEL> own;
            SOLID solid;
            // Size does not matter here: a large part made of rectangles becomes panels as well.
            if (readPanels(part, own)) {
                if (isSolid(own, part.GetBox(), solid))
                    solids.push_back(solid);
                panels.insert(panels.end(), own.begin(), own.end());
            } else if (keepsShape) {
                surface.insert(surface.end(), part.triangles.begin(), part.triangles.end());
            } else if (!isInsideAnother(part, parts)) {
                addPrism(part, surface);
            }
        }
    }
    // Waits for the last object, because a block of one may stand on the floor of another. Kept
    // triangles and prisms are in the surface already and are not cut.
    addPanels(removeHidden(panels, solids), surface);
    return surface;
}

std::vector<SURFACE_TRIANGLE> BUILD_findGround(const MODEL_OBJECT& object)
{
    const auto looksUp = [](const SURFACE_TRIANGLE& triangle) {
        const auto& [a, b, c] = triangle.corners;
        // Walls give 0 and undersides less; a slope that faces up counts, however steep it is.
        return cross(b - a, c - a).z > 0;
    };
    std::vector<SURFACE_TRIANGLE> ground;
    // No materials are given, so these triangles carry UINT16_MAX. Parts that are not long are
    // left out, so the top of a small crate is no ground.
    for (const PART& part : findParts(listTriangles(object, {})))
        if (isLong(part))
            std::ranges::copy_if(part.triangles, std::back_inserter(ground), looksUp);
    return ground;
}

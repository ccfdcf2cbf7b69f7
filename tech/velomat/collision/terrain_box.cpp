#include <algorithm>
#include <bit>
#include <cfloat>

#include "velomat/collision/geometry.h"
#include "velomat/collision/topology.h"

namespace {
/// Sine of the angle below which a side or an edge of the box lies on the ground.
constexpr float LYING = 0.03f;

/// The ground in the box's coordinates, where the box spans -size to +size.
class BOX_ON_GROUND
{
public:
    BOX_ON_GROUND(const CBox& box, TERRAIN_CONTACTS* contacts)
        : m_box(box), m_size(ByAxis(box.halfExtents)), m_contacts(*contacts)
    {
        std::ranges::fill(m_held, FLT_MAX);
        for (int i = 0; i < 8; ++i)
            m_corners[i] = {i & 1 ? m_size[0] : -m_size[0], i & 2 ? m_size[1] : -m_size[1],
                            i & 4 ? m_size[2] : -m_size[2]};
    }
    bool Build(const TERRAIN& terrain, float flatTolerance);

    void TouchPeak(int32_t vertex);
    void TouchRidge(const TERRAIN_EDGE& edge, float endTolerance, float flatTolerance);
    void TouchFace(const TERRAIN_TRIANGLE& triangle, float flatTolerance);
    void TouchPit(int32_t vertex);
    void TouchValley(const TERRAIN_EDGE& edge);

    TOPOLOGY ground;

private:
    void Add(const CVector3& point, float depth, const CVector3& normal)
    {
        m_contacts.Add({m_box.position + ToWorld(m_box.orientation, point), depth, ToWorld(m_box.orientation, normal)});
    }
    /// A bit for each corner of the box that lies behind the triangle's plane.
    uint32_t CornersBehind(const TERRAIN_TRIANGLE& triangle) const
    {
        const float plane = dot(triangle.normal, ground.points[triangle.vertices[0]]);
        uint32_t corners = 0;
        for (int i = 0; i < 8; ++i)
            corners |= uint32_t{dot(triangle.normal, m_corners[i]) < plane} << i;
        return corners;
    }
    /// Of the whole box.
    float DepthBehind(const TERRAIN_TRIANGLE& triangle) const
    {
        const COORDINATES n = ByAxis(triangle.normal);
        return dot(triangle.normal, ground.points[triangle.vertices[0]]) + m_size[0] * std::fabs(n[0]) +
               m_size[1] * std::fabs(n[1]) + m_size[2] * std::fabs(n[2]);
    }
    bool LeavesBefore(const TERRAIN_TRIANGLE& triangle, const CVector3& corner, float depth) const;
    /// Turns it away from the ground on both sides of the edge; false when the edge hides it.
    bool OrientNormal(const TERRAIN_EDGE& edge, float flatTolerance, CVector3* normal) const;

    void HoldCorner(int corner, const CVector3& out)
    {
        m_held[corner] = std::min(m_held[corner], VEC3_length(&out));
        Add(m_corners[corner], VEC3_length(&out), Unit(out));
    }

    const CBox& m_box;
    COORDINATES m_size;
    CVector3 m_corners[8];
    float m_held[8];  ///< How deep each corner is in a pit or a valley.
    TERRAIN_CONTACTS& m_contacts;
};

bool BOX_ON_GROUND::Build(const TERRAIN& terrain, float flatTolerance)
{
    std::span<CVector3> points, normals;
    CollisionDetection::reset();
    if (!TakeFromPool(&points, terrain.vertices.size()) || !TakeFromPool(&normals, terrain.normals.size()))
        return false;
    std::ranges::transform(terrain.vertices, points.begin(),
                           [&](const CVector3& point) { return ToLocal(m_box.orientation, point - m_box.position); });
    std::ranges::transform(terrain.normals, normals.begin(),
                           [&](const CVector3& normal) { return ToLocal(m_box.orientation, normal); });
    if (!ground.Build({points, terrain.triangles, normals}, flatTolerance))
        return false;
    for (TERRAIN_TRIANGLE& triangle : ground.triangles)
        triangle.cornersBehind = CornersBehind(triangle);
    return true;
}

/// A vertex inside the box leaves it through the nearest side that no neighbour holds back.
void BOX_ON_GROUND::TouchPeak(int32_t vertex)
{
    const COORDINATES peak = ByAxis(ground.points[vertex]);
    if (ground.vertices[vertex].isAllFlat || std::fabs(peak[0]) >= m_size[0] || std::fabs(peak[1]) >= m_size[1] ||
        std::fabs(peak[2]) >= m_size[2])
        return;

    CVector3 normals = {};
    for (const int32_t triangle : ground.trianglesAt[vertex])
        normals += ground.triangles[triangle].normal;
    const COORDINATES outward = ByAxis(normals);

    float depth = FLT_MAX, side = 0;
    int axis = 0;
    for (int i = 0; i < 3; ++i) {
        const auto isAbove = [&](int32_t edge) {
            return ByAxis(ground.points[ground.edges[edge].OtherEnd(vertex)])[i] > peak[i];
        };
        const auto edges = ground.edgesAt[vertex];
        const auto above = std::ranges::count_if(edges, isAbove);
        if (above != 0 && above != std::ssize(edges))
            continue;
        const float newSide = above ? 1.0f : -1.0f, push = m_size[i] - newSide * peak[i];
        // The foot of a ridge has all neighbours above it too, but there the ground is below.
        if (push < depth && newSide * outward[i] <= 0) {
            depth = push;
            side = newSide;
            axis = i;
        }
    }
    if (side == 0)
        return;

    const CVector3 normal = m_box.orientation.row[axis] * -side;
    const CVector3 point = m_box.position + ToWorld(m_box.orientation, ground.points[vertex]) - normal * depth;
    // Of several peaks under one side of the box the highest carries it.
    const auto known = std::ranges::find_if(m_contacts.All(), [&](const CContact& contact) {
        return contact.normal.x == normal.x && contact.normal.y == normal.y && contact.normal.z == normal.z;
    });
    if (known == m_contacts.All().end())
        m_contacts.Add({point, depth, normal});
    else if (depth > known->depth)
        static_cast<CONTACT_POINT&>(*known) = {point, depth, normal};
}

bool BOX_ON_GROUND::OrientNormal(const TERRAIN_EDGE& edge, float flatTolerance, CVector3* normal) const
{
    const float parallel = 1 - flatTolerance * flatTolerance / 2;
    const CVector3 &first = ground.NormalOf(edge.first), &last = ground.NormalOf(edge.last);
    const float bend = dot(first, last), a = dot(first, *normal), b = dot(last, *normal);
    bool isReversed;
    if (bend > parallel) {
        if (std::max(a * a, b * b) <= parallel * parallel * dot(*normal, *normal))
            return false;
        isReversed = a < 0;
    } else {
        // An edge of the box that lies on one of the faces lies on the ridge as well.
        const float beyondFirst = b - a * bend, beyondLast = a - b * bend, sum = beyondFirst + beyondLast;
        const float hidden =
            -std::min(std::copysign(beyondFirst, beyondFirst * sum), std::copysign(beyondLast, beyondLast * sum));
        if (hidden > LYING)
            return false;
        isReversed = sum < 0;
    }
    if (isReversed)
        *normal = -*normal;
    return true;
}

/// A convex edge across edges of the box: the one that is least deep, and others that are pushed out the same way.
/// Those that face elsewhere are free then.
void BOX_ON_GROUND::TouchRidge(const TERRAIN_EDGE& edge, float endTolerance, float flatTolerance)
{
    const auto [a, b] = edge.vertices;
    const CVector3 &start = ground.points[a], way = ground.points[b] - start, along = Unit(way);
    const float length = dot(way, along);
    const auto allowance = [&](int32_t vertex) {
        const TERRAIN_VERTEX& end = ground.vertices[vertex];
        return end.isSomeFlat && !end.isAllFlat ? endTolerance : 0;
    };
    CONTACT_POINT crossings[6];
    int count = 0;
    float least = FLT_MAX;
    for (int k = 0; k < 3; ++k) {
        CVector3 normal = cross(along, kIdentityMatrix33.row[k]);
        // Edges along this one never cross it.
        if (VEC3_normalise(&normal, &normal) < LYING || !OrientNormal(edge, flatTolerance, &normal))
            continue;
        // The deepest of the four edges of the box along this axis; the next one too, when a side lies on the ridge.
        const COORDINATES direction = ByAxis(normal);
        const int u = Next(k), v = Next(u), flat = std::fabs(direction[u]) < std::fabs(direction[v]) ? u : v;
        COORDINATES middle = {};
        for (const int i : {u, v})
            middle[i] = direction[i] <= 0 ? m_size[i] : -m_size[i];
        for (int side = 0; side < (std::fabs(direction[flat]) < LYING ? 2 : 1); ++side, middle[flat] = -middle[flat]) {
            const float depth = dot(start, normal) - dot(ToVector(middle), normal);
            float s, t;
            ClosestPointsOnLines(start, along, ToVector(middle), kIdentityMatrix33.row[k], &s, &t);
            if (depth <= 0 || std::fabs(t) >= m_size[k] || s <= -allowance(a) || s >= length + allowance(b))
                continue;
            crossings[count++] = {ToVector(middle) + kIdentityMatrix33.row[k] * t, depth, normal};
            least = std::min(least, depth);
        }
    }
    // Where a face is nearer than the ridge, its own contacts push the box out.
    constexpr float ROUNDING = 1e-4f;
    const TERRAIN_TRIANGLE &first = ground.triangles[edge.first.triangle], &last = ground.triangles[edge.last.triangle];
    if (least > std::min(DepthBehind(first), DepthBehind(last)) + ROUNDING)
        return;
    const std::span<const CONTACT_POINT> all(crossings, static_cast<size_t>(count));
    const auto nearest = std::ranges::find(all, least, &CONTACT_POINT::depth);
    for (const CONTACT_POINT& crossing : all)
        if (dot(crossing.normal, nearest->normal) > 0.9f)
            Add(crossing.point, crossing.depth, crossing.normal);
}

/// Whether a corner has nothing to do with a triangle before it. Either it leaves the ground by a nearer one, which
/// bounds the same solid and is nearer for the whole box, too: one that stands over an outward edge would be thrown off
/// sideways else. Or it is in the open, and the solid begins on the way.
bool BOX_ON_GROUND::LeavesBefore(const TERRAIN_TRIANGLE& triangle, const CVector3& corner, float depth) const
{
    constexpr float ROUNDING = 1e-4f, END = 0.005f;
    const float plane = dot(triangle.normal, ground.points[triangle.vertices[0]]) + ROUNDING;
    const float boxDepth = DepthBehind(triangle);
    const auto isBehind = [&](int32_t vertex) { return dot(triangle.normal, ground.points[vertex]) <= plane; };
    return std::ranges::any_of(ground.triangles, [&](const TERRAIN_TRIANGLE& other) {
        const float likeness = dot(triangle.normal, other.normal);
        const auto& [a, b, c] = other.vertices;
        float otherDepth;
        if (likeness < 0 &&
            RayTriangle(ground.points[a], ground.points[b], ground.points[c], corner, triangle.normal, &otherDepth))
            return otherDepth > 0 && otherDepth < depth;
        // The next triangle may not touch the box, so there may be none beyond the end of this one.
        const CVector3 middle = (ground.points[a] + ground.points[b] + ground.points[c]) * (1.0f / 3);
        return likeness < 1 - ROUNDING && ground.IsCovered(other, corner + Unit(middle - corner) * END, &otherDepth) &&
               otherDepth > 0 && otherDepth < depth && DepthBehind(other) < boxDepth &&
               std::ranges::all_of(other.vertices, isBehind);
    });
}

/// The corners that look at a triangle: four of a side that lies on it, two of an edge, or one. Comes behind the pits
/// and valleys, because a corner that these hold is free of all farther triangles.
void BOX_ON_GROUND::TouchFace(const TERRAIN_TRIANGLE& triangle, float flatTolerance)
{
    const COORDINATES normal = ByAxis(triangle.normal);
    for (uint32_t left = triangle.cornersBehind; left; left &= left - 1) {
        const int number = std::countr_zero(left);
        const CVector3& corner = m_corners[number];
        const COORDINATES place = ByAxis(corner);
        const auto looksAway = [&](int i) { return std::fabs(normal[i]) >= flatTolerance && normal[i] * place[i] > 0; };
        float depth;
        if (!looksAway(0) && !looksAway(1) && !looksAway(2) && ground.IsCovered(triangle, corner, &depth) &&
            depth > 0 && depth <= m_held[number] && !LeavesBefore(triangle, corner, depth))
            Add(corner, depth, triangle.normal);
    }
}

/// A vertex that lies flat or deeper than all around it holds a corner that no triangle covers.
void BOX_ON_GROUND::TouchPit(int32_t vertex)
{
    if (!ground.vertices[vertex].isInterior || !ground.vertices[vertex].isAllFlat)
        return;
    const CVector3& pit = ground.points[vertex];
    uint32_t left = 0;
    for (const int32_t triangle : ground.trianglesAt[vertex])
        left |= ground.triangles[triangle].cornersBehind;
    for (; left; left &= left - 1) {
        const int corner = std::countr_zero(left);
        const CVector3 out = pit - m_corners[corner];
        const auto leadsTo = [&](int32_t edge) {
            return dot(out, ground.points[ground.edges[edge].OtherEnd(vertex)] - pit) < 0;
        };
        if (dot(out, out) > 0 && std::ranges::none_of(ground.edgesAt[vertex], leadsTo))
            HoldCorner(corner, out);
    }
}

/// The same for an edge.
void BOX_ON_GROUND::TouchValley(const TERRAIN_EDGE& edge)
{
    // Where the ground bends, no corner may slip through between the triangles.
    const bool isBent = dot(ground.NormalOf(edge.first), ground.NormalOf(edge.last)) < 0.99f;
    const float least = isBent ? -1e-4f : 0;
    const uint32_t first = ground.triangles[edge.first.triangle].cornersBehind,
                   last = ground.triangles[edge.last.triangle].cornersBehind;
    uint32_t left = isBent ? first | last : first & last;
    if (!left)
        return;
    const CVector3 &start = ground.points[edge.vertices[0]], way = ground.points[edge.vertices[1]] - start;
    const CVector3 toFirst = ground.points[edge.first.opposite] - start,
                   toLast = ground.points[edge.last.opposite] - start;
    for (; left; left &= left - 1) {
        const int corner = std::countr_zero(left);
        const float part = dot(way, m_corners[corner] - start) / dot(way, way);
        const CVector3 out = start + way * part - m_corners[corner];
        if (part > 0 && part < 1 && dot(toFirst, out) > least && dot(toLast, out) > least)
            HoldCorner(corner, out);
    }
}
}  // namespace

bool BoxTerrainCD::Collide(const CBox& box, const TERRAIN& terrain, float endTolerance, float flatTolerance,
                           CContact* contacts, int32_t* count)
{
    TERRAIN_CONTACTS found(box, contacts, count);
    BOX_ON_GROUND pair(box, &found);
    if (!pair.Build(terrain, flatTolerance))
        return false;

    const TOPOLOGY& ground = pair.ground;
    const auto vertexCount = static_cast<int32_t>(ground.vertices.size());
    for (int32_t vertex = 0; vertex < vertexCount; ++vertex)
        pair.TouchPeak(vertex);
    for (const TERRAIN_EDGE& edge : ground.edges)
        if (edge.IsConvex())
            pair.TouchRidge(edge, endTolerance, flatTolerance);
    for (int32_t vertex = 0; vertex < vertexCount; ++vertex)
        pair.TouchPit(vertex);
    for (const TERRAIN_EDGE& edge : ground.edges)
        if (edge.isFlat)
            pair.TouchValley(edge);
    for (const TERRAIN_TRIANGLE& triangle : ground.triangles)
        pair.TouchFace(triangle, flatTolerance);
    return !found.IsFull();
}

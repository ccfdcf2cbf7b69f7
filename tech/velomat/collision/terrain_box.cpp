#include <algorithm>
#include <bit>
#include <cfloat>

#include "velomat/collision/geometry.h"
#include "velomat/collision/topology.h"

namespace {
/// The ground in the box's coordinates, where the box spans -size to +size.
class BOX_ON_GROUND
{
public:
    BOX_ON_GROUND(const CBox& box, TERRAIN_CONTACTS* contacts)
        : m_box(box), m_size(ByAxis(box.halfExtents)), m_contacts(*contacts)
    {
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
    /// Turns it away from the ground on both sides of the edge; false when the edge hides it.
    bool OrientNormal(const TERRAIN_EDGE& edge, float flatTolerance, CVector3* normal) const;

    const CBox& m_box;
    COORDINATES m_size;
    CVector3 m_corners[8];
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
        const float beyondFirst = b - a * bend, beyondLast = a - b * bend;
        if (beyondFirst * beyondLast < 0)
            return false;
        isReversed = beyondFirst < 0 && beyondLast < 0;
    }
    if (isReversed)
        *normal = -*normal;
    return true;
}

/// A convex edge across an edge of the box.
void BOX_ON_GROUND::TouchRidge(const TERRAIN_EDGE& edge, float endTolerance, float flatTolerance)
{
    const auto [a, b] = edge.vertices;
    const CVector3 &start = ground.points[a], way = ground.points[b] - start, along = Unit(way);
    const float length = dot(way, along);
    const auto allowance = [&](int32_t vertex) {
        const TERRAIN_VERTEX& end = ground.vertices[vertex];
        return end.isSomeFlat && !end.isAllFlat ? endTolerance : 0;
    };
    for (int k = 0; k < 3; ++k) {
        CVector3 normal = cross(along, kIdentityMatrix33.row[k]);  // of any length until it is needed
        if (!OrientNormal(edge, flatTolerance, &normal))
            continue;
        const COORDINATES direction = ByAxis(normal);
        const float depth = m_size[0] * std::fabs(direction[0]) + m_size[1] * std::fabs(direction[1]) +
                            m_size[2] * std::fabs(direction[2]) + dot(start, normal);
        if (depth <= 0)
            continue;

        COORDINATES middle;
        for (int i = 0; i < 3; ++i)
            middle[i] = i == k ? 0 : direction[i] <= 0 ? m_size[i] : -m_size[i];
        float s, t;
        ClosestPointsOnLines(start, along, ToVector(middle), kIdentityMatrix33.row[k], &s, &t);
        middle[k] = t;
        if (std::fabs(t) < m_size[k] && s > -allowance(a) && s < length + allowance(b))
            Add(ToVector(middle), depth / VEC3_length(&normal), Unit(normal));
    }
}

/// The corners that look at a triangle: four of a side that lies on it, two of an edge, or one.
void BOX_ON_GROUND::TouchFace(const TERRAIN_TRIANGLE& triangle, float flatTolerance)
{
    const COORDINATES normal = ByAxis(triangle.normal);
    for (uint32_t left = triangle.cornersBehind; left; left &= left - 1) {
        const CVector3& corner = m_corners[std::countr_zero(left)];
        const COORDINATES place = ByAxis(corner);
        const auto looksAway = [&](int i) { return std::fabs(normal[i]) >= flatTolerance && normal[i] * place[i] > 0; };
        float depth;
        if (!looksAway(0) && !looksAway(1) && !looksAway(2) && ground.IsCovered(triangle, corner, &depth) && depth > 0)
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
        const CVector3 &corner = m_corners[std::countr_zero(left)], out = pit - corner;
        const auto leadsTo = [&](int32_t edge) {
            return dot(out, ground.points[ground.edges[edge].OtherEnd(vertex)] - pit) < 0;
        };
        if (dot(out, out) > 0 && std::ranges::none_of(ground.edgesAt[vertex], leadsTo))
            Add(corner, VEC3_length(&out), Unit(out));
    }
}

/// The same for an edge.
void BOX_ON_GROUND::TouchValley(const TERRAIN_EDGE& edge)
{
    uint32_t left =
        ground.triangles[edge.first.triangle].cornersBehind & ground.triangles[edge.last.triangle].cornersBehind;
    if (!left)
        return;
    const CVector3 &start = ground.points[edge.vertices[0]], way = ground.points[edge.vertices[1]] - start;
    const CVector3 toFirst = ground.points[edge.first.opposite] - start,
                   toLast = ground.points[edge.last.opposite] - start;
    for (; left; left &= left - 1) {
        const CVector3& corner = m_corners[std::countr_zero(left)];
        const float part = dot(way, corner - start) / dot(way, way);
        const CVector3 out = start + way * part - corner;
        if (part > 0 && part < 1 && dot(toFirst, out) > 0 && dot(toLast, out) > 0)
            Add(corner, VEC3_length(&out), Unit(out));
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
    for (const TERRAIN_TRIANGLE& triangle : ground.triangles)
        pair.TouchFace(triangle, flatTolerance);
    for (int32_t vertex = 0; vertex < vertexCount; ++vertex)
        pair.TouchPit(vertex);
    for (const TERRAIN_EDGE& edge : ground.edges)
        if (edge.isFlat)
            pair.TouchValley(edge);
    return !found.IsFull();
}

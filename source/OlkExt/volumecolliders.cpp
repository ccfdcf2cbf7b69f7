// Which triangles a sphere, a capsule or a box touches.
#include "OlkExt/walk.h"

namespace {

struct CORNERS {
    VEC3 a, b, c;

    CORNERS SeenFrom(const VEC3& point) const { return {a - point, b - point, c - point}; }
    VEC3 GetNormal() const { return cross(b - a, c - a); }  ///< Twice as long as the area.
    /// Whether the point from which the corners are seen lies right above or below the triangle.
    bool IsBelow(const VEC3& normal) const
    {
        return dot(normal, cross(a, b)) >= 0 && dot(normal, cross(b, c)) >= 0 && dot(normal, cross(c, a)) >= 0;
    }
};

class SPHERE
{
public:
    explicit SPHERE(const CSphere& sphere) : m_centre(sphere.position), m_square(sphere.radius * sphere.radius) {}

    bool Touches(const CORNERS& triangle) const
    {
        const CORNERS seen = triangle.SeenFrom(m_centre);
        const auto& [a, b, c] = seen;
        if (std::min({dot(a, a), dot(b, b), dot(c, c)}) <= m_square)
            return true;
        const VEC3 normal = seen.GetNormal();
        const float height = dot(normal, a);
        if (height * height >= m_square * dot(normal, normal))
            return false;
        return seen.IsBelow(normal) || TouchesEdge(a, b) || TouchesEdge(b, c) || TouchesEdge(c, a);
    }

private:
    /// Between its ends.
    bool TouchesEdge(const VEC3& a, const VEC3& b) const
    {
        const VEC3 edge = b - a, across = cross(a, b);
        return dot(a, edge) < 0 && dot(b, edge) > 0 && dot(across, across) < m_square * dot(edge, edge);
    }

    VEC3 m_centre;
    float m_square;
};

class CAPSULE
{
public:
    explicit CAPSULE(const CCapsule& capsule)
        : m_core{capsule.position, capsule.axis, capsule.length}, m_end(capsule.position + capsule.axis * capsule.length),
          m_radius(capsule.radius)
    {
    }

    bool Touches(const CORNERS& triangle) const
    {
        const auto& [a, b, c] = triangle;
        const VEC3 normal = triangle.GetNormal();
        const float reach = m_radius * VEC3_length(&normal);
        const float first = dot(normal, m_core.start - a), last = dot(normal, m_end - a);
        if (std::min(first, last) >= reach || std::max(first, last) <= -reach)
            return false;
        const auto isAbove = [&](const VEC3& point) { return triangle.SeenFrom(point).IsBelow(normal); };
        if ((std::fabs(first) < reach && isAbove(m_core.start)) || (std::fabs(last) < reach && isAbove(m_end)))
            return true;
        if (first * last < 0 && isAbove(m_core.start + (m_end - m_core.start) * (first / (first - last))))
            return true;
        return TouchesEdge(a, b) || TouchesEdge(b, c) || TouchesEdge(c, a);
    }

private:
    bool TouchesEdge(const VEC3& a, const VEC3& b) const
    {
        const VEC3 edge = b - a;
        if (LinesPassFarther(m_core.start, m_core.direction, a, edge, m_radius))
            return false;
        float s, t;
        ClosestPoints(m_core, {a, edge, 1}, &s, &t);
        const VEC3 between = m_core.start + m_core.direction * s - a - edge * t;
        return dot(between, between) < m_radius * m_radius;
    }

    LINE_PART m_core;
    VEC3 m_end;
    float m_radius;
};

/// Looks for a plane between the box and the triangle: across an axis of the box, across the triangle's normal, or
/// across an axis and an edge.
class BOX
{
public:
    explicit BOX(const CBox& box) : m_centre(box.position), m_axes(box.orientation), m_extents(ByAxis(box.halfExtents)) {}

    bool Touches(const CORNERS& triangle) const
    {
        const auto toBox = [&](const VEC3& corner) { return ByAxis(ToLocal(m_axes, corner - m_centre)); };
        const COORDINATES a = toBox(triangle.a), b = toBox(triangle.b), c = toBox(triangle.c);
        for (const int axis : {0, 1, 2})
            if (std::min({a[axis], b[axis], c[axis]}) > m_extents[axis] ||
                std::max({a[axis], b[axis], c[axis]}) < -m_extents[axis])
                return false;
        const COORDINATES normal = ByAxis(cross(ToVector(b - a), ToVector(c - a)));
        return std::fabs(dot(normal, a)) <= GetReach(normal) && !IsApart(a, b, c) && !IsApart(b, c, a) &&
               !IsApart(c, a, b);
    }

private:
    float GetReach(const COORDINATES& way) const
    {
        return m_extents[0] * std::fabs(way[0]) + m_extents[1] * std::fabs(way[1]) + m_extents[2] * std::fabs(way[2]);
    }
    /// By a plane along the edge from a to b and an axis.
    bool IsApart(const COORDINATES& a, const COORDINATES& b, const COORDINATES& c) const
    {
        const COORDINATES edge = b - a;
        for (const int axis : {0, 1, 2}) {
            const int i = Next(axis), j = Next(i);
            const float reach = m_extents[i] * std::fabs(edge[j]) + m_extents[j] * std::fabs(edge[i]);
            const float ofEdge = a[i] * edge[j] - a[j] * edge[i], ofCorner = c[i] * edge[j] - c[j] * edge[i];
            if (std::min(ofEdge, ofCorner) > reach || std::max(ofEdge, ofCorner) < -reach)
                return true;
        }
        return false;
    }

    VEC3 m_centre;
    CMatrix33 m_axes;
    COORDINATES m_extents;
};

/// Half the size of the box along the world's axes that holds a turned one.
VEC3 getWorldExtents(const CBox& box)
{
    const auto& [x, y, z] = box.orientation.row;
    const VEC3& half = box.halfExtents;
    const auto reach = [&](float a, float b, float c) {
        return half.x * std::fabs(a) + half.y * std::fabs(b) + half.z * std::fabs(c);
    };
    return {reach(x.x, y.x, z.x), reach(x.y, y.y, z.y), reach(x.z, y.z, z.z)};
}

}  // namespace

template<class VOLUME, class BOX_TEST>
bool VolumeCollider::FindTouched(VolumeCache& cache, const VOLUME& volume, const BOX_TEST& boxes)
{
    cache.touchedTriangles.Reset();
    const auto visit = [&](uint32_t triangle) {
        const auto& [a, b, c] = m_mesh->triangles[triangle].vertices;
        if (!volume.Touches({m_mesh->vertices[a], m_mesh->vertices[b], m_mesh->vertices[c]}))
            return true;
        flags |= COLLIDER_CONTACT;
        cache.touchedTriangles.Add(triangle);
        return !(flags & COLLIDER_FIRST_CONTACT);
    };
    if (m_model->GetTree())
        VisitLeaves(*m_model, boxes, [&](LeafRange leaf) { return VisitTriangles(*m_model, leaf, visit); });
    else
        for (uint32_t triangle = 0; triangle < m_mesh->triangleCount; ++triangle)
            visit(triangle);
    return true;
}

bool HybridSphereCollider::Collide(VolumeCache& cache, const CSphere& sphere, const HybridModel* model)
{
    if (!Start(model))
        return false;
    const float reach = sphere.radius + GetRounding(sphere.position);
    return FindTouched(cache, SPHERE(sphere), AXIS_BOX_TEST(sphere.position, {reach, reach, reach}));
}

bool HybridCapsuleCollider::Collide(VolumeCache& cache, const CCapsule& capsule, const HybridModel* model)
{
    if (!Start(model))
        return false;
    const float reach = capsule.radius + GetRounding(capsule.position);
    return FindTouched(cache, CAPSULE(capsule), RAY_BOX_TEST({capsule.position, capsule.axis}, capsule.length, reach));
}

bool HybridBoxCollider::Collide(VolumeCache& cache, const CBox& box, const HybridModel* model)
{
    if (!Start(model))
        return false;
    const float rounding = GetRounding(box.position);
    const VEC3 extents = getWorldExtents(box) + VEC3{rounding, rounding, rounding};
    return FindTouched(cache, BOX(box), AXIS_BOX_TEST(box.position, extents));
}

const char* HybridBoxCollider::ValidateSettings() const
{
    return CheckCoherence();
}

const char* HybridPlanesCollider::ValidateSettings() const
{
    return CheckCoherence();
}

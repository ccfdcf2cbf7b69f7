// Which triangles a sphere, a capsule or a box touches.
#include "meshtrees/walk.h"

namespace {

struct CORNERS {
    VEC3 a, b, c;

    CORNERS SeenFrom(const VEC3& point) const { return {a - point, b - point, c - point}; }
    VEC3 GetNormal() const { return cross(b - a, c - a); }  ///< Twice as long as the area.
    /// Whether the point from which the corners are seen lies right above or below the triangle.
    bool IsBelow(const VEC3& normal) const
    {
        // Each cross product is twice the signed area between the point and an edge, so a negative
        // one puts the point beyond that edge. For (0, 0, 0), (4, 0, 0), (0, 4, 0) seen from (1,
        // 1, 5) they reach 4, 8 and 4 along the normal, together its length of 16.
        return dot(normal, cross(a, b)) >= 0 && dot(normal, cross(b, c)) >= 0 && dot(normal, cross(c, a)) >= 0;
    }
};

/// The same corners side by side, so that one calculation serves all three, and the edges to the next ones. The fourth
/// is the first again.
WIDE_VECTOR widen(const CORNERS& corners)
{
    const auto& [a, b, c] = corners;
    return {FLOAT4{a.x, b.x, c.x, a.x}, FLOAT4{a.y, b.y, c.y, a.y}, FLOAT4{a.z, b.z, c.z, a.z}};
}
FLOAT4 next(FLOAT4 v)
{
    // Corners a, b, c, a become b, c, a, b, which again ends with its first element. Applied twice
    // it gives c, a, b, c, the corner opposite each edge.
    return _mm_shuffle_ps(v, v, _MM_SHUFFLE(1, 0, 2, 1));
}
WIDE_VECTOR next(const WIDE_VECTOR& v)
{
    return {next(v.x), next(v.y), next(v.z)};
}
FLOAT4 absolute(FLOAT4 v)
{
    return _mm_max_ps(v, -v);
}
/// One for each element for which the condition holds.
template<class CONDITION>
int getBits(CONDITION condition)
{
    return _mm_movemask_ps(FLOAT4(condition));
}

class SPHERE_VOLUME
{
public:
    explicit SPHERE_VOLUME(const CSphere& sphere) : m_centre(sphere.position), m_square(sphere.radius * sphere.radius)
    {
    }

    bool Touches(const CORNERS& triangle) const
    {
        const WIDE_VECTOR corner = widen(triangle.SeenFrom(m_centre)), other = next(corner);
        // This also finds spheres that reach just a corner, which the tests below would miss.
        if (getBits(dot(corner, corner) <= m_square))
            return true;
        const WIDE_VECTOR edge = other - corner, normal = cross(edge, next(edge)), across = cross(corner, other);
        const FLOAT4 height = dot(normal, corner);
        // Both sides carry the normal's squared length, which saves a root and a division. One
        // element is enough, since all corners have the same height over the plane.
        if (getBits(height * height >= m_square * dot(normal, normal)) & 1)
            return false;
        const bool isAbove = getBits(dot(normal, across) < 0) == 0;
        // An edge counts when the centre lies between its ends and nearer than the radius. From
        // (-2, 0.5, 0) to (2, 0.5, 0) with radius 1 the squares of `across` and the edge are 4 and
        // 16, and 4 < 1 * 16: the distance is 0.5.
        return isAbove || getBits((dot(corner, edge) < 0) & (dot(other, edge) > 0) &
                                  (dot(across, across) < m_square * dot(edge, edge)));
    }

private:
    VEC3 m_centre;
    float m_square;
};

class CAPSULE_VOLUME
{
public:
    explicit CAPSULE_VOLUME(const CCapsule& capsule)
        : m_core{capsule.position, capsule.axis, capsule.length},
          m_end(capsule.position + capsule.axis * capsule.length),
          m_radius(capsule.radius)
    {
    }

    bool Touches(const CORNERS& triangle) const
    {
        const auto& [a, b, c] = triangle;
        const VEC3 normal = triangle.GetNormal();
        // The normal keeps its length, so the heights below are scaled by it and the radius has to
        // be as well.
        const float reach = m_radius * VEC3_length(&normal);
        const float first = dot(normal, m_core.start - a), last = dot(normal, m_end - a);
        if (std::min(first, last) >= reach || std::max(first, last) <= -reach)
            return false;
        const auto isAbove = [&](const VEC3& point) { return triangle.SeenFrom(point).IsBelow(normal); };
        if ((std::fabs(first) < reach && isAbove(m_core.start)) || (std::fabs(last) < reach && isAbove(m_end)))
            return true;
        // With its ends on opposite sides the core goes through the plane, and the heights say
        // where: 6 and -2 put it 6 / 8 of the way along. The product below zero also rules out a
        // zero divisor.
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
        // The edge goes in whole with a length of 1, so t is a fraction of it, while s counts
        // along the capsule's axis.
        ClosestPoints(m_core, {a, edge, 1}, &s, &t);
        const VEC3 between = m_core.start + m_core.direction * s - a - edge * t;
        return dot(between, between) < m_radius * m_radius;
    }

    LINE_PART m_core;
    VEC3 m_end;
    float m_radius;
};

/// Looks for a plane between the box and the triangle: across an axis of the box, along the triangle, or along an axis
/// and an edge.
class BOX_VOLUME
{
public:
    explicit BOX_VOLUME(const CBox& box) : m_centre(box.position), m_axes(box.orientation), m_extents(box.halfExtents)
    {
    }

    // Moves the triangle into the box's own space, where the box reaches from minus to plus its
    // half extents, then tries 13 directions: three axes, the normal, and nine pairs of an axis
    // and an edge.
    bool Touches(const CORNERS& triangle) const
    {
        const auto& [x, y, z] = m_axes.row;
        const auto& [a, b, c] = m_extents;
        const WIDE_VECTOR seen = widen(triangle.SeenFrom(m_centre));
        const WIDE_VECTOR corner = {dot(All(x), seen), dot(All(y), seen), dot(All(z), seen)};
        if (IsBeyond(corner.x, a) || IsBeyond(corner.y, b) || IsBeyond(corner.z, c))
            return false;

        const WIDE_VECTOR edge = next(corner) - corner, opposite = next(next(corner)), normal = cross(edge, next(edge));
        const FLOAT4 i = absolute(edge.x), j = absolute(edge.y), k = absolute(edge.z), height = dot(normal, corner);
        // Along the cross of an axis and an edge both ends of the edge give the same value, so one
        // end and the opposite corner stand for the whole triangle.
        const WIDE_VECTOR ofEdge = cross(corner, edge), ofCorner = cross(opposite, edge);
        // All corners have one height along the normal, so it is passed twice. An edge parallel to
        // an axis gives 0 against a reach of 0, which separates nothing.
        return !IsApart(height, height, a * absolute(normal.x) + b * absolute(normal.y) + c * absolute(normal.z)) &&
               !IsApart(ofEdge.x, ofCorner.x, b * k + c * j) && !IsApart(ofEdge.y, ofCorner.y, c * i + a * k) &&
               !IsApart(ofEdge.z, ofCorner.z, a * j + b * i);
    }

private:
    /// Whether all corners lie on one side of the box.
    static bool IsBeyond(FLOAT4 corners, float reach)
    {
        // 15 means all four elements, the fourth being the first corner again.
        return getBits(corners > reach) == 15 || getBits(corners < -reach) == 15;
    }
    /// Whether two points both do, for any edge.
    static bool IsApart(FLOAT4 first, FLOAT4 second, FLOAT4 reach)
    {
        return getBits((_mm_min_ps(first, second) > reach) | (_mm_max_ps(first, second) < -reach));
    }

    VEC3 m_centre;
    CMatrix33 m_axes;
    VEC3 m_extents;
};

/// The box along the world's axes that holds a volume.
class BOX_AROUND
{
public:
    BOX_AROUND(const VEC3& centre, const VEC3& extents)
        : m_low(Widen(centre - extents)), m_high(Widen(centre + extents)), m_limits{}
    {
        // A pair keeps its two lower bounds and then its two upper ones negated, so one <= tests
        // both sides: lower <= high and -upper <= -low.
        for (const int axis : {0, 1, 2})
            m_limits[axis] = FLOAT4{m_high[axis], m_high[axis], -m_low[axis], -m_low[axis]};
    }

    /// Bits 0 and 1 say which boxes it meets.
    int operator()(const BOX_PAIR& pair) const
    {
        const auto isWithin = [&](int axis) { return _mm_load_ps(pair.bounds[axis]) <= m_limits[axis]; };
        const int bits = _mm_movemask_ps(FLOAT4(isWithin(0) & isWithin(1) & isWithin(2)));
        // Bits 0 and 2 belong to the first box, 1 and 3 to the second, and a box needs both of its
        // bits: binary 1101 gives 01.
        return bits & bits >> 2;
    }
    bool Meets(const CORNERS& triangle) const
    {
        const FLOAT4 a = Widen(triangle.a), b = Widen(triangle.b), c = Widen(triangle.c);
        const FLOAT4 low = _mm_min_ps(_mm_min_ps(a, b), c), high = _mm_max_ps(_mm_max_ps(a, b), c);
        return _mm_movemask_ps(FLOAT4((low > m_high) | (high < m_low))) == 0;
    }

private:
    static FLOAT4 Widen(const VEC3& v) { return FLOAT4{v.x, v.y, v.z, 0}; }

    FLOAT4 m_low, m_high;
    FLOAT4 m_limits[3];  ///< As the bounds of a pair.
};

/// How far a box that is given by its axes and half extents reaches along each axis of the world.
VEC3 getReach(const CMatrix33& axes, const VEC3& half)
{
    const auto& [x, y, z] = axes.row;
    // Takes the same world coordinate of all three axes. Half extents (3, 1, 2) turned a quarter
    // about z reach (1, 3, 2).
    const auto add = [&](float a, float b, float c) {
        return half.x * std::fabs(a) + half.y * std::fabs(b) + half.z * std::fabs(c);
    };
    return {add(x.x, y.x, z.x), add(x.y, y.y, z.y), add(x.z, y.z, z.z)};
}

}  // namespace

template<class VOLUME>
bool VolumeCollider::FindTouched(VolumeCache& cache, const VOLUME& volume, const VEC3& centre, const VEC3& reach)
{
    cache.touchedTriangles.Reset();
    // Without this margin rounding could drop a triangle that the volume's own test would find.
    const float rounding = GetRounding(centre);
    const BOX_AROUND box(centre, reach + VEC3{rounding, rounding, rounding});
    const auto visit = [&](uint32_t triangle) {
        const auto& [a, b, c] = m_mesh->triangles[triangle].vertices;
        const CORNERS corners = {m_mesh->vertices[a], m_mesh->vertices[b], m_mesh->vertices[c]};
        if (!box.Meets(corners) || !volume.Touches(corners))
            return true;
        flags |= COLLIDER_CONTACT;
        cache.touchedTriangles.Add(triangle);
        return !(flags & COLLIDER_FIRST_CONTACT);
    };
    if (m_model->GetTree())
        VisitLeaves(*m_model, box, [&](LeafRange leaf) { return VisitTriangles(*m_model, leaf, visit); });
    else
        for (uint32_t triangle = 0; triangle < m_mesh->triangleCount; ++triangle)
            visit(triangle);
    // True also when nothing is touched; a contact shows in the flags and the list.
    return true;
}

bool HybridSphereCollider::Collide(VolumeCache& cache, const CSphere& sphere, const HybridModel* model)
{
    const float radius = sphere.radius;
    return Start(model) && FindTouched(cache, SPHERE_VOLUME(sphere), sphere.position, {radius, radius, radius});
}

bool HybridCapsuleCollider::Collide(VolumeCache& cache, const CCapsule& capsule, const HybridModel* model)
{
    // The position is one end of the core, so the centre lies half a length further. From the
    // origin along z with length 4 and radius 1 the centre is (0, 0, 2) and the reach (1, 1, 3).
    const VEC3 half = capsule.axis * (capsule.length / 2), centre = capsule.position + half;
    const VEC3 reach = VEC3{std::fabs(half.x), std::fabs(half.y), std::fabs(half.z)} +
                       VEC3{capsule.radius, capsule.radius, capsule.radius};
    return Start(model) && FindTouched(cache, CAPSULE_VOLUME(capsule), centre, reach);
}

bool HybridBoxCollider::Collide(VolumeCache& cache, const CBox& box, const HybridModel* model)
{
    return Start(model) &&
           FindTouched(cache, BOX_VOLUME(box), box.position, getReach(box.orientation, box.halfExtents));
}

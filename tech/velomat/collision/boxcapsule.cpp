#include <algorithm>
#include <cfloat>

#include "velomat/collision/geometry.h"
#include "velomat/collision/pairs.h"

namespace {
/// A direction in which the shapes overlap, by what faces the capsule's side or end there.
struct SEPARATION {
    enum { FACE, EDGE, NEAREST_POINT } kind;
    int axis;     ///< Of the face or edge.
    float depth;  ///< The least overlap so far.
};

/// Everything in the box's coordinates. The capsule is its core, with a radius around it.
class BOX_CAPSULE
{
public:
    BOX_CAPSULE(const CBox& box, const CCapsule& capsule)
        : m_size(ByAxis(box.halfExtents)),
          m_half(ByAxis(ToLocal(box.orientation, capsule.axis * (capsule.length / 2)))),
          m_start(ByAxis(ToLocal(box.orientation, capsule.position - box.position))),
          m_middle(m_start + m_half),
          m_end(m_middle + m_half),
          m_radius(capsule.radius)
    {
    }

    /// False when the shapes lie apart; otherwise keeps the direction in which they overlap least.
    bool Touch() { return TestFaces() && TestEdges() && TestNearestPoint(); }
    int32_t WriteContacts(CONTACT_POINT* contacts, int32_t capacity);

private:
    bool Offer(decltype(SEPARATION::kind) kind, int axis, float depth)
    {
        if (depth < m_least.depth)
            m_least = {kind, axis, depth};
        return depth >= 0;
    }
    bool TestFaces();
    bool TestEdges();
    bool TestNearestPoint();

    COORDINATES OnCore(float t) const { return m_start + m_half * (2 * t); }
    COORDINATES FindNearest() const { return OnCore(FindNearestToBox(m_start, m_half * 2, m_size)); }
    float SideOf(int axis) const { return m_middle[axis] < 0 ? -1.0f : 1.0f; }
    bool IsFlatOn(int axis) const { return std::fabs(m_half[axis]) < CONTACT_TOLERANCE; }
    bool IsOver(int face, const COORDINATES& point) const;

    void Write(const COORDINATES& point, const COORDINATES& normal, float depth);
    void WriteNearest();
    void WriteOnFace(int face, const COORDINATES& core);
    void WriteFace(int face);
    void WriteCoreOnFace(int face);
    void WriteEdge(int axis);

    COORDINATES m_size, m_half, m_start, m_middle, m_end;
    float m_radius;
    SEPARATION m_least = {.depth = FLT_MAX};

    CONTACT_POINT* m_contacts = nullptr;
    int32_t m_capacity = 0, m_count = 0;
};

bool BOX_CAPSULE::TestFaces()
{
    for (int i = 0; i < 3; ++i)
        if (!Offer(SEPARATION::FACE, i, m_size[i] + std::fabs(m_half[i]) - std::fabs(m_middle[i]) + m_radius))
            return false;
    return true;
}

/// At right angles to an edge and to the core.
bool BOX_CAPSULE::TestEdges()
{
    for (int i = 0; i < 3; ++i) {
        const int j = Next(i), k = Next(j);
        const float square = m_half[j] * m_half[j] + m_half[k] * m_half[k];
        if (square == 0)
            continue;
        const float overlap = m_size[j] * std::fabs(m_half[k]) + m_size[k] * std::fabs(m_half[j]) -
                              std::fabs(m_middle[j] * m_half[k] - m_middle[k] * m_half[j]);
        if (!Offer(SEPARATION::EDGE, i, overlap / std::sqrt(square) + m_radius))
            return false;
    }
    return true;
}

/// Only this finds a corner, or an edge beside an end or parallel to the core.
bool BOX_CAPSULE::TestNearestPoint()
{
    const COORDINATES core = FindNearest(), offset = WayToBox(core, m_size);
    const float square = dot(offset, offset);
    if (square == 0)
        return true;  // the core itself reaches the box
    // The features above give the same up to rounding, and more contacts, when they are nearest.
    constexpr float ROUNDING = 1e-5f;
    const float depth = m_radius - std::sqrt(square);
    if (depth + ROUNDING < m_least.depth)
        m_least = {SEPARATION::NEAREST_POINT, 0, depth};
    return depth >= 0;
}

bool BOX_CAPSULE::IsOver(int face, const COORDINATES& point) const
{
    const int u = Next(face), v = Next(u);
    return std::fabs(point[u]) < m_size[u] && std::fabs(point[v]) < m_size[v];
}

void BOX_CAPSULE::Write(const COORDINATES& point, const COORDINATES& normal, float depth)
{
    if (depth >= 0 && m_count < m_capacity)
        m_contacts[m_count++] = {ToVector(point), depth, Unit(ToVector(normal))};
}

void BOX_CAPSULE::WriteNearest()
{
    const COORDINATES core = FindNearest(), offset = WayToBox(core, m_size);
    Write(core + offset, offset, m_least.depth);
}

/// The capsule's surface below a point of its core.
void BOX_CAPSULE::WriteOnFace(int face, const COORDINATES& core)
{
    COORDINATES normal = {}, point = core;
    normal[face] = -SideOf(face);
    point[face] += normal[face] * m_radius;
    Write(point, normal, m_size[face] + m_radius - SideOf(face) * core[face]);
}

void BOX_CAPSULE::WriteFace(int face)
{
    const bool isStartDeeper = m_half[face] * SideOf(face) > 0;
    const COORDINATES &first = isStartDeeper ? m_start : m_end, &other = isStartDeeper ? m_end : m_start;
    WriteOnFace(face, first);
    if (!IsFlatOn(face))
        return;
    if (IsOver(face, other))
        return WriteOnFace(face, other);
    const int u = Next(face), v = Next(u);
    float t;
    if (CrossesEdge(first, other, u, SignOf(other[u] - first[u]) * m_size[u], v, m_size[v], &t) ||
        CrossesEdge(first, other, v, SignOf(other[v] - first[v]) * m_size[v], u, m_size[u], &t))
        WriteOnFace(face, first + (other - first) * t);
}

/// The ends of the part that lies over the face; there may be none.
void BOX_CAPSULE::WriteCoreOnFace(int face)
{
    const int u = Next(face), v = Next(u);
    float t;
    for (const float side : {1.0f, -1.0f}) {
        if (CrossesEdge(m_start, m_end, u, side * m_size[u], v, m_size[v], &t))
            WriteOnFace(face, OnCore(t));
        if (CrossesEdge(m_start, m_end, v, side * m_size[v], u, m_size[u], &t))
            WriteOnFace(face, OnCore(t));
    }
    for (const COORDINATES* end : {&m_end, &m_start})
        if (IsOver(face, *end))
            WriteOnFace(face, *end);
}

void BOX_CAPSULE::WriteEdge(int axis)
{
    const int j = Next(axis), k = Next(j);
    const int face = std::fabs(m_half[j]) < std::fabs(m_half[k]) ? j : k;
    if (IsFlatOn(face))
        return WriteCoreOnFace(face);

    COORDINATES normal = {}, edge = {};
    normal[j] = -m_half[k];
    normal[k] = m_half[j];
    // Towards the box, also when the core has passed the edge.
    normal = normal * -SignOf(dot(normal, m_middle));
    edge[j] = -SignOf(normal[j]) * m_size[j];
    edge[k] = -SignOf(normal[k]) * m_size[k];
    float s, t;
    ClosestPointsOnLines(ToVector(m_middle), Unit(ToVector(m_half)), ToVector(edge), kIdentityMatrix33.row[axis], &s,
                         &t);
    edge[axis] = t;
    Write(edge, normal, m_least.depth);
}

int32_t BOX_CAPSULE::WriteContacts(CONTACT_POINT* contacts, int32_t capacity)
{
    m_contacts = contacts;
    m_capacity = capacity;
    if (m_least.kind == SEPARATION::NEAREST_POINT)
        WriteNearest();
    else if (m_least.kind == SEPARATION::FACE)
        WriteFace(m_least.axis);
    else
        WriteEdge(m_least.axis);
    return m_count;
}
}  // namespace

bool BoxCapsuleContacts(const CBox& box, const CCapsule& capsule, CONTACT_POINT* contacts, int32_t* count)
{
    const int32_t capacity = *count;
    *count = 0;
    BOX_CAPSULE pair(box, capsule);
    if (!pair.Touch())
        return false;
    *count = pair.WriteContacts(contacts, capacity);
    for (int32_t i = 0; i < *count; ++i) {
        contacts[i].point = box.position + ToWorld(box.orientation, contacts[i].point);
        contacts[i].normal = ToWorld(box.orientation, contacts[i].normal);
    }
    return true;
}

// Spheres and capsules on the ground: what touches is a point of the shape's core, with the radius around it.
#include <algorithm>

#include "velomat/collision/geometry.h"
#include "velomat/collision/topology.h"

namespace {
// Turns a core point and a feature of the ground into a contact. The contact point is the place on
// the round surface that reaches deepest against the normal.
class ROUND_CONTACTS : public TERRAIN_CONTACTS
{
public:
    // Only a reference to the ground is kept, so this may be made before the ground is built, but
    // must not outlive it.
    ROUND_CONTACTS(const CPrimitive& shape, float radius, const TOPOLOGY& ground, CContact* contacts, int32_t* count)
        : TERRAIN_CONTACTS(shape, contacts, count), m_radius(radius), m_ground(ground)
    {
    }
    void TouchFace(const TERRAIN_TRIANGLE& triangle, const CVector3& core);
    void TouchEdge(const TERRAIN_EDGE& edge, const CVector3& core);
    void TouchVertex(int32_t vertex, const CVector3& core);
    /// With the way to the core from its nearest point of the edge's line. A capsule's core may have passed through.
    void TouchEdgeAt(const TERRAIN_EDGE& edge, const CVector3& core, const CVector3& offset, bool mayHavePassed);

private:
    /// The feature's normal counts when the core runs right through it.
    void AddAway(const CVector3& core, const CVector3& offset, const CVector3& featureNormal)
    {
        // An offset of zero has no direction to scale, hence the other normal. With radius 2 and a
        // distance of 0.5 the contact is 1.5 deep.
        const float distance = VEC3_length(&offset);
        const CVector3 normal = distance > 0 ? offset * (1 / distance) : Unit(featureNormal);
        Add({core - normal * m_radius, m_radius - distance, normal});
    }

    float m_radius;
    const TOPOLOGY& m_ground;
};

void ROUND_CONTACTS::TouchFace(const TERRAIN_TRIANGLE& triangle, const CVector3& core)
{
    float depth;
    // The depth is negative while the core is above the triangle. With radius 0.5, a core 0.3
    // above gives 0.2, and one 0.1 below gives 0.6, still pushed out along the triangle's normal.
    if (m_ground.IsCovered(triangle, core, &depth) && depth > -m_radius)
        Add({core - triangle.normal * m_radius, m_radius + depth, triangle.normal});
}

void ROUND_CONTACTS::TouchEdgeAt(const TERRAIN_EDGE& edge, const CVector3& core, const CVector3& offset,
                                 bool mayHavePassed)
{
    const CVector3 &first = m_ground.NormalOf(edge.first), &last = m_ground.NormalOf(edge.last);
    const float bend = dot(first, last), a = dot(first, offset), b = dot(last, offset);
    // Up to a common factor these are the parts of the offset along each normal. Both are positive
    // only between the two normals, where the edge is nearer than either face. For normals (-1, 0)
    // and (0, 1) the offset (-0.3, 0.4) gives 0.3 and 0.4, so the edge takes it.
    const float beyondFirst = a - bend * b, beyondLast = b - bend * a, square = dot(offset, offset);
    if ((beyondFirst > 0 && beyondLast > 0) || square == 0) {
        if (square < m_radius * m_radius)
            AddAway(core, offset, first + last);
    } else if (mayHavePassed && beyondFirst < 0 && beyondLast < 0) {
        // The core is on the inner side of the edge, so the offset points into the ground. It is
        // reversed, and the distance adds to the radius instead of reducing it.
        const CVector3 normal = -Unit(offset);
        Add({core - normal * m_radius, m_radius + std::sqrt(square), normal});
    }
}

void ROUND_CONTACTS::TouchEdge(const TERRAIN_EDGE& edge, const CVector3& core)
{
    const CVector3 &start = m_ground.points[edge.vertices[0]], along = m_ground.points[edge.vertices[1]] - start;
    const float part = dot(core - start, along) / dot(along, along);
    // Beyond the ends the foot is not on the edge, and the contact is left to the vertices.
    if (part >= 0 && part <= 1)
        TouchEdgeAt(edge, core, core - start - along * part, false);
}

void ROUND_CONTACTS::TouchVertex(int32_t vertex, const CVector3& core)
{
    const CVector3 offset = core - m_ground.points[vertex];
    if (dot(offset, offset) > m_radius * m_radius)
        return;
    CVector3 normals = {};
    for (const int32_t triangle : m_ground.trianglesAt[vertex]) {
        const CVector3& normal = m_ground.triangles[triangle].normal;
        // Behind one of the planes the vertex is not what the core meets first. A core right on
        // the vertex gives 0 and stays, and then the summed normals serve as direction.
        if (dot(normal, offset) < 0)
            return;
        normals += normal;
    }
    AddAway(core, offset, normals);
}

/// Where a capsule's core passes an edge: beside it, or with an end.
void TouchEdgeWithCore(const CCapsule& capsule, const TOPOLOGY& ground, const TERRAIN_EDGE& edge,
                       ROUND_CONTACTS* contacts)
{
    const CVector3 &start = ground.points[edge.vertices[0]], along = ground.points[edge.vertices[1]] - start;
    const CVector3 offset = capsule.position - start, end = capsule.position + capsule.axis * capsule.length;
    // Here length is the squared length of the edge, while cosine and behind are measured along
    // the capsule's axis, which must be a unit vector.
    const float length = dot(along, along), cosine = dot(along, capsule.axis), behind = dot(offset, capsule.axis);
    const float determinant = length - cosine * cosine;
    // The determinant is length times the squared sine of the angle between the two, so this
    // catches sines up to 0.001, where the division below would lose its meaning.
    if (determinant <= 1e-6f * length) {
        // Side by side: the middle of the stretch that both share.
        const float from = std::max(0.0f, std::min(-behind, cosine - behind));
        // The edge's ends fall at -behind and cosine - behind on the axis. For 1 and 6 on a core
        // of length 4 the shared stretch is 1 to 4, and the contact sits at 2.5.
        const float to = std::min(capsule.length, std::max(-behind, cosine - behind));
        const CVector3 core = capsule.position + capsule.axis * ((from + to) / 2);
        if (from < to)
            contacts->TouchEdgeAt(edge, core, core - start - along * (dot(core - start, along) / length), true);
        return;
    }
    // Nearest points of the two endless lines: part is a share of the edge, t a distance along the
    // core.
    const float part = (dot(offset, along) - cosine * behind) / determinant;
    const float t = part * cosine - behind;
    // Past an end the capsule acts as a sphere there, and TouchEdge finds the foot anew because
    // part belonged to the unlimited line.
    if (t < 0 || t > capsule.length)
        contacts->TouchEdge(edge, t < 0 ? capsule.position : end);
    else if (part > 0 && part < 1) {
        const CVector3 core = capsule.position + capsule.axis * t;
        contacts->TouchEdgeAt(edge, core, core - start - along * part, true);
    }
}

// On the border of the patch the triangles do not surround the vertex, so their normals cannot
// tell whether the core is outside.
bool IsPeak(const TERRAIN_VERTEX& vertex)
{
    return vertex.isInterior && !vertex.isAllFlat;
}
}  // namespace

bool SphereTerrainCD::Collide(const CSphere& sphere, const TERRAIN& terrain, float flatTolerance, CContact* contacts,
                              int32_t* count)
{
    TOPOLOGY ground;
    ROUND_CONTACTS found(sphere, sphere.radius, ground, contacts, count);
    // Must come before Build, which takes its lists from the pool. It also gives up the lists of
    // the call before.
    CollisionDetection::reset();
    if (!ground.Build(terrain, flatTolerance))
        return false;

    for (const TERRAIN_TRIANGLE& triangle : ground.triangles)
        found.TouchFace(triangle, sphere.position);
    for (const TERRAIN_EDGE& edge : ground.edges)
        if (edge.IsConvex())
            found.TouchEdge(edge, sphere.position);
    for (size_t i = 0; i < ground.vertices.size(); ++i)
        if (IsPeak(ground.vertices[i]))
            found.TouchVertex(static_cast<int32_t>(i), sphere.position);
    return !found.IsCut();
}

bool CapsuleTerrainCD::Collide(const CCapsule& capsule, const TERRAIN& terrain, float flatTolerance, CContact* contacts,
                               int32_t* count)
{
    TOPOLOGY ground;
    ROUND_CONTACTS found(capsule, capsule.radius, ground, contacts, count);
    CollisionDetection::reset();
    if (!ground.Build(terrain, flatTolerance))
        return false;

    const CVector3 end = capsule.position + capsule.axis * capsule.length;
    for (const TERRAIN_TRIANGLE& triangle : ground.triangles) {
        // The end that points to the ground, or both when the capsule lies flat.
        const float slope = dot(capsule.axis, triangle.normal);
        // A positive slope means that the axis leads away from the ground, so the start is the
        // lower end. With a tolerance of 0.01, a slope of 0.5 tests the start only and 0.005 tests
        // both.
        if (slope > -flatTolerance)
            found.TouchFace(triangle, capsule.position);
        if (slope < flatTolerance)
            found.TouchFace(triangle, end);
    }
    for (const TERRAIN_EDGE& edge : ground.edges)
        if (edge.IsConvex())
            TouchEdgeWithCore(capsule, ground, edge, &found);
    for (size_t i = 0; i < ground.vertices.size(); ++i)
        if (IsPeak(ground.vertices[i])) {
            // The foot of the vertex on the axis, held to the core's length, is the core's nearest
            // point.
            const float along = dot(capsule.axis, ground.points[i] - capsule.position);
            found.TouchVertex(static_cast<int32_t>(i),
                              capsule.position + capsule.axis * std::min(std::max(along, 0.0f), capsule.length));
        }
    return !found.IsFull();
}

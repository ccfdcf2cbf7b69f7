#include <algorithm>
#include <cfloat>

#include "velomat/collision/geometry.h"
#include "velomat/collision/pairs.h"

namespace {
/// Cosine of the angle below which faces lie on each other, and edges along each other.
constexpr float PARALLEL = 1 - CONTACT_TOLERANCE * CONTACT_TOLERANCE / 2;

/// Edges this close to parallel (square of the sine) give an axis of rounding errors, which would part boxes that
/// touch.
constexpr float SAME_DIRECTION = 1e-6f;

/// Two boxes, each as the other sees it.
struct BOX_PAIR {
    const CBox &a, &b;
    COORDINATES halfA = ByAxis(a.halfExtents), halfB = ByAxis(b.halfExtents);
    COORDINATES offsetA = ByAxis(ToLocal(a.orientation, b.position - a.position));  ///< From A to B, in A's axes.
    COORDINATES offsetB = ByAxis(ToLocal(b.orientation, b.position - a.position));
    float cosine[3][3];  ///< Between an axis of A and one of B.
    float size[3][3];    ///< Without sign.

    BOX_PAIR(const CBox& first, const CBox& second) : a(first), b(second)
    {
        for (int i = 0; i < 3; ++i)
            for (int j = 0; j < 3; ++j) {
                cosine[i][j] = dot(a.orientation.row[i], b.orientation.row[j]);
                size[i][j] = std::fabs(cosine[i][j]);
            }
    }
};

/// A direction in which the boxes overlap: a face's normal of A or of B, or at right angles to an edge of each.
struct SEPARATION {
    enum { FACE_OF_A, FACE_OF_B, EDGES } kind;
    int i, j;     ///< The axis of A, and of B.
    float depth;  ///< The least overlap so far.

    void Offer(decltype(kind) newKind, int newI, int newJ, float newDepth)
    {
        if (newDepth < depth)
            *this = {newKind, newI, newJ, newDepth};
    }
};

bool TestFaces(const BOX_PAIR& p, SEPARATION* least)
{
    for (int i = 0; i < 3; ++i) {
        const float* size = p.size[i];
        const float depth =
            p.halfA[i] + size[0] * p.halfB[0] + size[1] * p.halfB[1] + size[2] * p.halfB[2] - std::fabs(p.offsetA[i]);
        if (depth < 0)
            return false;
        least->Offer(SEPARATION::FACE_OF_A, i, 0, depth);
    }
    for (int j = 0; j < 3; ++j) {
        const float depth = p.halfB[j] + p.size[0][j] * p.halfA[0] + p.size[1][j] * p.halfA[1] +
                            p.size[2][j] * p.halfA[2] - std::fabs(p.offsetB[j]);
        if (depth < 0)
            return false;
        least->Offer(SEPARATION::FACE_OF_B, 0, j, depth);
    }
    return true;
}

bool TestEdges(const BOX_PAIR& p, SEPARATION* least)
{
    for (int i = 0; i < 3; ++i) {
        const int i1 = Next(i), i2 = Next(i1);
        for (int j = 0; j < 3; ++j) {
            const int j1 = Next(j), j2 = Next(j1);
            const float square = p.cosine[i][j1] * p.cosine[i][j1] + p.cosine[i][j2] * p.cosine[i][j2];
            if (square < SAME_DIRECTION)
                continue;
            const float distance = std::fabs(p.offsetA[i2] * p.cosine[i1][j] - p.offsetA[i1] * p.cosine[i2][j]);
            const float overlap = p.halfA[i1] * p.size[i2][j] + p.halfA[i2] * p.size[i1][j] +
                                  p.halfB[j1] * p.size[i][j2] + p.halfB[j2] * p.size[i][j1] - distance;
            if (overlap < 0)
                return false;
            if (overlap * overlap < least->depth * least->depth * square)
                least->Offer(SEPARATION::EDGES, i, j, overlap / std::sqrt(square));
        }
    }
    return true;
}

/// The corner that lies farthest along a direction, or against it.
CVector3 FarthestCorner(const CBox& box, const CVector3& direction, float side)
{
    const CVector3 along = ToLocal(box.orientation, direction), &half = box.halfExtents;
    const CVector3 corner = {SignOf(along.x) * half.x, SignOf(along.y) * half.y, SignOf(along.z) * half.z};
    return box.position + ToWorld(box.orientation, corner * side);
}

CONTACT_POINT DeepestPoint(const BOX_PAIR& p, const SEPARATION& least)
{
    const CVector3 &axisA = p.a.orientation.row[least.i], &axisB = p.b.orientation.row[least.j];
    if (least.kind == SEPARATION::FACE_OF_A) {
        const float side = -SignOf(p.offsetA[least.i]);
        return {FarthestCorner(p.b, axisA, side), least.depth, axisA * side};
    }
    if (least.kind == SEPARATION::FACE_OF_B) {
        const float side = -SignOf(p.offsetB[least.j]);
        return {FarthestCorner(p.a, axisB, -side), least.depth, axisB * side};
    }
    CVector3 normal = Unit(cross(axisA, axisB));
    normal = normal * -SignOf(dot(normal, p.b.position - p.a.position));
    const CVector3 onA = FarthestCorner(p.a, normal, -1), onB = FarthestCorner(p.b, normal, 1);
    float s, t;
    ClosestPointsOnLines(onA, axisA, onB, axisB, &s, &t);
    return {onA + axisA * s, least.depth, normal};
}

/// The face of a box that looks at the other box.
struct FACE {
    const CBox& box;
    int axis;
    float side;
    CVector3 normal;  ///< Towards box A.
    COORDINATES half = ByAxis(box.halfExtents);
    int u = Next(axis), v = Next(u);

    CVector3 Corner(int number) const  ///< As a loop.
    {
        COORDINATES corner;
        corner[axis] = side * half[axis];
        corner[u] = number == 0 || number == 3 ? half[u] : -half[u];
        corner[v] = number < 2 ? half[v] : -half[v];
        return box.position + ToWorld(box.orientation, ToVector(corner));
    }
    COORDINATES Locate(const CVector3& point) const { return ByAxis(ToLocal(box.orientation, point - box.position)); }
    bool Covers(const COORDINATES& point) const
    {
        return std::fabs(point[u]) < half[u] && std::fabs(point[v]) < half[v];
    }
};

/// The contacts between two faces that lie on each other.
struct MANIFOLD {
    CONTACT_POINT* contacts;
    int32_t capacity;
    int32_t count;

    /// A point of the other face, in the coordinates of this one; false when it no longer fits.
    bool Add(const FACE& face, COORDINATES point)
    {
        const float depth = face.half[face.axis] - face.side * point[face.axis];
        if (depth <= 0)
            return true;
        if (count >= capacity)
            return false;
        point[face.axis] = face.side * face.half[face.axis];
        contacts[count++] = {face.box.position + ToWorld(face.box.orientation, ToVector(point)), depth, face.normal};
        return true;
    }
    bool AddCorners(const FACE& face, const COORDINATES (&corners)[4])
    {
        return std::ranges::all_of(corners,
                                   [&](const auto& corner) { return !face.Covers(corner) || Add(face, corner); });
    }
    bool AddCrossings(const FACE& face, const COORDINATES (&corners)[4], const FACE& other);
    void KeepBetter();
};

/// Where the outlines of both faces cross.
bool MANIFOLD::AddCrossings(const FACE& face, const COORDINATES (&corners)[4], const FACE& other)
{
    const struct {
        int axis, along;
        float value;
    } edges[] = {
        {face.v, face.u, face.half[face.v]},
        {face.u, face.v, -face.half[face.u]},
        {face.v, face.u, -face.half[face.v]},
        {face.u, face.v, face.half[face.u]},
    };
    for (const auto& edge : edges)
        for (int k = 0; k < 4; ++k) {
            const COORDINATES &from = corners[k], &to = corners[(k + 1) % 4];
            const float length = 2 * other.half[k % 2 == 0 ? other.u : other.v];
            float t;
            if (std::fabs(to[edge.along] - from[edge.along]) >= length * PARALLEL ||
                !CrossesEdge(from, to, edge.axis, edge.value, edge.along, face.half[edge.along], &t))
                continue;
            if (!Add(face, from + (to - from) * t))
                return false;
        }
    return true;
}

/// The first contact is the deepest point of the boxes. The faces' own are better unless they lie much deeper.
void MANIFOLD::KeepBetter()
{
    if (count < 2)
        return;
    const float deepest = std::max_element(contacts + 1, contacts + count, [](const auto& x, const auto& y) {
                              return x.depth < y.depth;
                          })->depth;
    if (deepest > 2 * contacts[0].depth) {
        count = 1;
        return;
    }
    std::copy(contacts + 1, contacts + count, contacts);
    --count;
}

/// Of the faces that lie on each other, the pair with the smallest gap; false without any.
bool FindFaces(const BOX_PAIR& p, int* axisA, int* axisB)
{
    float smallest = FLT_MAX;
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j) {
            const float gap = p.halfA[i] + p.halfB[j] - std::fabs(p.offsetB[j]);
            if (p.size[i][j] <= PARALLEL || gap >= smallest)
                continue;
            smallest = gap;
            *axisA = i;
            *axisB = j;
        }
    return smallest < FLT_MAX;
}

bool AddFaceContacts(const BOX_PAIR& p, int axisA, int axisB, MANIFOLD* manifold)
{
    const float sideA = p.offsetA[axisA] >= 0 ? 1.0f : -1.0f, sideB = -SignOf(p.offsetB[axisB]);
    const FACE faceA = {p.a, axisA, sideA, p.a.orientation.row[axisA] * -sideA};
    const FACE faceB = {p.b, axisB, sideB, p.b.orientation.row[axisB] * sideB};
    COORDINATES cornersOfA[4], cornersOfB[4];
    for (int k = 0; k < 4; ++k) {
        cornersOfA[k] = faceB.Locate(faceA.Corner(k));
        cornersOfB[k] = faceA.Locate(faceB.Corner(k));
    }
    return manifold->AddCorners(faceB, cornersOfA) && manifold->AddCorners(faceA, cornersOfB) &&
           (manifold->count >= 5 || manifold->AddCrossings(faceB, cornersOfA, faceA));
}
}  // namespace

bool BoxBoxOverlap(const CBox& a, const CBox& b)
{
    const BOX_PAIR pair(a, b);
    SEPARATION least = {.depth = 0};
    return TestFaces(pair, &least) && TestEdges(pair, &least);
}

bool BoxBoxContacts(const CBox& a, const CBox& b, CONTACT_POINT* contacts, int32_t* count)
{
    MANIFOLD manifold = {contacts, *count, 0};
    *count = 0;
    const float reach = a.halfDiagonal + b.halfDiagonal;
    // Twice, because a box that encloses others keeps the diagonal of the largest.
    if (VEC3_distanceSq(&a.position, &b.position) > 2 * reach * reach)
        return false;

    const BOX_PAIR pair(a, b);
    SEPARATION least = {.depth = FLT_MAX};
    if (!TestFaces(pair, &least) || !TestEdges(pair, &least))
        return false;
    manifold.contacts[manifold.count++] = DeepestPoint(pair, least);

    int axisA = 0, axisB = 0;
    if (FindFaces(pair, &axisA, &axisB)) {
        if (!AddFaceContacts(pair, axisA, axisB, &manifold))
            return false;
        manifold.KeepBetter();
    }
    *count = manifold.count;
    return true;
}

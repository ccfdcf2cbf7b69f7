/*
 * Finds how lines, boxes and triangles lie to each other, mostly as parameters along a line that
 * the caller turns into points. The box functions work along the box's own axes, so callers
 * convert their points first; FindNearestToBox asks WayToBox at several places on its way. No
 * state is kept between calls. After a false answer, ClosestPointsOnLines has still set both
 * outputs to 0, and CrossesEdge may have written t.
 */
#include "velomat/collision/geometry.h"

#include <algorithm>
#include <cfloat>

constexpr float PARALLEL = 1e-6f;  ///< Square of the sine between two directions.
constexpr float TINY = 1e-6f;

static float Within(float t, float end)
{
    return std::min(std::max(t, 0.0f), end);
}

void ClosestPoints(const LINE_PART& first, const LINE_PART& second, float* s, float* t)
{
    const CVector3 &u = first.direction, &v = second.direction, w = second.start - first.start;
    // A part without length is all at its start: its products are 0, and so are the quotients then.
    const float uu = std::max(dot(u, u), FLT_MIN), vv = std::max(dot(v, v), FLT_MIN);
    const float uv = dot(u, v), uw = dot(u, w), vw = dot(v, w);
    const float perU = 1 / uu, perV = 1 / vv;  // the divisions run side by side

    const float determinant = uu * vv - uv * uv;
    // Parallel parts can have many closest pairs, so s starts from the smaller projection of the
    // second part's ends. If the first runs from 0 to 10 and the second from 7 back to 3, s = 3
    // and then t = 4. Clamping one parameter can shift the other, hence the second solution for s.
    const float nearest = determinant > PARALLEL * uu * vv ? (uw * vv - uv * vw) / determinant
                                                           : std::min(uw, uw + uv * second.end) * perU;
    *t = Within((uv * Within(nearest, first.end) - vw) * perV, second.end);
    *s = Within((uw + uv * *t) * perU, first.end);
}

bool ClosestPointsOnLines(const CVector3& p, const CVector3& u, const CVector3& q, const CVector3& v, float* s,
                          float* t)
{
    const float cosine = dot(u, v), square = 1 - cosine * cosine;
    *s = *t = 0;
    if (square <= PARALLEL)
        return false;
    const CVector3 w = q - p;
    *s = (dot(u, w) - cosine * dot(v, w)) / square;
    *t = (cosine * dot(u, w) - dot(v, w)) / square;
    return true;
}

COORDINATES WayToBox(const COORDINATES& point, const COORDINATES& halfExtents)
{
    COORDINATES way;
    for (int i = 0; i < 3; ++i)
        way[i] = std::min(std::max(point[i], -halfExtents[i]), halfExtents[i]) - point[i];
    return way;
}

/// How fast the distance grows is a line between the places where the way passes the planes of the faces, so the range
/// narrows to one piece of it.
float FindNearestToBox(const COORDINATES& start, const COORDINATES& way, const COORDINATES& halfExtents)
{
    // Half the slope of the squared distance. It never falls along the way, so while it is
    // negative the nearest point is still ahead.
    const auto growth = [&](float t) { return -dot(WayToBox(start + way * t, halfExtents), way); };
    float low = 0, high = 1, before = growth(low), after = growth(high);
    if (before >= 0)
        return low;
    if (after <= 0)
        return high;
    for (int i = 0; i < 3; ++i)
        for (const float side : {-halfExtents[i], halfExtents[i]}) {
            const float t = (side - start[i]) / way[i];
            // Without movement on this axis t is infinite or NaN; the negated test skips both.
            if (!(t > low && t < high))
                continue;
            const float here = growth(t);
            (here > 0 ? high : low) = t;
            (here > 0 ? after : before) = here;
        }
    // Start (-3, 0, 0), way (4, 4, 0) and half extents of 1 leave the range 0.25 to 0.5 with
    // growth -4 and 4, so the result is 0.375.
    return low + (high - low) * before / (before - after);
}

bool CrossesEdge(const COORDINATES& from, const COORDINATES& to, int axis, float value, int other, float half, float* t)
{
    const float way = to[axis] - from[axis];
    if (std::fabs(way) <= TINY)
        return false;
    *t = (value - from[axis]) / way;
    return *t > 0 && *t < 1 && std::fabs(from[other] + *t * (to[other] - from[other])) < half;
}

bool RayTriangle(const CVector3& v0, const CVector3& v1, const CVector3& v2, const CVector3& origin,
                 const CVector3& direction, float* t)
{
    const CVector3 e1 = v1 - v0, e2 = v2 - v0, s = origin - v0;
    const CVector3 p = cross(direction, e1);
    const float determinant = dot(e2, p);
    // u and v are the weights of e2 and e1 times the determinant, so only a hit costs a division.
    const float u = dot(s, p);
    if (determinant < TINY || u < 0 || u > determinant)
        return false;
    const CVector3 q = cross(s, e2);
    const float v = dot(direction, q);
    if (v < 0 || u + v > determinant)
        return false;
    *t = dot(e1, q) / determinant;
    return true;
}

/// The geometry that the pairs of shapes and the terrain share.
#pragma once

#include "velomat/vectors.h"

/// A vector along a box's axes, by their numbers.
struct COORDINATES {
    float at[3];

    constexpr float operator[](int axis) const { return at[axis]; }
    constexpr float& operator[](int axis) { return at[axis]; }
};
constexpr COORDINATES ByAxis(const CVector3& v) { return {v.x, v.y, v.z}; }
constexpr CVector3 ToVector(const COORDINATES& c) { return {c[0], c[1], c[2]}; }
constexpr COORDINATES operator+(const COORDINATES& a, const COORDINATES& b) {
    return {a[0] + b[0], a[1] + b[1], a[2] + b[2]};
}
constexpr COORDINATES operator-(const COORDINATES& a, const COORDINATES& b) {
    return {a[0] - b[0], a[1] - b[1], a[2] - b[2]};
}
constexpr COORDINATES operator*(const COORDINATES& a, float s) { return {a[0] * s, a[1] * s, a[2] * s}; }
constexpr float dot(const COORDINATES& a, const COORDINATES& b) { return a[0] * b[0] + a[1] * b[1] + a[2] * b[2]; }
constexpr int Next(int axis) { return axis == 2 ? 0 : axis + 1; }
constexpr float SignOf(float x) { return x > 0 ? 1.0f : -1.0f; }

/// The points start + t * direction for 0 <= t <= end; the direction may have any length.
struct LINE_PART { CVector3 start, direction; float end; };

/// Whether two lines without end surely pass at more than a distance: most segments that miss do, and this is cheap.
/// u is a unit vector.
inline bool LinesPassFarther(const CVector3& p, const CVector3& u, const CVector3& q, const CVector3& v, float distance)
{
    const CVector3 across = cross(u, v), offset = q - p;
    const float gap = dot(across, offset), rounding = 1e-12f * dot(offset, offset) * dot(v, v);
    return gap * gap > distance * distance * dot(across, across) + rounding;
}

/// The parameters of the closest points, s on the first and t on the second. Of parallel parts it is the pair with the
/// smallest s.
void ClosestPoints(const LINE_PART& first, const LINE_PART& second, float* s, float* t);
/// The same for lines without end, with unit directions; parallel ones are compared at p and q.
bool ClosestPointsOnLines(const CVector3& p, const CVector3& u, const CVector3& q, const CVector3& v, float* s,
                          float* t);

/// From a point to the nearest one of a box around the origin.
COORDINATES WayToBox(const COORDINATES& point, const COORDINATES& halfExtents);
/// The part of the way from the start before its point that is nearest to such a box.
float FindNearestToBox(const COORDINATES& start, const COORDINATES& way, const COORDINATES& halfExtents);

/// Whether the way between two points crosses, seen along the third axis, the edge of a rectangle: at `value` on one
/// axis, within +-half on the other. t is the part of the way before it.
bool CrossesEdge(const COORDINATES& from, const COORDINATES& to, int axis, float value, int other, float half,
                 float* t);

/// Only a ray along (v1 - v0) x (v2 - v0) can hit, before its origin too: t has any sign.
bool RayTriangle(const CVector3& v0, const CVector3& v1, const CVector3& v2, const CVector3& origin,
                 const CVector3& direction, float* t);

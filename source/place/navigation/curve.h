/// The curve of routes, for the game and for the builder.
#pragma once
#include "base/maths/maths.h"

/// The uniform Catmull-Rom curve, which goes from b at 0 to c at 1.
inline VEC3 SPLINE_getPoint(const VEC3& a, const VEC3& b, const VEC3& c, const VEC3& d, float t)
{
    const float t2 = t * t, t3 = t2 * t;
    return (a * (2 * t2 - t3 - t) + b * (3 * t3 - 5 * t2 + 2) + c * (4 * t2 - 3 * t3 + t) + d * (t3 - t2)) * 0.5f;
}

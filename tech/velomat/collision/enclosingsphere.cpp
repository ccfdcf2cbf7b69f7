#include "velomat/collision/enclosingsphere.h"

#include <algorithm>
#include <bit>
#include <cfloat>

namespace {
constexpr float SAME_POINT = 0.001f;  ///< Squares of distances.
constexpr float FLAT = 1e-6f;         ///< Part of what the volume's square could be.

struct BALL {
    CVector3 centre;
    float square;  ///< Of the radius.

    float Excess(const CVector3& point) const { return VEC3_distanceSq(&centre, &point) - square; }
};

/// The points on the surface; they alone decide the ball.
struct SUPPORT {
    CVector3 points[4];
    int count;
};

/// The smallest ball with all of two to four points on its surface; endless for points in a line or plane.
BALL Through(const SUPPORT& support)
{
    const CVector3 &origin = support.points[0], a = support.points[1] - origin;
    if (support.count == 2)
        return {origin + a * 0.5f, dot(a, a) / 4};

    // Without a fourth point the centre lies in the plane of the three.
    const bool isSolid = support.count == 4;
    const CVector3 b = support.points[2] - origin, c = isSolid ? support.points[3] - origin : cross(a, b);
    const float volume = dot(cross(a, b), c);
    if (volume * volume <= FLAT * dot(a, a) * dot(b, b) * dot(c, c))
        return {{}, FLT_MAX};
    const CVector3 toCentre =
        (cross(b, c) * dot(a, a) + cross(c, a) * dot(b, b) + cross(a, b) * (isSolid ? dot(c, c) : 0)) * (0.5f / volume);
    return {origin + toCentre, dot(toCentre, toCentre)};
}

/// The smallest ball through the new point and some of the support that holds the rest of it. When rounding lets none
/// hold all, the one that misses least.
BALL Grow(SUPPORT* support, const CVector3& point)
{
    const SUPPORT old = *support;
    BALL best = {{}, FLT_MAX};
    float leastExcess = FLT_MAX;
    for (uint32_t chosen = 1; chosen < 1u << old.count; ++chosen) {
        if (std::popcount(chosen) == 4)
            continue;
        SUPPORT candidate = {{point}, 1};
        for (int i = 0; i < old.count; ++i)
            if (chosen & 1 << i)
                candidate.points[candidate.count++] = old.points[i];
        const BALL ball = Through(candidate);
        float excess = 0;
        for (int i = 0; i < old.count; ++i)
            if (!(chosen & 1 << i))
                excess = std::max(excess, ball.Excess(old.points[i]));
        if (excess < leastExcess || (excess == leastExcess && ball.square < best.square)) {
            leastExcess = excess;
            best = ball;
            *support = candidate;
        }
    }
    return best;
}
}  // namespace

void ComputeEnclosingSphere(std::span<const CVector3> points, CSphere* sphere)
{
    SUPPORT support = {{points[0]}, 1};
    BALL ball = {points[0], 0};
    for (size_t i = 0; i < points.size();) {
        const CVector3& point = points[i++];
        const auto isSame = [&](const CVector3& other) { return VEC3_distanceSq(&point, &other) < SAME_POINT; };
        if (std::any_of(support.points, support.points + support.count, isSame) || ball.Excess(point) <= 0)
            continue;
        const BALL larger = Grow(&support, point);
        if (larger.square < FLT_MAX && larger.square > ball.square) {
            ball = larger;
            i = 0;  // points that were inside may not be now
        }
    }
    *sphere = CSphere(ball.centre, std::sqrt(ball.square), nullptr);
}

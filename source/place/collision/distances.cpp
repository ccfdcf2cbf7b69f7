#include "collision/distances.h"

#include <cfloat>

#include "base/debug/debug.h"
#include "developer/dbg.h"
#include "developer/gameconsole.h"

static VEC3 getPoint(const LINE_PART& segment, float t)
{
    return segment.start + segment.direction * t;
}

static const CLOSEST_POINTS& drawIf(HASHNAME label, const CLOSEST_POINTS& points)
{
    constexpr DBG_COLOUR YELLOW = {255, 255, 0};
    constexpr float RADIUS = 0.1f;
    if (GAMECONSOLE_isDefinedHash(label)) {
        DBG_drawSphere(YELLOW, points.onSegment, RADIUS);
        DBG_drawSphere(YELLOW, points.onOther, RADIUS);
        DBG_drawLine(YELLOW, points.onSegment, points.onOther);
    }
    return points;
}

/// The closest points are found by dividing by the square of a direction. Without length, all is at the start.
static void checkDivisor(const VEC3& direction)
{
    constexpr float LEAST = 1e-6f;
    static constinit bool isTold = false;  // once: whoever stands beside such a triangle asks in every frame
    if (!isTold && dot(direction, direction) <= LEAST) {
        isTold = true;
        DEBUG_printf("Impending divide o'flow detected\n");
    }
}

CLOSEST_POINTS DISTANCE_toPoint(const LINE_PART& segment, const VEC3& point)
{
    checkDivisor(segment.direction);
    const float square = dot(segment.direction, segment.direction);
    const float along = dot(segment.direction, point - segment.start);
    const float t = along <= 0 ? 0 : along >= segment.end * square ? segment.end : along / square;
    return drawIf("DEBUG_SEGVEC"_name, {getPoint(segment, t), point});
}

CLOSEST_POINTS DISTANCE_toSegment(const LINE_PART& segment, const LINE_PART& other)
{
    checkDivisor(segment.direction);
    checkDivisor(other.direction);
    float s, t;
    ClosestPoints(segment, other, &s, &t);
    return drawIf("DEBUG_SEGSEG"_name, {getPoint(segment, s), getPoint(other, t)});
}

CLOSEST_POINTS DISTANCE_toBox(const LINE_PART& segment, const CBox& box)
{
    const COORDINATES half = ByAxis(box.halfExtents);
    const COORDINATES start = ByAxis(ToLocal(box.orientation, segment.start - box.position));
    const COORDINATES way = ByAxis(ToLocal(box.orientation, segment.direction * segment.end));
    const float t = FindNearestToBox(start, way, half);
    const VEC3 onSegment = getPoint(segment, t * segment.end);
    const VEC3 toBox = ToWorld(box.orientation, ToVector(WayToBox(start + way * t, half)));
    return drawIf("DEBUG_SEGBOX"_name, {onSegment, onSegment + toBox});
}

/// Whether the point lies right above or below the triangle. Nothing does where it has no area, and so no normal.
static bool isAbove(const FLAT_TRIANGLE& triangle, const VEC3& point)
{
    const auto& [a, b, c] = triangle.corners;
    const auto isInside = [&](const VEC3& from, const VEC3& to) {
        return dot(cross(to - from, point - from), triangle.normal) > 0;
    };
    return isInside(a, b) && isInside(b, c) && isInside(c, a);
}

float DISTANCE_toTriangleSquared(const LINE_PART& segment, const FLAT_TRIANGLE& triangle)
{
    checkDivisor(segment.direction);
    const VEC3 ends[] = {segment.start, getPoint(segment, segment.end)};
    float heights[2], least = FLT_MAX;
    for (const int i : {0, 1}) {
        heights[i] = dot(triangle.normal, ends[i] - triangle.corners[0]);
        if (heights[i] * heights[i] < least && isAbove(triangle, ends[i]))
            least = heights[i] * heights[i];
    }
    if (heights[0] * heights[1] < 0 &&
        isAbove(triangle, ends[0] + (ends[1] - ends[0]) * (heights[0] / (heights[0] - heights[1]))))
        return 0;
    for (int i = 0; i < 3; ++i) {
        const VEC3 &from = triangle.corners[i], edge = triangle.corners[(i + 1) % 3] - from;
        checkDivisor(edge);
        float s, t;
        ClosestPoints(segment, {from, edge, 1}, &s, &t);
        const VEC3 way = getPoint(segment, s) - from - edge * t;
        least = std::min(least, dot(way, way));
    }
    return least;
}

// Fits covers to their walls: a level's builder places a node roughly, and asks on the console.
#include <algorithm>

#include "collision/segmentcollider.h"
#include "developer/editor.h"
#include "navigation/cover.h"
#include "navigation/node.h"
#include "world/heading.h"

namespace {

constexpr float WALL_REACH = 2.5f, WALL_DISTANCE = 0.75f;  // how far the wall may be, and will be
constexpr float END_GAP = 0.25f;                           // from the wall's ends

struct WALL {
    VEC3 point, normal;
    VEC3 place;        ///< Of who stands before it.
    VEC3 side;         ///< Along it: to the right of who looks at it.
    float left, right;  ///< How far it goes on from there.
};

bool cast(const NAVNODE& node, const VEC3& start, const VEC3& way, SEGMENTCOLLIDER& collider)
{
    return collider.CollideSegment({.start = start, .end = start + way, .cell = node.cell, .seenBy = SEEN_BY_ALL});
}

/// How far the wall goes on in a direction, at most 2.
float measure(const NAVNODE& node, const WALL& wall, const VEC3& way)
{
    constexpr float STEP_METRES = 0.02f, DEPTH_METRES = 0.825f;
    constexpr int32_t STEPS = 100;
    SEGMENTCOLLIDER collider;
    int32_t i = 0;
    while (i <= STEPS &&
           cast(node, wall.place + way * (static_cast<float>(i) * STEP_METRES), wall.normal * -DEPTH_METRES, collider))
        ++i;
    return static_cast<float>(std::max(i - 1, 0)) * STEP_METRES;
}

bool findWall(const NAVNODE& node, const VEC3& eye, WALL& wall)
{
    SEGMENTCOLLIDER collider;
    const VEC3 way = ANGLE_getFacing(node.cover->angle) * WALL_REACH, end = eye + way;
    if (!cast(node, eye, way, collider)) {
        DEBUG_printf("NAVNODE didn't collide %f,%f,%f to %f,%f,%f\n", eye.x, eye.y, eye.z, end.x, end.y, end.z);
        return false;
    }
    wall.point = collider.hitPoint;
    wall.normal = collider.hitNormal;
    wall.place = wall.point + wall.normal * WALL_DISTANCE;
    wall.side = {-wall.normal.y, wall.normal.x, 0};
    DEBUG_printf(" + Impact=%f,%f,%f Normal=%f,%f,%f Newpos=%f,%f,%f\n", wall.point.x, wall.point.y, wall.point.z,
                 wall.normal.x, wall.normal.y, wall.normal.z, wall.place.x, wall.place.y, wall.place.z);
    wall.left = measure(node, wall, -wall.side);
    wall.right = measure(node, wall, wall.side);
    DEBUG_printf(" + left=%f right=%f\n", -wall.left, wall.right);
    return true;
}

float getHeading(const VEC3& from, const VEC3& to)
{
    return ANGLE_headingFromVector(to.x - from.x, to.y - from.y);
}

/// The middle of the wall, or the end from which people lean out.
VEC3 choosePlace(const NAVCOVER& cover, const WALL& wall)
{
    float offset = (wall.right - wall.left) / 2;
    if (cover.HasLeft() && !cover.HasRight())
        offset = END_GAP - wall.left;
    if (cover.HasRight() && !cover.HasLeft())
        offset = wall.right - END_GAP;
    return wall.place + wall.side * offset;
}

NAVCOVER_LINES measureRange(const WALL& wall, const VEC3& place, float width)
{
    const VEC3 ends[] = {wall.point + wall.side * wall.left, wall.point - wall.side * wall.right};
    for (const VEC3& end : ends)
        DEBUG_printf(" + end=%f,%f,%f\n", end.x, end.y, end.z);
    NAVCOVER_LINES lines = {};
    lines.angle = ANGLE_wrap(ANGLE_headingFromVector(wall.normal.x, wall.normal.y));
    lines.rangeMinus = ANGLE_wrap(lines.angle - getHeading(ends[0], place)) - 360;
    lines.rangePlus = 360 - ANGLE_wrap(getHeading(ends[1], place) - lines.angle);
    const float half = width / 2;
    lines.width = 2 * (half < END_GAP - wall.left ? END_GAP - wall.left : std::min(half, wall.right - END_GAP));
    return lines;
}

}  // namespace

void NAVCOVER::FixToWall(NAVNODE& node)
{
    constexpr VEC3 EYE = {0, 0, 0.5f};
    constexpr int PASSES = 2;  // the second finds the ends from the middle
    NAVCOVER* const cover = node.cover.get();
    if (!cover || cover->standing)
        return;
    NAVCOVER_LINES lines = {};
    for (int pass = 0; pass < PASSES; ++pass) {
        const VEC3 eye = node.position + EYE;
        DEBUG_printf("COVER: Fixing %s (pos=%f,%f,%f angle=%f fov=%f,%f)\n", node.GetName(), eye.x, eye.y, eye.z,
                     cover->angle, cover->low, cover->high);
        WALL wall;
        if (!findWall(node, eye, wall))
            return;
        const VEC3 place = choosePlace(*cover, wall);
        lines = measureRange(wall, place, cover->width);
        DEBUG_printf(" + m_angle=%f m_fovX=%f m_fovY=%f\n", lines.angle, lines.rangeMinus, lines.rangePlus);
        node.SetPositionAndCover(place - EYE, lines);
        DEBUG_printf(" + position=%f,%f,%f\n + angle=%f low=%f, high=%f\n", place.x, place.y, place.z, cover->angle,
                     cover->low, cover->high);
    }
    QVN_EDITOR::SendCoverUpdate(&node, {node.position, lines.angle, lines.rangeMinus, lines.rangePlus, lines.width});
}

#include "cameras/obstruction.h"

#include <algorithm>
#include <cmath>

#include "cameras/cameraposition.h"
#include "collision/constraints.h"
#include "collision/segmentcollider.h"
#include "world/cell.h"

namespace {

/// How far the eye stays from a wall: the nearer the view begins, the less.
float getMargin()
{
    return g_cameraGlobals.IsUsable() ? 8 * g_cameraGlobals.nearClip / std::tan(CAMERA_getFovRadians() / 2) : 0;
}

/// Also where the way leaves all rooms, through a window: from there one would see through the walls.
bool isBlocked(SEGMENTCOLLIDER& cast, const VEC3& start, const VEC3& end, CELL* cell)
{
    constexpr int32_t STEPS = 8;
    if (cast.CollideSegment({.start = start,
                             .end = end,
                             .cell = cell,
                             .kinds = 1u << CELLENTITY_CAR | 1u << CELLENTITY_FURNITURE,
                             .seenBy = SEEN_BY_ALL | SEEN_BY_CAMERAS}))
        return true;
    if (CELL::FindByPosition(end) || !CELL::FindByPosition(start))
        return false;
    VEC3 inside = start, outside = end;
    for (int32_t step = 0; step < STEPS; ++step) {
        const VEC3 middle = (inside + outside) * 0.5f;
        (CELL::FindByPosition(middle) ? inside : outside) = middle;
    }
    cast.hitPoint = inside;
    cast.hitNormal = {};
    return true;
}

/// Moves the eye out of the walls beside it.
VEC3 pushOut(const VEC3& eye, const CELL* cell)
{
    constexpr float RADIUS = 0.05f;
    if (!g_pConstraints || !cell)
        return eye;
    const CSphere sphere(eye, RADIUS, nullptr);
    const int32_t first = g_pConstraints->m_cp_n;
    g_pConstraints->CollidePrimitiveMesh(sphere, *cell);
    VEC3 place = eye;
    for (const CContact& contact : g_pConstraints->GetContacts().subspan(first))
        place += VEC3{contact.normal.x, contact.normal.y, contact.normal.z} * contact.depth;
    g_pConstraints->m_cp_n = first;
    return place;
}

}  // namespace

float CAMERA_getRoom(const VEC3& start, const VEC3& end)
{
    SEGMENTCOLLIDER cast;
    const bool isShort = isBlocked(cast, start, end, CELL::FindByPosition(start));
    const VEC3 way = (isShort ? cast.hitPoint : end) - start;
    return VEC3_length(&way);
}

void CAMERA_OBSTRUCTION::Cast(const VEC3& eye, const VEC3& destination, CELL* cell)
{
    SEGMENTCOLLIDER cast;
    m_pullTarget = 0;
    if (!isBlocked(cast, destination, eye, cell) || m_strategy != CAMERA_STRATEGY::MAINTAIN_LENGTH)
        return;
    const VEC3 hidden = eye - cast.hitPoint;
    m_pullTarget = VEC3_length(&hidden) + getMargin();
    m_pull = std::max(m_pull, m_pullTarget);
}

VEC3 CAMERA_OBSTRUCTION::Update(const VEC3& eye, const VEC3& destination, CELL* cell, float seconds)
{
    constexpr float NEAREST = 0.1f;  // it never passes through what it looks at
    m_previousTarget = m_pullTarget;
    Cast(eye, destination, cell);
    m_pull = CAMERA_spring(m_pull, m_pullTarget, m_previousTarget, g_cameraGlobals.obstructionResponseSpring,
                           g_cameraGlobals.obstructionResponseDamper, seconds);
    VEC3 way = destination - eye;
    const float distance = VEC3_normalise(&way, &way);
    const float pull = std::clamp(m_pull, 0.0f, std::max(distance - NEAREST, 0.0f));
    const VEC3 place = eye + way * pull;
    return pushOut(place, cell && cell->ContainsPoint(place) ? cell : CELL::FindByPosition(place));
}

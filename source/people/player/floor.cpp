// The ground under the player's feet, and falls.
#include <algorithm>
#include <cmath>

#include "base/maths/angles.h"
#include "collision/segmentcollider.h"
#include "player/player.h"
#include "world/portal.h"

// ---- The fall -------------------------------------------------------------------------------------------------------

void PLAYER_FALL::Fall(float seconds)
{
    constexpr float GRAVITY = 19.62f, FASTEST = -19.62f;
    m_speed = std::max(m_speed - GRAVITY * seconds, FASTEST);
    m_isAirborne = true;
}

bool PLAYER_FALL::HasLeftEdge(const VEC3& place) const
{
    constexpr float EDGE = 0.15f;
    return std::hypot(place.x - m_lastStand.x, place.y - m_lastStand.y) >= EDGE;
}

/// The deeper, the slower he rises.
void PLAYER_FALL::Land()
{
    m_landingSpeed = 1 - (m_height - 1) * 0.25f;
    m_height = 0;
    m_hasAnimation = false;
}

// ---- The player -----------------------------------------------------------------------------------------------------

void PLAYER::UpdateFloor(float seconds)
{
    constexpr float LEG = 0.87f;
    if (m_rig.state == CRIB_RAGDOLL)
        return;
    VEC3 place = m_anim.GetPosition();
    place.z += m_fall.GetSpeed() * seconds;
    const auto probe = [&] {
        UpdateCell(place);
        if (!CELL::ProbeFloor(m_ground, *this, &place))
            return;
        place.z = m_ground.height + m_anim.GetHipHeight();
        m_fall.Stop();
    };
    probe();
    const VEC3 wanted = place;
    if (MoveCollider(&place, place.z - m_anim.GetHipHeight() + LEG)) {
        m_idle.Push(place - wanted);
        probe();
    }

    if (!m_ground.isLost) {
        m_fall.Stand(place);
    } else if (m_ground.height == FLOOR_PROBE::UNKNOWN) {
        m_fall.Stop();  // nothing was ever below him: he stays where he was put
    } else if (m_fall.HasLeftEdge(place)) {
        m_fall.Fall(seconds);
        m_ground.height = place.z - m_anim.GetHipHeight();
    } else {
        place.z = m_ground.height + m_anim.GetHipHeight();
        m_fall.Stop();
    }
    const bool isInDoorway = portal && portal->box.Contains(place);
    if (m_fall.IsAirborne() && !isInDoorway && !(cell && cell->ContainsPoint(place)) && !CELL::FindByPosition(place)) {
        place = m_fall.GetLastStand();  // out of all rooms
        m_fall.Stop();
    }
    m_anim.SetPosition(place);
    UpdateCell(place);
}

bool PLAYER::MoveCollider(VEC3* place, float height)
{
    MTX turn;
    MTX_identity(&turn);
    MTX_rotateZ(&turn, &turn, -GetHeading() * TO_RADIANS);
    VEC3 wanted = {place->x, place->y, height};
    if (!m_collider.Move(this, turn, &wanted))
        return false;
    place->x = wanted.x;
    place->y = wanted.y;
    return true;
}

/// True while a fall or a landing has his body.
bool PLAYER::UpdateFall()
{
    constexpr float LOOK_DOWN = 2, TOUCH_DOWN = 0.5f;
    if (m_fall.IsLanding()) {
        m_anim.SetSpeed(m_fall.GetLandingSpeed());
        if (!m_anim.IsFinished())
            return true;
        m_movement.ramp = 0;
        m_fall.EndLanding();
        return false;
    }
    if (!m_fall.IsAirborne()) {
        if (m_fall.IsDeep())
            Land();
        return false;
    }
    if (m_movement.isCrouched)
        ToggleCrouch();
    const VEC3 feet = GetPosition() - VEC3{0, 0, m_anim.GetHipHeight()};
    SEGMENTCOLLIDER cast;
    const bool isNear = cast.CollideSegment({.start = feet,
                                             .end = feet - VEC3{0, 0, LOOK_DOWN},
                                             .cell = cell,
                                             .kinds = 1 << CELLENTITY_FURNITURE,
                                             .seenBy = SEEN_BY_ALL});
    const float drop = isNear ? feet.z - cast.hitPoint.z : LOOK_DOWN;
    m_fall.Measure(drop);
    if (isNear && m_fall.IsDeep() && drop < TOUCH_DOWN) {
        Land();
        return true;
    }
    if (m_fall.TakeAnimation())
        m_anim.Play(m_anims.slots[PLAYER_ANIM_FALL], {.blendSeconds = (m_fall.GetHeight() - 1) * 0.25f + 0.18f});
    return true;
}

void PLAYER::Land()
{
    m_anim.Play(m_anims.slots[PLAYER_ANIM_LAND], {.flags = ANIM_PLAY_RESTART, .blendSeconds = 0.000001f});
    m_fall.Land();
}

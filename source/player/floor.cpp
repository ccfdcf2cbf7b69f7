// The ground under his feet, and falls.
#include <algorithm>
#include <cmath>

#include "base/maths/angles.h"
#include "collision/segmentcollider.h"
#include "player/player.h"
#include "world/portal.h"

// Moves him by last frame's falling speed, sets him on the floor, lets the collider push him out
// of obstacles, then decides whether he stands or falls. It leaves isAirborne for UpdateFall,
// which picks the animation.
void PLAYER::UpdateFloor(float seconds)
{
    // Gravity reaches the fastest fall after one second.
    constexpr float LEG = 0.87f, GRAVITY = 19.62f, FASTEST_FALL = -19.62f, EDGE = 0.15f;
    if (m_rig.state == CRIB_RAGDOLL)
        return;
    VEC3 place = m_anim.GetPosition();
    place.z += m_fall.verticalSpeed * seconds;
    const auto probe = [&] {
        UpdateCell(place);
        if (!CELL::ProbeFloor(m_ground, *this, &place))
            return;
        place.z = m_ground.height + m_anim.GetHipHeight();
        m_fall.verticalSpeed = 0;
    };
    probe();
    // Kept to measure how far the collider moved him; the idle state is told that difference. The
    // floor is probed again because the new spot may have another height.
    const VEC3 wanted = place;
    if (MoveCollider(&place, place.z - m_anim.GetHipHeight() + LEG)) {
        m_idle.Push(place - wanted);
        probe();
    }

    m_fall.isAirborne = false;
    if (!m_ground.isLost) {
        m_fall.lastStand = place;
    } else if (m_ground.height == FLOOR_PROBE::UNKNOWN) {
        m_fall.verticalSpeed = 0;  // nothing was ever below him: he stays where he was put
    } else if (std::hypot(place.x - m_fall.lastStand.x, place.y - m_fall.lastStand.y) >= EDGE) {
        m_fall.verticalSpeed = std::max(m_fall.verticalSpeed - GRAVITY * seconds, FASTEST_FALL);
        // The height sinks with his feet, so the branch below would hold him here and not lift him
        // back to the ledge.
        m_ground.height = place.z - m_anim.GetHipHeight();
        m_fall.isAirborne = true;
    } else {
        place.z = m_ground.height + m_anim.GetHipHeight();
        m_fall.verticalSpeed = 0;
    }
    // A doorway counts as inside even where no cell contains the point.
    const bool isInDoorway = portal && portal->box.Contains(place);
    if (m_fall.isAirborne && !isInDoorway && !(cell && cell->ContainsPoint(place)) && !CELL::FindByPosition(place)) {
        place = m_fall.lastStand;  // out of all rooms
        m_fall.verticalSpeed = 0;
        m_fall.isAirborne = false;
    }
    m_anim.SetPosition(place);
    UpdateCell(place);
}

// Changes x and y alone; the height serves the test. If the collider reports no move, place stays
// untouched.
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
    constexpr float STUMBLE = 1, LONG = 1.2f, LOOK_DOWN = 2, TOUCH_DOWN = 0.5f;
    if (m_fall.isLanding) {
        m_anim.SetSpeed(m_fall.landingSpeed);
        if (!m_anim.IsFinished())
            return true;
        m_movement.ramp = 0;
        m_fall.isLanding = false;
        return false;
    }
    // Back on the ground, he lands if the drop was over 1. The answer is still false; the landing
    // has his body from the next call.
    if (!m_fall.isAirborne) {
        const bool lands = m_fall.isFalling && m_fall.height > STUMBLE;
        m_fall.isFalling = false;
        if (lands)
            Land();
        return false;
    }
    if (m_movement.isCrouched)
        ToggleCrouch();
    m_fall.isFalling = true;
    const VEC3 feet = GetPosition() - VEC3{0, 0, m_anim.GetHipHeight()};
    SEGMENTCOLLIDER cast;
    const bool isNear = cast.CollideSegment({.start = feet,
                                             .end = feet - VEC3{0, 0, LOOK_DOWN},
                                             .cell = cell,
                                             .kinds = 1 << CELLENTITY_FURNITURE,
                                             .seenBy = SEEN_BY_ALL});
    const float drop = isNear ? feet.z - cast.hitPoint.z : LOOK_DOWN;
    // Keeps the greatest drop seen below his feet, not the way fallen: 1.6 at the edge stays 1.6
    // as the floor comes nearer. The cast limits it to 2.
    m_fall.height = std::max(m_fall.height, drop);
    if (isNear && m_fall.height > STUMBLE && drop < TOUCH_DOWN) {
        Land();
        return true;
    }
    if (m_fall.height > LONG && !m_fall.hasAnimation) {
        m_fall.hasAnimation = true;
        // A drop of 1.6 blends in over 0.33 seconds.
        m_anim.Play(m_anims.slots[PLAYER_ANIM_FALL], {.blendSeconds = (m_fall.height - 1) * 0.25f + 0.18f});
    }
    return true;
}

void PLAYER::Land()
{
    m_anim.Play(m_anims.slots[PLAYER_ANIM_LAND], {.flags = ANIM_PLAY_RESTART, .blendSeconds = 0.000001f});
    // Must be read before the height is cleared: 1.6 gives a speed of 0.85, the greatest drop of 2
    // gives 0.75.
    m_fall.landingSpeed = 1 - (m_fall.height - 1) * 0.25f;
    m_fall.isLanding = true;
    m_fall.isFalling = m_fall.hasAnimation = false;
    m_fall.height = 0;
}

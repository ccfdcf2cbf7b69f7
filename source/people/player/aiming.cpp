// Where the player aims, and how his body follows: first the torso, then the legs.
#include "animation/clips.h"
#include "player/player.h"

#include <algorithm>
#include <cmath>

#include "base/maths/angles.h"
#include "cameras/cameraposition.h"
#include "weapons/arsenal.h"

namespace {

/// Moves a value by at most a step.
float approach(float value, float target, float step)
{
    return value + std::clamp(target - value, -step, step);
}

}  // namespace

/// He holds it up to look along it.
bool PLAYER::IsHeldUp() const
{
    return m_mode == PLAYER_MODE::COVER ? m_cover.IsOut() : m_zoom.IsOn() || m_mode == PLAYER_MODE::MOUNTED;
}

/// Not from behind a wall.
bool PLAYER::CanShootFromHere() const
{
    return m_mode != PLAYER_MODE::COVER || m_cover.IsOut();
}

/// Seen from his shoulder. A gun in one hand points a little further to the right.
void PLAYER::GetAimAngles(float* heading, float* pitch) const
{
    const VEC3 way = m_aim.point - m_anim.GetBoneWorldPosition(ANIM_BONE_SKEL_RIGHT_ARM);
    constexpr float ONE_HANDED = 6;
    const bool isStraight = m_mode == PLAYER_MODE::MOUNTED || m_arsenal->GetCurrentHold(Arsenal::RIGHT) == HOLD_BOTH_HANDED;
    *heading = ANGLE_wrap(ANGLE_headingFromVector(-way.x, -way.y) + (isStraight ? 0 : ONE_HANDED));
    *pitch = std::atan2(way.z, std::hypot(way.x, way.y)) / TO_RADIANS;
}

void PLAYER::UpdateAim()
{
    const bool isAiming = m_hands.IsReady() && !m_melee.IsActive() && m_mode != PLAYER_MODE::MOUNTED;
    GetAimAngles(&m_aim.heading, &m_aim.pitch);
    if (m_turn.IsActive())
        SetHeading(m_turn.Update(GetHeading()));
    UpdateBodyTurn();
    // Once the gun is down he may run where he likes.
    const bool isStanding = m_movement.state == STATE_MOVE_STOP || m_movement.state == STATE_MOVE_RESET;
    if (isAiming && m_mode != PLAYER_MODE::COVER && (isStanding || !m_hands.IsFree() || IsHeldUp()))
        TurnLegs();
    else if (m_anims.quadrant)
        SetQuadrant(0);
    const float body = m_mode == PLAYER_MODE::COVER ? m_anim.angles.z + m_cover.GetBodyTurn() : m_anim.angles.z;
    const bool facesAim = isAiming && (m_mode != PLAYER_MODE::COVER || m_cover.IsLookingOut());
    const float offset = facesAim ? std::remainder(m_aim.heading - body, 360.0f) : 0;
    UpdateTorsoTurn(std::clamp(offset, -90.0f, 90.0f));
    UpdateSpineAim(facesAim && (IsHeldUp() || (!m_hands.IsIdle() && !m_hands.IsLoading())) ? m_aim.pitch : 0);
}

void PLAYER::UpdateTorsoTurn(float offset)
{
    constexpr float RATE = 450, FAR = 45;
    const float distance = std::abs(offset - m_aim.torso);
    m_aim.torso = approach(m_aim.torso, offset, std::max(distance / FAR, 1.0f) * RATE * m_frameTime);
}

/// Behind a long gun his trunk bends; with anything else only his arms rise and sink.
void PLAYER::UpdateSpineAim(float pitch)
{
    constexpr float STEEPEST = 45, WITH_BLADE = 20, RISE = 480, FALL = 120;
    const bool hasBlade = m_arsenal->GetCurrentWeaponType(Arsenal::RIGHT) == WeaponSpec::Melee;
    const float target = hasBlade ? std::clamp(pitch, -WITH_BLADE, 0.0f) : std::clamp(pitch, -STEEPEST, STEEPEST);
    m_aim.bend = approach(m_aim.bend, target, (target == 0 ? FALL : RISE) * m_frameTime);
    const bool isLongGun = m_arsenal->GetCurrentHold(Arsenal::RIGHT) == HOLD_BOTH_HANDED;
    // A trunk bends about its own axes, arms turn about the figure's: behind a wall that looks away from where he aims.
    const float body = !isLongGun && m_mode == PLAYER_MODE::COVER ? m_cover.GetBodyTurn() : 0;
    const float twist = (m_aim.torso + body) * TO_RADIANS, share = m_zoom.IsOn() ? 0.5f : 1;
    const float aboutX = -m_aim.bend * std::cos(twist), aboutY = m_aim.bend * std::sin(twist);
    if (isLongGun) {
        m_spine.SetAim(aboutX * share, aboutY * share);
        m_spine.SetArmAim(0, 0, false);
    } else {
        m_spine.SetAim(0, 0);
        m_spine.SetArmAim(aboutX, aboutY, m_arsenal->GetCurrentWeapon(Arsenal::LEFT));
    }
}

// ---- Legs -----------------------------------------------------------------------------------------------------------

/// The torso turns by 90 degrees at most, and with a long gun hardly to the right. Then the legs turn, too: on the spot,
/// or he goes on sideways or backwards.
void PLAYER::TurnLegs()
{
    const float offset = std::remainder(m_aim.heading - m_anim.angles.z, 360.0f);
    const bool isShotgun = HoldsLongGun() && m_arsenal->GetCurrentGunType(Arsenal::RIGHT) == GUN_SHOTGUN;
    const float right = isShotgun ? 20 : 90;
    const int32_t quarters = offset < -90 ? -1 : offset <= right ? 0 : isShotgun && offset > 100 ? 2 : 1;
    if (quarters == 0)
        return;
    if (m_movement.state == STATE_MOVE_STOP || m_movement.state == STATE_MOVE_RESET)
        StartTurnInPlace(quarters * 90);
    else if (m_movement.state != STATE_MOVE_STRAFE && m_anims.bodyTurn == static_cast<float>(m_anims.quadrant))
        SetQuadrant(m_anims.quadrant + quarters * 90);
}

void PLAYER::StartTurnInPlace(int32_t degrees)
{
    constexpr uint16_t STANDING[] = {CLIP::TURN_LEFT, CLIP::TURN_RIGHT}, CROUCHED[] = {CLIP::CROUCH_TURN_LEFT, CLIP::CROUCH_TURN_RIGHT};
    constexpr float BLEND = 0.0334f;
    if (m_turn.IsActive())
        return;
    m_turn.Start(ANGLE_wrap(m_anim.angles.z + degrees), m_hands.GetTurnRate() * (std::abs(degrees) > 90 ? 2 : 1));
    m_anim.Play((m_movement.isCrouched ? CROUCHED : STANDING)[degrees > 0],
                {.flags = ANIM_PLAY_CLEAR_QUEUE | ANIM_PLAY_FORCE, .blendSeconds = BLEND});
}

float PLAYER_TURN::Update(float heading)
{
    constexpr float CLOSE = 0.1f;
    const float turned = ANGLE_turnTowards(ANGLE_WAY::SHORTER, heading, m_target, m_speed);
    if (ANGLE_difference(turned, m_target) <= CLOSE)
        Stop();
    return turned;
}

/// On the spot. The clip goes on when he faces the right way already.
bool PLAYER::IsTurningInPlace() const
{
    constexpr uint16_t CLIPS[] = {CLIP::TURN_LEFT, CLIP::TURN_RIGHT, CLIP::CROUCH_TURN_LEFT, CLIP::CROUCH_TURN_RIGHT};
    const bool isShown = std::ranges::any_of(CLIPS, [&](uint16_t clip) { return m_anim.IsPlayingAnim(clip); });
    return m_turn.IsActive() || (isShown && !m_anim.IsFinished());
}

/// His body turns to the quadrant, and he goes on in the same direction.
void PLAYER::UpdateBodyTurn()
{
    constexpr float CLOSE = 0.1f;
    const float heading = GetHeading(), quadrant = static_cast<float>(m_anims.quadrant);
    if (m_anims.bodyTurn == quadrant)
        return;
    m_anims.bodyTurn = ANGLE_turnTowards(ANGLE_WAY::SHORTER, m_anims.bodyTurn, quadrant, m_hands.GetTurnRate());
    if (ANGLE_difference(m_anims.bodyTurn, quadrant) < CLOSE)
        m_anims.bodyTurn = quadrant;
    SetHeading(heading);
}

/// What was sideways is ahead from now on.
void PLAYER::CommitTurn()
{
    m_anims.quadrant = 0;
    m_anims.bodyTurn = 0;
    m_turn.Stop();
    SelectAnimations();
}

/// He leans into turns.
void PLAYER::UpdateLean(float scale)
{
    constexpr float RATE = 2, DAMPING = 1;
    const float heading = m_movement.stick.heading;
    const float turn = ANGLE_wrap(heading - m_movement.leanHeading);
    const float size =
        heading == ANGLE_NO_HEADING ? 0 : std::clamp(ANGLE_difference(heading, m_movement.leanHeading), 0.0f, 90.0f);
    const float target = turn > 180 ? -size : size;
    m_movement.lean = CAMERA_spring(m_movement.lean, target, m_movement.leanReference, RATE, DAMPING, m_frameTime);
    m_movement.leanReference = target;
    m_movement.leanHeading = heading;
    m_anim.angles.y = m_movement.lean * scale;
}

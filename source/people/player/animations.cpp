// Which animations fit what the player holds, how he stands and where.
#include <algorithm>

#include "animation/clips.h"
#include "animation/database.h"
#include "player/player.h"
#include "weapons/arsenal.h"

namespace {

using namespace CLIP;

/// In the order of PLAYER_ANIM.
struct LOCOMOTION { uint16_t slots[PLAYER_ANIMS]; };
enum LOCOMOTION_KIND : int32_t { STANDING, CROUCHED, WADING };
constexpr LOCOMOTION LOCOMOTIONS[][2] = {  // unarmed, armed
    {{{STAND, WALK, WALK_ALERT, RUN, RUN_ALERT, RUN_OTHER, RUN_BACK, RUN_FAST, STEP_LEFT, STEP_RIGHT, STEP_BACK, ALERT_LEFT,
       ALERT_RIGHT, ALERT_BACK, FALL, LAND}},
     {{STAND_ARMED, WALK_ARMED, WALK_ALERT_ARMED, RUN_ARMED, RUN_ALERT_ARMED, RUN_OTHER_ARMED, RUN_BACK_ARMED,
       RUN_FAST_ARMED, STEP_LEFT_ARMED, STEP_RIGHT_ARMED, STEP_BACK_ARMED, ALERT_LEFT_ARMED, ALERT_RIGHT_ARMED,
       ALERT_BACK_ARMED, FALL_ARMED, LAND_ARMED}}},
    {{{CROUCH, CROUCH_WALK, CROUCH_WALK, CROUCH_WALK, CROUCH_WALK, CROUCH_WALK, CROUCH_BACK, 0, CROUCH_LEFT, CROUCH_RIGHT,
       CROUCH_BACK, CROUCH_LEFT, CROUCH_RIGHT, CROUCH_BACK, FALL, LAND}},
     {{CROUCH_ARMED, CROUCH_WALK_ARMED, CROUCH_WALK_ARMED, RUN, CROUCH_WALK_ARMED, CROUCH_WALK_ARMED, CROUCH_BACK, 0,
       CROUCH_LEFT_ARMED, CROUCH_RIGHT_ARMED, CROUCH_BACK_ARMED, CROUCH_LEFT_ARMED, CROUCH_RIGHT_ARMED, CROUCH_BACK_ARMED,
       FALL_ARMED, LAND_ARMED}}},
    {{{STAND_WATER, WADE, WADE, WADE, WADE, WADE, STEP_BACK, WADE, STEP_LEFT, STEP_RIGHT, STEP_BACK, STEP_LEFT, STEP_RIGHT,
       STEP_BACK, FALL, LAND}},
     {{STAND_WATER_ARMED, WADE_ARMED, WADE_ARMED, WADE_ARMED, WADE_ARMED, WADE_ARMED, STEP_BACK_ARMED, WADE_ARMED,
       STEP_LEFT_ARMED, STEP_RIGHT_ARMED, STEP_BACK_ARMED, STEP_LEFT_ARMED, STEP_RIGHT_ARMED, STEP_BACK_ARMED, FALL_ARMED,
       LAND_ARMED}}},
};

/// The gait while his body faces another way than he goes: 90, 180 or 270 degrees further clockwise. Standing, crouched.
constexpr uint16_t SIDEWAYS[][3] = {{STEP_LEFT, WALK_BACKWARDS, STEP_RIGHT}, {CROUCH_LEFT, CROUCH_BACK, CROUCH_RIGHT}};

}  // namespace

/// He holds it up. With the gun at his side he walks as without one.
bool PLAYER::IsArmed() const
{
    return m_hands.IsReady() && m_arsenal->GetCurrentWeapon(Arsenal::RIGHT);
}

// ---- Legs -----------------------------------------------------------------------------------------------------------

void PLAYER::SetAnimation(PLAYER_ANIM slot, uint16_t animation)
{
    uint16_t& current = m_anims.slots[slot];
    if (current == animation)
        return;
    current = animation;
    if (slot == PLAYER_ANIM_WALK)
        m_anims.walkLength = std::max(ANIM_DB_getLength(animation) - 1, 1.0f);
    if (slot == PLAYER_ANIM_RUN)
        m_anims.runLength = std::max(ANIM_DB_getLength(animation) - 1, 1.0f);
}

void PLAYER::TakeLocomotion(int32_t kind)
{
    const LOCOMOTION& locomotion = LOCOMOTIONS[kind][IsArmed()];
    for (int32_t slot = 0; slot < PLAYER_ANIMS; ++slot)
        SetAnimation(static_cast<PLAYER_ANIM>(slot), locomotion.slots[slot]);
}

void PLAYER::SelectLocomotion()
{
    TakeLocomotion(m_water.isWading ? WADING : STANDING);
}

void PLAYER::SelectCrouchLocomotion()
{
    TakeLocomotion(CROUCHED);
}

/// How he stands, and what he does between times. Now and then it is another way of standing.
void PLAYER::SelectStandingAnims()
{
    struct STAND { uint16_t idle, fidgets[3]; };
    constexpr STAND STANDS[][3] = {{{REST, {REST, FIDGET_A, FIDGET_B}}, {FIDGET_C, {FIDGET_C, FIDGET_C, FIDGET_C}}, {FIDGET_D, {FIDGET_D, FIDGET_D, FIDGET_D}}},
                                   {{REST_ARMED, {REST_ARMED, FIDGET_ARMED_A, FIDGET_ARMED_B}}, {FIDGET_ARMED_C, {FIDGET_ARMED_C, FIDGET_ARMED_C, FIDGET_ARMED_C}}, {FIDGET_ARMED_D, {FIDGET_ARMED_D, FIDGET_ARMED_D, FIDGET_ARMED_D}}}};
    constexpr STAND CROUCHED_STANDS[] = {{CROUCH, {CROUCH, CROUCH, CROUCH}}, {CROUCH_ARMED, {CROUCH_ARMED, CROUCH_ARMED, CROUCH_ARMED}}};
    const bool isArmed = IsArmed();
    const bool keepsStill = m_movement.isCrouched || m_mode == PLAYER_MODE::SCRIPTED;  // nobody would end a fidget
    const uint32_t way = keepsStill ? 0 : m_idle.ChangeWay();
    const STAND& stand = m_movement.isCrouched ? CROUCHED_STANDS[isArmed]
                                               : STANDS[isArmed][way < std::size(STANDS[0]) ? way : 0];
    SetAnimation(PLAYER_ANIM_IDLE, stand.idle);
    std::ranges::copy(stand.fidgets, m_anims.fidgets);
}

/// After he stood up or crouched, went into water, turned or took another weapon.
void PLAYER::SelectAnimations()
{
    if (m_movement.isCrouched)
        SelectCrouchLocomotion();
    else
        SelectLocomotion();
    if (m_anims.quadrant) {
        for (const PLAYER_ANIM gait : {PLAYER_ANIM_WALK, PLAYER_ANIM_ALERT_WALK, PLAYER_ANIM_RUN, PLAYER_ANIM_ALERT_RUN})
            SetAnimation(gait, SIDEWAYS[m_movement.isCrouched][m_anims.quadrant / 90 - 1]);
        SetAnimation(PLAYER_ANIM_ARMED_RUN, 0);
    }
    if (!m_water.isWading)
        SelectStandingAnims();
    SelectWeaponAnims();
}

/// He goes on in the same direction, but his body faces another one.
void PLAYER::SetQuadrant(int32_t degrees)
{
    m_anims.quadrant = (degrees + 360) % 360;
    SelectAnimations();
}

void PLAYER::SelectWeaponAnims()
{
    SetCoverAnimSet(m_hands.SelectClips(
        {.isCrouched = m_movement.isCrouched, .isWading = m_water.isWading, .isInCover = m_mode == PLAYER_MODE::COVER}));
}

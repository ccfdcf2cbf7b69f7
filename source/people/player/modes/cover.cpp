// Into cover and out again. What the player does at the wall is the cover's own business: cover.h.
#include "cameras/camera.h"
#include "controls/control.h"
#include "player/player.h"

void PLAYER::UpdateCoverSpot()
{
    if (!m_water.isWading)
        m_cover.UpdateSpot(m_aim.point, m_frameTime);
}

/// To the wall that the mark shows.
bool PLAYER::EnterCover()
{
    const bool isOnFoot = m_mode == PLAYER_MODE::STANDARD || m_mode == PLAYER_MODE::SCRIPTED;
    if (!isOnFoot || IsDead() || IsStriking() || IsMovementLocked())
        return false;
    if (m_mode == PLAYER_MODE::SCRIPTED)
        m_cover.ForgetSpot();
    UpdateCoverSpot();
    if (!m_cover.HasSpot())
        return false;
    SetMode(PLAYER_MODE::COVER);
    if (!m_cover.Enter(m_aim.point, m_anims.slots[PLAYER_ANIM_WALK], m_movement.isCrouched))
        LeaveCover();
    return m_mode == PLAYER_MODE::COVER;
}

/// For SetMode.
void PLAYER::TurnToCover()
{
    constexpr int32_t WHOLE_BODY = 34;
    ResetView();
    m_hands.ForgetShots();
    m_anim.StopOverlay(1);
    m_anim.morphs[0].Start(MORPH_MAP_TABLE::Get(WHOLE_BODY), 0.001f);
    m_hands.StartMorphMap(MORPH_NOTHING, 0.1f);
    m_idle.Interrupt();
    SelectWeaponAnims();
}

void PLAYER::LeaveCover()
{
    if (m_mode == PLAYER_MODE::COVER)
        SetMode(PLAYER_MODE::STANDARD);
}

/// For SetMode.
void PLAYER::TurnFromCover()
{
    constexpr float BLEND = 0.2f;
    const bool looksOut = m_cover.IsLookingOut();
    ResetView();
    m_cover.Leave();
    SelectAnimations();
    if (looksOut)
        m_anim.base.Stop();  // those clips look the other way: a blend would turn him right round
    PlayIdle(BLEND);
    m_hands.StartMorphMap(MORPH_REST, BLEND);
}

void PLAYER::UpdateCover(float seconds)
{
    const CAMERA* const camera = CAMERAS::GetPlayerCamera();
    if (m_water.isWading || !camera)
        return LeaveCover();
    if (camera->GetControl() == CAMERA_CONTROL::FREE)
        return;
    UpdateVelocity(seconds);
    UpdateThrow();
    UpdateWeaponSwitch();
    UpdatePickups();
    if (m_mode != PLAYER_MODE::COVER)
        return;
    UpdateSlowMotionTrigger();
    if (!m_cover.IsOnHisWay())
        UpdateZoom();
    if (TakePress(CONTROL_ACTION::COVER) && m_cover.MayLeave())
        return LeaveCover();
    if (!m_cover.Update(GetCoverWish(), seconds)) {
        const bool isTooSteep = !m_cover.IsSliding();  // or else something has blocked his way
        LeaveCover();
        return isTooSteep ? ToggleCrouch() : void();
    }
    UpdateAim();
    UpdateReadyPose();
    CombatStep();
    UpdateFigure();
    m_collider.revertsOnContact = !m_cover.IsOnHisWay() && !m_cover.IsLookingOut();  // he does not slide off what is beside him
    UpdateFloor(seconds);
    UpdateDoors(seconds);
}

PLAYER_COVER::WISH PLAYER::GetCoverWish() const
{
    constexpr float MOST = 0.95f;  ///< Of the way to what he aims at.
    const VEC3 muzzle = GetWeaponPoint();
    VEC3 way = m_aim.point - muzzle, solid;
    VEC3_normalise(&way, &way);  // his shots begin a metre behind the muzzle
    return {.stick = ReadStick().x,
            .wantsToAim = WantsToAim(),
            .areArmsFree = m_hands.IsIdle(),
            .isMuzzleFree = !m_cover.IsLookingOut() || !FindSolid(muzzle - way, muzzle + (m_aim.point - muzzle) * MOST, &solid),
            .aimHeading = m_aim.heading};
}

bool PLAYER::WantsToAim() const
{
    return m_zoom.IsOn() || m_hands.WantsToAim();
}

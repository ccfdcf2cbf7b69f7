// From the trigger to the shot.
#include <algorithm>

#include "base/maths/random.h"
#include "cameras/camera.h"
#include "collision/segmentcollider.h"
#include "controls/control.h"
#include "furniture/furniture.h"
#include "player/deeds.h"
#include "player/player.h"
#include "scenery/feedback.h"
#include "weapons/arsenal.h"

void PLAYER::CombatStep()
{
    constexpr float HOLD = 3, HOLD_CROUCHED = 0.25f, HOLD_IN_COVER = 0.1f;
    const float hold = m_mode == PLAYER_MODE::COVER ? (m_cover.IsOnHisWay() ? 0 : HOLD_IN_COVER) : m_movement.isCrouched ? HOLD_CROUCHED : HOLD;
    m_hands.PullTrigger(m_buttons.GetPull(CONTROL_ACTION::ATTACK), hold);
    const CAMERA* const camera = CAMERAS::GetPlayerCamera();
    if (!camera || camera->GetControl() == CAMERA_CONTROL::FREE || m_buttons.IsDown(CONTROL_ACTION::FREE_LOOK_CAM))
        return;
    if (TakePress(CONTROL_ACTION::RELOAD) && NeedsReload())
        m_hands.Load();
    UpdateWeaponAction();
    if (!m_turn.IsActive() && !m_melee.IsActive() && CanShootFromHere() && m_hands.TakePull())
        Fire();
}

/// His hands say when something is due, and he does it.
void PLAYER::UpdateWeaponAction()
{
    m_hands.Update(m_frameTime);
    while (const PLAYER_HANDS::DUE due = m_hands.TakeDue())
        switch (due) {
        case PLAYER_HANDS::SHOT: FireWeapon(Arsenal::RIGHT); break;
        case PLAYER_HANDS::SECOND_SHOT: FireWeapon(Arsenal::LEFT); break;
        case PLAYER_HANDS::TAKES_THROWN: TakeThrown(); break;
        case PLAYER_HANDS::SWINGS: AUDIO_playEntitySound(this, "GLOBAL_EFFECTS", "THROW_SLOW"); break;
        case PLAYER_HANDS::LETS_GO: ReleaseThrown(); break;
        case PLAYER_HANDS::HAS_THROWN: EndThrow(); break;
        case PLAYER_HANDS::NOTHING: break;
        }
}

void PLAYER::Fire()
{
    const GunWeapon* const gun = GetGun();
    if (!gun || (gun->isEmpty && m_mode != PLAYER_MODE::MOUNTED))
        return;
    if (gun->RoundsRemaining <= 0 && gun->ClipsRemaining > 0)
        return m_hands.Load();
    m_hands.Fire();
    RaiseAlertForShot();
}

/// Where the shot goes: what lies under the crosshair. Something nearer than its start would be hit from behind.
VEC3 PLAYER::GetShotTarget(Arsenal::HAND hand, const VEC3& start) const
{
    constexpr float NEAREST = 0.2f, LEAST_SCATTER = 0.035f, MOST_SCATTER = 0.07f;
    if (m_headbutt.holdsHim || (m_headbutt.isActive && m_headbutt.isShot))
        return m_headbutt.target;
    const CAMERA* const camera = CAMERAS::GetPlayerCamera();
    if (!camera)
        return m_aim.point;
    const VEC3 ahead = MTX_getRow(camera->GetMatrix(), 2);
    VEC3 target = dot(m_aim.point - start, ahead) < NEAREST ? start + ahead : m_aim.point;
    if (m_arsenal->GetCurrentWeapon(hand)->isPaired) {
        const float scatter = RAND_getFloat(LEAST_SCATTER, MOST_SCATTER);
        target = target + MTX_getRow(camera->GetMatrix(), 0) * (hand == Arsenal::RIGHT ? scatter : -scatter);
    }
    return target;
}

/// False: nothing solid is on the way.
bool PLAYER::FindSolid(const VEC3& from, const VEC3& to, VEC3* point)
{
    SEGMENTCOLLIDER cast;
    const bool isFound = cast.CollideSegment({.start = from,
                                              .end = to,
                                              .cell = CELL::FindByPosition(from),
                                              .kinds = 1 << CELLENTITY_FURNITURE,
                                              .seenBy = SEEN_BY_ALL | SEEN_BY_BULLETS});
    *point = isFound ? cast.hitPoint : to;
    return isFound;
}

void PLAYER::FireWeapon(Arsenal::HAND hand)
{
    const bool isMounted = m_mode == PLAYER_MODE::MOUNTED;
    const FURNITURE* const model = m_arsenal->GetHandModel(hand);
    if (!model ||
        !m_arsenal->Fire(hand, {.target = GetShotTarget(hand, model->GetFirePoint()), .isFree = slowMotion.IsActive() || isMounted}))
        return;
    if (isMounted)
        m_rumble = 1;
    m_hands.Kick(hand);
    ShakeView(hand);
    PLAYER_noteDeed(DEED_FIRED);
}

void PLAYER::ShakeView(Arsenal::HAND hand) const
{
    constexpr int32_t SHOTS_PER_FLASH = 5;
    constexpr float MOST = 3, SECONDS = 0.15f;
    const float kick = std::min(m_hands.GetKick(), MOST), amount = kick * 3 + 1.5f;
    if (m_headbutt.isActive)
        ShakeHeadbutt(amount, SECONDS);
    if (m_arsenal->GetCurrentHold(hand) != HOLD_FIXED)
        return;  // only a heavy gun on its mount shakes what he sees
    if (m_hands.GetShots() % SHOTS_PER_FLASH == 0)
        FEEDBACK::Alloc({.intensity = kick * 0.1f + 0.001f, .fadeIn = 0.25f, .hold = 0.0001f, .fadeOut = 0.25f});
    if (CAMERA* camera = CAMERAS::GetPlayerCamera())
        camera->Shake(amount, SECONDS);
}

// From the trigger to the shot.
#include <algorithm>

#include "base/maths/random.h"
#include "cameras/camera.h"
#include "collision/segmentcollider.h"
#include "controls/control.h"
#include "furniture/furniture.h"
#include "player/player.h"
#include "scenery/feedback.h"
#include "scripts/objective.h"
#include "weapons/arsenal.h"

bool PLAYER::HoldsSniperRifle() const
{
    return GetGun() && GetGun()->GetSpec().nameHash == "sniper"_name;
}

void PLAYER::CombatStep()
{
    // The wish is kept until a shot takes it, so a pull during a reload fires afterwards.
    // ShouldFire runs even while a wish is waiting, as it also notices when the trigger comes
    // back.
    m_action.wantsShot |= ShouldFire();
    const CAMERA* const camera = CAMERAS::GetPlayerCamera();
    if (!camera || camera->GetControl() == CAMERA_CONTROL::FREE || m_buttons.IsDown(CONTROL_ACTION::FREE_LOOK_CAM))
        return;
    // During a melee the press is not even asked for, so TakePress does not use it up.
    if (!m_melee.IsActive() && TakePress(CONTROL_ACTION::RELOAD))
        m_action.wantsReload = true;
    UpdateRecoil();
    UpdateWeaponAction(m_frameTime);
    // Returning here leaves wantsShot as it is; only the exchange below clears it.
    if (!m_action.isReady || m_action.IsReloading() || m_turn.isActive || m_melee.IsActive() || !CanShootFromHere())
        return;
    if (std::exchange(m_action.wantsShot, false))
        Fire();
}

/// Guns that fire once a pull need the trigger to come back.
bool PLAYER::ShouldFire()
{
    constexpr float FREE = 0.45f, PULLED = 0.5f, HOLD = 3, HOLD_CROUCHED = 0.25f, HOLD_IN_COVER = 0.1f;
    const float trigger = m_buttons.GetPull(CONTROL_ACTION::ATTACK);
    const bool isAutomatic = !m_arsenal->IsCurrentManualFire(Arsenal::RIGHT),
               isFiring = m_action.kind == ACTION_FIRE || m_action.kind == ACTION_RECOVER;
    // Two thresholds, so a finger trembling at the edge fires once. With a manual gun 0.6 fires;
    // 0.47 and 0.6 again do nothing; only 0.45 or less frees the trigger for the next shot.
    if (trigger <= FREE)
        m_action.isTriggerFree = true;
    if (trigger < PULLED) {
        if (isAutomatic && isFiring)
            m_action.hasShot = false;
        return false;
    }
    if (m_mode == PLAYER_MODE::COVER && m_cover.IsOnHisWay())
        return false;
    if (!GetGun() || m_throw.state != PLAYER_THROW::IDLE || !m_action.isTriggerFree)
        return false;
    // An automatic gun stays free, so each step with the trigger held asks for another shot; a
    // manual one is locked until the trigger is let go.
    m_action.isTriggerFree = isAutomatic;
    // Cover is asked before crouching, so crouched in cover he gets 0.1 and not 0.25.
    m_action.holdSeconds = m_mode == PLAYER_MODE::COVER ? HOLD_IN_COVER : m_movement.isCrouched ? HOLD_CROUCHED : HOLD;
    return true;
}

void PLAYER::Fire()
{
    const GunWeapon* const gun = GetGun();
    // Only decides whether a shot is due and notes it in hasShot; the bullet leaves in FireWeapon.
    // Behind a mounted gun isEmpty does not matter.
    if (!gun || (gun->isEmpty && m_mode != PLAYER_MODE::MOUNTED))
        return;
    // An empty clip with others left turns the shot into a reload.
    if (gun->RoundsRemaining <= 0 && gun->ClipsRemaining > 0) {
        m_action.wantsReload = true;
        return;
    }
    m_action.hasShot = true;
    RaiseAlertForShot();
}

/// Where the shot goes: what lies under the crosshair. Something nearer than its start would be hit from behind.
VEC3 PLAYER::GetShotTarget(Arsenal::HAND hand, const VEC3& start) const
{
    constexpr float NEAREST = 0.2f, LEAST_SCATTER = 0.035f, MOST_SCATTER = 0.07f;
    // A headbutt has its own target, whatever the crosshair is on.
    if (m_headbutt.holdsHim || (m_headbutt.isActive && m_headbutt.isShot))
        return m_headbutt.target;
    const CAMERA* const camera = CAMERAS::GetPlayerCamera();
    if (!camera)
        return m_aim.point;
    const VEC3 ahead = MTX_getRow(camera->GetMatrix(), 2);
    // Measured along the look. If the aimed point is only 0.1 ahead of the muzzle, or behind it,
    // the shot goes straight ahead to a point one unit from its start.
    VEC3 target = dot(m_aim.point - start, ahead) < NEAREST ? start + ahead : m_aim.point;
    if (m_arsenal->GetCurrentWeapon(hand)->isPaired) {
        const float scatter = RAND_getFloat(LEAST_SCATTER, MOST_SCATTER);
        // Row 0 points to the left, so the right gun shoots a little to the left of the target and
        // the left gun to the right. A pair thus leaves two marks, not one.
        target = target + MTX_getRow(camera->GetMatrix(), 0) * (hand == Arsenal::RIGHT ? scatter : -scatter);
    }
    return target;
}

/// False: nothing solid is on the way.
bool PLAYER::FindSolid(const VEC3& from, const VEC3& to, VEC3* point)
{
    // The point is written in both cases: where it hit, or the end of the way. Of the entities,
    // only furniture is asked for.
    SEGMENTCOLLIDER cast;
    const bool isFound = cast.CollideSegment({.start = from,
                                              .end = to,
                                              .cell = CELL::FindByPosition(from),
                                              .kinds = 1 << CELLENTITY_FURNITURE,
                                              .seenBy = SEEN_BY_ALL | SEEN_BY_BULLETS});
    *point = isFound ? cast.hitPoint : to;
    return isFound;
}

/// False: nothing left the muzzle.
bool PLAYER::FireWeapon(Arsenal::HAND hand)
{
    const bool isMounted = m_mode == PLAYER_MODE::MOUNTED;
    const FURNITURE* const model = m_arsenal->GetHandModel(hand);
    if (!model)
        return false;
    // From here on a shot has left. A failure returns before the timers, the recoil and the
    // objective are touched, so an attempt that came to nothing leaves no trace.
    if (!m_arsenal->Fire(hand, {.target = GetShotTarget(hand, model->GetFirePoint()), .isFree = slowMotion.IsActive() || isMounted}))
        return false;
    if (isMounted)
        m_rumble = 1;
    m_action.secondsUntilShot = GetGun()->GetSpec().secondsPerRound;
    m_action.secondsSinceShot = 0;
    AddRecoil(hand);
    OBJECTIVE::NoteEvent(OBJECTIVE::FIRED);
    return true;
}

// ---- Recoil: the longer he fires, the more it lifts the view --------------------------------------------------------

void PLAYER::AddRecoil(Arsenal::HAND hand)
{
    constexpr float MOST = 1.3f;
    constexpr int32_t SHOTS_PER_FLASH = 5;
    const GunSpec& spec = GetGun()->GetSpec();
    // The lower of the two limits wins: at 1.2 with a step of 0.2 and a gun that allows 1.5 it
    // stops at 1.3.
    m_action.recoil = std::min({m_action.recoil + spec.jolt.step, MOST, spec.jolt.most});
    // The recoil has risen all the same; only flash and shake are left out. With two guns the
    // right one alone shakes the view.
    if (spec.hold == HOLD_SINGLE_HANDED || hand == Arsenal::LEFT)
        return;
    const float kick = std::min(GetKick(), 3.0f);
    // At shots 0, 5, 10 and so on, so that quick fire does not pile up flashes.
    if (m_action.shots % SHOTS_PER_FLASH == 0)
        FEEDBACK::Alloc({.intensity = kick * 0.1f + 0.001f, .fadeIn = 0.25f, .hold = 0.0001f, .fadeOut = 0.25f});
    if (CAMERA* camera = CAMERAS::GetPlayerCamera())
        camera->Shake(kick * 3 + 1.5f, 0.15f);
}

void PLAYER::UpdateRecoil()
{
    // Capped so that the number does not grow without end.
    m_action.secondsSinceShot = std::min(m_action.secondsSinceShot + m_realTime, 1000.0f);
    const GunWeapon* const gun = GetGun();
    const float fall = gun ? gun->GetSpec().jolt.fall : 1;
    // Falls at the gun's own rate, or by 1 a second with bare hands, and stops at 0.
    m_action.recoil = std::max(m_action.recoil - fall * m_frameTime, 0.0f);
}

/// Degrees.
float PLAYER::GetKick() const
{
    constexpr float FELT = 0.3f, DEGREES = 0.1f;
    const GunWeapon* const gun = GetGun();
    // The first shots are not felt. Above 0.3 it sets in at once: with a gun's recoil of 10 and
    // 0.5 gathered it is 10 * 0.5 * 0.1 = 0.5 degrees, and 1 for a pair.
    if (!gun || m_action.recoil <= FELT)
        return 0;
    return gun->GetSpec().recoil * m_action.recoil * DEGREES * (gun->isPaired ? 2 : 1);
}

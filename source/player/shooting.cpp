// From the trigger to the shot.
#include <algorithm>

#include "base/maths/random.h"
#include "cameras/camera.h"
#include "collision/segmentcollider.h"
#include "controls/control.h"
#include "furniture/furniture.h"
#include "npcs/npc.h"
#include "player/player.h"
#include "scenery/feedback.h"
#include "scripts/objective.h"
#include "weapons/arsenal.h"

namespace {

float read(CONTROL_ACTION action, CONTROL_MODE mode)
{
    return CONTROL_readAction(CONTROL_getCurrent(), action, mode);
}

}  // namespace

bool PLAYER::HoldsSniperRifle() const
{
    return GetGun() && GetGun()->GetSpec().nameHash == "sniper"_name;
}

void PLAYER::CombatStep()
{
    CountShots(ShouldFire());
    if (m_action.isTriggerFree)
        ForgetShotWhileLoading();
    const CAMERA* const camera = CAMERAS::GetPlayerCamera();
    if (!camera || camera->GetControl() == CAMERA_CONTROL::FREE || read(CONTROL_ACTION::FREE_LOOK_CAM, CONTROL_HELD) != 0)
        return;
    if (m_melee.state == PLAYER_MELEE::NONE && TakePress(CONTROL_ACTION::RELOAD))
        m_action.wantsReload = true;
    UpdateRecoil();
    UpdateWeaponAction(m_frameTime);
    if (!m_action.isReady || m_action.IsReloading() || m_turn.isActive || m_melee.state != PLAYER_MELEE::NONE || !CanShootFromHere())
        return;
    if (std::exchange(m_action.wantsShot, false))
        Fire();
}

/// A pull that comes while the gun is busy with a shot is another one, if it is ready soon. He does not go on when somebody
/// has stopped clicking. Slow guns are ready late: they keep it as long as they kick.
void PLAYER::CountShots(bool isPulled)
{
    constexpr float MEMORY = 0.15f, SLOW = 0.5f;
    const bool isBusy = m_action.wantsShot || m_action.hasShot || m_action.kind == ACTION_FIRE;
    float& left = m_action.furtherShotSeconds;
    if (isPulled && isBusy && m_arsenal->IsCurrentManualFire(Arsenal::RIGHT))
        left = MEMORY;
    else
        m_action.wantsShot |= isPulled || (left > 0 && !isBusy);
    const bool isKept = m_action.kind == ACTION_FIRE && GetGun() && GetGun()->GetSpec().secondsPerRound > SLOW;
    left = isBusy && !m_action.IsReloading() ? std::max(left - (isKept ? 0 : m_frameTime), 0.0f) : 0;
}

/// He does not fire by himself later on. Only between single cartridges a pull counts, and when the gun is loaded again.
void PLAYER::ForgetShotWhileLoading()
{
    if (!m_action.IsUnloaded() || !GetGun() || GetGun()->GetSpec().isSingleLoad)
        return;
    m_action.wantsShot = false;
    m_action.holdSeconds = 0;
}

/// Guns that fire once a pull need the trigger to come back.
bool PLAYER::ShouldFire()
{
    constexpr float FREE = 0.45f, PULLED = 0.5f, HOLD = 3, HOLD_CROUCHED = 0.25f, HOLD_IN_COVER = 0.5f;
    const float trigger = read(CONTROL_ACTION::ATTACK, CONTROL_HELD);
    const bool isAutomatic = !m_arsenal->IsCurrentManualFire(Arsenal::RIGHT),
               isFiring = m_action.kind == ACTION_FIRE || m_action.kind == ACTION_RECOVER;
    if (trigger <= FREE)
        m_action.isTriggerFree = true;
    if (trigger < PULLED) {
        if (isAutomatic && isFiring)
            m_action.hasShot = false;
        return false;
    }
    const bool isThrowing = m_throw.state != PLAYER_THROW::IDLE;
    m_throw.firesThen |= isThrowing && m_action.isTriggerFree;
    if (!GetGun() || isThrowing || !m_action.isTriggerFree)
        return false;
    m_action.isTriggerFree = isAutomatic;
    m_action.holdSeconds = m_mode == PLAYER_MODE::COVER ? HOLD_IN_COVER : m_movement.isCrouched ? HOLD_CROUCHED : HOLD;
    return true;
}

void PLAYER::Fire()
{
    const GunWeapon* const gun = GetGun();
    if (!gun || (gun->isEmpty && m_mode != PLAYER_MODE::MOUNTED))
        return;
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

constexpr float SAME_PLACE = 0.05f;  ///< What is hit so near to the aim is what he aims at.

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

/// On the line from the eye through the crosshair, where his arm and the gun can reach it: from there a shot meets what he
/// sees, and nothing beside it. False: something solid is in between.
bool PLAYER::FindStartInSight(VEC3* start) const
{
    constexpr float ARM = 0.9f;
    const VEC3 eye = CAMERAS::GetPlayerCamera()->GetPosition(), sight = Unit(m_aim.point - eye);
    const VEC3 shoulder = m_anim.GetBoneWorldPosition(ANIM_BONE_SKEL_RIGHT_ARM);
    *start = eye + sight * dot(shoulder - eye, sight);
    VEC3 solid;
    return VEC3_distanceSq(start, &shoulder) < ARM * ARM && !FindSolid(shoulder, *start, &solid) &&
           !FindSolid(*start, m_aim.point - sight * SAME_PLACE, &solid);
}

/// He sees past something that his gun does not: a door frame, or a crate. Where that is enough, he leans the gun out.
bool PLAYER::FindObstacle(const VEC3& muzzle, VEC3* start, VEC3* point) const
{
    VEC3 way = m_aim.point - muzzle;
    const float distance = VEC3_normalise(&way, &way);
    *start = muzzle;
    if (m_mode == PLAYER_MODE::MOUNTED || distance <= SAME_PLACE)
        return false;
    const VEC3 shoulder = m_anim.GetBoneWorldPosition(ANIM_BONE_SKEL_RIGHT_ARM);
    const bool isMuzzleFree = m_mode == PLAYER_MODE::COVER || !FindSolid(shoulder, muzzle, point);
    return !(isMuzzleFree && !FindSolid(muzzle, m_aim.point - way * SAME_PLACE, point)) && !FindStartInSight(start);
}

/// Somebody fights at his elbow, and nobody is under the crosshair: at that distance nobody misses.
const NPC* PLAYER::FindPointBlank(const VEC3& shoulder) const
{
    constexpr float NEAR = 1.5f, AHEAD = 0.5f, BEHIND = 0.3f;
    const NPC* const enemy = FindEnemyBeside();
    const VEC3 sight = MTX_getRow(CAMERAS::GetPlayerCamera()->GetMatrix(), 2);
    VEC3 way = enemy ? enemy->GetPosition() - GetPosition() : VEC3{};
    const float distance = VEC3_normalise(&way, &way);
    if (!enemy || !enemy->brain.IsFighting() || distance > NEAR || dot(way, sight) < AHEAD)
        return nullptr;
    SEGMENTCOLLIDER cast;
    cast.CollideSegment({.start = shoulder,
                         .end = m_aim.point + sight * BEHIND,
                         .cell = cell,
                         .kinds = 1 << CELLENTITY_NPC,
                         .seenBy = SEEN_BY_BULLETS});
    return cast.hitEntity ? nullptr : enemy;
}

/// False: nothing left the muzzle.
bool PLAYER::FireWeapon(Arsenal::HAND hand)
{
    const bool isMounted = m_mode == PLAYER_MODE::MOUNTED;
    const FURNITURE* const model = m_arsenal->GetHandModel(hand);
    if (!model)
        return false;
    VEC3 start;
    const bool isInSight = !isMounted && !m_headbutt.isActive && FindStartInSight(&start);
    const VEC3 shoulder = m_anim.GetBoneWorldPosition(ANIM_BONE_SKEL_RIGHT_ARM);
    const NPC* const pointBlank = isMounted || m_headbutt.isActive ? nullptr : FindPointBlank(shoulder);
    VEC3 target = GetShotTarget(hand, isInSight ? start : model->GetFirePoint());
    if (pointBlank && pointBlank->GetBonePosition(ANIM_BONE_SKEL_UPPER_SPINE, &target))
        start = shoulder;
    if (!m_arsenal->Fire(hand, {.target = target,
                                .isFree = slowMotion.IsActive() || isMounted,
                                .start = isInSight || pointBlank ? &start : nullptr}))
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
    m_action.recoil = std::min({m_action.recoil + spec.jolt.step, MOST, spec.jolt.most});
    if (spec.hold == HOLD_SINGLE_HANDED || hand == Arsenal::LEFT)
        return;
    const float kick = std::min(GetKick(), 3.0f);
    if (m_action.shots % SHOTS_PER_FLASH == 0)
        FEEDBACK::Alloc({.intensity = kick * 0.1f + 0.001f, .fadeIn = 0.25f, .hold = 0.0001f, .fadeOut = 0.25f});
    if (CAMERA* camera = CAMERAS::GetPlayerCamera())
        camera->Shake(kick * 3 + 1.5f, 0.15f);
}

void PLAYER::UpdateRecoil()
{
    m_action.secondsSinceShot = std::min(m_action.secondsSinceShot + m_realTime, 1000.0f);
    const GunWeapon* const gun = GetGun();
    const float fall = gun ? gun->GetSpec().jolt.fall : 1;
    m_action.recoil = std::max(m_action.recoil - fall * m_frameTime, 0.0f);
}

/// Degrees.
float PLAYER::GetKick() const
{
    constexpr float FELT = 0.3f, DEGREES = 0.1f;
    const GunWeapon* const gun = GetGun();
    if (!gun || m_action.recoil <= FELT)
        return 0;
    return gun->GetSpec().recoil * m_action.recoil * DEGREES * (gun->isPaired ? 2 : 1);
}

// Behind a heavy gun that stands in the level: it turns with the view, and the player only fires it.
#include "base/maths/angles.h"
#include "cameras/camera.h"
#include "furniture/furniture.h"
#include "furniture/furniture_model.h"
#include "player/player.h"
#include "weapons/bullet.h"

namespace {

constexpr uint32_t ALL_SPRINGS = 3, FOR_OFFSET = 2;  ///< Of the view: on its way round the gun the eye must not lag behind.

/// Up and clockwise, on its mount. Degrees.
MTX turnGun(const MTX& base, float pitch, float turn)
{
    MTX place;
    MTX_identity(&place);
    MTX_rotateX(&place, &place, -pitch * TO_RADIANS);
    MTX_mul(&place, &base, &place);
    MTX_rotateZ(&place, &place, -turn * TO_RADIANS);
    MTX_setPosition(&place, MTX_getRow(base, 3));
    return place;
}

}  // namespace

void PLAYER::MountGun(FURNITURE& gun)
{
    const WeaponSpec* const spec = Armoury::FindWeaponSpec(gun.GetFurnitureModel()->nameHash);
    if (m_gun.piece || !spec)
        return;
    StopAction();
    prompts = {};
    const Weapon* const held = m_arsenal->GetCurrentWeapon(Arsenal::RIGHT);
    const MTX& place = gun.GetMatrix();
    m_gun = {.piece = gun.GetNameHash(),
             .weapon = spec->nameHash,
             .held = held ? held->GetSpec().nameHash : HASHNAME(),
             .aside = PLAYER_SAVE::Describe(*m_arsenal, Arsenal::MOUNTED_SLOT),
             .base = place,
             .heading = ANGLE_wrap(MTX_getYaw(&place) * TO_DEGREES),
             .returnPlace = FindPlaceBehind(gun)};
    SetMode(PLAYER_MODE::MOUNTED);
    Place({gun.GetPosition().x, gun.GetPosition().y, GetPosition().z});
    SetHeading(m_gun.heading);
    LookOverGun(gun, m_gun.heading);
    if (CAMERA* camera = CAMERAS::GetPlayerCamera()) {
        camera->SetPlayerOrbit({.azimuth = m_gun.heading + 180, .isAbsolute = true, .isFromHim = true}, m_frameTime);
        camera->source.springsUsed = camera->destination.springsUsed = FOR_OFFSET;
    }
}

/// For SetMode. He crouches behind it, and it takes the place of what he has in its slot.
void PLAYER::TakeUpHeavyGun()
{
    StowWeapons();
    if (!m_movement.isCrouched)
        ToggleCrouch();
    if (m_gun.aside.isPresent)
        m_arsenal->Remove(HASHNAME(m_gun.aside.name));
    m_arsenal->AddWeapon(m_gun.weapon, {.rounds = AMMUNITION::FULL_CLIP}, Arsenal::MOUNTED_SLOT);
    m_arsenal->SelectWeapon(m_gun.weapon, Arsenal::RIGHT);
    EquipWeapon();
}

/// There he leaves it; or where he stands now, if it has a wall at its back.
VEC3 PLAYER::FindPlaceBehind(const FURNITURE& gun) const
{
    constexpr float BEHIND = 1.25f;
    VEC3 place = gun.GetPosition() - ANGLE_getFacing(ANGLE_wrap(MTX_getYaw(&gun.GetMatrix()) * TO_DEGREES)) * BEHIND;
    place.z = GetPosition().z;
    return CELL::FindByPosition(place) ? place : GetPosition();
}

/// He goes round it, and looks over its sights.
void PLAYER::LookOverGun(const FURNITURE& gun, float heading)
{
    constexpr float BEHIND = 1.1f;
    constexpr VEC3 OVER_SIGHTS = {0, 0, 0.28f};
    m_eye.LookFrom(gun.GetPosition() - ANGLE_getFacing(heading) * BEHIND + OVER_SIGHTS);
}

FURNITURE* PLAYER::FindGun() const
{
    return m_gun.piece ? FURNITURE::Find(m_gun.piece) : nullptr;
}

void PLAYER::UpdateMounted(float seconds)
{
    constexpr float RISE = 0.05f, VIEW = 55;
    FURNITURE* const gun = FindGun();
    CAMERA* const camera = CAMERAS::GetPlayerCamera();
    if (!gun || gun->flags & FURNITURE_HIDDEN || !camera)
        return SetMode(PLAYER_MODE::STANDARD);
    const float heading = camera->GetOrbit().azimuth * TO_DEGREES + 180;
    LookOverGun(*gun, heading);
    UpdateVelocity(seconds);
    UpdateThrow();
    UpdateFloor(seconds);
    UpdateDoors(seconds);
    UpdateFigure();
    GetAimAngles(&m_aim.heading, &m_aim.pitch);
    gun->SetMatrix(turnGun(m_gun.base, -camera->GetOrbit().polar * TO_DEGREES, heading - m_gun.heading));
    BULLET::SetFixedGun(gun->GetFirePoint() + VEC3{0, 0, RISE}, gun->GetEjectPoint());
    UpdateReadyPose();
    CombatStep();
    camera->SetFov(VIEW * TO_RADIANS);
    if (TakePress(CONTROL_ACTION::ACTION))
        SetMode(PLAYER_MODE::STANDARD);
}

/// For SetMode. He has what he had before.
void PLAYER::DismountGun()
{
    if (FURNITURE* gun = FindGun())
        gun->SetMatrix(m_gun.base);
    const PLAYER_GUN gun = std::exchange(m_gun, {});
    m_eye.LookFromHim();
    if (CAMERA* camera = CAMERAS::GetPlayerCamera()) {
        camera->ResetFov();
        camera->LeaveHisPlace();
        camera->source.springsUsed = camera->destination.springsUsed = ALL_SPRINGS;
    }
    StowWeapons();
    m_arsenal->Remove(gun.weapon);
    if (gun.aside.isPresent)
        PLAYER_SAVE::Return(gun.aside, *m_arsenal, Arsenal::MOUNTED_SLOT);
    if (m_movement.isCrouched)
        ToggleCrouch();
    SetRadius(m_radius);
    Place(gun.returnPlace);
    if (gun.held) {
        m_arsenal->SelectWeapon(gun.held, Arsenal::RIGHT);
        EquipWeapon();
    }
    ClearActionState();
}

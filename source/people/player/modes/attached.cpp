// In a vehicle: the player rides along, unseen, until he gets out. Nobody but its own spline steers it.
#include "developer/gameconsole.h"
#include "player/player.h"
#include "vehicles/car.h"

/// For who makes levels: `define ENABLE_DRIVING`, and whoever comes near a car gets in.
void PLAYER::TryBoardVehicle()
{
    constexpr float REACH = 2;
    if (!cell || !GAMECONSOLE_isDefinedHash("ENABLE_DRIVING"_name))
        return;
    const VEC3 here = GetPosition();
    for (ENTITY* entity = cell->contents.GetFirst(); entity; entity = entity->GetNextInLocation()) {
        const VEC3 there = entity->GetPosition();
        if (static_cast<CELLENTITY*>(entity)->type != CELLENTITY_CAR || entity->IsDying() ||
            VEC3_distanceSq(&here, &there) >= REACH * REACH)
            continue;
        if (!m_ride.hasJustLeft)
            AttachToVehicle(static_cast<CCar&>(*entity));
        return;
    }
    m_ride.hasJustLeft = false;
}

void PLAYER::AttachToVehicle(CCar& vehicle)
{
    StopAction();
    m_ride = {.vehicle = vehicle.GetNameHash()};
    SetMode(PLAYER_MODE::ATTACHED);
    vehicle.Activate();
    vehicle.GetVehicle().EmptyHook();
}

/// For SetMode.
void PLAYER::GetIn()
{
    StowWeapons();
    m_anim.model.SetVisible(false);
}

void PLAYER::UpdateAttached(float seconds)
{
    const CCar* const vehicle = CCar::Find(m_ride.vehicle);
    const bool isGone = !vehicle || vehicle->IsDying() || vehicle->flags & FURNITURE_HIDDEN;
    const bool wantsOut = !isGone && TakePress(CONTROL_ACTION::ACTION);
    if (VEC3 exit; isGone || (wantsOut && FindExit(&exit)))
        return SetMode(PLAYER_MODE::STANDARD);
    if (wantsOut)
        DEBUG_printf("PLAYER -> No room is beside the vehicle: he stays in it\n");
    constexpr VEC3 OVER_THE_ROOF = {0, 0, 2.2f};
    const VEC3 place = vehicle->GetPosition();
    m_eye.LookFrom(place + OVER_THE_ROOF);
    UpdateCell(place);
    m_anim.SetPosition(place);
    UpdateVelocity(seconds);
}

/// Beside the driver's seat or the one next to it, or else where the vehicle is. False: all that lies outside the rooms.
bool PLAYER::FindExit(VEC3* place) const
{
    const CCar* const vehicle = CCar::Find(m_ride.vehicle);
    for (const CAR_SEAT seat : {CAR_SEAT::DRIVER, CAR_SEAT::FRONT})
        if (VEC3 up; vehicle && vehicle->GetExitPoint(seat, place, &up) && CELL::FindByPosition(*place))
            return true;
    *place = GetPosition();
    return CELL::FindByPosition(*place);
}

/// For SetMode. Who must get out where no room is stands where he stood before he got in.
void PLAYER::GetOut()
{
    VEC3 place;
    if (!FindExit(&place))
        place = m_fall.GetLastStand();
    m_ride = {.hasJustLeft = true};
    m_eye.LookFromHim();
    m_anim.model.SetVisible(true);
    DrawWeapon();
    Place(place);
}

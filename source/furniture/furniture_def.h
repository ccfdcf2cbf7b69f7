/// Stands in until the real thing is there: none is found.
/// What all pieces of a kind have in common, read from "furniture.ini".
#pragma once
#include "base/containers/hashname.h"
#include "base/maths/maths.h"

/// What the player may do with a piece.
enum PICKUP_TYPE : int32_t {
    PICKUP_NONE,
    PICKUP_FURNITURE,
    PICKUP_WEAPON,
    PICKUP_WEAPON_FIXED,
    PICKUP_HEALTH,
    PICKUP_ARMOUR,
    PICKUP_AMMO,
    PICKUP_GAME,
};

struct FURNITURE_DEF {
    static FURNITURE_DEF* FindByName(const char*) { return nullptr; }

    HASHNAME name;
    bool ignoresMelee = false;
    PICKUP_TYPE pickupType = PICKUP_NONE;
    VEC3 pickupOffset = {}, pickupRotation = {};  ///< In the holder's hand; radians.
    VEC3 firePoint = {}, ejectPoint = {};         ///< Of weapons, in the model.
};

/// All that the HUD shows of the player, in one plain record.
#pragma once
#include "base/containers/hashname.h"
#include "session/weaponslots.h"

struct HUD_BAR {
    float value = 0, maximum = 0;
    float GetFill() const;  ///< From 0 to 1.
};

struct HUD_WEAPON {
    HASHNAME name = {};  ///< 0: there is none. Its icon in the HUD's layout has the same name.
    const char* plainName = "";  ///< For the log.
    int32_t nameText = 0;
    int32_t rounds = 0, spare = 0;  ///< Of thrown weapons, `rounds` is how many there are.
    bool isMelee = false;
    bool hasPair = false, isPaired = false;  ///< There is a second one; both are used.
};

struct HUD_VIEW {
    HUD_BAR health, armour, slowMotion;
    bool isImmortal = false, isSlowMotion = false, isScopeShown = false, isControllable = false;

    using enum WEAPON_SLOTS::SLOT;
    HUD_WEAPON weapons[SLOTS];
    int32_t current = NO_SLOT;
    bool isGunMounted = false;  ///< It stands on something: the player's own weapons don't matter.
    bool isAmmunitionLow = false;
    float ammunitionTime = 0, thrownTime = 0;  ///< From 1 down to 0 after the player took some.

    // ---- What can be done here. The HUD clears what it has told: the first four ----
    bool isCheckpointReached = false, tookRounds = false, tookWeapon = false, tookSecondGun = false;
    bool isGunFull = false, areSlotsFull = false;
    bool isDoorLocked = false, isDoorOpenable = false, canHeadbutt = false, canMount = false;
    HUD_WEAPON weaponInReach;
    int32_t pickupKind = 0;  ///< 0 none, 4 health, 5 armour, 6 ammunition, 7 slow motion.
    bool hasPickedUp = false;
};

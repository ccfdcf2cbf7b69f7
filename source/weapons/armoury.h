/// Everything that can be fired, thrown or picked up in a box, as "armoury.ini" describes it, and all weapons in the
/// game. Open once, after the particle systems; Close when nobody holds a weapon any more. Main thread; the loading
/// thread too, while a level opens.
#pragma once
#include "base/containers/hashname.h"

class Weapon;
class WeaponSpec;
struct Projectile;

/// What a box on the ground holds.
struct BoxSpec {
    HASHNAME nameHash;
    char name[32] = "";
};
struct AmmoBoxSpec : BoxSpec {
    HASHNAME weapon;
    int32_t clips = 0;
};
struct HealthBoxSpec : BoxSpec {
    int32_t points = 0;
};
struct ArmourBoxSpec : BoxSpec {
    int32_t points = 0;
};
struct GameBoxSpec : BoxSpec {
    int32_t type = 0;  ///< 2: a crate with weapons.
    float time = 0;    ///< Seconds; of a crate, until its lid is open.
    HASHNAME pickup;
};

/// What a new weapon comes with. Of thrown weapons, `rounds` is how many there are.
struct AMMUNITION {
    static constexpr int32_t FULL_CLIP = -1;
    int32_t spare = 0, rounds = 0;
};

namespace Armoury {
void Open(const char* fileName);
void Close();

/// Null: the armoury has none of that name.
WeaponSpec* FindWeaponSpec(HASHNAME name);
const Projectile* FindProjectile(const char* name);
const AmmoBoxSpec* FindAmmoBoxSpec(HASHNAME name);
const HealthBoxSpec* FindHealthBoxSpec(HASHNAME name);
const ArmourBoxSpec* FindArmourBoxSpec(HASHNAME name);
const GameBoxSpec* FindGameBoxSpec(HASHNAME name);

float GetFurnitureUnit();  ///< Damage to furniture is measured in it.

Weapon* CreateWeapon(HASHNAME spec, const AMMUNITION& ammunition);
void DestroyWeapon(Weapon* weapon);
}  // namespace Armoury

/// Everything that can be fired, thrown or picked up in a box, as "armoury.ini" describes it, and all weapons in the
/// game. Open once, after sounds and particle effects; Close when nobody holds a weapon any more. Main thread; while a
/// level opens, the thread that loads it.
#pragma once
#include "base/containers/hashname.h"
#include "base/maths/maths.h"
#include "sounds/gameaudio.h"

class FURNITURE;
class Weapon;
class WeaponSpec;
struct FURNITURE_MODEL;
struct Projectile;

/// What a box on the ground holds.
struct BoxSpec {
    explicit BoxSpec(const char* itsName);

    HASHNAME nameHash;
    char name[32];
    AUDIO_PARAMS sound;  ///< When it is picked up.
};
struct AmmoBoxSpec : BoxSpec {
    using BoxSpec::BoxSpec;
    HASHNAME weapon;
    int32_t clips = 0;
};
struct HealthBoxSpec : BoxSpec {
    using BoxSpec::BoxSpec;
    int32_t points = 0;
};
struct ArmourBoxSpec : BoxSpec {
    using BoxSpec::BoxSpec;
    int32_t points = 0;
};
struct GameBoxSpec : BoxSpec {
    using BoxSpec::BoxSpec;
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
Weapon* FindWeapon(HASHNAME spec);  ///< Anybody's.

/// Of a weapon, a helmet or something dropped; it is out of the world until somebody places it. Null, with a log line,
/// when there is no such model. `model` takes the place of the one that is named.
FURNITURE* CreateFurnitureInstance(const char* name, FURNITURE_MODEL* model, const VEC3& scale);
void LevelOpen();   ///< Loads the models of all weapons.
void LevelClose();  ///< Forgets the level's furniture.

void Dump();  ///< All of it to the log.
}  // namespace Armoury

/// What the armoury's file says of each kind of weapon. All weapons of a kind share one record, which nobody changes
/// but Arsenal::AddWeapon, when furniture is picked up to be thrown.
#pragma once
#include "base/containers/hashname.h"
#include "base/maths/maths.h"

class FURNITURE;
struct Projectile;

enum WEAPON_HOLD : int32_t { HOLD_SINGLE_HANDED, HOLD_BOTH_HANDED, HOLD_FIXED, HOLD_NOTHING = INT32_MAX };

class WeaponSpec
{
public:
    enum KIND : int32_t { Gun, Melee, Missile, Nothing = INT32_MAX };

    virtual ~WeaponSpec() = default;
    FURNITURE* CreateModelInstance() const;  ///< Shows one of the kind. Null without a model.

    HASHNAME nameHash;
    char name[32] = "";
    int32_t nameText = 0;  ///< For the player, in the texts of his language.
    KIND kind;
    WEAPON_HOLD hold = HOLD_SINGLE_HANDED;  ///< Fixed ones stand on a mount.
    float liftTime = 0;                     ///< Frames a second of the clips that raise and lower it.
    bool isPairable = false;                ///< Who finds a second one can use both.
    bool isAudible = true;

protected:
    explicit WeaponSpec(KIND itsKind) : kind(itsKind) {}
};

enum GUN_TYPE : int32_t {
    GUN_PISTOL,
    GUN_TWO_PISTOLS,
    GUN_MACHINE_GUN,
    GUN_TWO_MACHINE_GUNS,
    GUN_SHOTGUN,
    GUN_RIFLE,
    GUN_GRENADE_LAUNCHER,
    GUN_FRANKFURTER,
    GUN_M60,
    GUN_OTHER,  ///< Also what an empty hand has.
};
enum FIRE_MODE : int32_t { FIRE_MANUAL, FIRE_SEMI, FIRE_AUTO };

class GunSpec : public WeaponSpec
{
public:
    struct ZOOM {
        VEC3 offset;
        float fieldOfView;
    };  ///< Of the camera, while the player takes aim.

    GunSpec() : WeaponSpec(Gun) {}

    FIRE_MODE fireMode = FIRE_MANUAL;
    GUN_TYPE type = GUN_PISTOL;
    float effectiveRange = 0, muzzleVelocity = 300;
    float secondsPerRound = 0.2f;
    float reloadTime = 10;  ///< Frames a second of the clips; a reload lasts 20 through this.
    int32_t clipCapacity = 0, maxClips = 0;
    bool isSingleLoad = false;  ///< Reloaded round by round.
    int32_t GetMaxSpareRounds() const { return maxClips * clipCapacity; }
    int32_t defaultClips = 0, defaultRounds = 0;
    bool hasHighRecoil = false;
    float recoil = 30;
    float jolt[5] = {};
    ZOOM zoom = {}, coverZoom = {};
    const Projectile* projectile = nullptr;
};

class MeleeSpec : public WeaponSpec
{
public:
    MeleeSpec() : WeaponSpec(Melee) {}

    bool isStorable = false;
    float damage = 0, blastFactor = 1, strength = 1;
    float damageNpc = 0, damageFurniture = 0;
};

enum MISSILE_TYPE : int32_t { MISSILE_THROWABLE, MISSILE_GRENADE, MISSILE_MOLOTOV, MISSILE_PIPEBOMB, MISSILE_OTHER };

class MissileSpec : public WeaponSpec
{
public:
    MissileSpec() : WeaponSpec(Missile) {}

    bool isStorable = false;
    MISSILE_TYPE type = MISSILE_OTHER;
    float damage = 0, strength = 1;
    int32_t defaultAmmo = 0;
};

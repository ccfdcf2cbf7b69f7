/// What the armoury's file says of each kind of weapon. All weapons of a kind share one record, which nobody changes
/// but Arsenal::AddWeapon, when furniture is picked up to be thrown.
#pragma once
#include "base/containers/hashname.h"
#include "base/ini/ini.h"
#include "base/maths/maths.h"
#include "sounds/gameaudio.h"

class FURNITURE;
struct FURNITURE_MODEL;
struct PARTICLE_EFFECT;
struct Projectile;
struct VQ_Texture;

enum WEAPON_HOLD : int32_t { HOLD_SINGLE_HANDED, HOLD_BOTH_HANDED, HOLD_FIXED, HOLD_NOTHING = INT32_MAX };

class WeaponSpec
{
public:
    enum KIND : int32_t { Gun, Melee, Missile, Nothing = INT32_MAX };
    static constexpr uint32_t NAME_SIZE = 32, MUZZLE_VARIANTS = 3;

    virtual ~WeaponSpec();
    void ReadAttrib(INIFILE_LINE_DATA* line);  ///< A line of its section.
    virtual void Check();                      ///< Behind the last one: reports what is missing or makes no sense.
    virtual void Dump() const;
    static int32_t GetNameTextId(HASHNAME name);  ///< What the player reads.
    FURNITURE* CreateModelInstance() const;       ///< Shows one of the kind. Null without a model.

    HASHNAME nameHash;
    char name[NAME_SIZE];
    int32_t nameText;  ///< For the player, in the texts of his language.
    KIND kind;
    int32_t isForBothHands = false;
    WEAPON_HOLD hold = HOLD_SINGLE_HANDED;  ///< Fixed ones stand on a mount.
    float liftTime = 30;                    ///< Frames a second of the clips that raise and lower it.
    int32_t isPairable = false;             ///< Who finds a second one can use both.
    int32_t isAudible = true;
    VEC3 scale = {1, 1, 1};
    char model[NAME_SIZE] = "";
    FURNITURE_MODEL* thrownModel = nullptr;  ///< Of the furniture that is thrown at present, until the level closes.

    PARTICLE_EFFECT* muzzleEffect = nullptr;
    PARTICLE_EFFECT* muzzleVariants[MUZZLE_VARIANTS] = {};  ///< Of fixed guns, in turn.

    struct CROSSHAIR_STYLE {
        VQ_Texture *main = nullptr, *inner = nullptr, *extra = nullptr;
        float baseSize = 24, spreadSize = 24;
    } crosshair;

protected:
    WeaponSpec(const char* itsName, KIND itsKind);
    void Expect(bool isFine, const char* fault) const;  ///< Else the log tells the fault.
    virtual const INIFILE_KEYWORD* GetKeys() const = 0;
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
    struct ZOOM {  ///< Of the camera, while the player takes aim.
        VEC3 offset;
        float fieldOfView;
    };

    explicit GunSpec(const char* itsName);
    void Check() override;
    void Dump() const override;
    const AUDIO_PARAMS* PickFireSound() const;  ///< Any of them; null without one.
    int32_t GetMaxSpareRounds() const { return GetRounds(maxClips); }
    int32_t GetRounds(int32_t clips) const;  ///< In so many clips.

    FIRE_MODE fireMode = FIRE_MANUAL;
    GUN_TYPE type = GUN_PISTOL;
    float effectiveRange = 0, muzzleVelocity = 0;
    float secondsPerRound = 0;
    float reloadTime = 0;  ///< Frames a second of the clips; a reload lasts 20 through this.
    int32_t clipCapacity = 0, maxClips = 0;
    int32_t isSingleLoad = false;  ///< Reloaded round by round.
    int32_t defaultClips = 0, defaultRounds = 0;
    int32_t hasHighRecoil = false;
    float recoil = 0;
    struct JOLT {  ///< How sustained fire lifts the view: what a shot adds, the most, what a second takes away.
        float step = 0, most = 0, fall = 0, spare[2] = {};
    } jolt;
    ZOOM zoom = {}, coverZoom = {};
    const Projectile* projectile = nullptr;
    struct FIRE_SOUNDS {
        static constexpr uint32_t MAXIMUM = 4;
        uint32_t count = 0;
        AUDIO_PARAMS list[MAXIMUM];
    } fireSounds;
    AUDIO_PARAMS emptySound, reloadSound, caseDropSound;

protected:
    const INIFILE_KEYWORD* GetKeys() const override;
};

class MeleeSpec : public WeaponSpec
{
public:
    explicit MeleeSpec(const char* itsName) : WeaponSpec(itsName, Melee) {}
    void Dump() const override;

    int32_t isStorable = false;
    float damage = 0, blastFactor = 1, strength = 1;
    float damageNpc = 0, damageFurniture = 0;
    AUDIO_PARAMS launchSound, impactSound;

protected:
    const INIFILE_KEYWORD* GetKeys() const override;
};

enum MISSILE_TYPE : int32_t { MISSILE_THROWABLE, MISSILE_GRENADE, MISSILE_MOLOTOV, MISSILE_PIPEBOMB, MISSILE_OTHER };

/// What is thrown, and all that explodes.
class MissileSpec : public WeaponSpec
{
public:
    /// What is seen and heard on a kind of ground.
    struct IMPACT {
        bool isGiven = false;
        PARTICLE_EFFECT* effect = nullptr;
        AUDIO_PARAMS blastSound, bounceSound;
    };

    explicit MissileSpec(const char* itsName) : WeaponSpec(itsName, Missile) {}
    void Check() override;
    void Dump() const override;

    int32_t isStorable = false;
    MISSILE_TYPE type = MISSILE_OTHER;
    float damage = 0, strength = 1;
    float triggerTimer = 0;                      ///< Seconds from the throw to the blast,
    float lifeTimer = 0;                         ///< and from there to its end.
    float effectiveRadius = 0, extraRadius = 0;  ///< The second one is added for what stands behind cover.
    int32_t explodesOnContact = false, setsOnFire = false, harmsPlayer = false, deletesFurniture = false;
    VEC3 lightColour = {};
    float lightTime = 0, lightIntensity = 0;
    struct SHAKE {
        float amount, seconds;
    } shake = {};
    int32_t defaultAmmo = 0;
    IMPACT attach;  ///< What is seen of it in the player's hand and on its way.
    IMPACT solid, mud, water;

protected:
    const INIFILE_KEYWORD* GetKeys() const override;
};

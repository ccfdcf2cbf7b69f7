/// What all pieces of a kind have in common: weight, damage, effects, what the player may do with them. A section of
/// "furniture.ini" describes a kind; its name is that of the model. There is a file for all levels, and one in each
/// level's folder, which adds to it.
///
///     [default]                       ; the others begin with its settings
///     [crate]
///     weight  = 20
///     frame   = 0
///     frame   = 60                    ; from damage 60 on it looks like crate1.vqd
///     degrade = effects/dust.pea dust ; which changes with a puff of dust
///     [barrel crate]                  ; begins with the crate's settings, but has frames of its own
///     explode = effects/blast.pea blast 3 GLOBAL_EFFECTS BANG
///
/// The main thread reads the files as a level opens; then nothing changes until it closes, so any thread may ask.
#pragma once

#include "base/containers/hashname.h"
#include "base/maths/maths.h"
#include "sounds/gameaudio.h"
#include "world/entity.h"

class COLLISMATERIAL;
struct PARTICLE_EFFECT;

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

enum FURNITURE_DEF_FLAG : uint32_t {
    DEF_SIMULATE = 1,   ///< Pieces have a body of their own,
    DEF_HIBERNATE = 2,  ///< which physics leave alone.
    DEF_PUSHABLE = 4,   ///< Whoever walks into it moves it.
    DEF_PARTICLES_PARENTED = 8,
    DEF_PARTICLES_FIXED = 0x10,
    DEF_TARGET = 0x20,
    DEF_RIMLIGHT = 0x40,
    DEF_BILLBOARD = 0x80,
    DEF_LIGHTSET2 = 0x100,
    DEF_IGNORE_MELEE = 0x200,
};

constexpr int32_t FURNITURE_MAX_DAMAGE_FRAMES = 8;

struct FURNITURE_DEF {
    enum EFFECT { EXPLODE, DEGRADE, DEGRADE_FINAL, EFFECTS };
    struct EFFECT_SLOT {
        PARTICLE_EFFECT* effect;
        AUDIO_PARAMS sound;
    };

    static void Open(const char* levelFolder);
    static void Close();
    static void ReadFile(const char* fileName);  ///< A missing one has no kinds.
    static FURNITURE_DEF* Find(HASHNAME name);   ///< Null: there is none.
    static FURNITURE_DEF* FindByName(const char* name) { return Find(HASHNAME(name)); }
    static FURNITURE_DEF* GetDefault();  ///< Never null while a level is open.
    static int32_t GetCount();
    static void DumpAll();

    /// Which look belongs to a damage, when so many exist.
    int32_t GetDamageFrame(float damage, int32_t count) const;
    bool Is(FURNITURE_DEF_FLAG flag) const { return flags & flag; }
    void Dump(const char* title) const;  ///< To the log.

    HASHNAME name;
    uint32_t flags = DEF_SIMULATE | DEF_TARGET | DEF_RIMLIGHT;
    CELLENTITY_TYPE entityType = CELLENTITY_FURNITURE;
    char path[64] = "";  ///< Of the model's folder, if it is none of the level's.

    float weight = 5, bounce = 0.03f, friction = 2;
    float rotationDamping = 50, velocityDamping = 50;
    int32_t joints = 0, hinges = 0, universals = 0;
    float wakeupImpulse = 1000, sleepSpeed = 1, sleepTimer = 0.5f;
    const COLLISMATERIAL* material;

    float damage = 1;            ///< How much it resists.
    float simulateOnDamage = 0;  ///< Until then it is fastened.
    float explodeOnImpact = 0;   ///< The impact that breaks it; 0: none.
    HASHNAME projectile;         ///< The only one that harms it; 0: all do.
    int32_t hasExplosion = 0;
    HASHNAME explosion;
    EFFECT_SLOT effects[EFFECTS] = {};
    PARTICLE_EFFECT* fixedEffect = nullptr;  ///< As long as its damage is below the limit.
    float fixedEffectLimit = 0;

    int32_t frameCount = 0;
    float frameDamage[FURNITURE_MAX_DAMAGE_FRAMES] = {};  ///< From which the frame is seen.
    int32_t frameTakesDecals[FURNITURE_MAX_DAMAGE_FRAMES] = {};

    PICKUP_TYPE pickupType = PICKUP_NONE;
    VEC3 pickupOffset = {}, pickupRotation = {};  ///< In the holder's hand; radians.
    VEC3 diffuse = {}, vertex = {};               ///< Colours from 0 to 255; black: those of the place.
};

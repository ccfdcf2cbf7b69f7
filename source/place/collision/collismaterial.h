/// What surfaces are made of: who notices them, and what a shot or a step does there. One file, collis.ini, names all
/// materials; triangles and shapes of cells refer to them by number, things by name:
///
///     [planks]
///     type            = solid                            ; or soft, water
///     ricochet        = none                             ; or reflect, through, glance: what shots do,
///     ricochet_chance = 0                                ; and how often, of 100
///     chance          = 100                              ; how often it stops a shot at all
///     flags           = no_camera, no_sight              ; for whom it is not there, or only
///     hit_effect      = effects/dust.pea dust 10         ; the file, its group, and how many are ready
///     hit_decal       = effects/textures/hole
///     hit_sounds      = GLOBAL_EFFECTS KNOCK1 KNOCK2     ; the bank, and up to five of which one is heard
///     step_effect     = effects/dust.pea dust
///     step_sound      = GLOBAL_EFFECTS STEPWOOD
///
/// The first three go on for the sections that follow, until one of these changes them. The material [WATER] is known
/// by this name.
///
/// Life cycle: Open, once there are effects, marks and sounds; Close. Main thread.
#pragma once
#include "sounds/gameaudio.h"

struct PARTICLE_EFFECT;
struct VQ_Texture;

/// For whom a surface is there.
enum COLLISMATERIAL_FLAG : uint32_t {
    MATERIAL_ONLY_CAMERAS = 2,
    MATERIAL_NO_CAMERAS = 4,
    MATERIAL_ONLY_COVER = 8,
    MATERIAL_NO_COVER = 0x10,
    MATERIAL_ONLY_BULLETS = 0x20,
    MATERIAL_NO_BULLETS = 0x40,
    MATERIAL_ONLY_PLAYER = 0x80,
    MATERIAL_NO_SIGHT = 0x100,
};

/// Who asks, in casts and queries: one of the first three, or none for all materials, and what it is for. The world's
/// mesh counts for everybody.
enum COLLIS_SEEN_BY : uint32_t {
    SEEN_BY_ALL = 1,
    SEEN_BY_NONE = 2,    ///< Only materials that are there for what follows.
    SEEN_BY_CHANCE = 4,  ///< Each rolls its chance.
    SEEN_BY_CAMERAS = 8,
    SEEN_BY_COVER = 0x10,
    SEEN_BY_BULLETS = 0x20,
    SEEN_BY_PLAYER = 0x40,
    SEEN_BY_EYES = 0x80,
};

class COLLISMATERIAL
{
public:
    enum TYPE : int32_t { SOLID, SOFT, WATER };
    enum RICOCHET : int32_t { RICOCHET_NONE, RICOCHET_REFLECT, RICOCHET_THROUGH, RICOCHET_GLANCE };

    static void Open(const char* folder = "global\\inis");
    static void Close();
    static const COLLISMATERIAL* Find(HASHNAME name);         ///< Null: the file has none.
    static const COLLISMATERIAL* GetByIndex(uint32_t index);  ///< "DEFAULT" for all numbers that the file lacks.
    uint32_t GetIndex() const;

    // Whether a question notices it: on things, and on the shapes of cells.
    bool IsSeenBy(uint32_t seenBy, uint32_t ignoredFlags = 0) const;
    bool IsSeenInCell(uint32_t seenBy, uint32_t ignoredFlags = 0) const
    {
        return (seenBy & SEEN_BY_PLAYER || !(flags & MATERIAL_ONLY_PLAYER)) && IsSeenBy(seenBy, ignoredFlags);
    }
    bool RollChance() const;                                  ///< Whether it stops this shot.
    const AUDIO_PARAMS& PickEntry(int32_t index = -1) const;  ///< A sound of hits; -1: any.

    HASHNAME name = "DEFAULT";
    char text[32] = "DEFAULT";
    uint32_t flags = 0;  ///< COLLISMATERIAL_FLAG.
    int32_t chance = 100;
    TYPE type = SOLID;
    RICOCHET ricochet = RICOCHET_NONE;
    int32_t ricochetChance = 0;                        ///< Percent.
    float scale1 = 0.6f, scale2 = 1.3f, fraction = 0;  ///< Files give them, and nobody reads them.
    PARTICLE_EFFECT *hitEffect = nullptr, *stepEffect = nullptr;  ///< Null: none.
    VQ_Texture* hitDecal = nullptr;                               ///< Null: none.
    AUDIO_PARAMS stepSound;
    AUDIO_PARAMS hitSounds[5];
    int32_t hitSoundCount = 0;
};

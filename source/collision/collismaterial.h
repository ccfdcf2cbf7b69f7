/// What surfaces are made of: who notices them, and what a shot or a step does there. One file names all materials;
/// triangles and shapes of cells refer to them by number, things by name.
///
///     const COLLISMATERIAL* material = COLLISMATERIAL::GetByIndex(floor.material);
///     if (material->name == "WATER"_name) ...
///
/// Life cycle: Open, once there are effects, marks and sounds; Close. Main thread.
#pragma once
#include <cstdint>

#include "base/containers/hashname.h"

class AUDIO_PARAMS;
struct DECAL_TEXTURE;
struct PARTICLE_EFFECT;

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

    static void Open();
    static void Close();
    static const COLLISMATERIAL* Find(HASHNAME name);         ///< Null: the file has none.
    static const COLLISMATERIAL* GetByIndex(uint32_t index);  ///< "DEFAULT" for all numbers that the file lacks.

    // Whether a question notices it: on things, and on the shapes of cells.
    bool IsSeenBy(uint32_t seenBy, uint32_t ignoredFlags = 0) const;
    bool IsSeenInCell(uint32_t seenBy, uint32_t ignoredFlags = 0) const
    {
        return (seenBy & SEEN_BY_PLAYER || !(flags & MATERIAL_ONLY_PLAYER)) && IsSeenBy(seenBy, ignoredFlags);
    }
    bool RollChance() const;                                  ///< Whether it stops this shot.
    const AUDIO_PARAMS* PickEntry(int32_t index = -1) const;  ///< Of a hit; -1: any. Null: it has no sound.

    HASHNAME name;
    char text[32] = "DEFAULT";
    uint32_t flags = 0;  ///< COLLISMATERIAL_FLAG.
    int32_t chance = 100;
    TYPE type = SOLID;
    RICOCHET ricochet = RICOCHET_NONE;
    int32_t ricochetChance = 0;                  ///< Percent.
    const PARTICLE_EFFECT* hitEffect = nullptr;  ///< Null: none, as with the next ones.
    const DECAL_TEXTURE* hitDecal = nullptr;
    const PARTICLE_EFFECT* stepEffect = nullptr;
    const AUDIO_PARAMS* stepSound = nullptr;
};

/// The air of the cells: fog that begins and ends at a distance, mist before the camera (screenfog.h), and an effect
/// around it, such as rain. It changes slowly when the camera comes to another cell, and at once behind a cut.
///
///     [fog]                        ; in the level's ini file: every cell that no other fog names
///     colour    = 235 200 190
///     distance  = 20 250           ; metres: where it begins, and where nothing else is seen
///     [fog cellar]
///     cells     = store passage
///     distance  = 1 18
///     screenfog = mist 0.6         ; and how strong
///     particles = effects/rain.pea rain 1
///
///     [screenfog mist 2]           ; with two layers; without a number 4. The software renderer needs time for each
///     texture   = $(FX)/mist
///     drift     = 0.3 0.1 0        ; metres a second
///     uvscale   = 0 1.5            ; layer 0: all of them
///     rgbaTL    = 1 255 255 255 80 ; a corner of the first: TL, TR, BL or BR
#pragma once
#include "base/containers/hashname.h"
#include "base/debug/reading.h"
#include "base/maths/maths.h"

struct FOG_SCREENFOG;
struct PARTICLE_EFFECT;

struct FOG_DEF {
    HASHNAME name;               ///< 0: the level's own.
    VEC4 colour = {1, 1, 1, 1};  ///< Red, green, blue and alpha from 0 to 1.
    float nearDistance = 0, farDistance = 100;
    HASHNAME screenFogName = {};
    float screenFogStrength = 1;
    DEBUG_PLACE screenFogPlace = {};     ///< Where the level's file names it.
    FOG_SCREENFOG* screenFog = nullptr;  ///< Found when it is first used.
    PARTICLE_EFFECT* effect = nullptr;
};

namespace FOG {
void LevelOpen();
void LevelClose();
void Update(float seconds);
void ViewportHook();  ///< A viewport has another camera. Does nothing: the fog is set for all of them.
void FollowJump();    ///< A film or a script has put the view somewhere else.
FOG_DEF* Find(HASHNAME name);               ///< Null: there is none.
FOG_DEF& FindOrCreate(const char* name);    ///< Null: the level's own.
FOG_SCREENFOG* FindScreenFog(HASHNAME name);
bool AddCell(FOG_DEF& fog, HASHNAME cell);  ///< False: the cell has a fog by its name, and keeps it.
void SetScreenFog(FOG_DEF& fog, HASHNAME name, float strength);
}  // namespace FOG

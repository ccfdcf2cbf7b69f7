/// Stands in for the fog of levels: there is none.
/// The air of the cells: fog that begins and ends at a distance, mist before the camera, and an effect around it, such
/// as rain. It changes slowly when the camera comes to another cell. Sections "fog" and "screenfog" of the level's ini
/// file describe it.
#pragma once
#include "base/containers/hashname.h"
#include "base/maths/maths.h"

struct FOG_DEF {
    VEC4 colour = {1, 1, 1, 1};  ///< Red, green, blue and alpha from 0 to 1.
    float nearDistance = 0, farDistance = 100;
};

namespace FOG {
inline void LevelOpen() {}
inline void LevelClose() {}
inline void Update(float /*seconds*/) {}
inline FOG_DEF* Find(HASHNAME /*name*/)
{
    return nullptr;
}
inline void AddCell(FOG_DEF& /*fog*/, HASHNAME /*cell*/) {}  ///< A cell that has a fog by its name keeps it.
inline void SetScreenFog(FOG_DEF& /*fog*/, HASHNAME /*name*/, float /*strength*/) {}
inline void ViewportHook() {}
}  // namespace FOG

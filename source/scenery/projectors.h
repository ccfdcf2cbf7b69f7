/// Stands in for lamps that are switched, pulse and move: they stay as they are.
/// Projector lights of the level that its ini file brings to life, at most ten.
///
///     [projector fan]     ; the light's name in the cell's model
///     enable = 1
///     fade   = 1 0.5      ; seconds of half a pulse, and before the first one
#pragma once
#include "base/containers/hashname.h"

inline void PROJECTOR_levelOpen() {}
inline void PROJECTOR_levelClose() {}
inline void PROJECTOR_updateAll(float /*seconds*/) {}
inline void PROJECTOR_linkFurniture() {}  ///< After sections have come or gone: finds the lights again.
inline void PROJECTOR_enableByName(HASHNAME /*light*/, bool /*on*/) {}

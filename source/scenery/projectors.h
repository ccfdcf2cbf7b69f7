/// Projector lights of the level that its ini file brings to life, at most ten: they can be switched, pulse, and move
/// by themselves or with furniture.
///
///     [projector fan]              ; the light's name in the cell's model
///     enable    = 1
///     fade      = 1 0.5 0.2 0.8    ; half a pulse and the time before the first, in seconds; offset and height
///     transform = rz 360           ; see animation/motion.h
///     sync      = fan1             ; a piece of furniture whose time it follows
///
/// The console command "projector fan enable 0" changes one of them, or adds it.
#pragma once
#include "base/containers/hashname.h"

void PROJECTOR_levelOpen();
void PROJECTOR_levelClose();
void PROJECTOR_updateAll(float seconds);
void PROJECTOR_linkFurniture();  ///< After sections have come or gone: finds the lights again.
void PROJECTOR_enableByName(HASHNAME light, bool on);

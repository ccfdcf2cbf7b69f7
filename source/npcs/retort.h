/// A wounded man who lifts himself when the player comes near, and speaks. There is one at a time; the player may
/// finish him.
#pragma once
#include "base/maths/maths.h"

struct CORPSE_RETORT {
    bool isActive = false;       ///< Somebody has lifted himself.
    bool isNear = false;         ///< The player has come so near that he speaks: now he can be finished.
    bool isInterrupted = false;  ///< The player has struck him.
    float timer = 0;             ///< Seconds left to finish him.
    VEC3 points[2] = {};         ///< Where to strike: his head, his chest.
};
CORPSE_RETORT& CORPSE_getRetort();

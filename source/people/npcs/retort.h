/// A wounded man who lifts himself when the player comes near, and speaks. There is one at a time. The player may finish
/// him with any shot, or as player/headbutt.cpp shows it.
#pragma once
#include "base/maths/maths.h"

struct AUDIO_PARAMS;

struct CORPSE_RETORT {
    bool isActive = false;                 ///< Somebody has lifted himself.
    bool isNear = false;                   ///< The player has come so near that he speaks: now he can be finished.
    bool isStruck = false;                 ///< The player's blow has landed.
    float timer = 0;                       ///< Seconds left for that.
    const AUDIO_PARAMS* answer = nullptr;  ///< What the player says to it. Null: nothing.
    VEC3 points[2] = {};                   ///< Where to strike: his hips, his neck.
};
const CORPSE_RETORT& CORPSE_getRetort();
void CORPSE_beginFinish();   ///< The player is about to strike him: he speaks until then.
void CORPSE_strikeRetort();  ///< The player's blow has landed.

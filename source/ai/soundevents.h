/// What people can hear. They hear it in the frame after, within the reach of their ears.
///
///     AI::PostSoundEvent({.position = muzzle, .source = muzzle, .kind = AI_SOUND::SHOT, .affiliation = 1});
#pragma once
#include <cstdint>

#include "base/maths/maths.h"

enum class AI_SOUND : int32_t { NONE, MOVEMENT, SHOT, WARNING, EXPLOSION };

struct AI_SOUND_EVENT {
    VEC3 position;
    VEC3 source;  ///< What it is about: a warning names the enemy's place.
    AI_SOUND kind;
    int32_t affiliation;  ///< Only those hear it who are hostile to this side. The player's is 1.
};

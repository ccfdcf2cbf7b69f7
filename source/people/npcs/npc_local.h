/// Sounds and effects of people. Opened with the level.
#pragma once
#include "sounds/gameaudio.h"

struct PARTICLE_EFFECT;

enum class NPC_SOUND { SCREAM, FEMALE_SCREAM, FLESH, COUNT };
const AUDIO_PARAMS& NPC_pickSound(NPC_SOUND kind);  ///< One of several.
PARTICLE_EFFECT* NPC_getFire();                     ///< Of who burns.

/// Console labels, asked for once a frame.
struct NPC_LABELS {
    bool isPaused, showsState, showsHealth, showsCollision, showsBones, killsEnemies;
};
const NPC_LABELS& NPC_getLabels();

/// How a man is and what he does, as texts below "ai" say. The files of one man are compiled together, and men who name
/// the same files share the result. Later files override earlier ones, row by row:
///
///     settings   only [init]: health, senses, side, pace of fire
///     logic      a section for each state, with lines that lead out of it
///     logic_ovr  both
///
/// Open while a level opens, and until it closes: people are made in play, too.
#pragma once
#include <vector>

#include "npcs/ai/state.h"

struct AI_FILE_INIT {
    float health = 0;
    int32_t affiliation = 0;
    float sightDistance = 0, sightAngle = 0;  ///< Metres; degrees, the whole cone.
    float hearing = 0;
    float secsPerBullet = 0, bulletsPerBurst = 0, secsBetweenBursts = 0;  ///< Bursts of 0: none.
};

struct AI_TRANSITION {
    AI_STATE_ID state;
    AI_EVENT_ID event;
    AI_STATE_ID newState;
    int32_t config;  ///< For GetConfig.
};

class AI_FILE
{
public:
    static constexpr int32_t NO_CONFIG = -1;

    static void LevelOpen();
    static void LevelClose();
    /// Null stands for no file. A file that does not exist says nothing.
    static const AI_FILE* FindOrLoad(const char* settings, const char* logic, const char* logicOverride);

    static int32_t PoolConfig(const AI_STATE_CONFIG& config);  ///< Equal ones share a number.
    static AI_STATE_CONFIG GetConfig(int32_t index);           ///< Its size may be more than was pooled.

    AI_FILE_INIT init;
    std::vector<AI_TRANSITION> transitions;
};

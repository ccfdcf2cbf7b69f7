/// Reads the level's people, the "npc" sections of "entities.ini", and makes them.
///
///     [npc watch_a]
///     model    = guard
///     pos      = 4 2 0                ; on the floor
///     visible  = on
///     settings = c_watch.ini          ; below "ai": see aifile.h
///     state    = state_patrol round_a ; the first one
#pragma once
#include <string_view>

#include "levels/entitylines.h"
#include "npcs/ai/aifile.h"

/// What a section says.
struct NPC_INIT_RECORD {
    static constexpr float FROM_FILE = -1;  ///< As the AI file says.

    ENTITY_TEXT name;
    HASHNAME model, navNodes, group, speech, weapon, item;
    VEC3 position;
    float heading;
    int32_t grenades, grenadeKind;
    int32_t droppedRounds = -1;
    int32_t isVisible, isAlwaysOn, isMuted, looksAtPlayer, takesDamage, isCrouched;
    int32_t isFemale, isInvestigator, prefersRunning, isFloater, standsOnFurniture, cannotFall, seesEnemyAlways;
    int32_t castsShadow = true;
    int32_t critter;  ///< CRITTER
    int32_t alwaysFallsLimp, speaksOnce;
    int32_t head;  ///< DEATH_WAY's rule for shots at the head.
    int32_t deathClip = -1;
    VEC3 deathPush;
    float deathStrength;
    float reactionTime, accuracy, helmetSeparation;
    float memoryTimeout = 4;

    AI_FILE_INIT traits = {FROM_FILE, -1, FROM_FILE, FROM_FILE, FROM_FILE, FROM_FILE, FROM_FILE, FROM_FILE};
    ENTITY_TEXT settings, logic, logicOverride;
    const AI_FILE* file;
    AI_STATE_ID state = AI_STATE_ID::NONE;
    int32_t stateConfig = AI_FILE::NO_CONFIG;
    bool isForOtherPlatform;
};

namespace NPC_INIT {
void LevelOpen();
void LevelClose();
void CreateFromIni(std::string_view text);  ///< Only the first one of the text.
}  // namespace NPC_INIT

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
#include "npcs/person.h"

/// What a section says.
struct NPC_INIT_RECORD {
    static constexpr float FROM_FILE = -1;  ///< As the AI file says.

    ENTITY_TEXT name;
    NPC_PERSON person = {
        .traits = {FROM_FILE, -1, FROM_FILE, FROM_FILE, FROM_FILE, FROM_FILE, FROM_FILE, FROM_FILE}};
    HASHNAME group, weapon, item;
    VEC3 position;
    float heading;
    int32_t grenades, grenadeKind;
    int32_t isVisible, looksAtPlayer;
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

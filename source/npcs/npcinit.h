/// Stands in for the reader of the level's people, the "npc" sections of "entities.ini".
///
///     [npc guard1]
///     pos = 4, 2, 0               ; on the floor
#pragma once
#include <string_view>

#include "levels/entitylines.h"

struct NPC_INIT_RECORD {
    ENTITY_TEXT name;
    HASHNAME group, affiliation, navNodes;
    VEC3 position;
    float heading;
    float health = 100;
    int32_t isVisible, takesDamage;
};

namespace NPC_INIT {
void LevelOpen();
void LevelClose();
void CreateFromIni(std::string_view text);  ///< Only the first one of the text.
}  // namespace NPC_INIT

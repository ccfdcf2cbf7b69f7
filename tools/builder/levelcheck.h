/// Says what is wrong with a level's texts and the program would take without a word, or could not play: misspelt names,
/// more things than there is room for, furniture and the player outside all rooms, an empty hand.
#pragma once
#include "tools/builder/names.h"

bool BUILD_checkLevel(const LEVEL_LINES& rooms, const LEVEL_TEXTS& texts, const BUILD_NAMES& names);

/// Says which moments, events and cameras of a level's cut scenes are misspelt: the program leaves these events out without
/// a word. Also which scene never gives the player back.
#pragma once
#include "tools/builder/names.h"

bool BUILD_checkCutScenes(const LEVEL_TEXTS& texts, const BUILD_NAMES& names);

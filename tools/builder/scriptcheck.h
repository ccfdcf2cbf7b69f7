/// Says which names in the script lines of a level's texts are misspelt: the program runs such lines without a word.
#pragma once
#include "tools/builder/names.h"

bool BUILD_checkScripts(const LEVEL_TEXTS& texts, const BUILD_NAMES& names);

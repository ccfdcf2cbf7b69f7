/// Says what is wrong with the people of a level: misspelt states, events and what they name, in entities.ini and in the
/// texts below ai/. It also says what may not have been meant: covers without a wall, ways through walls or locked doors,
/// people in the air.
#pragma once
#include "tools/builder/names.h"

bool BUILD_checkPeople(const LEVEL_LINES& rooms, const LEVEL_TEXTS& texts, const BUILD_NAMES& names);

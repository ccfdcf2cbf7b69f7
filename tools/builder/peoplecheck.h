/// Says what is wrong with the people of a level, which the program would take without a word: its entities.ini and the
/// texts below ai/ that it names. Misspelt names, covers without a wall, ways through walls or locked doors, people in the
/// air.
#pragma once
#include <filesystem>
#include <vector>

#include "tools/builder/levellines.h"

bool BUILD_checkPeople(const std::filesystem::path& level, const std::vector<MODEL_OBJECT>& objects,
                       const std::vector<LEVEL_DOOR>& doors);

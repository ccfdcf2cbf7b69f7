/// Says which names in the script lines of a level's texts are misspelt: the program runs such lines without a word.
#pragma once
#include <filesystem>
#include <vector>

#include "tools/builder/levellines.h"

bool BUILD_checkScripts(const std::filesystem::path& level, const std::vector<LEVEL_DOOR>& doors);

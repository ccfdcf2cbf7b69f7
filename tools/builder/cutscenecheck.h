/// Says which events of a level's cut scenes are misspelt: the program leaves them out without a word.
#pragma once
#include <filesystem>

bool BUILD_checkCutScenes(const std::filesystem::path& level);

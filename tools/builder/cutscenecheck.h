/// Says which moments, events and cameras of a level's cut scenes are misspelt: the program leaves these events out without
/// a word.
#pragma once
#include <filesystem>

bool BUILD_checkCutScenes(const std::filesystem::path& level);

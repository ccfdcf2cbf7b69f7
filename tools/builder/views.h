/// What one sees from each section of a level: its text must name all of it, or the player looks into nothing.
#pragma once
#include <filesystem>

#include "tools/builder/levellines.h"

/// Reads "setup.ini" beside the level's text. A level without sections is in memory as a whole.
bool BUILD_checkSections(const std::filesystem::path& source, const LEVEL_LINES& level);

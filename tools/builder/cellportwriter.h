/// CELLPORT.BIN, from the rooms and doors of a level.
#pragma once
#include <string>

class LEVEL_LINES;

std::string BUILD_cellport(const LEVEL_LINES& level);

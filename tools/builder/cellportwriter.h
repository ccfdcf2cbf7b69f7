/// CELLPORT.BIN, from the rooms and doors of a level.
#pragma once
#include <span>
#include <string>
#include <vector>

struct BUILD_LIGHT_PROBE;
class LEVEL_LINES;

/// Where the colour maps of the cells need the light, which colours what moves there.
std::vector<BUILD_LIGHT_PROBE> BUILD_makeProbes(const LEVEL_LINES& level);
std::string BUILD_cellport(const LEVEL_LINES& level, std::span<const BUILD_LIGHT_PROBE> probes);

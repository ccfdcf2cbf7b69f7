/// Stands in for the ways of the game's people: what the level's entity file says of them is dropped.
#pragma once
#include "levels/entitylines.h"

namespace WAYPOINT {
inline void Create(const WAYPOINT_LINES&) {}
}

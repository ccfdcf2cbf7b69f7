/// Triggers and the ways of the game's people: not built yet. The level's entity file hands over what it says of them.
#pragma once
#include "Game/Setup/entitylines.h"

namespace TRIGGER {
inline void Create(const TRIGGER_LINES&) {}
}
namespace WAYPOINT {
inline void Create(const WAYPOINT_LINES&) {}
}

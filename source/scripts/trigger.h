/// Stands in for triggers: what the level's entity file says of them is dropped.
#pragma once
#include "levels/entitylines.h"

namespace TRIGGER {
inline void Create(const TRIGGER_LINES&) {}
}

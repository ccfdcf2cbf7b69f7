/// What is in memory in each section of a level: what one sees must be, or it is a hole, unless a door hides it; and the
/// program has no room for more than 100 cells at once.
#pragma once
#include "tools/builder/leveltexts.h"

/// A level without sections is in memory as a whole.
void BUILD_checkSections(const LEVEL_LINES& rooms, const LEVEL_TEXTS& texts);

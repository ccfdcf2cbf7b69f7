/// What one sees from each section of a level: what is not in memory then is a hole, unless a door hides it.
#pragma once
#include "tools/builder/leveltexts.h"

/// A level without sections is in memory as a whole.
void BUILD_checkSections(const LEVEL_LINES& rooms, const LEVEL_TEXTS& texts);

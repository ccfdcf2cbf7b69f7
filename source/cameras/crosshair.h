/// Stands in for the crosshair and the point of the world that lies under it.
#pragma once
#include "base/maths/maths.h"

/// What lies at a place of the player's view, from -1 to 1. With nothing there it is a far point.
bool TARGET_getAimPoint(VEC3* point, float x, float y);

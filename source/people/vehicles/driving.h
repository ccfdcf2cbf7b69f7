/// What cars and helicopters need of their splines. A place there is a number that counts its samples.
#pragma once
#include "base/maths/maths.h"

class WAYPOINT_SPLINE;

/// On the curve between two samples. False beyond the ends.
bool DRIVING_getPoint(const WAYPOINT_SPLINE& spline, float place, VEC3* point);
/// Of length 1. Where the two points are one, `otherwise`.
VEC3 DRIVING_getDirection(const VEC3& from, const VEC3& to, const VEC3& otherwise);

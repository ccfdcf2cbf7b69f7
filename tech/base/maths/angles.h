/// People write degrees, the program computes with radians.
#pragma once
#include "base/maths/maths.h"

constexpr float TO_RADIANS = MATH_PI / 180, TO_DEGREES = 180 / MATH_PI;

/// Headings are degrees from 0 to 360, clockwise as seen from above: 0 is +y, 90 is +x.
///
/// A character of heading h looks along -(sin h, cos h): heading 0 faces -y, 90 faces -x. Models and clips face and walk
/// along -y, and their left is +x. To face a point, take the heading of the vector from the point to the character.
#pragma once
#include <algorithm>
#include <cmath>

#include "base/maths/angles.h"

constexpr float ANGLE_NO_HEADING = -1;

/// Of a direction in the plane; ANGLE_NO_HEADING for (0, 0).
inline float ANGLE_headingFromVector(float x, float y)
{
    const float square = x * x + y * y;
    if (!(square > 0))
        return ANGLE_NO_HEADING;
    const float degrees = std::acos(std::clamp(y / std::sqrt(square), -1.0f, 1.0f)) * TO_DEGREES;
    return x < 0 ? 360 - degrees : degrees;
}

/// The direction in which a character of this heading looks and walks.
inline VEC3 ANGLE_getFacing(float heading)
{
    const float radians = heading * TO_RADIANS;
    return {-std::sin(radians), -std::cos(radians), 0};
}

/// Brings any heading into 0 to 360.
inline float ANGLE_wrap(float degrees)
{
    if (degrees >= 0 && degrees < 360)
        return degrees;
    const float rest = std::fmod(degrees, 360.0f);
    return rest < 0 ? rest + 360 : rest;
}

/// The smaller angle between two headings, or ANGLE_NO_HEADING when one of them is that.
inline float ANGLE_difference(float a, float b)
{
    if (a == ANGLE_NO_HEADING || b == ANGLE_NO_HEADING)
        return ANGLE_NO_HEADING;
    const float difference = std::fabs(a - b);
    return difference > 180 ? 360 - difference : difference;
}

enum class ANGLE_WAY { SHORTER, CLOCKWISE, ANTICLOCKWISE };

/// The heading after this frame of a turn at `rate` degrees a second, which never passes `to`. Turns keep their speed
/// in slow motion.
float ANGLE_turnTowards(ANGLE_WAY way, float from, float to, float rate, float* step = nullptr);

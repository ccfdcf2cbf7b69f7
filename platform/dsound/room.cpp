#include "room.h"

#include <algorithm>
#include <cmath>
#include <dsound.h>

namespace {

/// As much of a sound from one side reaches the other ear.
constexpr float FAR_EAR = 0.25f;

float dot(const VECTOR& a, const VECTOR& b)
{
    return a.x * b.x + a.y * b.y + a.z * b.z;
}

}  // namespace

void EARS::Turn(const VECTOR& front, const VECTOR& top)
{
    const VECTOR across = {top.y * front.z - top.z * front.y, top.z * front.x - top.x * front.z,
                           top.x * front.y - top.y * front.x};
    const float length = std::sqrt(dot(across, across));
    // A camera that looks straight up or down has no right-hand side of its own, and keeps the one it had.
    if (length > 1e-6f)
        right = {across.x / length, across.y / length, across.z / length};
}

GAIN ROOM_hear(const EARS& ears, const SOURCE& source)
{
    if (source.mode == DS3DMODE_DISABLE)
        return {1, 1};
    const bool isRelative = source.mode == DS3DMODE_HEADRELATIVE;
    const VECTOR from = isRelative ? VECTOR{0, 0, 0} : ears.position;
    const VECTOR way = {source.position.x - from.x, source.position.y - from.y, source.position.z - from.z};
    const float distance = std::sqrt(dot(way, way));

    const float minimum = std::max(source.minimum, 1e-3f);
    const float beyond = std::clamp(distance, minimum, std::max(source.maximum, minimum)) - minimum;
    const float gain = minimum / (minimum + ears.rolloff * beyond);

    // Within its minimum distance a sound moves to the middle, so that it does not jump when it passes the head.
    const float side = (isRelative ? way.x : dot(way, ears.right)) / std::max(distance, minimum);
    const float far = gain * (1 - (1 - FAR_EAR) * std::abs(side));
    return side > 0 ? GAIN{far, gain} : GAIN{gain, far};
}

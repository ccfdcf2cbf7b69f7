/// What the files of the cover share.
#pragma once
#include <algorithm>

#include "animation/database.h"
#include "player/cover.h"

constexpr float COVER_REACH = 6.5f;  ///< He goes to no wall that is farther.

/// Nobody leans on a wall that leans back like this.
inline bool COVER_isTooSteep(const VEC3& normal)
{
    constexpr float LEAST = 0.4823f;
    return normal.z > LEAST;
}

/// Frames until its last one.
inline float COVER_getLength(int32_t clip)
{
    return std::max(static_cast<float>(ANIM_DB_getLength(clip)) - 1, 1.0f);
}

/// Left and right, where there are two.
struct COVER_SET {
    COVER_CLIPS idle[2], move[2], aimMove[2], face[2], edge[2], lean[2], back[2], riseAtOnce[2], rise[2], drop[2], aim, settle, arrived;
    uint16_t run[2], turnIn[2], stepIn[2];  ///< By the shorter way round: to the right, and to the left.
    uint16_t arrive, arriveLow;
};
const COVER_SET& COVER_getClips(int32_t set);  ///< 1: with a short weapon, 2: with a long one.

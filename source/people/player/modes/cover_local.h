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
constexpr COVER_SET COVER_SETS[] = {
    {.idle = {{82, 81}, {86, 85}},
     .move = {{80, 79}, {84, 83}},
     .aimMove = {{76, 75}, {78, 77}},
     .face = {{88, 87}, {90, 89}},
     .edge = {{92, 91}, {94, 93}},
     .lean = {{96, 95}, {98, 97}},
     .back = {{100, 99}, {102, 101}},
     .riseAtOnce = {{63, 61}, {64, 62}},
     .rise = {{71, 69}, {67, 65}},
     .drop = {{72, 70}, {68, 66}},
     .aim = {74, 73},
     .settle = {154, 154},
     .arrived = {155, 155},
     .run = {45, 47},
     .turnIn = {46, 48},
     .stepIn = {49, 50},
     .arrive = 51,
     .arriveLow = 52},
    {.idle = {{128, 127}, {132, 131}},
     .move = {{126, 125}, {130, 129}},
     .aimMove = {{122, 121}, {77, 77}},
     .face = {{134, 133}, {136, 135}},
     .edge = {{138, 137}, {140, 139}},
     .lean = {{142, 141}, {144, 143}},
     .back = {{146, 145}, {148, 147}},
     .riseAtOnce = {{109, 107}, {110, 108}},
     .rise = {{117, 115}, {113, 111}},
     .drop = {{118, 116}, {114, 112}},
     .aim = {120, 119},
     .settle = {156, 156},
     .arrived = {155, 155},
     .run = {53, 55},
     .turnIn = {54, 56},
     .stepIn = {57, 58},
     .arrive = 59,
     .arriveLow = 60},
};

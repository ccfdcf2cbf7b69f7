/// Writes animation files.
#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "base/maths/maths.h"

struct ANIMATION_TURN {
    float frame;
    QUAT rotation;
};
struct ANIMATION_MOVE {
    float frame;
    VEC3 place;
};
struct ANIMATION_EVENT {
    float frame;
    uint32_t flags;
};
/// Relative to its parent.
struct ANIMATION_BONE {
    int32_t bone;    ///< Of the skeleton; -1: it moves none.
    int32_t parent;  ///< Of these bones; -1: none.
    std::vector<ANIMATION_TURN> turns;
    std::vector<ANIMATION_MOVE> moves;
};
struct BUILD_ANIMATION {
    float length;  ///< In frames.
    std::vector<ANIMATION_BONE> bones;
    std::vector<ANIMATION_EVENT> events;
    VEC3 reference = {};  ///< How far the first bone comes in one cycle.
};

/// The small form: only the first bone moves, and each bone has a turn for each frame.
std::string BUILD_packedAnimation(const BUILD_ANIMATION& animation);
/// The form in which all bones may move.
std::string BUILD_chunkedAnimation(const BUILD_ANIMATION& animation);

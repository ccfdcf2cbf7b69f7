/// The bones that all characters share, by their numbers in the skeleton, and the parts of a body that can be hit.
#pragma once
#include <cstdint>

enum ANIM_BONE : int32_t {
    ANIM_BONE_SKEL_ROOT,  ///< The model itself.
    ANIM_BONE_SKEL_HEAD,
    ANIM_BONE_SKEL_HIPS,  ///< Carries the way that animations go.
    ANIM_BONE_SKEL_LEFT_ARM,
    ANIM_BONE_SKEL_LEFT_FOOT,
    ANIM_BONE_SKEL_LEFT_FOREARM,
    ANIM_BONE_SKEL_LEFT_HAND,
    ANIM_BONE_SKEL_LEFT_SHIN,
    ANIM_BONE_SKEL_LEFT_SHOULDER,
    ANIM_BONE_SKEL_LEFT_THIGH,
    ANIM_BONE_SKEL_NECK,
    ANIM_BONE_SKEL_RIGHT_ARM,
    ANIM_BONE_SKEL_RIGHT_FOOT,
    ANIM_BONE_SKEL_RIGHT_FOREARM,
    ANIM_BONE_SKEL_RIGHT_HAND,
    ANIM_BONE_SKEL_RIGHT_SHIN,
    ANIM_BONE_SKEL_RIGHT_SHOULDER,
    ANIM_BONE_SKEL_RIGHT_THIGH,
    ANIM_BONE_SKEL_SPINE,
    ANIM_BONE_SKEL_UPPER_SPINE,
    ANIM_BONE_SKEL_TOTAL
};

enum ANIM_BODY_PART : int32_t {
    ANIM_PART_NONE,
    ANIM_PART_TRUNK,
    ANIM_PART_LEFT_THIGH,
    ANIM_PART_RIGHT_THIGH,
    ANIM_PART_LEFT_SHIN,
    ANIM_PART_RIGHT_SHIN,
    ANIM_PART_LEFT_ARM,
    ANIM_PART_RIGHT_ARM,
    ANIM_PART_LEFT_FOREARM,
    ANIM_PART_RIGHT_FOREARM,
    ANIM_PART_HEAD
};

/// As artists call them, in an order of its own: 0 is "bone:Hips". Null behind the last.
const char* ANIM_GetBoneName(int32_t index);

/*
 * Looks up a bone's name by its index in a fixed table, and gives null for an index outside it.
 */
#include "animation/bones.h"

#include "base/debug/debug.h"

const char* ANIM_GetBoneName(int32_t index)
{
    // The order is that of the indices. Index 19 passes the check below but has no name, so
    // callers must expect null there too.
    static constexpr const char* NAMES[ANIM_BONE_SKEL_TOTAL] = {
        "bone:Hips",          "bone:Spine",        "bone:Spine1",       "bone:Neck",        "bone:Head",
        "bone:LeftUpLeg",     "bone:LeftLeg",      "bone:LeftFoot",     "bone:RightUpLeg",  "bone:RightLeg",
        "bone:RightFoot",     "bone:LeftShoulder", "bone:LeftArm",      "bone:LeftForeArm", "bone:LeftHand",
        "bone:RightShoulder", "bone:RightArm",     "bone:RightForeArm", "bone:RightHand",   nullptr,
    };
    if (!DEBUG_require(index >= 0 && index < ANIM_BONE_SKEL_TOTAL, "index>=0 && index<ANIM_BONE_SKEL_TOTAL"))
        return nullptr;
    return NAMES[index];
}

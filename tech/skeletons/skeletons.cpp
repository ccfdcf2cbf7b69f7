/*
 * Hands out skeletons from one shared block list, which is made on first use and given back on
 * closing. Instance has to come first, since the list does not exist before it. Creating a
 * skeleton takes a record from the list and sets it up, and its matrices are then read from
 * whichever of the two sets is current.
 */
#include "skeletons/skeletons.h"

#include "base/containers/blocklist.h"
#include "base/debug/debug.h"
#include "base/memory/memory.h"
#include "base/memory/pools.h"

namespace {
constinit anm_System s_system{};
}

anm_System* anm_System::Instance()
{
    constexpr int32_t COUNT = 20, EXPANSION = 10;
    if (!s_system.skeletons) {
        const MEM_POOL_SCOPE pool("VQ POOL");
        s_system.skeletons = BLOCKLIST_init(nullptr, COUNT, sizeof(anm_Skeleton), 0, EXPANSION, BLOCKLIST_KEEP_FIRST,
                                            "AnimLib Skeletons");
    }
    return &s_system;
}

void anm_System::Close()
{
    if (s_system.skeletons)
        BLOCKLIST_destroy(s_system.skeletons);
    // Clearing the pointer lets a later Instance make a new list.
    s_system = {};
}

anm_Skeleton* anm_System::CreateSkeleton(int32_t boneCount, uint32_t options)
{
    auto* skeleton = static_cast<anm_Skeleton*>(BLOCKLIST_alloc(skeletons));
    return skeleton ? skeleton->Init(boneCount, options) : nullptr;
}

void anm_System::FreeSkeleton(anm_Skeleton* skeleton)
{
    BLOCKLIST_free(skeletons, skeleton);
}

anm_Skeleton* anm_Skeleton::Init(int32_t boneCount, uint32_t options)
{
    constexpr uint32_t INITIALISED = 0x10000;
    current = 0;
    m_num_bones = 0;
    flags = 0;
    // Both sets are filled, so a read gives identities whichever one is current.
    for (auto& set : bones)
        for (MTX& matrix : set)
            MTX_identity(&matrix);
    // A count of 21 leaves the skeleton with zero bones, and GetBoneMatrix then refuses every
    // index.
    if (DEBUG_require(boneCount <= ANIM_MAX_BONES, "num_bones<=ANIM_MAX_BONES",
                      "ERROR: Attempting to create skeleton with too many bones (%d when current max is %d)", boneCount,
                      ANIM_MAX_BONES))
    {
        m_num_bones = boneCount;
        flags = options | INITIALISED;
    }
    return this;
}

bool anm_Skeleton::GetBoneMatrix(int32_t bone, MTX* destination) const
{
    if (!DEBUG_require(destination && bone >= 0 && bone < m_num_bones, "dest && bone>=0 && bone<m_num_bones",
                       "Invalid input parameters"))
        return false;
    *destination = bones[current][bone];
    return true;
}

/// What the render library knows of the animation library: a skeleton's bone matrices, which skinned batches follow.
#pragma once
#include <cstdint>

#include "base/maths/maths.h"

struct BLOCKLIST;

constexpr int32_t ANIM_MAX_BONES = 20;

struct anm_Skeleton {
    MTX bones[2][ANIM_MAX_BONES];  ///< Relative to the model.
    uint32_t current;              ///< Which of the two sets holds the latest matrices.
    int32_t m_num_bones;
    uint32_t flags;

    anm_Skeleton* Init(int32_t boneCount, uint32_t options);  ///< At most ANIM_MAX_BONES; all matrices are identities.
    bool GetBoneMatrix(int32_t bone, MTX* destination) const;
};

struct anm_System {
    BLOCKLIST* skeletons;

    static anm_System* Instance();                                      ///< Made on first use.
    static void Close();                                                ///< Before the memory that it was made in.
    anm_Skeleton* CreateSkeleton(int32_t boneCount, uint32_t options);  ///< Null when there are too many.
    void FreeSkeleton(anm_Skeleton* skeleton);
};

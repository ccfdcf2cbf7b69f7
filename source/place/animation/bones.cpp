#include "animation/bones.h"

#include "animation/anim.h"
#include "base/debug/debug.h"
#include "developer/dbg.h"
#include "render/models/models.h"
#include "velomat/collision/primitives.h"

const char* ANIM_GetBoneName(int32_t index)
{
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

// ---- Where they are -------------------------------------------------------------------------------------------------

MTX ANIM::GetBoneWorldMatrix(int32_t bone) const
{
    MTX matrix;
    MTX_identity(&matrix);
    VQ_MODEL* const render = model.GetRenderModel();
    if (!render)
        return matrix;
    if (render->skeleton)
        render->skeleton->GetBoneMatrix(bone, &matrix);
    MTX_mul(&matrix, &render->link.local, &matrix);
    return matrix;
}

MTX ANIM::GetBoneWorldRotation(int32_t bone) const
{
    MTX matrix = GetBoneWorldMatrix(bone);
    MTX_setPosition(&matrix, {});
    return matrix;
}

bool ANIM::GetBonePosition(int32_t bone, VEC3* position) const
{
    if (!GetSkeleton())
        return false;
    *position = GetBoneWorldPosition(bone);
    return true;
}

MTX ANIM::GetBoneLocalMatrix(int32_t bone) const
{
    MTX matrix;
    MTX_identity(&matrix);
    if (const anm_Skeleton* skeleton = GetSkeleton())
        skeleton->GetBoneLocalMatrix(bone, &matrix);
    return matrix;
}

MTX ANIM::GetBoneLocalRotation(int32_t bone) const
{
    MTX matrix = GetBoneLocalMatrix(bone);
    MTX_setPosition(&matrix, {});
    return matrix;
}

// ---- What a shot meets ----------------------------------------------------------------------------------------------

namespace {

constexpr float HEAD_RADIUS = 0.12f, HEAD_CENTRE = 0.1f;  ///< Above its joint.
constexpr struct {
    ANIM_BODY_PART part;
    int32_t from, to;
    float radius;
} LIMBS[] = {
    {ANIM_PART_TRUNK, ANIM_BONE_SKEL_HIPS, ANIM_BONE_SKEL_NECK, 0.17f},
    {ANIM_PART_LEFT_THIGH, ANIM_BONE_SKEL_LEFT_THIGH, ANIM_BONE_SKEL_LEFT_SHIN, 0.07f},
    {ANIM_PART_RIGHT_THIGH, ANIM_BONE_SKEL_RIGHT_THIGH, ANIM_BONE_SKEL_RIGHT_SHIN, 0.07f},
    {ANIM_PART_LEFT_SHIN, ANIM_BONE_SKEL_LEFT_SHIN, ANIM_BONE_SKEL_LEFT_FOOT, 0.07f},
    {ANIM_PART_RIGHT_SHIN, ANIM_BONE_SKEL_RIGHT_SHIN, ANIM_BONE_SKEL_RIGHT_FOOT, 0.07f},
    {ANIM_PART_LEFT_ARM, ANIM_BONE_SKEL_LEFT_ARM, ANIM_BONE_SKEL_LEFT_FOREARM, 0.05f},
    {ANIM_PART_RIGHT_ARM, ANIM_BONE_SKEL_RIGHT_ARM, ANIM_BONE_SKEL_RIGHT_FOREARM, 0.05f},
    {ANIM_PART_LEFT_FOREARM, ANIM_BONE_SKEL_LEFT_FOREARM, ANIM_BONE_SKEL_LEFT_HAND, 0.05f},
    {ANIM_PART_RIGHT_FOREARM, ANIM_BONE_SKEL_RIGHT_FOREARM, ANIM_BONE_SKEL_RIGHT_HAND, 0.05f},
};

VEC3 transform(const VEC3& point, const MTX& matrix)
{
    return MTX_getRow(matrix, 0) * point.x + MTX_getRow(matrix, 1) * point.y + MTX_getRow(matrix, 2) * point.z +
           MTX_getRow(matrix, 3);
}

/// The parts in the world.
class BODY
{
public:
    BODY(anm_Skeleton& skeleton, const MTX& place)
    {
        const MTX& head = *skeleton.GetBoneMatrixPtr(ANIM_BONE_SKEL_HEAD);
        m_head = transform(MTX_getRow(head, 3) + MTX_getRow(head, 2) * HEAD_CENTRE, place);
        for (int32_t bone = 1; bone < skeleton.m_num_bones; ++bone)
            m_joints[bone] = transform(MTX_getRow(*skeleton.GetBoneMatrixPtr(bone), 3), place);
    }
    CSphere GetHead() const { return {m_head, HEAD_RADIUS, nullptr}; }
    CCapsule GetLimb(const auto& limb) const
    {
        const VEC3 way = m_joints[limb.to] - m_joints[limb.from];
        CCapsule capsule(m_joints[limb.from], limb.radius, VEC3_length(&way), nullptr);
        capsule.axis = Unit(way);
        return capsule;
    }

private:
    VEC3 m_head, m_joints[ANIM_BONE_SKEL_TOTAL] = {};
};

}  // namespace

ANIM_BODY_PART ANIM::HitTestBones(const CLineSegment& segment, HIT_RESULT* result) const
{
    anm_Skeleton* const skeleton = GetSkeleton();
    if (!skeleton)
        return ANIM_PART_NONE;
    const BODY body(*skeleton, model.GetRenderModel()->link.local);
    CVector3 point;
    VEC4 normal;
    ANIM_BODY_PART part = segment.HitSphere(body.GetHead(), &point, &normal) ? ANIM_PART_HEAD : ANIM_PART_NONE;
    for (const auto& limb : LIMBS)
        if (part == ANIM_PART_NONE && segment.HitCapsule(body.GetLimb(limb), &point, &normal))
            part = limb.part;
    if (part != ANIM_PART_NONE)
        *result = {point, {normal.x, normal.y, normal.z}};
    return part;
}

void ANIM::DrawBones() const
{
    constexpr DBG_COLOUR COLOUR = {255, 255, 0};
    anm_Skeleton* const skeleton = GetSkeleton();
    if (!skeleton)
        return;
    const BODY body(*skeleton, model.GetRenderModel()->link.local);
    const CSphere head = body.GetHead();
    DBG_drawSphere(COLOUR, head.position, head.radius);
    for (const auto& limb : LIMBS) {
        const CCapsule capsule = body.GetLimb(limb);
        DBG_drawCapsule(COLOUR, capsule.position, capsule.axis, capsule.length, capsule.radius);
    }
}

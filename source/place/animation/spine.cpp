#include "animation/spine.h"

#include <algorithm>
#include <cmath>

#include "animation/anim.h"
#include "base/debug/debug.h"
#include "base/maths/angles.h"
#include "world/heading.h"

void ANIM_SPINE::Attach(ANIM& anim)
{
    if (!DEBUG_require(!m_skeleton, "!m_pSkeleton") || !anim.GetSkeleton())
        return;
    m_skeleton = anim.GetSkeleton();
    m_skeleton->SetBoneCallback(ANIM_BONE_SKEL_SPINE, BendLower, this);
    m_skeleton->SetBoneCallback(ANIM_BONE_SKEL_UPPER_SPINE, BendUpper, this);
    m_skeleton->SetBoneCallback(ANIM_BONE_SKEL_LEFT_ARM, TurnArm, this);
    m_skeleton->SetBoneCallback(ANIM_BONE_SKEL_RIGHT_ARM, TurnArm, this);
    m_isActive = false;
    m_split = 50;
    m_aim = m_leftArm = m_rightArm = {};
    m_flinch = {};
}

void ANIM_SPINE::Detach()
{
    if (!m_skeleton)
        return;
    for (const int32_t bone : {ANIM_BONE_SKEL_SPINE, ANIM_BONE_SKEL_UPPER_SPINE, ANIM_BONE_SKEL_LEFT_ARM, ANIM_BONE_SKEL_RIGHT_ARM})
        m_skeleton->ClearBoneCallback(bone);
    m_skeleton = nullptr;
}

void ANIM_SPINE::SetSplit(float percent)
{
    m_split = std::clamp(percent, 0.0f, 100.0f);
}

void ANIM_SPINE::SetAim(float aboutX, float aboutY)
{
    m_aim = {aboutX, aboutY};
    m_isActive = aboutX != 0 || aboutY != 0 || m_flinch.strength != 0;
}

void ANIM_SPINE::SetArmAim(float aboutX, float aboutY, bool isWithLeft)
{
    m_rightArm = {aboutX, aboutY};
    m_leftArm = isWithLeft ? m_rightArm : BEND{};
}

// ---- Flinches -------------------------------------------------------------------------------------------------------

void ANIM_SPINE::Hit(const VEC3& direction, float force, float heading)
{
    constexpr float SHORTEST = 0.2f, STRONGEST = 30, DEGREES = 5;
    if (m_flinch.strength > 0 && m_flinch.seconds < SHORTEST)
        return;
    const float angle = (ANGLE_headingFromVector(direction.x, direction.y) + 180 - heading) * TO_RADIANS;
    const float strength = std::clamp(DEGREES * force, 0.0f, STRONGEST);
    m_flinch.strength = strength;
    m_flinch.direction = {std::cos(angle) * strength, -std::sin(angle) * strength};
    m_flinch.now = {};
    if (strength == 0)
        return;
    m_flinch.seconds = 0;
    if (!m_isActive)
        m_aim = {};
    m_isActive = true;
}

void ANIM_SPINE::UpdateFlinch(float seconds)
{
    constexpr float RISE = 0.05f, END = 0.6f;
    if (!(m_flinch.strength > 0))
        return;
    m_flinch.seconds += seconds;
    if (m_flinch.seconds >= END) {
        m_flinch = {};
        m_isActive = m_aim.x != 0 || m_aim.y != 0;
        return;
    }
    const float share = m_flinch.seconds < RISE ? m_flinch.seconds / RISE : END - m_flinch.seconds;
    m_flinch.now = {m_flinch.direction.x * share, m_flinch.direction.y * share};
}

// ---- The bones ------------------------------------------------------------------------------------------------------

void ANIM_SPINE::BendLower(anm_Skeleton& skeleton, int32_t bone, void* spine)
{
    ANIM_SPINE& own = *static_cast<ANIM_SPINE*>(spine);
    if (own.m_isActive)
        own.UpdateFlinch(anm_System::Instance()->frameTime);
    own.Bend(skeleton, bone, own.m_split / 100);
}

void ANIM_SPINE::BendUpper(anm_Skeleton& skeleton, int32_t bone, void* spine)
{
    const ANIM_SPINE& own = *static_cast<ANIM_SPINE*>(spine);
    own.Bend(skeleton, bone, 1 - own.m_split / 100);
}

void ANIM_SPINE::Bend(anm_Skeleton& skeleton, int32_t bone, float share) const
{
    if (!m_isActive || share == 0)
        return;
    MTX* const matrix = skeleton.GetBoneMatrixPtr(bone);
    MTX_rotateX(matrix, matrix, (m_flinch.now.x + m_aim.x) * share * TO_RADIANS);
    MTX_rotateY(matrix, matrix, (m_flinch.now.y + m_aim.y) * share * TO_RADIANS);
}

/// About his shoulder, which stays.
void ANIM_SPINE::TurnArm(anm_Skeleton& skeleton, int32_t bone, void* spine)
{
    const ANIM_SPINE& own = *static_cast<ANIM_SPINE*>(spine);
    const auto& [x, y] = bone == ANIM_BONE_SKEL_LEFT_ARM ? own.m_leftArm : own.m_rightArm;
    if (x == 0 && y == 0)
        return;
    MTX* const matrix = skeleton.GetBoneMatrixPtr(bone);
    const VEC3 shoulder = MTX_getRow(*matrix, 3);
    MTX turn;  // about the figure's axes: those of an arm point anywhere
    MTX_identity(&turn);
    MTX_rotateX(&turn, &turn, x * TO_RADIANS);
    MTX_rotateY(&turn, &turn, y * TO_RADIANS);
    MTX_mul(matrix, &turn, matrix);
    MTX_setPosition(matrix, shoulder);
}

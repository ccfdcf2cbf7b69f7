// Heads that turn to what comes near.
#include <algorithm>
#include <cmath>

#include "animation/anim.h"
#include "base/maths/angles.h"
#include "render/models/models.h"
#include "world/heading.h"

namespace {

/// Moves an angle towards another one, as far as a head turns in that time.
void turnTowards(float& angle, float wanted, float seconds)
{
    const float step = seconds * MATH_PI;
    angle += std::clamp(wanted - angle, -step, step);
}

}  // namespace

void ANIM::SetLookTarget(const VEC3& target)
{
    m_lookTarget = target;
    flags |= ANIM_HAS_LOOK_TARGET;
}

/// False when the target is out of reach for this head.
bool ANIM::FollowLookTarget(const VEC3& head, float seconds)
{
    constexpr float WIDEST = 70, STEEPEST = 25, NEAREST = 0.001f, FARTHEST = 50;
    const VEC3 way = head - m_lookTarget;
    const float distance = std::hypot(way.x, way.y);
    if (!(distance >= NEAREST && distance <= FARTHEST))
        return false;
    const float heading = std::remainder(ANGLE_headingFromVector(way.x, way.y) - angles.z, 360.0f);
    if (std::fabs(heading) > WIDEST)
        return false;
    const float pitch = std::asin(std::clamp(way.z / distance, -1.0f, 1.0f)) / TO_RADIANS;
    turnTowards(m_lookPitch, std::clamp(pitch, -STEEPEST, STEEPEST) * TO_RADIANS, seconds);
    turnTowards(m_lookYaw, -heading * TO_RADIANS, seconds);
    return true;
}

void ANIM::LookAtCallback(anm_Skeleton& skeleton, int32_t bone, void* object)
{
    constexpr uint32_t LOOKS = ANIM_MAY_LOOK | ANIM_HAS_LOOK_TARGET;
    constexpr float SHARE_A_SECOND = 3;
    ANIM& anim = *static_cast<ANIM*>(object);
    const float seconds = anm_System::Instance()->frameTime;
    MTX* const matrix = skeleton.GetBoneMatrixPtr(bone);
    bool isFollowing = (anim.flags & LOOKS) == LOOKS;
    if (!isFollowing && anim.m_lookWeight <= 0)
        return;
    MTX world;
    MTX_mul(matrix, &VQ_MODEL_getMtxLink(anim.model.GetRenderModel())->local, &world);
    if (isFollowing && !anim.FollowLookTarget(MTX_getRow(world, 3), seconds)) {
        isFollowing = false;
        if (anim.flags & ANIM_FORGETS_TARGET)
            anim.flags &= ~ANIM_HAS_LOOK_TARGET;
    }
    anim.m_lookWeight = std::clamp(anim.m_lookWeight + (isFollowing ? SHARE_A_SECOND : -SHARE_A_SECOND) * seconds, 0.0f, 1.0f);

    // From the animation's own turn, so that the head never jumps.
    MTX look;
    QUAT from, to;
    MTX_fromEuler(&look, anim.m_lookPitch, 0, anim.m_lookYaw);
    QUAT_fromMatrix(&from, matrix);
    QUAT_fromMatrix(&to, &look);
    QUAT_slerp(&to, &from, &from, std::sin(anim.m_lookWeight * MATH_PI / 2));
    QUAT_normalise(&from);
    QUAT_toMatrix(&from, &look);
    MTX_setPosition(&look, MTX_getRow(*matrix, 3));
    *matrix = look;
}

/// Stands in until the real thing is there.
#include "animation/anim.h"

#include <iterator>

#include "developer/dbg.h"
#include "program/state.h"
#include "world/heading.h"

// Takes over at once and refuses nothing, even what plays already; m_next stays -1, as no blend
// runs.
bool ANIM_LAYER::Play(int32_t animation, const ANIM_PLAY&)
{
    m_current = animation;
    return true;
}

bool ANIM_LAYER::PlayLayered(int32_t animation, const ANIM_PLAY& how)
{
    return Play(animation, how);
}

void ANIM_LAYER::FinishBlend() {}
void ANIM_LAYER::FinishAndClearWait() {}

ANIM::ANIM() = default;
ANIM::~ANIM() = default;

/// A capsule that slides at the pace of what should play.
void ANIM::Update(CELL* cell)
{
    struct PACE { int32_t first, last; float speed, turn; };
    // Clip ranges include both ends and don't overlap, so at most one row moves him. The turn is
    // added to his heading: clip 189 at heading 90 goes along heading 0, and 1.3 a second makes
    // 0.026 in a frame of 20 ms. A clip outside the table leaves him where he is.
    constexpr PACE PACES[] = {{173, 176, 1.5f, 0},   {177, 184, 4.5f, 0},   {189, 189, 1.3f, -90}, {190, 190, 1.3f, 90},
                              {191, 193, 1, 180},    {194, 194, 1.3f, -90}, {195, 195, 1.3f, 90},  {196, 196, 1, 180},
                              {197, 197, 1.3f, -90}, {198, 198, 1.3f, 90},  {199, 199, 1, 180},    {209, 210, 1, 0}};
    for (const auto& [first, last, speed, turn] : PACES)
        if (base.GetCurrent() >= first && base.GetCurrent() <= last)
            m_position += ANGLE_getFacing(ANGLE_wrap(angles.z + turn)) * (speed * MAIN_getFrameTimeMs() * 0.001f);
    // He has moved by now: a null cell only leaves out the drawing.
    if (!cell)
        return;
    constexpr DBG_COLOUR AMBER = {255, 210, 122}, RED = {255, 60, 40};
    const VEC3 eyes = m_position + VEC3{0, 0, 0.6f};
    DBG_drawCapsule(AMBER, m_position - VEC3{0, 0, 0.75f}, {0, 0, 1}, 1.3f, 0.25f);
    DBG_drawLine(RED, eyes, eyes + ANGLE_getFacing(angles.z) * 0.5f);
}

bool ANIM::IsPlayingAnim(int32_t animation) const
{
    // Asked for -1, this is true whenever nothing waits.
    return animation == base.GetCurrent() || animation == base.GetNext();
}

bool ANIM::IsFinished() const
{
    // Callers see each clip as over at once: AI_STATE_PATROL::PlayMove plays one that doesn't loop
    // anew on every call, and TurnsOnSpot starts no pause clip.
    return true;
}

void ANIM::SetSpeed(float) {}

float ANIM::GetRate() const
{
    // At 0, AI_STATE_PATROL::FitStride returns its plain share before it would divide by the
    // frames.
    return 0;
}

void ANIM::SetFrame(float) {}

float ANIM::GetFrame() const
{
    return 0;
}

void ANIM::StopOverlay(int32_t) {}

VEC3 ANIM::GetPosition() const
{
    return m_position;
}

void ANIM::SetPosition(const VEC3& position)
{
    m_position = position;
}

void ANIM::ResetOrientation() {}
void ANIM::SetMoveDirection(float) {}
void ANIM::SetRootMode(bool) {}

/// He stands upright: head, chest, and all else at the hips.
MTX ANIM::GetBoneWorldMatrix(int32_t bone) const
{
    const float height = bone == ANIM_BONE_SKEL_HEAD ? 0.65f : bone == ANIM_BONE_SKEL_RIGHT_ARM ? 0.45f : 0;
    MTX matrix;
    MTX_identity(&matrix);
    // The matrix takes radians, so heading 90 becomes about 1.571. Tilt about x and y is left out.
    MTX_rotateZ(&matrix, &matrix, angles.z / 57.295776f);
    MTX_setPosition(&matrix, m_position + VEC3{0, 0, height});
    return matrix;
}

MTX ANIM::GetBoneWorldRotation(int32_t bone) const
{
    return GetBoneWorldMatrix(bone);
}

VEC3 ANIM::GetBoneWorldPosition(int32_t bone) const
{
    // Row 3 is where the matrix keeps its translation.
    return MTX_getRow(GetBoneWorldMatrix(bone), 3);
}

bool ANIM::GetBonePosition(int32_t bone, VEC3* position) const
{
    *position = GetBoneWorldPosition(bone);
    // No bone is refused: an index without a height of its own gives the hips.
    return true;
}

MTX ANIM::GetBoneLocalMatrix(int32_t bone) const
{
    return GetBoneWorldMatrix(bone);
}

// Whatever the segment, this reports the trunk, at the hips and with a vector straight up.
ANIM_BODY_PART ANIM::HitTestBones(const CLineSegment&, HIT_RESULT* result) const
{
    *result = {m_position, {0, 0, 1}};
    return ANIM_PART_TRUNK;
}

void ANIM::DrawBones() const {}
void ANIM::SetLookTarget(const VEC3&) {}

void ANIM_LAYERED::Update(CELL* cell)
{
    ANIM::Update(cell);
}
void ANIM_LAYERED::PlayWithOverlay(int32_t, int32_t, float, bool, const ANIM_PLAY&) {}
void ANIM_LAYERED::SwitchKeepingFrames(int32_t, int32_t, float) {}
void ANIM_LAYERED::StartOverlayBlendPair(int32_t, int32_t, int32_t, float) {}
void ANIM_LAYERED::StopOverlayLayer(int32_t) {}
void ANIM_LAYERED::ReleaseOverlayHold() {}
void ANIM_LAYERED::SetOverlaySpeed(int32_t, float) {}

float ANIM_LAYERED::GetOverlayRate(int32_t) const
{
    return 0;
}

void ANIM_LAYERED::SetOverlayFrame(int32_t, float) {}

float ANIM_LAYERED::GetOverlayFrame(int32_t) const
{
    return 0;
}

// Somebody lies there wounded and speaks: the player may finish him, with his head from close by, or crouched with two
// shots. A picture in the picture shows it.
#include <algorithm>
#include <cmath>

#include "animation/clips.h"
#include "base/maths/angles.h"
#include "cameras/camera.h"
#include "controls/control.h"
#include "furniture/furniture.h"
#include "interface/screens.h"
#include "npcs/retort.h"
#include "player/player.h"
#include "scenery/effects.h"
#include "session/state.h"
#include "weapons/arsenal.h"
#include "weapons/bullet.h"

namespace {

constexpr float SECONDS = 2.1f, SECONDS_CROUCHED = 3, VIEW = 40;

CAMERA* findPictureCamera()
{
    return static_cast<CAMERA*>(CAMERAS::GetManager().FindEntity("WUMO"));
}

/// Hips or neck of the wounded man, whichever is nearer.
VEC3 findTarget(const VEC3& from)
{
    const auto& [hips, neck] = CORPSE_getRetort().points;
    return VEC3_distanceSq(&hips, &from) < VEC3_distanceSq(&neck, &from) ? hips : neck;
}

}  // namespace

void PLAYER::UpdateHeadbutt()
{
    const CORPSE_RETORT& retort = CORPSE_getRetort();
    prompts.canHeadbutt = false;
    if (m_headbutt.isActive)
        return RunHeadbutt();
    const bool isBusy = m_hands.IsLoading() || m_hands.IsThrowing() || m_melee.IsActive();
    if (!retort.isActive || !retort.isNear || isBusy || !CanReachWounded())
        return;
    prompts.canHeadbutt = true;
    if (TakePress(CONTROL_ACTION::RETORT_KILL))
        StartHeadbutt();
}

bool PLAYER::CanReachWounded() const
{
    constexpr float REACH = 1.3f, SHOT_REACH = 4.5f;
    const VEC3 position = GetPosition(), &neck = CORPSE_getRetort().points[1];
    const float reach = m_movement.isCrouched ? SHOT_REACH : REACH;
    return VEC3_distanceSq(&position, &neck) < reach * reach && CanReach(neck, ANIM_BONE_SKEL_RIGHT_ARM) &&
           CanReach(neck, ANIM_BONE_SKEL_HIPS) && (!m_movement.isCrouched || m_arsenal->GetCurrentRounds(Arsenal::RIGHT));
}

void PLAYER::StartHeadbutt()
{
    constexpr float BLEND = 0.2f;
    const VEC3 position = GetPosition();
    const VEC3 target = findTarget(position), way = position - target;
    const FURNITURE* const gun = m_movement.isCrouched ? m_arsenal->GetHandModel(Arsenal::RIGHT) : nullptr;
    const VEC3 neck = m_anim.GetBoneWorldPosition(ANIM_BONE_SKEL_NECK);
    CORPSE_beginFinish();
    m_headbutt = {.isActive = true,
                  .holdsHim = true,
                  .isShot = m_movement.isCrouched,
                  .timer = m_movement.isCrouched ? SECONDS_CROUCHED : SECONDS,
                  .target = target,
                  .eye = target + VEC3{0, 0, 0.75f},
                  .seenFirst = m_movement.isCrouched ? m_anim.GetBoneWorldPosition(ANIM_BONE_SKEL_RIGHT_FOOT) : neck - VEC3{0, 0, 0.2f},
                  .seenLast = gun ? gun->GetFirePoint() : neck};
    ClearAlert();
    m_hands.Stop();
    StopMoving();
    SetHeading(ANGLE_headingFromVector(way.x, way.y));
    if (!m_headbutt.isShot)
        m_anim.Play(CLIP::HEADBUTT, {.flags = ANIM_PLAY_RESTART, .blendSeconds = BLEND});
    MAIN_setHudAllowed(false);
    MAIN_getGameUI()->SetScreen(nullptr);
    ShowHeadbutt();  // the camera needs a direction before it is used
    UIManager::PlayPIP(m_retortPicture);
    if (CAMERA* camera = CAMERAS::GetPlayerCamera())
        camera->SetFov(VIEW * TO_RADIANS);
}

void PLAYER::RunHeadbutt()
{
    constexpr float ANSWER = 2, SHOTS[] = {1.5f, 0.9f}, WIDENING = 0.5f, FREE = 1;
    const float before = m_headbutt.timer;
    m_headbutt.timer -= m_frameTime;
    const auto hasPassed = [&](float time) { return before > time && m_headbutt.timer <= time; };
    if (const auto answer = CORPSE_getRetort().answer; answer && hasPassed(ANSWER))
        answer->PlayAtEntity(this);
    if (m_headbutt.isShot && (hasPassed(SHOTS[0]) || hasPassed(SHOTS[1]))) {
        m_headbutt.target = findTarget(GetPosition());  // he has lifted himself meanwhile
        m_hands.FireOnce();
    }
    if (!m_headbutt.isShot && m_anim.HasEvent(ANIM_HEADBUTT))
        HeadbuttImpact();
    if (hasPassed(m_headbutt.isShot ? SHOTS[1] : FREE))
        EndMelee();
    ShowHeadbutt();
    CAMERA* const camera = CAMERAS::GetPlayerCamera();
    if (camera && m_headbutt.timer < WIDENING)
        camera->SetFov(std::lerp(g_cameraGlobals.fov, VIEW, std::max(m_headbutt.timer / WIDENING, 0.0f)) * TO_RADIANS);
    if (m_headbutt.timer <= 0)
        EndHeadbutt();
}

/// From above the wounded man: first the view moves along the player, then it narrows.
void PLAYER::ShowHeadbutt()
{
    constexpr float WIDEST = 65, DEGREES_A_METRE = 13.75f, FARTHEST = 4, NARROWS_AFTER = 1, MOVES = 1.5f;
    CAMERA* const camera = findPictureCamera();
    if (!camera)
        return;
    const float elapsed = (m_headbutt.isShot ? SECONDS_CROUCHED : SECONDS) - m_headbutt.timer;
    const VEC3 way = m_headbutt.seenFirst - m_headbutt.eye;
    const float narrower = std::min(VEC3_length(&way), FARTHEST) * DEGREES_A_METRE - 20;
    VEC3 point;
    VEC3_lerp(&m_headbutt.seenFirst, &m_headbutt.seenLast, std::min(elapsed / MOVES, 1.0f), &point);
    camera->LookFromTo(m_headbutt.eye, point);
    camera->SetFov((WIDEST - narrower - narrower / 2 * std::clamp((elapsed - NARROWS_AFTER) / MOVES, 0.0f, 1.0f)) * TO_RADIANS);
}

void PLAYER::ShakeHeadbutt(float amount, float seconds) const
{
    if (CAMERA* camera = findPictureCamera())
        camera->Shake(amount, seconds);
}

void PLAYER::HeadbuttImpact()
{
    VEC3 direction = m_headbutt.target - GetPosition();
    VEC3_normalise(&direction, &direction);
    AUDIO_playEntitySound(this, "GLOBAL_EFFECTS", "HEADBUTT");
    CORPSE_strikeRetort();
    for (const VEC3& point : {m_headbutt.target, m_anim.GetBoneWorldPosition(ANIM_BONE_SKEL_RIGHT_FOOT)})
        PARTICLESYS::Create(BULLET::GetBloodEffect(0), {.position = point, .direction = direction});
}

/// Not of a blow, as the name would have it: the player may move again, while the view still widens.
void PLAYER::EndMelee()
{
    m_headbutt.holdsHim = false;
    MAIN_setHudAllowed(true);
}

/// For SetMode, too.
void PLAYER::EndHeadbutt()
{
    if (!m_headbutt.isActive)
        return;
    EndMelee();
    m_headbutt.isActive = false;
    UIManager::StopPIP();
    if (CAMERA* camera = CAMERAS::GetPlayerCamera())
        camera->ResetFov();
}

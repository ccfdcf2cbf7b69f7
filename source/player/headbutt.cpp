// Somebody lies there wounded and speaks: the player may finish him, with his head from close by, or crouched with two
// shots. A picture in the picture shows it.
#include <algorithm>
#include <cmath>

#include "base/maths/angles.h"
#include "cameras/camera.h"
#include "cameras/obstruction.h"
#include "collision/segmentcollider.h"
#include "controls/control.h"
#include "interface/screens.h"
#include "npcs/retort.h"
#include "player/player.h"
#include "program/state.h"
#include "scenery/effects.h"
#include "weapons/arsenal.h"
#include "weapons/bullet.h"

namespace {

// Both lengths are starting values of a timer that runs down to zero. VIEW is in degrees and is
// converted where the camera gets it.
constexpr float SECONDS = 2.1f, SECONDS_CROUCHED = 3, CAMERA_SECONDS = 1.5f, VIEW = 40;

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

/// Beside the two, on the side that is most open.
VEC3 findPictureEye(const VEC3& middle, const VEC3& way)
{
    constexpr float DISTANCE = 1.9f, HEIGHT = 0.8f, SPARE = 0.9f, BETTER = 0.01f;
    // A later angle must offer clearly more room, so on equal terms the earlier one wins and the
    // view square from the side is preferred. The eye stops at nine tenths of the free distance,
    // clear of the wall.
    float widest = 0;
    VEC3 eye = middle;
    for (const float degrees : {90.0f, -90.0f, 60.0f, -60.0f, 120.0f, -120.0f}) {
        const VEC3 arm = ANGLE_getFacing(ANGLE_headingFromVector(way.x, way.y) + degrees) * DISTANCE + VEC3{0, 0, HEIGHT};
        const float room = CAMERA_getRoom(middle, middle + arm);
        if (room <= widest + BETTER)
            continue;
        widest = room;
        eye = middle + Unit(arm) * (room * SPARE);
    }
    return eye;
}

}  // namespace

// Withdraws the prompt in each frame and offers it again if the wounded man is near, the player's
// hands are free and a clear way exists. Once begun, RunHeadbutt takes over until the timer has
// run out.
void PLAYER::UpdateHeadbutt()
{
    const CORPSE_RETORT& retort = CORPSE_getRetort();
    prompts.canHeadbutt = false;
    if (m_headbutt.isActive)
        return RunHeadbutt();
    const bool isBusy = m_action.IsReloading() || m_action.kind == ACTION_THROW || m_melee.state != PLAYER_MELEE::NONE;
    if (!retort.isActive || !retort.isNear || isBusy || !CanReachWounded(findTarget(GetPosition())))
        return;
    prompts.canHeadbutt = true;
    const bool isWanted = CONTROL_isKeyboardPlay()
                              ? TakePress(CONTROL_ACTION::RETORT_KILL) || TakePress(CONTROL_ACTION::MELEE)
                              : TakePress(CONTROL_ACTION::PICKUP);
    if (isWanted)
        StartHeadbutt();
}

bool PLAYER::CanReachWounded(const VEC3& point) const
{
    constexpr float REACH = 1.5f, SHOT_REACH = 4.5f;
    const VEC3 position = GetPosition();
    // Crouched he shoots, so he may be three times as far away, but needs a round in the right
    // gun.
    const float reach = m_movement.isCrouched ? SHOT_REACH : REACH;
    if (VEC3_distanceSq(&position, &point) >= reach * reach ||
        (m_movement.isCrouched && !m_arsenal->GetCurrentRounds(Arsenal::RIGHT)))
        return false;
    return CanReach(point, ANIM_BONE_SKEL_HEAD) || CanReach(point, ANIM_BONE_SKEL_HIPS);  // a stool between them is no wall
}

void PLAYER::StartHeadbutt()
{
    constexpr float BLEND = 0.2f;
    CORPSE_RETORT& retort = CORPSE_getRetort();
    const VEC3 position = GetPosition();
    // The vector runs from the wounded man to the player, so the middle lies nearer to the former:
    // at a distance of 1.5 it is 0.6 from him, and 0.2 higher.
    const VEC3 target = findTarget(position), way = position - target;
    const VEC3 middle = target + way * 0.4f + VEC3{0, 0, 0.2f};
    retort.timer = 6;
    // The whole state is set anew, with the crouch decided here once; standing up later does not
    // change the kind of attack.
    m_headbutt = {.isActive = true,
                  .holdsHim = true,
                  .isShot = m_movement.isCrouched,
                  .timer = m_movement.isCrouched ? SECONDS_CROUCHED : SECONDS,
                  .target = target,
                  .middle = middle,
                  .eye = findPictureEye(middle, way)};
    m_alert = {};
    // Breaks off the phase of the arms, so the shots requested later start from rest. Reloading
    // and throwing were ruled out before.
    m_action.kind = ACTION_NONE;
    m_action.holdSeconds = 0;
    StopMoving();
    SetHeading(ANGLE_headingFromVector(way.x, way.y));
    // Crouched no clip is played, since the arms do the work with the weapon.
    if (!m_headbutt.isShot)
        m_anim.Play(165, {.flags = ANIM_PLAY_RESTART, .blendSeconds = BLEND});
    MAIN_setHudAllowed(false);
    MAIN_getGameUI()->SetScreen(nullptr);
    ShowHeadbutt();  // the camera needs a direction before it is used
    UIManager::PlayPIP(m_retortPicture);
    if (CAMERA* camera = CAMERAS::GetPlayerCamera())
        camera->SetFov(VIEW * TO_RADIANS);
}

void PLAYER::RunHeadbutt()
{
    // These are times left, not times elapsed. The shots come 1.5 and 2.1 seconds after the start
    // of 3, and a headbutt frees him 1.1 seconds after its start.
    constexpr float ANSWER = 2, SHOTS[] = {1.5f, 0.9f}, WIDENING = 0.5f, FREE = 1;
    const float before = m_headbutt.timer;
    m_headbutt.timer -= m_frameTime;
    // True in the one frame in which the timer crosses the mark, however long that frame is, so
    // each event happens once.
    const auto hasPassed = [&](float time) { return before > time && m_headbutt.timer <= time; };
    if (const auto answer = CORPSE_getRetort().answer; answer && hasPassed(ANSWER))
        answer->PlayAtEntity(this);
    if (m_headbutt.isShot && (hasPassed(SHOTS[0]) || hasPassed(SHOTS[1]))) {
        m_headbutt.target = findTarget(GetPosition());  // he has lifted himself meanwhile
        m_action.holdSeconds = 1;
        // Leaves a request as the trigger would; RunPhase then raises the gun and fires.
        m_action.hasShot = true;
    }
    if (!m_headbutt.isShot && m_anim.HasEvent(ANIM_HEADBUTT))
        HeadbuttImpact();
    // With shots he is freed at the second one, after its request has been made.
    if (hasPassed(m_headbutt.isShot ? SHOTS[1] : FREE))
        ReleaseFromHeadbutt();
    ShowHeadbutt();
    CAMERA* const camera = CAMERAS::GetPlayerCamera();
    if (camera && m_headbutt.timer < WIDENING)
        camera->SetFov(std::lerp(g_cameraGlobals.fov, VIEW, std::max(m_headbutt.timer / WIDENING, 0.0f)) * TO_RADIANS);
    if (m_headbutt.timer <= 0)
        EndHeadbutt();
}

/// From beside them, and nearer and nearer.
void PLAYER::ShowHeadbutt()
{
    constexpr float NEARER = 0.25f;
    CAMERA* const camera = findPictureCamera();
    if (!camera)
        return;
    const float elapsed = (m_headbutt.isShot ? SECONDS_CROUCHED : SECONDS) - m_headbutt.timer;
    VEC3 eye;
    // The eye covers a quarter of the way to the middle in 1.5 seconds and then stays there.
    VEC3_lerp(&m_headbutt.eye, &m_headbutt.middle, std::min(elapsed / CAMERA_SECONDS, 1.0f) * NEARER, &eye);
    camera->LookFromTo(eye, m_headbutt.middle);
}

void PLAYER::HeadbuttImpact()
{
    VEC3 direction = m_headbutt.target - GetPosition();
    VEC3_normalise(&direction, &direction);
    AUDIO_playEntitySound(this, "GLOBAL_EFFECTS", "HEADBUTT");
    CORPSE_getRetort().isStruck = true;
    // Blood appears at both ends of the blow, on the target and at the player's own head, in the
    // same direction.
    for (const VEC3& point : {m_headbutt.target, m_anim.GetBoneWorldPosition(ANIM_BONE_SKEL_HEAD)})
        PARTICLESYS::Create(BULLET::GetBloodEffect(0), {.position = point, .direction = direction});
}

/// He may move again, while the view still widens.
void PLAYER::ReleaseFromHeadbutt()
{
    // isActive stays true, so RunHeadbutt goes on with the camera and no new headbutt can begin.
    m_headbutt.holdsHim = false;
    MAIN_setHudAllowed(true);
}

void PLAYER::EndHeadbutt()
{
    // RunHeadbutt has already passed its mark for this, as both marks lie above zero; the repeat
    // leaves the same state.
    ReleaseFromHeadbutt();
    m_headbutt.isActive = false;
    UIManager::StopPIP();
    if (CAMERA* camera = CAMERAS::GetPlayerCamera())
        camera->ResetFov();
}

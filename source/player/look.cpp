// The look step: the view turns about him, and the crosshair with it. It runs behind all that moves in a frame.
#include <algorithm>
#include <cmath>
#include <utility>

#include "base/maths/angles.h"
#include "cameras/camera.h"
#include "controls/control.h"
#include "cutscenes/cutscene.h"
#include "furniture/furniture.h"
#include "levels/level.h"
#include "player/player.h"
#include "program/state.h"
#include "render/cameras/cameras.h"

namespace {

constexpr float FARTHEST_IN_COVER = 80;

/// How far to the side of the wall he looks. Degrees.
float getLookAside(const CAMERA& camera, float coverHeading)
{
    return std::remainder(camera.GetOrbit().azimuth * TO_DEGREES - coverHeading, 360.0f);
}

}  // namespace

void PLAYER_updateLook(float seconds)
{
    PLAYER* const player = MAIN_getPlayer();
    if (player && seconds > 0 && !MAIN_isPaused() && !LEVEL::IsQuiet())
        player->UpdateLookStep(seconds);
}

void PLAYER::UpdateLookStep(float seconds)
{
    constexpr float STEEPEST = 60;
    CAMERA* const camera = CAMERAS::GetPlayerCamera();
    if (camera && !camera->IsActive())
        m_anim.model.SetVisible(true);  // a cut scene sees him from elsewhere
    const bool isHisView = camera && camera->GetControl() == CAMERA_CONTROL::NORMAL && m_look.isEnabled;
    if (!isHisView || !camera->IsActive()) {
        SetTransparency(0);
        ShowThrough(nullptr);
    }
    if (!isHisView)
        return;
    const bool isMounted = m_mode == PLAYER_MODE::MOUNTED;
    LOOK_STEP look = camera->IsActive() ? ReadLook(seconds) : LOOK_STEP{};  // a cut scene may have another one
    const float ownTurn = look.x;
    const float kick = GetKick();
    look.y -= kick - std::exchange(m_look.kick, kick);
    if (!isMounted)
        KeepWatching(*camera, look, seconds);
    CAMERA_TURN turn = {.heading = GetHeading(), .azimuth = look.x, .polar = look.y,
                        .polarMinimum = -STEEPEST, .polarMaximum = STEEPEST};
    if (isMounted)
        turn = {.heading = m_gun.heading, .azimuth = look.x, .polar = look.y, .azimuthMinimum = -90, .azimuthMaximum = 90,
                .polarMinimum = -20, .polarMaximum = 15, .isFromHim = true};
    else if (m_mode == PLAYER_MODE::COVER && m_cover.state >= COVER_IDLE && !AimsFarAside(*camera, ownTurn) && !SeesAllRound()) {
        // Who looked farther aside as he came goes on doing so.
        const float limit = std::max(FARTHEST_IN_COVER, std::abs(getLookAside(*camera, m_cover.heading)));
        turn = {.heading = m_cover.heading + 180, .azimuth = look.x, .polar = look.y, .azimuthMinimum = -limit, .azimuthMaximum = limit,
                .polarMinimum = -STEEPEST, .polarMaximum = STEEPEST};
    }
    camera->SetPlayerOrbit(turn, seconds);
    TARGET_getAimPoint(&m_aim.point, m_crosshair.x, m_crosshair.y);
    if (camera->IsActive()) {
        ShowFigure(*camera);
        ShowThrough(camera);
    }
    const CROSSHAIR_LOOK crosshair = ChooseCrosshair();
    m_crosshair.Draw(crosshair, seconds, m_action.recoil, nullptr);
}

/// Who takes aim steps aside, and so does the view: what he looks at stays where it is in the picture. Past the end of a
/// high wall he saw something else before.
void PLAYER::KeepWatching(const CAMERA& camera, LOOK_STEP& look, float seconds)
{
    constexpr float SECONDS = 1.2f, NEAREST = 2.5f, FARTHEST = 15;
    auto& [point, secondsLeft] = m_look.watched;
    const bool isAiming = m_mode == PLAYER_MODE::COVER ? WantsToAim() : m_zoom.isNear;
    if (isAiming != std::exchange(m_look.wasAiming, isAiming)) {
        const VEC3 player = GetPosition();
        const bool isAtHighWall = m_mode == PLAYER_MODE::COVER && m_cover.weight == 1;
        point = m_aim.point;
        secondsLeft = !isAtHighWall && VEC3_distanceSq(&point, &player) > NEAREST * NEAREST ? SECONDS : 0;
    }
    const bool isOnHisWay = m_mode == PLAYER_MODE::STANDARD && m_movement.state != STATE_MOVE_STOP;
    if (isOnHisWay && (!isAiming || m_view.stepCloser > m_view.zoomOffset.y))  // the eye, before a wall, does not go with him
        secondsLeft = 0;
    if (secondsLeft <= 0)
        return;
    secondsLeft -= seconds;
    if (isOnHisWay)
        point += m_velocity * m_frameTime;  // his own way turns nothing
    const VEC3 sight = MTX_getRow(camera.GetMatrix(), 2), eye = camera.GetPosition(), way = point - eye;
    const VEC3 centre = {m_view.target.x, m_view.target.y, camera.GetDestination().z};
    const auto getHeading = [](const VEC3& where) { return std::atan2(where.x, where.y) * TO_DEGREES; };
    const auto getDepth = [](const VEC3& where) { return std::atan2(-where.z, std::hypot(where.x, where.y)) * TO_DEGREES; };
    // As the view turns the eye goes round him, away from where it should look.
    const float share = 1 - std::min(dot(centre - eye, sight) / std::max(dot(way, sight), NEAREST), 0.8f);
    const LOOK_STEP shift = {std::remainder(getHeading(way) - getHeading(sight), 360.0f) / share, (getDepth(way) - getDepth(sight)) / share};
    if (std::hypot(shift.x, shift.y) > FARTHEST) {  // a script has turned the view
        secondsLeft = 0;
        return;
    }
    // Where he turns the view himself, the point goes round him, too.
    const VEC3 arm = point - centre;
    const float heading = (getHeading(arm) + look.x) * TO_RADIANS, rise = -(getDepth(arm) + look.y) * TO_RADIANS;
    point = centre + VEC3{std::sin(heading) * std::cos(rise), std::cos(heading) * std::cos(rise), std::sin(rise)} * VEC3_length(&arm);
    look = {look.x + shift.x, look.y + shift.y};
}

/// While he hides behind a low wall: the eye passes over it.
bool PLAYER::SeesAllRound() const
{
    constexpr float LOW = 0.5f;
    return m_cover.bodyTurn == 0 && m_cover.weight < LOW;
}

/// There the view stops. Somebody comes from the side, or behind him: who aims farther aside, or goes on turning, leaves the wall.
bool PLAYER::AimsFarAside(const CAMERA& camera, float turn)
{
    constexpr float PATIENCE = 0.6f, ARMS_REACH = 100;
    const float aside = getLookAside(camera, m_cover.heading);
    const bool isAiming = m_cover.bodyTurn != 0, isPushing = isAiming && std::abs(aside) > FARTHEST_IN_COVER - 0.5f && aside * turn > 0;
    m_cover.turnedAside = isPushing ? m_cover.turnedAside + m_realTime : 0;
    if (m_cover.turnedAside < PATIENCE && (!isAiming || std::abs(aside) < ARMS_REACH))
        return false;
    const bool isLookingAlong = m_zoom.isWanted;
    LeaveCover();
    m_zoom.isWanted = isLookingAlong;
    m_cover.returns = true;
    m_cover.left = GetPosition();
    return true;
}

PLAYER::LOOK_STEP PLAYER::ReadLook(float seconds)
{
    constexpr float SLOWER = 0.65f, KEYS_TURN = 60;
    const CONTROL_RECORD& record = CONTROL_getCurrent();
    const auto read = [&](CONTROL_ACTION plus, CONTROL_ACTION minus) {
        return CONTROL_readAction(record, plus, CONTROL_HELD) - CONTROL_readAction(record, minus, CONTROL_HELD);
    };
    const CONTROL_KIND input = record.bindings[static_cast<int32_t>(CONTROL_ACTION::LOOK_LEFT)].kinds[0];
    const bool isMouse = input == CONTROL_KIND::MOUSE;
    LOOK_STEP look = {read(CONTROL_ACTION::LOOK_RIGHT, CONTROL_ACTION::LOOK_LEFT),
                 read(CONTROL_ACTION::LOOK_DOWN, CONTROL_ACTION::LOOK_UP)};
    if (m_mode == PLAYER_MODE::MOUNTED) {
        const float share = isMouse ? KEYS_TURN * seconds : 1;  // a mouse tells degrees, keys only that they are down
        look.x += share * read(CONTROL_ACTION::RIGHT, CONTROL_ACTION::LEFT);
        look.y += share * read(CONTROL_ACTION::BACKWARD, CONTROL_ACTION::FORWARD);
        if (!isMouse)
            look = {std::clamp(look.x, -1.0f, 1.0f), std::clamp(look.y, -1.0f, 1.0f)};
    }
    const VEC3 drift = DriftThroughScope(seconds);
    const float push = std::min(std::hypot(look.x, look.y), 1.0f);
    m_crosshair.ApplyAimResponse(input, &look.x, &look.y, seconds);
    m_crosshair.TuningDisplay();
    // Behind the stick's curve: before it, a light touch would fall into its dead zone. A hand on a mouse is exact enough:
    // with it the picture goes by as fast as without zoom. So it does at the stick's end: somebody stands beside him.
    float slower = m_mode == PLAYER_MODE::MOUNTED ? SLOWER : 1;
    if (const VQ_Camera* const view = m_zoom.isNear ? CAMERAS::GetPlayerRenderCamera() : nullptr) {
        const float degrees = VQ_CAMERA_getFovX(view) * TO_DEGREES * std::lerp(SLOWER, 1.0f, isMouse ? 1 : push);
        slower = std::max(1.0f, degrees) / g_cameraGlobals.fov;
    }
    look = {look.x * slower, look.y * slower};
    return {look.x + drift.x, look.y + drift.y};
}

/// Through a scope the movement controls turn the view, too, slowly and softly. In degrees.
VEC3 PLAYER::DriftThroughScope(float seconds)
{
    constexpr float SPRING = 6, FASTEST = 13;
    VEC3& drift = m_look.drift;
    const PLAYER_STICK stick = m_zoom.isScopeShown ? ReadStick() : PLAYER_STICK{};
    drift = m_zoom.isScopeShown ? VEC3{CAMERA_spring(drift.x, stick.x, stick.x, SPRING, SPRING, seconds),
                                       CAMERA_spring(drift.y, stick.y, stick.y, SPRING, SPRING, seconds), 0}
                                : VEC3{};
    return drift * (FASTEST * seconds);
}

CROSSHAIR_LOOK PLAYER::ChooseCrosshair() const
{
    const GunWeapon* const gun = GetGun();
    const bool isHiding = m_mode == PLAYER_MODE::COVER && !WantsToAim();
    if (!gun || m_zoom.isScopeShown || isHiding || CutSceneManager::IsPlaying())
        return CROSSHAIR_LOOK::NONE;
    if (!m_crosshair.IsFlashing())
        return HoldsLongGun() ? CROSSHAIR_LOOK::LONG_GUN : CROSSHAIR_LOOK::GUN;
    if (HoldsSniperRifle())
        return CROSSHAIR_LOOK::RIFLE_HITS;
    return HoldsLongGun() ? CROSSHAIR_LOOK::LONG_GUN_HITS : CROSSHAIR_LOOK::GUN_HITS;
}

/// Where it is when he holds it up, or will be.
VEC3 PLAYER::GetMuzzle() const
{
    const FURNITURE* const model = m_arsenal->GetHandModel(Arsenal::RIGHT);
    const bool isUp = IsHeldUp() || (m_action.kind >= ACTION_SETTLE && m_action.kind <= ACTION_RECOVER);
    return model && isUp ? model->GetFirePoint() : m_anim.GetBoneWorldPosition(ANIM_BONE_SKEL_RIGHT_ARM);
}

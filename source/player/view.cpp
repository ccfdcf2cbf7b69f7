// The view: behind his shoulder, and close to walls where it still shows him whole.
#include <algorithm>
#include <cfloat>
#include <cmath>
#include <utility>

#include "cameras/camera.h"
#include "cameras/obstruction.h"
#include "player/player.h"

static constexpr VEC3 OVER_HIPS = {0, 0, 0.5f};  ///< There the view turns about him, and is as much higher as shows whom he fights.
static constexpr float HIGHER = 0.2f;

void PLAYER::UpdateCameraHeight()
{
    const bool isInCover = m_mode == PLAYER_MODE::COVER;
    m_view.previousHeight = m_view.targetHeight;
    m_view.targetHeight = m_view.baseHeight;
    m_view.height = CAMERA_spring(m_view.height, m_view.targetHeight, m_view.previousHeight, isInCover ? 2 : 4,
                                  isInCover ? 1 : 2, m_frameTime);
    if (CAMERA* camera = CAMERAS::GetPlayerCamera())
        camera->heightLift = m_view.height;
}

void PLAYER::UpdateCameraTarget()
{
    const bool isHeld = m_mode == PLAYER_MODE::COVER && (m_cover.state == COVER_AIM || m_cover.state == COVER_AIM_RETURN);
    if (isHeld)
        return;
    const VEC3 place = GetPosition() + VEC3{0, 0, 1 - m_anim.GetHipHeight()};
    UpdateSway(place);
    m_view.target = m_view.hasOverride ? m_view.overridePoint : place + m_view.sway;
}

/// While he stands he breathes, and his feet turn after his gun: the view rests all the same, and what he aims at stays under
/// the crosshair.
void PLAYER::UpdateSway(const VEC3& place)
{
    constexpr float SETTLED = 0.4f, MOST = 0.1f, PACE = 0.5f;
    const bool stands = m_mode == PLAYER_MODE::STANDARD && m_movement.state == STATE_MOVE_STOP && GetMoveStateTime() > SETTLED;
    VEC3& sway = m_view.sway;
    if (stands && !m_view.hasOverride)
        sway = {m_view.target.x - place.x, m_view.target.y - place.y, 0};
    const float size = VEC3_length(&sway), most = stands ? MOST : std::max(size - PACE * m_frameTime, 0.0f);
    if (size > most)
        sway *= most / size;
}

/// It follows him down when he crouches, and never tips: what he looks at stays where it is.
void PLAYER::SmoothCameraOffsets()
{
    constexpr float SPRING = 6, CROUCHED = -0.35f;
    const float crouch = m_movement.isCrouched && m_mode != PLAYER_MODE::MOUNTED ? CROUCHED : 0;
    m_view.crouch = CAMERA_spring(m_view.crouch, crouch, crouch, SPRING, SPRING, m_frameTime);
    CAMERA* const camera = CAMERAS::GetPlayerCamera();
    if (!camera)
        return;
    const bool isFree = m_mode == PLAYER_MODE::STANDARD;
    if (isFree)
        ChooseShoulder(*camera);
    const float side = isFree ? GetShoulder(*camera) : GetViewSide();
    m_view.side = CAMERA_spring(m_view.side, side, side, SPRING, SPRING, m_frameTime);
    camera->approach = std::max(m_view.zoomOffset.y, GetStepCloser(*camera));
    const VEC3 aside = {LimitSide(*camera, m_view.side + GetZoomSide(*camera)), 0, m_view.zoomOffset.z + HIGHER};
    camera->source.sideOffset = camera->destination.sideOffset = aside;
    camera->source.viewOffset = {0, 0, m_view.crouch};
    camera->destination.viewOffset = {0, 0, m_view.height + m_view.crouch};
}

/// For the eye. From cover he shoots past what it looks past: there an open door counts as much as a wall.
float PLAYER::GetRoom(const VEC3& from, const VEC3& way) const
{
    return CAMERA_getRoom(from, from + way, m_mode == PLAYER_MODE::COVER);
}

/// For a view that is so far to his left: from beside his head back to the eye, now or soon, if he goes on like this.
float PLAYER::GetRoomBehind(const CAMERA& camera, float side, float soon) const
{
    CAMERA_OFFSET orbit = camera.source.defaultOffset;
    orbit.azimuth += m_view.turning * soon;
    const VEC3 back = CAMERA_sphericalToVector(orbit), left = Unit(VEC3{back.y, -back.x, 0});
    return GetRoom(m_view.target + OVER_HIPS + VEC3{0, 0, HIGHER} + m_velocity * soon + left * side, back - OVER_HIPS);
}

/// The view never begins behind a wall beside him.
float PLAYER::LimitSide(const CAMERA& camera, float side) const
{
    constexpr float MARGIN = 0.06f;
    const VEC3 way = MTX_getRow(camera.GetMatrix(), 0) * (side + std::copysign(MARGIN, side));
    const float room = std::max(GetRoom(m_view.target + OVER_HIPS, way) - MARGIN, 0.0f);
    return std::copysign(std::min(std::abs(side), room), side);
}

/// For a while now, and he has not yet tried both shoulders.
bool PLAYER::IsTooNear(float distance)
{
    constexpr float NEAR = 0.75f, FREE = 2, PATIENCE = 0.3f;
    m_view.secondsTooNear = distance < NEAR ? m_view.secondsTooNear + m_frameTime : 0;
    if (distance > FREE)
        m_view.shouldersTried = 0;
    return m_view.secondsTooNear > PATIENCE && m_view.shouldersTried < 2;
}

/// In a corner the view is over the shoulder that has more room beside it; where he is too near it tries the other one, once.
/// It never goes to and fro, nor away from what he aims at, unless a wall would push it behind him. Elsewhere it comes back.
void PLAYER::ChooseShoulder(const CAMERA& camera)
{
    constexpr float BEHIND = 1, ENOUGH = 0.8f, MORE = 0.25f, STAYS = 0.65f, SECONDS = 1.5f, BEHIND_HIM = 0.3f, IN_WALL = 0.1f,
                    AIMS = 0.5f;
    const VEC3 head = m_view.target + OVER_HIPS, left = MTX_getRow(camera.GetMatrix(), 0);
    const auto getBeside = [&](float side) { return GetRoom(head, left * std::copysign(ENOUGH, side)); };
    const float side = GetViewSide(), beside = getBeside(side), otherBeside = getBeside(-side);
    bool& isOther = m_view.isOverOtherShoulder;
    m_view.secondsOverShoulder += m_frameTime;
    const float room = isOther ? otherBeside : beside;
    const bool isTight = std::min(GetRoomBehind(camera, side), GetRoomBehind(camera, -side)) < BEHIND;
    const bool triesOther = IsTooNear(isTight ? GetRoomBehind(camera, isOther ? -side : side) + camera.GetStepBack() : FLT_MAX);
    const auto isOtherBetter = [&] {
        if (triesOther)
            return !isOther;
        if (!isTight || m_view.shouldersTried > 0)
            return isTight && isOther;
        return isOther ? beside < STAYS : otherBeside > beside + MORE;
    };
    const bool isFreer = isOtherBetter();
    const bool isCalm = m_view.secondsOverShoulder > SECONDS, takesAim = m_zoom.isOn && m_zoom.share < AIMS;
    const bool mayGo = room < BEHIND_HIM || (isCalm && !m_action.isReady), mayComeBack = isCalm || takesAim;
    if (isFreer == isOther || room < IN_WALL || m_zoom.share > AIMS || !(triesOther || (isFreer ? mayGo : mayComeBack)))
        return;
    m_view.shouldersTried += triesOther;
    m_view.secondsTooNear = 0;
    isOther = isFreer;
    m_view.secondsOverShoulder = 0;
}

/// With a wall at his back he is at the picture's edge: near by, he would hide the middle.
float PLAYER::GetShoulder(const CAMERA& camera) const
{
    constexpr float WIDE = 1.3f, SHARE = 0.38f, LEAST = 0.2f;
    const float side = GetViewSide(), shoulder = m_view.isOverOtherShoulder ? -side : side, room = GetRoomBehind(camera, side);
    return room < WIDE ? std::copysign(std::clamp((room + camera.GetStepBack()) * SHARE, LEAST, SHARE), shoulder) : shoulder;
}

/// A wall behind him brings the eye nearer before it gets between them: it begins in time, and goes back when the way stays
/// free.
float PLAYER::GetStepCloser(const CAMERA& camera)
{
    constexpr float NEAREST = 0.45f, IN = 7, OUT = 2, SOON[] = {0.1f, 0.2f, 0.3f}, FASTEST = 3;
    const CAMERA_OFFSET& orbit = camera.source.defaultOffset;
    const float turned = std::remainder(orbit.azimuth - std::exchange(m_view.azimuth, orbit.azimuth), 2 * MATH_PI);
    m_view.turning = std::clamp(turned / m_frameTime, -FASTEST, FASTEST);
    const auto getNeeded = [&](float soon) {
        const float room = std::min(GetRoomBehind(camera, 0, soon), GetRoomBehind(camera, m_view.side, soon));
        return std::max(orbit.radius - std::max(room, NEAREST), 0.0f);
    };
    float soon = 0;
    for (const float seconds : SOON)
        soon = std::max(soon, getNeeded(seconds));
    float& closer = m_view.stepCloser;
    closer = std::max(getNeeded(0), std::clamp(soon, closer - OUT * m_frameTime, closer + IN * m_frameTime));
    return closer;
}

/// Eye and crosshair move alike, so he still aims at the same; farther from him on the side where the view is, if nothing
/// stands there, nor will soon. With a wall behind him his arm would leave the picture.
float PLAYER::GetZoomSide(const CAMERA& camera)
{
    constexpr float MARGIN = 0.15f, PACE = 2, SOON = 0.2f, LESS = 0.2f, TIGHT = 0.9f, ENOUGH = 1, AHEAD = 0.8f;
    const float side = m_view.side, most = m_view.zoomOffset.x * std::clamp(-side / BESIDE_HIM, -1.0f, 1.0f) *
                                           std::clamp(1 - m_view.stepCloser + m_view.zoomOffset.y, 0.0f, 1.0f);
    const VEC3 head = m_view.target + OVER_HIPS, way = MTX_getRow(camera.GetMatrix(), 0) * (side + most + std::copysign(MARGIN, side));
    const float room = std::min(GetRoom(head, way), GetRoom(head + m_velocity * SOON, way));
    const float aside = std::copysign(std::clamp(room - MARGIN - std::abs(side), 0.0f, std::abs(most)), most);
    const VEC3 left = MTX_getRow(camera.GetMatrix(), 0), shoulder = head + left * (side + aside), ahead = VEC3{left.y, -left.x, 0} * AHEAD;
    const bool isOpen = GetRoomBehind(camera, side + aside) > std::clamp(GetRoomBehind(camera, side) - LESS, TIGHT, ENOUGH) &&
                        GetRoom(shoulder, ahead) > AHEAD - MARGIN;
    const float step = PACE * m_frameTime;
    m_view.zoomSide += std::clamp((isOpen ? aside : 0) - m_view.zoomSide, -step, step);
    return m_view.zoomSide;
}

// The view: behind his shoulder, and close to walls where it still shows him whole.
#include <algorithm>
#include <cfloat>
#include <cmath>
#include <utility>

#include "cameras/camera.h"
#include "cameras/obstruction.h"
#include "player/player.h"

static constexpr VEC3 OVER_HIPS = {0, 0, 0.5f};  ///< There the view turns about him,
static constexpr float HIGHER = 0.2f;            ///< and is as much higher as shows whom he fights.
static constexpr float BODY = 0.35f, BESIDE_WALL = 0.06f;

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
    const float side = isFree ? ChooseSide(*camera) : GetViewSide();
    m_view.side = CAMERA_spring(m_view.side, side, side, SPRING, SPRING, m_frameTime);
    camera->approach = std::max(m_view.zoomOffset.y, GetStepCloser(*camera));
    const float aside = m_view.side + GetZoomSide(*camera), widest = isFree ? GetWidest(*camera) : FLT_MAX;
    const float higher = m_mode == PLAYER_MODE::MOUNTED ? 0 : HIGHER;  // there he looks over the sights
    camera->source.sideOffset = camera->destination.sideOffset = {LimitSide(*camera, std::clamp(aside, -widest, widest)), 0,
                                                                  m_view.zoomOffset.z + higher};
    camera->source.viewOffset = {0, 0, m_view.crouch};
    camera->destination.viewOffset = {0, 0, m_view.height + m_view.crouch};
}

/// For the eye. From cover he shoots past what it looks past: there an open door counts as much as a wall.
float PLAYER::GetRoom(const VEC3& from, const VEC3& way) const
{
    return CAMERA_getRoom(from, from + way, m_mode == PLAYER_MODE::COVER);
}

/// As much of the way as stays so far from walls.
VEC3 PLAYER::GetFreeWay(const VEC3& from, const VEC3& way, float margin) const
{
    const float length = VEC3_length(&way);
    if (length < MATH_TOLERANCE)
        return {};
    return way * (std::max(GetRoom(from, way * (1 + margin / length)) - margin, 0.0f) / length);
}

/// For a view that is so far to his left: from beside his head back to the eye, now or soon, if he goes on like this.
float PLAYER::GetRoomBehind(const CAMERA& camera, float side, float soon) const
{
    CAMERA_OFFSET orbit = camera.source.defaultOffset;
    orbit.azimuth += m_view.turning * soon;
    const VEC3 back = CAMERA_sphericalToVector(orbit), left = Unit(VEC3{back.y, -back.x, 0}), way = back - OVER_HIPS;
    const VEC3 now = m_view.target + OVER_HIPS + VEC3{0, 0, HIGHER + m_view.crouch};
    const VEC3 head = now + GetFreeWay(now, m_velocity * soon, BODY), beside = GetFreeWay(head, left * side, BESIDE_WALL);
    return std::min(GetRoom(head + beside, way), GetRoom(head, way + beside));
}

/// The view never begins behind a wall beside him.
float PLAYER::LimitSide(const CAMERA& camera, float side) const
{
    const VEC3 left = MTX_getRow(camera.GetMatrix(), 0);
    return dot(GetFreeWay(m_view.target + OVER_HIPS, left * side, BESIDE_WALL), left);
}

/// So far beside the view he is still in the picture.
float PLAYER::GetWidest(const CAMERA& camera) const
{
    constexpr float SHARE = 0.5f, LEAST = 0.22f;
    return std::max(dot(m_view.target - camera.GetPosition(), MTX_getRow(camera.GetMatrix(), 2)) * SHARE, LEAST);
}

/// Whether he has been close before the eye for a while: once, until the way behind him has been free.
bool PLAYER::IsTooNear(const CAMERA& camera)
{
    constexpr float NEAR = 0.85f, FREE = 2, PATIENCE = 0.2f;
    const VEC3 way = m_view.target + OVER_HIPS - camera.GetPosition();
    const float distance = dot(way, MTX_getRow(camera.GetMatrix(), 2)) + camera.GetStepBack();
    m_view.secondsTooNear = distance < NEAR ? m_view.secondsTooNear + m_frameTime : 0;
    m_view.hasTriedOther &= distance < FREE;
    return m_view.secondsTooNear > PATIENCE && !std::exchange(m_view.hasTriedOther, true);
}

/// As he begins to aim: a wall at his right shoulder would hide half of the picture.
bool PLAYER::IsBesideCorner(const CAMERA& camera, const VEC3& beside) const
{
    const VEC3 head = m_view.target + OVER_HIPS, eye = camera.GetPosition(), sight = head + beside - eye;
    const auto isFree = [&](const VEC3& from, const VEC3& way) {
        return GetRoom(from, way) > VEC3_length(&way) - BESIDE_WALL;
    };
    return isFree(head, -beside) && !(isFree(head, beside) && isFree(eye, sight));
}

/// How far to his left the view stands: as near his right shoulder as leaves room behind and beside it. It seldom changes the
/// shoulder, and not while he aims.
float PLAYER::ChooseSide(const CAMERA& camera)
{
    constexpr float SHARES[] = {1, 0.75f, 2, 3, -1, -2, -3}, AIMS = 0.5f, BESIDE = 0.9f, FINE = 0.2f, OVER = 1;
    const float wanted = GetViewSide();
    const VEC3 head = m_view.target + OVER_HIPS, beside = MTX_getRow(camera.GetMatrix(), 0) * std::copysign(BESIDE, wanted);
    const float spaceAtHome = GetRoom(head, beside), spaceAtOther = GetRoom(head, -beside);
    const bool isAiming = m_zoom.isNear && m_zoom.share > AIMS;
    const bool leavesCorner = m_zoom.isNear && !isAiming && IsBesideCorner(camera, beside);
    const bool triesOther = !isAiming && IsTooNear(camera);
    const bool mayComeHome = spaceAtHome > BESIDE - BESIDE_WALL && !m_view.hasTriedOther;
    float least = FLT_MAX, chosen = wanted;
    for (const float share : SHARES) {
        const float side = wanted * share;
        const bool isHome = share > 0, isChange = side * m_view.shoulder < 0, isNarrow = isHome && share < 1;
        if (m_zoom.isNear ? (isChange && isAiming) || std::abs(share) > 1 : isNarrow)
            continue;
        const float change = triesOther ? -2 * OVER : (isHome && mayComeHome) || leavesCorner ? 0 : OVER;
        const float missing = BESIDE - (isHome ? spaceAtHome : spaceAtOther);
        const float cost = WeighSide(camera, side, missing) + (isChange ? change : 0) + (isHome && leavesCorner ? OVER : 0);
        if (cost < least) {
            least = cost;
            chosen = side;
        }
        if (least < FINE && !triesOther)
            break;
    }
    m_view.shoulder = chosen;
    return chosen;
}

/// What it costs to stand there: above all an eye that must come near, and then a wall beside it.
float PLAYER::WeighSide(const CAMERA& camera, float side, float missingBeside) const
{
    constexpr float SOON = 0.25f, ENOUGH = 1.2f, NEAR = 3, NEARER = 0.2f, ASIDE = 0.8f;  // the last: costs of a metre
    const float room = std::min(GetRoomBehind(camera, side), GetRoomBehind(camera, side, SOON));
    const float far = (camera.source.defaultOffset.radius - room) * NEARER + std::abs(side - GetViewSide()) * ASIDE;
    return room < ENOUGH ? far + (ENOUGH - room + missingBeside) * NEAR : far;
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
        return std::max(orbit.radius - std::max(GetRoomBehind(camera, m_view.side, soon), NEAREST), 0.0f);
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
    const float room = std::min(GetRoom(head, way), GetRoom(head + GetFreeWay(head, m_velocity * SOON, BODY), way));
    const float aside = std::copysign(std::clamp(room - MARGIN - std::abs(side), 0.0f, std::abs(most)), most);
    const VEC3 left = MTX_getRow(camera.GetMatrix(), 0), shoulder = head + left * (side + aside), ahead = VEC3{left.y, -left.x, 0} * AHEAD;
    const bool isOpen = GetRoomBehind(camera, side + aside) > std::clamp(GetRoomBehind(camera, side) - LESS, TIGHT, ENOUGH) &&
                        GetRoom(shoulder, ahead) > AHEAD - MARGIN;
    const float step = PACE * m_frameTime;
    m_view.zoomSide += std::clamp((isOpen ? aside : 0) - m_view.zoomSide, -step, step);
    return m_view.zoomSide;
}

#include "player/player.h"

#include <algorithm>
#include <utility>

#include "base/debug/debug.h"
#include "cameras/camera.h"
#include "cameras/obstruction.h"
#include "controls/control.h"
#include "levels/level.h"
#include "npcs/npc.h"
#include "program/game.h"
#include "program/state.h"
#include "scenery/gamecontext.h"
#include "skeletons/skeleton.h"
#include "weapons/arsenal.h"
#include "world/cell_section.h"

static constexpr VEC3 OVER_HIPS = {0, 0, 0.5f};  ///< There the view turns about him.

// ---- Each frame -----------------------------------------------------------------------------------------------------

/// He counts in real time, and in slow motion in half of it, whatever the rest of the world does.
void PLAYER::Update(float)
{
    static constexpr void (PLAYER::*MODES[])(float) = {
        &PLAYER::UpdateStandard, &PLAYER::UpdateAttached, &PLAYER::UpdateDown,     nullptr,
        &PLAYER::UpdateCover,    nullptr,                 &PLAYER::UpdateScripted, nullptr,
        &PLAYER::UpdateMounted};
    static_assert(std::size(MODES) == static_cast<size_t>(PLAYER_MODE::COUNT));
    if (IsFrozen())
        return UpdateFrozen();
    m_realTime = MAIN_getFrameTimeMs() * 0.001f;
    m_frameTime = slowMotion.IsActive() ? m_realTime * SLOW_MOTION::PLAYER_PACE : m_realTime;
    if (LEVEL::IsQuiet())
        return Hold();
    TrackCheckpoints();
    UpdateRumble();
    if (CONTROL_readAction(CONTROL_getRecord(m_controlIndex), CONTROL_ACTION::INVINCIBLE, CONTROL_PRESSED) != 0)
        health.SetImmortal(!health.IsImmortal());
    UpdateCameraHeight();
    RefreshMorphMap();
    UpdateLight();
    if (m_frameTime == 0)
        return;
    const ANM_TIME_SCOPE time(m_frameTime);
    CONTROL_setCurrent(m_controlIndex);
    RememberPresses();
    m_secondsSincePlaced = std::min(m_secondsSincePlaced + m_frameTime, 5.0f);
    m_secondsSinceHit += m_frameTime;
    health.Update(m_frameTime, m_secondsSincePlaced);
    Die(true);
    UpdateAlert(m_frameTime);
    UpdateSlowMotion();
    if (const auto update = MODES[static_cast<size_t>(m_mode)])
        (this->*update)(m_frameTime);
    UpdateCameraTarget();
    UpdateWater();
    UpdateTint(m_frameTime);
    UpdateHeadLook(m_frameTime);
    m_arsenal->Update(m_frameTime, GetPosition());
}

/// A double stands in for him. When that is gone (dead, say), he goes on where he himself last stood.
void PLAYER::UpdateFrozen()
{
    if (!NPC::Find("player"_name))
        Thaw(m_fall.lastStand);
    if (slowMotion.IsActive())
        slowMotion.Abort();
    UpdateCameraTarget();
}

/// Its clock runs whatever he does; who has no control over him loses it.
void PLAYER::UpdateSlowMotion()
{
    if (!slowMotion.IsActive())
        return;
    if (IsControllable())
        slowMotion.Update(m_frameTime);
    else
        slowMotion.Abort();
}

void PLAYER::TrackCheckpoints()
{
    const CELL_SECTION* const section = CELL_SECTION::GetCurrent();
    if (section && !IsDead())
        MAIN_getGame()->GetPlayerSave().Track(static_cast<uint32_t>(section->GetNumber()), m_frameTime);
}

/// Behind the menus he is only a place.
void PLAYER::Hold()
{
    constexpr float FOR_EVER = 999.9f;
    if (VQ_MODEL* figure = m_anim.model.GetRenderModel())
        GAMECONTEXT_removeModel(GAMECONTEXT_WORLD, figure);
    UpdateCameraTarget();
    m_acceptsHits = false;
    m_idle.timer = FOR_EVER;
}

void PLAYER::UpdateVelocity(float seconds)
{
    const VEC3 position = GetPosition();
    m_velocity = (position - m_previousPosition) * (1 / seconds);
    m_previousPosition = position;
}

void PLAYER::UpdateFigure()
{
    m_movement.phase = m_anim.GetFrame();
    m_anim.Update(cell);
}

// ---- His camera -----------------------------------------------------------------------------------------------------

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
    const float side = m_mode == PLAYER_MODE::STANDARD ? ChooseShoulder(*camera) : GetViewSide();
    m_view.side = CAMERA_spring(m_view.side, side, side, SPRING, SPRING, m_frameTime);
    camera->approach = m_view.zoomOffset.y + GetStepCloser(*camera);
    camera->source.sideOffset = camera->destination.sideOffset = {LimitSide(*camera, m_view.side + GetZoomSide(*camera)), 0, m_view.zoomOffset.z};
    camera->source.viewOffset = {0, 0, m_view.crouch};
    camera->destination.viewOffset = {0, 0, m_view.height + m_view.crouch};
}

/// For the eye. From cover he shoots past what it looks past: there an open door counts as much as a wall.
float PLAYER::GetRoom(const VEC3& from, const VEC3& way) const
{
    return CAMERA_getRoom(from, from + way, m_mode == PLAYER_MODE::COVER);
}

/// For a view that is so far to his left: from beside his head back to the eye, now or soon, if he runs and turns on like this.
float PLAYER::GetRoomBehind(const CAMERA& camera, float side, float soon) const
{
    CAMERA_OFFSET orbit = camera.source.defaultOffset;
    orbit.azimuth += m_view.turning * soon;
    const VEC3 back = CAMERA_sphericalToVector(orbit), left = Unit(VEC3{back.y, -back.x, 0});
    return GetRoom(m_view.target + OVER_HIPS + m_velocity * soon + left * side, back - OVER_HIPS);
}

/// The view never begins behind a wall beside him.
float PLAYER::LimitSide(const CAMERA& camera, float side) const
{
    constexpr float MARGIN = 0.06f;
    const VEC3 head = m_view.target + OVER_HIPS, way = MTX_getRow(camera.GetMatrix(), 0) * (side + std::copysign(MARGIN, side));
    const float room = std::max(GetRoom(head, way) - MARGIN, 0.0f);
    return std::copysign(std::min(std::abs(side), room), side);
}

/// Close to walls the view is over the shoulder that has more room, behind and beside it. While he aims it stays where it is.
/// With a wall at his back it is farther aside, so that his head is at the picture's edge; less so in a corner, where it would be
/// outside, and beside a wall that would fill half the picture.
float PLAYER::ChooseShoulder(const CAMERA& camera)
{
    constexpr float BESIDE = 0.55f, STILL_BESIDE = 0.7f, TIGHT = 1, ENOUGH = 0.8f, MORE = 0.25f, STILL_MORE = 0.05f, WIDE = 1.3f, LEAST_ASIDE = 0.2f, MOST_ASIDE = 0.38f,
                    SHARE = 0.38f, CLEARANCE = 0.3f, LEAST_AT_WALL = 0.2f;
    const VEC3 head = m_view.target + OVER_HIPS, left = MTX_getRow(camera.GetMatrix(), 0);
    const float side = GetViewSide(), room = GetRoomBehind(camera, side);
    const auto rate = [&](float shoulder) {
        return std::min(GetRoomBehind(camera, shoulder), TIGHT) + GetRoom(head, left * std::copysign(ENOUGH, shoulder));
    };
    bool& isOther = m_view.isOverOtherShoulder;
    const bool isAtWall = GetRoom(head, left * std::copysign(ENOUGH, side)) < (isOther ? STILL_BESIDE : BESIDE);  // it would push the view behind him
    if (!m_zoom.isOn && !m_action.isReady)
        isOther = (isAtWall || std::min(room, GetRoomBehind(camera, -side)) < TIGHT) && rate(-side) > rate(side) + (isOther ? STILL_MORE : MORE);
    const float shoulder = isOther ? -side : side;
    if (room < WIDE)
        return std::copysign(std::clamp((room + camera.GetStepBack()) * SHARE, LEAST_ASIDE, MOST_ASIDE), shoulder);
    const VEC3 way = left * (shoulder + std::copysign(CLEARANCE, shoulder));
    return std::copysign(std::clamp(GetRoom(head, way) - CLEARANCE, LEAST_AT_WALL, std::abs(side)), shoulder);
}

/// A wall behind him brings the eye nearer before it gets between them: it begins in time, and goes back when the way stays free.
float PLAYER::GetStepCloser(const CAMERA& camera)
{
    constexpr float NEAREST = 0.45f, IN = 7, OUT = 2, SOON[] = {0.1f, 0.2f, 0.3f}, FASTEST = 3;
    const CAMERA_OFFSET& orbit = camera.source.defaultOffset;
    m_view.turning = std::clamp(std::remainder(orbit.azimuth - std::exchange(m_view.azimuth, orbit.azimuth), 2 * MATH_PI) / m_frameTime, -FASTEST, FASTEST);
    const auto getNeeded = [&](float soon) {
        const float room = std::min(GetRoomBehind(camera, 0, soon), GetRoomBehind(camera, m_view.side, soon));
        return std::max(orbit.radius - std::max(room, NEAREST) - m_view.zoomOffset.y, 0.0f);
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
                                           std::max(1 - m_view.stepCloser, 0.0f);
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

// ---- His place ------------------------------------------------------------------------------------------------------

void PLAYER::SetPosition(const VEC3& position, float heading)
{
    if (!CELL::FindByPosition(position))  // a slip of whoever wrote the script, or typed it
        return DEBUG_printf("ERROR: Positioning player outside all cells!\n");
    if (heading != ANGLE_NO_HEADING)
        SetHeading(heading);
    Place(position);
}

void PLAYER::Place(const VEC3& position)
{
    m_anim.SetPosition(position);
    m_previousPosition = m_start = position;
    m_idle.isFidgeting = false;
    m_idle.timer = 0;  // else the view stays where he stood
    m_look.watched = {};
    SetCell(CELL::FindByPosition(position));
    m_ground = {.usesFurniture = true};
    m_fall = {.lastStand = position};
    m_collider.Reset();
    m_obstacle = {};
    m_view.target = position;  // nothing is left of where he was
    UpdateCameraTarget();
}

// ---- Modes ----------------------------------------------------------------------------------------------------------

void PLAYER::SetMode(PLAYER_MODE mode)
{
    if (m_mode == PLAYER_MODE::COVER && mode != PLAYER_MODE::COVER)
        LeaveCover();
    if (m_mode == PLAYER_MODE::ATTACHED && mode != PLAYER_MODE::ATTACHED)
        DetachFromVehicle();
    if (m_headbutt.isActive && mode != PLAYER_MODE::STANDARD)
        EndHeadbutt();
    if (IsBodyTurned())
        CommitTurn();
    m_movement.state = STATE_MOVE_RESET;
    m_idle.isFidgeting = false;
    m_mode = mode;
    SetColliderFor(mode);
}

/// Behind cover he stands nearer to the wall than he could walk. Straighten makes him as wide as before.
void PLAYER::SetColliderFor(PLAYER_MODE mode)
{
    constexpr float AT_WALL = 0.28f;
    const bool isAtWall = mode == PLAYER_MODE::COVER;
    m_collider.isCollisionEnabled = mode != PLAYER_MODE::MOUNTED;
    m_collider.hasFixedOrientation = isAtWall;
    m_collider.revertsOnContact = false;
    if (isAtWall)
        SetRadius(std::min(m_radius, AT_WALL));
}

/// What is pressed now counts only when it is pressed again.
void PLAYER::ClearActionState()
{
    m_action.wantsShot = m_action.hasShot = false;
    m_action.isTriggerFree = m_melee.isTriggerFree = m_throw.isTriggerFree = false;
    m_presses = {};
}

bool PLAYER::IsControllable()
{
    const PLAYER* player = MAIN_getPlayer();
    return player && !player->IsFrozen() && player->m_mode != PLAYER_MODE::SCRIPTED;
}

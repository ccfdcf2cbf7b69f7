// What stands in his way on foot: he goes along a wall and round a post, and stops before what he can't get past.
#include <algorithm>
#include <cmath>

#include "collision/queries.h"
#include "player/player.h"

/// The step that his legs made, and how far the collider has pushed him back.
void PLAYER::NoteObstacle(const VEC3& step, const VEC3& push, float seconds)
{
    constexpr float SHARE = 0.25f, PATIENCE = 0.15f, SLOWEST = 0.3f, BESIDE = 0.1f;
    PLAYER_OBSTACLE& obstacle = m_obstacle;
    const VEC3 way = step + obstacle.slip * seconds + push;
    const float length = std::hypot(step.x, step.y);
    const bool goes = length > SLOWEST * seconds, isTouched = push.x != 0 || push.y != 0;
    obstacle.secondsSinceTouch = isTouched ? 0 : obstacle.secondsSinceTouch + seconds;
    if (isTouched)
        obstacle.heading = ANGLE_headingFromVector(push.x, push.y);
    obstacle.slip = goes && obstacle.secondsSinceTouch < BESIDE ? FindSlip(step * (1 / length), length / seconds) : VEC3{};
    if (m_mode == PLAYER_MODE::STANDARD)
        Straighten(seconds);
    const bool getsNowhere = goes && std::hypot(way.x, way.y) < SHARE * length;
    obstacle.secondsStuck = getsNowhere ? obstacle.secondsStuck + seconds : 0;
    if (obstacle.secondsStuck < PATIENCE)
        return;
    obstacle.secondsStuck = 0;
    obstacle.stoppedHeading = GetStickHeading(m_movement.stick.x, m_movement.stick.y);
}

/// Past a corner, a post or through a gap: if the way is free a little beside him, he goes on there, and makes himself
/// thin for it.
VEC3 PLAYER::FindSlip(const VEC3& way, float pace)
{
    constexpr float ASIDE[] = {0, 0.08f, 0.16f, 0.24f, 0.32f, 0.4f}, AHEAD[] = {0.08f, 0.25f}, THIN = 0.31f, THINNEST = 0.24f, FASTEST = 3,
                    ARRIVING = 8;
    const VEC3 right = {way.y, -way.x, 0};
    const float radius = m_collider.capsule.radius, fastest = std::min(pace, FASTEST);
    SetRadius(std::min(radius, m_obstacle.secondsStuck > 0 ? THINNEST : THIN));
    for (const float aside : ASIDE)
        for (const float side : {aside, -aside})
            if (std::ranges::all_of(AHEAD, [&](float ahead) { return IsRoomAt(right * side + way * ahead); }))
                return right * std::clamp(side * ARRIVING, -fastest, fastest);
    SetRadius(radius);
    return {};
}

/// He becomes as wide as ever where there is room for it.
void PLAYER::Straighten(float seconds)
{
    constexpr float PACE = 0.4f, BESIDE = 0.13f;
    constexpr VEC3 SHIFTS[] = {{}, {BESIDE, 0, 0}, {-BESIDE, 0, 0}, {0, BESIDE, 0}, {0, -BESIDE, 0}};
    const float radius = m_collider.capsule.radius;
    if (radius >= m_radius || m_obstacle.secondsSinceTouch == 0)
        return;
    SetRadius(m_radius);
    const bool hasRoom = std::ranges::any_of(SHIFTS, [&](const VEC3& shift) { return IsRoomAt(shift); });
    SetRadius(hasRoom ? std::min(radius + PACE * seconds, m_radius) : radius);
}

bool PLAYER::IsRoomAt(const VEC3& shift, float widest) const
{
    CCapsule body = m_collider.capsule;
    body.radius = std::min(body.radius, widest);
    body.position += shift;
    COLLIS_QUERY query = {.cell = cell,
                          .kinds = 1 << CELLENTITY_FURNITURE | 1 << CELLENTITY_NPC | 1 << CELLENTITY_CAR,
                          .seenBy = SEEN_BY_ALL,
                          .asksPickups = true,
                          .asksStatic = true,
                          .asksMesh = true,
                          .asksNeighbours = true};
    return !COLLIS_CapsuleQuery(body, query);
}

/// He has stopped before something, it is still there, and he wants nowhere else.
bool PLAYER::StandsBeforeObstacle()
{
    constexpr float TURNED = 15, AHEAD = 0.1f;
    const float stopped = m_obstacle.stoppedHeading;
    if (stopped == ANGLE_NO_HEADING)
        return false;
    const float wanted = GetStickHeading(m_movement.stick.x, m_movement.stick.y);
    if (wanted != ANGLE_NO_HEADING && ANGLE_difference(wanted, stopped) < TURNED && !IsRoomAt(ANGLE_getFacing(wanted) * AHEAD))
        return true;
    m_obstacle.stoppedHeading = ANGLE_NO_HEADING;
    return false;
}

/// Beside a wall he goes on along it, and a little towards it, so that he feels where it ends. One that he runs straight
/// against stops him, unless it ends near him on one side, as posts and the corners of tables do. Beside it there may be
/// stairs. Round somebody who stands there he takes the side on which there is room.
float PLAYER::GetWayAround(float heading) const
{
    constexpr float TOUCHING = 0.08f, STEEP = 8, ALONG = 78, AHEAD = 0.3f, ASIDE[] = {0.35f, 0.65f, 0.95f, 1.25f}, STEP = 0.2f;
    if (m_obstacle.secondsSinceTouch > TOUCHING || VEC3_length(&m_obstacle.slip) > 0)
        return heading;
    const float offset = std::remainder(heading - m_obstacle.heading, 360.0f);
    if (std::abs(offset) >= ALONG)
        return heading;
    const bool isSteep = std::abs(offset) > STEEP, isPersonNear = !m_collider.GetTouched().empty();
    const auto getAlong = [&](float side) { return ANGLE_wrap(m_obstacle.heading + std::copysign(ALONG, side)); };
    for (const float side : {offset, -offset}) {
        const auto isFree = [&](float aside) {
            const VEC3 beside = ANGLE_getFacing(heading) * AHEAD + ANGLE_getFacing(getAlong(side)) * aside;
            return IsRoomAt(beside) || IsRoomAt(beside + VEC3{0, 0, STEP});
        };
        if ((isSteep && !isPersonNear) || std::ranges::any_of(std::span(ASIDE).first(isPersonNear ? 4 : 3), isFree))
            return getAlong(side);
    }
    return isSteep ? getAlong(offset) : heading;
}

// What stands in his way on foot: he goes along a wall and round a post, and stops before what he can't get past.
#include <algorithm>
#include <cmath>

#include "collision/queries.h"
#include "player/player.h"

/// The step that his legs made, and how far the collider has pushed him back.
void PLAYER::NoteObstacle(const VEC3& step, const VEC3& push, float seconds)
{
    constexpr float SHARE = 0.25f, PATIENCE = 0.15f, SLOWEST = 0.3f;
    PLAYER_OBSTACLE& obstacle = m_obstacle;
    const float length = std::hypot(step.x, step.y), touch = std::hypot(push.x, push.y);
    const bool getsNowhere = length > SLOWEST * seconds &&
                             (step.x + push.x) * step.x + (step.y + push.y) * step.y < SHARE * length * length;
    obstacle.secondsSinceTouch = touch > 0 ? 0 : obstacle.secondsSinceTouch + seconds;
    if (touch > 0)
        obstacle.heading = ANGLE_headingFromVector(push.x, push.y);
    obstacle.secondsStuck = getsNowhere ? obstacle.secondsStuck + seconds : 0;
    if (obstacle.secondsStuck < PATIENCE)
        return;
    obstacle.secondsStuck = 0;
    obstacle.stoppedHeading = GetStickHeading(m_movement.stick.x, m_movement.stick.y);
}

bool PLAYER::IsRoomAt(const VEC3& shift) const
{
    CCapsule body = m_collider.capsule;
    body.position += shift;
    COLLIS_QUERY query = {.cell = cell,
                          .kinds = 1 << CELLENTITY_FURNITURE | 1 << CELLENTITY_NPC | 1 << CELLENTITY_CAR,
                          .seenBy = SEEN_BY_ALL,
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
/// stairs.
float PLAYER::GetWayAround(float heading) const
{
    constexpr float TOUCHING = 0.08f, STEEP = 25, ALONG = 78, AHEAD = 0.3f, ASIDE[] = {0.35f, 0.65f, 0.95f}, STEP = 0.2f;
    if (m_obstacle.secondsSinceTouch > TOUCHING)
        return heading;
    const float offset = std::remainder(heading - m_obstacle.heading, 360.0f);
    if (std::abs(offset) >= ALONG)
        return heading;
    for (const float side : {offset, -offset}) {
        const float along = ANGLE_wrap(m_obstacle.heading + std::copysign(ALONG, side));
        const auto isFree = [&](float aside) {
            const VEC3 beside = ANGLE_getFacing(heading) * AHEAD + ANGLE_getFacing(along) * aside;
            return IsRoomAt(beside) || IsRoomAt(beside + VEC3{0, 0, STEP});
        };
        if (std::abs(offset) > STEEP || std::ranges::any_of(ASIDE, isFree))
            return along;
    }
    return heading;
}

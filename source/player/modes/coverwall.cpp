// The wall that he leans on, or could.
#include <algorithm>
#include <cmath>

#include "collision/segmentcollider.h"
#include "furniture/furniture.h"
#include "player/player.h"

namespace {

constexpr float KNEE = 0.3f, LOWEST = 0.75f, HIGHEST = 1.75f;  ///< He hides behind nothing lower, and no wall is higher than he.
constexpr float ON_TOP = 0.15f;  ///< What is so far behind its face, like a lantern, only stands on it.

/// Nobody leans on a wall that leans back like this.
bool isTooSteep(const VEC3& normal)
{
    constexpr float LEAST = 0.4823f;
    return normal.z > LEAST;
}

/// A door may open behind his back. Other things burn, or burst.
bool isTreacherous(const CELLENTITY* entity)
{
    if (!entity || entity->type != CELLENTITY_FURNITURE)
        return false;
    const auto& piece = static_cast<const FURNITURE&>(*entity);
    return piece.IsDoor() || piece.GetDefinition().hasExplosion || piece.GetDefinition().fixedEffect;
}

}  // namespace

bool PLAYER::CastCoverProbe(const VEC3& from, const VEC3& direction, float length, WALL* wall) const
{
    SEGMENTCOLLIDER cast;
    if (!cast.CollideSegment({.start = from,
                              .end = from + direction * length,
                              .cell = CELL::FindByPosition(from),
                              .kinds = 1 << CELLENTITY_FURNITURE,
                              .seenBy = SEEN_BY_ALL | SEEN_BY_COVER}))
        return false;
    *wall = {cast.hitPoint, cast.hitNormal, std::sqrt(cast.hitSquaredDistance), isTreacherous(cast.hitEntity)};
    return true;
}

bool PLAYER::FindCover(const VEC3& from, const VEC3& direction, float reach, WALL* wall) const
{
    return CastCoverProbe(from, direction, reach, wall) && !wall->isTreacherous && !isTooSteep(wall->normal);
}

bool PLAYER::IsWallAt(const VEC3& point, const VEC3& normal) const
{
    constexpr float BEFORE = 0.4f;
    WALL wall;
    return CastCoverProbe(point + normal * BEFORE, -normal, BEFORE + ON_TOP, &wall);
}

VEC3 PLAYER::GetAlongCover(int32_t side) const
{
    const VEC3 out = ANGLE_getFacing(m_cover.heading);
    return side ? VEC3{-out.y, out.x, 0} : VEC3{out.y, -out.x, 0};
}

/// So far ahead of him, and so high above his feet. A door is no part of the wall.
bool PLAYER::FindCoverWall(int32_t side, float ahead, float height, WALL* wall) const
{
    constexpr float REACH = 1.1f;
    const VEC3 from = GetPosition() + GetAlongCover(side) * ahead + VEC3{0, 0, height - m_anim.GetHipHeight()};
    return CastCoverProbe(from, -ANGLE_getFacing(m_cover.heading), REACH, wall) && !wall->isTreacherous;
}

/// Low or high.
bool PLAYER::IsCoverAt(int32_t side, float ahead) const
{
    constexpr float CHEST = 1.2f;
    WALL wall;
    return FindCoverWall(side, ahead, KNEE, &wall) || FindCoverWall(side, ahead, CHEST, &wall);
}

/// Also by the edge of a quay, which reaches to his knees.
bool PLAYER::IsCoverBlocked(int32_t side, float reach) const
{
    constexpr float SHIN = 0.2f;
    WALL beside;
    return CastCoverProbe(GetPosition() + VEC3{0, 0, SHIN - m_anim.GetHipHeight()}, GetAlongCover(side), reach, &beside);
}

/// Near enough to lean out there. Then he knows the step to the place from which he does.
bool PLAYER::HasCoverEdge(int32_t side)
{
    constexpr float STEP = 0.05f, FARTHEST = 1.45f, LEANS_FROM = 0.4f, ROOM = 0.7f;
    float edge = 0;
    while (IsCoverAt(side, edge))
        if ((edge += STEP) > FARTHEST)
            return false;
    m_cover.step = GetAlongCover(side) * (edge - LEANS_FROM);
    return !IsCoverBlocked(side, edge + ROOM);
}

/// Whether the wall goes on where he leans, or where he wants to go. Keeps him at his distance from it.
PLAYER::WALL_TEST PLAYER::ProbeCoverWall(int32_t side, bool isSettling)
{
    constexpr float NEAR = 0.08f, AHEAD = 0.48f, FARTHER = 0.63f, ASIDE = 0.6f, CORNER = 30;
    WALL walls[3], over;
    const auto cast = [&](float ahead, float height, WALL* wall) { return FindCoverWall(side, ahead, height, wall); };
    const bool isBlocked = IsCoverBlocked(side, ASIDE);
    const float ahead = isBlocked ? NEAR : AHEAD;  // in a corner of the room it would be behind the next wall
    const bool isFound[] = {cast(ahead, KNEE, &walls[0]), cast(ahead, m_cover.height, &walls[1]), cast(FARTHER, KNEE, &walls[2])};
    const auto isFace = [&](const WALL& high) { return !isFound[0] || high.distance < walls[0].distance + ON_TOP; };
    const bool isHigh = (isFound[1] && isFace(walls[1])) || (cast(NEAR, m_cover.height, &over) && isFace(over));
    VoteCoverHeight(isFound[0], isHigh, isSettling);
    if (isBlocked)
        return WALL_BLOCKED;
    const auto* const found = std::ranges::find(isFound, true);
    if (found == std::end(isFound))
        return NO_WALL;
    const WALL& wall = walls[found - isFound];
    if (isTooSteep(wall.normal))
        return WALL_TOO_STEEP;
    if (ANGLE_difference(ANGLE_headingFromVector(-wall.normal.x, -wall.normal.y), m_cover.heading) > CORNER)
        return WALL_BLOCKED;
    AlignToCover(wall);
    return WALL_FOUND;
}

/// Before he comes to the wall, so that he is no taller than it when he is there.
void PLAYER::MeasureCover()
{
    constexpr float STEP = 0.1f;
    const VEC3 floor = {m_cover.spot.x, m_cover.spot.y, GetPosition().z - m_anim.GetHipHeight()};
    m_cover.height = LOWEST;
    while (m_cover.height < HIGHEST && IsWallAt(floor + VEC3{0, 0, m_cover.height}, m_cover.spotNormal))
        m_cover.height += STEP;
    WeighCoverClips();
}

/// How much of the clips for high walls shows.
void PLAYER::WeighCoverClips()
{
    m_cover.height = std::clamp(m_cover.height, LOWEST, HIGHEST);
    m_cover.weight = std::clamp((m_cover.height - LOWEST - 0.25f) * 1.5f, 0.0f, 1.0f);
}

void PLAYER::VoteCoverHeight(bool isLow, bool isHigh, bool isSettling)
{
    constexpr float RISE = 0.72f, FALL = 0.96f, SETTLING = 4.8f;
    constexpr int32_t ENOUGH = 5;
    PLAYER_COVER& cover = m_cover;
    if (isHigh)
        cover.votes = std::clamp(cover.votes + 1, 1, ENOUGH);
    else if (isLow)
        cover.votes = std::clamp(cover.votes - 1, -ENOUGH, -1);
    if (cover.votes == ENOUGH || (isSettling && isHigh))
        cover.height += (isSettling ? SETTLING : RISE) * m_frameTime;
    else if (cover.votes == -ENOUGH)
        cover.height -= FALL * m_frameTime;
    WeighCoverClips();
}

void PLAYER::AlignToCover(const WALL& wall)
{
    constexpr float STANDING = 0.4f, AIMING = 0.48f, TOLERANCE = 0.02f, TURN = 180;
    const float wanted = ANGLE_headingFromVector(-wall.normal.x, -wall.normal.y);
    m_cover.heading = ANGLE_turnTowards(ANGLE_WAY::SHORTER, m_cover.heading, wanted, TURN);
    SetHeading(m_cover.heading);
    const VEC3 out = ANGLE_getFacing(m_cover.heading);
    const float missing = wall.distance - (m_cover.bodyTurn != 0 ? AIMING : STANDING) - dot(m_cover.stepped, out);
    if (std::abs(missing) > TOLERANCE)
        m_anim.SetPosition(GetPosition() - out * (missing * std::min(25 * m_frameTime, 1.0f)));
}

// The wall that the player leans on, or could.
#include <algorithm>
#include <cmath>

#include "collision/segmentcollider.h"
#include "player/cover.h"
#include "world/cell.h"
#include "world/heading.h"

namespace {

constexpr float LOWEST = 0.75f, HIGHEST = 1.75f;  ///< He hides behind nothing lower, and no wall is higher than he.
constexpr float KNEE = 0.3f;

float getHeadingAt(const VEC3& normal)
{
    return ANGLE_headingFromVector(-normal.x, -normal.y);
}

}  // namespace

/// The point so high over the ground where he stands.
VEC3 PLAYER_COVER::GetFoot(float height) const
{
    return m_figure.GetPosition() + VEC3{0, 0, height - m_figure.GetHipHeight()};
}

VEC3 PLAYER_COVER::GetAlong(int32_t side) const
{
    const VEC3 out = ANGLE_getFacing(m_heading);
    return side == LEFT ? VEC3{out.y, -out.x, 0} : VEC3{-out.y, out.x, 0};
}

bool PLAYER_COVER::CastCoverProbe(const VEC3& from, const VEC3& direction, float length, WALL* wall) const
{
    SEGMENTCOLLIDER cast;
    if (!cast.CollideSegment({.start = from,
                              .end = from + direction * length,
                              .cell = CELL::FindByPosition(from),
                              .kinds = 1 << CELLENTITY_FURNITURE,
                              .seenBy = SEEN_BY_ALL | SEEN_BY_COVER}))
        return false;
    *wall = {cast.hitPoint, cast.hitNormal, std::sqrt(cast.hitSquaredDistance)};
    return true;
}

/// Whether the wall goes on where he leans, or where he wants to go.
PLAYER_COVER::WALL_TEST PLAYER_COVER::ProbeCoverWall(int32_t side, bool votes, WALL* wall)
{
    constexpr float REACH = 0.75f, FARTHER = 1.5f, ASIDE = 0.6f;
    constexpr struct { float ahead, near, farther, beside; } FROM[] = {
        {0.48f, 0.08f, 0.63f, 0.1f}, {0.48f, 0.08f, 0.63f, 0.1f}, {-0.15f, -0.05f, 0.15f, 0}};
    const auto& [ahead, near, farther, beside] = FROM[side];
    const VEC3 along = GetAlong(side), in = -ANGLE_getFacing(m_heading);
    const auto cast = [&](float place, float height, WALL* found) {
        return CastCoverProbe(GetFoot(height) + along * place, in, m_state == COVER_SETTLE ? FARTHER : REACH, found);
    };
    WALL low, over, high, next, obstacle;
    const bool isLow = cast(ahead, KNEE, &low), isOver = cast(near, m_height, &over), isHigh = cast(ahead, m_height, &high),
               isNext = cast(farther, KNEE, &next);
    VoteCoverHeight(isLow, isOver || isHigh, votes);
    if (CastCoverProbe(GetFoot(KNEE) + along * beside, along, ASIDE, &obstacle))
        return BLOCKED;
    *wall = isLow ? low : isHigh ? high : next;
    return isLow || isHigh || isNext ? FOUND : NO_WALL;
}

/// Five frames must agree before the wall counts as higher or lower. When he has just come he finds out faster.
void PLAYER_COVER::VoteCoverHeight(bool isLow, bool isHigh, bool votes)
{
    constexpr float RISE = 0.72f, RISE_AT_FIRST = 4.8f, FALL = 0.96f, FALL_AT_FIRST = 1.92f, FALL_AT_REST = 2.4f;
    if (!isLow && !isHigh)
        return;
    const bool isSettling = m_state == COVER_SETTLE;
    const auto agree = [this](bool high) { return std::ranges::count(m_foundHigh, high) == VOTES; };
    bool& vote = m_foundHigh[m_nextVote = (m_nextVote + 1) % VOTES];
    if (isHigh && votes) {
        vote = true;
        if (isSettling || agree(true))
            m_height += (isSettling ? RISE_AT_FIRST : RISE) * m_seconds;
    } else if (isLow && !isHigh) {
        vote = false;
        if (agree(false))
            m_height -= (isSettling ? FALL_AT_FIRST : m_state == COVER_IDLE ? FALL_AT_REST : FALL) * m_seconds;
    }
    m_height = std::clamp(m_height, LOWEST, HIGHEST);
    if (m_bodyTurn == 0)
        m_weight = std::clamp((m_height - LOWEST - 0.25f) * 1.5f, 0.0f, 1.0f);
}

/// Moves him to his distance from the wall.
void PLAYER_COVER::AlignToCover(const WALL& wall)
{
    constexpr float STANDING = 0.4f, AIMING = 0.48f, TOLERANCE = 0.02f, SHARE_A_SECOND = 25;
    const VEC3 out = ANGLE_getFacing(m_heading);
    const float missing = wall.distance - (m_bodyTurn != 0 ? AIMING : STANDING) - dot(m_stepped, out);
    if (std::abs(missing) >= TOLERANCE)
        m_figure.SetPosition(m_figure.GetPosition() - out * (missing * std::min(SHARE_A_SECOND * m_seconds, 1.0f)));
}

void PLAYER_COVER::TurnTo(const WALL& wall)
{
    constexpr float TURN = 180;
    m_heading = ANGLE_turnTowards(ANGLE_WAY::SHORTER, m_heading, getHeadingAt(wall.normal), TURN);
    m_figure.angles.z = m_heading;
}

/// Whether there is a wall, low or high, so far to that side of him.
bool PLAYER_COVER::IsWallAt(int32_t side, float ahead) const
{
    constexpr float REACH = 1.1f, CHEST = 1.2f;
    WALL wall;
    return std::ranges::any_of(std::initializer_list<float>{KNEE, CHEST}, [&](float height) {
        return CastCoverProbe(GetFoot(height) + GetAlong(side) * ahead, -ANGLE_getFacing(m_heading), REACH, &wall);
    });
}

/// Whether the wall ends near enough to lean out there. If so, m_step is the way to the place from which he does.
bool PLAYER_COVER::HasEdge(int32_t side)
{
    constexpr float STEP = 0.05f, FARTHEST = 1.45f, LEANS_FROM = 0.4f, ROOM = 0.7f;
    float edge = 0;
    while (IsWallAt(side, edge))
        if ((edge += STEP) > FARTHEST)
            return false;
    m_step = GetAlong(side) * (edge - LEANS_FROM);
    WALL beside;
    return !CastCoverProbe(GetFoot(KNEE), GetAlong(side), edge + ROOM, &beside);
}

// The wall that he leans on, or could.
#include <algorithm>
#include <cmath>

#include "collision/segmentcollider.h"
#include "player/player.h"

namespace {

constexpr float STEEPEST = 0.5f;  ///< Of a normal's z: walls that lean more are none.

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
    *wall = {cast.hitPoint, cast.hitNormal, std::sqrt(cast.hitSquaredDistance)};
    return std::abs(cast.hitNormal.z) < STEEPEST;
}

/// The crosshair points at a wall, and there is a mark on it: so far it is to the cover.
void PLAYER::UpdateCoverSpot()
{
    constexpr float REACH = 6.5f, KNEE = 0.5f, OFF_WALL = 0.02f, GROWTH = 3, MOST = 6;
    const VEC3 position = GetPosition();
    const VEC3 from = {position.x, position.y, position.z - m_anim.GetHipHeight() + KNEE};
    VEC3 way = m_aim.point - from;
    VEC3_normalise(&way, &way);
    way.z = 0;
    WALL wall;
    m_cover.isSpotVisible = !m_water.isWading && CastCoverProbe(from, way, REACH, &wall);
    if (!m_cover.isSpotVisible) {
        m_cover.spotFade = 0;
        return;
    }
    m_cover.spot = wall.point + wall.normal * OFF_WALL;
    m_cover.spotNormal = wall.normal;
    m_cover.spotFade = std::min(m_cover.spotFade + GROWTH * m_frameTime, MOST);
    DrawCoverSpot();
}

void PLAYER::DrawCoverSpot()
{
    constexpr float SIZE = 0.5f, LIFT = 0.25f;
    constexpr VEC4 COLOUR = {0.9f, 0.53f, 0.09f, 0.5f};
    const float share = std::min(m_cover.spotFade, 1.0f);
    m_cover.decal.Init(nullptr, m_cover.spotTexture,
                       {m_cover.spot + VEC3{0, 0, (1 - share) * LIFT}, m_cover.spotNormal, SIZE * share});
    m_cover.decal.Draw(nullptr, COLOUR);
}

/// Whether the wall goes on where he leans, or where he wants to go. Keeps him at his distance from it.
PLAYER::WALL_TEST PLAYER::ProbeCoverWall(int32_t side, bool isSettling)
{
    constexpr float KNEE = 0.3f, REACH = 1.1f, AHEAD = 0.48f, ASIDE = 0.6f;
    const VEC3 into = -ANGLE_getFacing(m_cover.heading), right = {into.y, -into.x, 0}, sideways = side ? right : -right;
    VEC3 foot = GetPosition();
    foot.z -= m_anim.GetHipHeight();
    const VEC3 ahead = foot + sideways * AHEAD, knee = {0, 0, KNEE}, top = {0, 0, m_cover.height};
    WALL low, high, beside;
    const bool isLow = CastCoverProbe(ahead + knee, into, REACH, &low), isHigh = CastCoverProbe(ahead + top, into, REACH, &high);
    VoteCoverHeight(isLow, isHigh, isSettling);
    if (CastCoverProbe(foot + knee, sideways, ASIDE, &beside))
        return WALL_BLOCKED;
    if (!isLow && !isHigh)
        return NO_WALL;
    AlignToCover(isLow ? low : high);
    return WALL_FOUND;
}

void PLAYER::VoteCoverHeight(bool isLow, bool isHigh, bool isSettling)
{
    constexpr float LOWEST = 0.75f, HIGHEST = 1.75f, RISE = 0.72f, FALL = 0.96f, SETTLING = 4.8f;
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
    cover.height = std::clamp(cover.height, LOWEST, HIGHEST);
    cover.weight = std::clamp((cover.height - LOWEST - 0.25f) * 1.5f, 0.0f, 1.0f);
    m_anim.overlayWeight = cover.weight;
}

void PLAYER::AlignToCover(const WALL& wall)
{
    constexpr float DISTANCE = 0.4f, TOLERANCE = 0.02f, TURN = 180;
    const float wanted = ANGLE_headingFromVector(-wall.normal.x, -wall.normal.y);
    m_cover.heading = ANGLE_turnTowards(ANGLE_WAY::SHORTER, m_cover.heading, wanted, TURN);
    SetHeading(m_cover.heading);
    const float missing = wall.distance - DISTANCE;
    if (std::abs(missing) > TOLERANCE)
        m_anim.SetPosition(GetPosition() - ANGLE_getFacing(m_cover.heading) * (missing * std::min(25 * m_frameTime, 1.0f)));
}

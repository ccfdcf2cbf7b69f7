// The way to the wall: a run, a few steps, or only the turn. The program moves him, the clips turn his body.
#include <algorithm>

#include "animation/database.h"
#include "player/player.h"

void PLAYER::StartApproach()
{
    constexpr float STAND = 0.4f, NEAR = 0.65f, STEPS = 3.5f, RATE = 30, QUICK = 0.2f;
    constexpr int32_t RUN = 45, STEP = 49, ARRIVE = 51, ARRIVE_LOW = 52;
    const VEC3 position = GetPosition();
    VEC3 way = m_cover.spot - position;
    way.z = 0;
    const float distance = VEC3_normalise(&way, &way);
    m_cover.way = way;
    m_cover.distance = std::max(distance - STAND, 0.0f);
    m_cover.heading = ANGLE_headingFromVector(-m_cover.spotNormal.x, -m_cover.spotNormal.y);

    const bool runs = distance > STEPS, turns = distance <= NEAR;
    const int32_t clip = runs ? RUN : !turns ? STEP : m_movement.isCrouched ? ARRIVE_LOW : ARRIVE;
    const float seconds = std::max(ANIM_DB_getLength(GetCoverClip(clip)) - 1, 1.0f) / RATE;
    m_cover.state = runs ? COVER_RUN_IN : turns ? COVER_ARRIVE : COVER_TURN_IN;
    m_cover.speed = runs ? m_cover.distance * 0.95f / seconds : m_cover.distance * 2 / seconds;
    m_cover.deceleration = runs ? 0 : m_cover.speed / seconds;
    if (runs)
        TurnOnTheWay(ANGLE_headingFromVector(-way.x, -way.y), QUICK);  // he looks where he goes
    else
        TurnOnTheWay(m_cover.heading + 180, seconds);
    m_anim.Play(GetCoverClip(clip), {.flags = ANIM_PLAY_RESTART, .blendSeconds = 0.1f});
}

/// A little faster than need be, so that he surely faces the wall when his clip ends.
void PLAYER::TurnOnTheWay(float heading, float seconds)
{
    constexpr float SHARE = 0.9f;
    m_cover.turnTarget = ANGLE_wrap(heading);
    m_cover.turnRate = ANGLE_difference(GetHeading(), m_cover.turnTarget) / (seconds * SHARE);
}

void PLAYER::UpdateApproach(float seconds)
{
    constexpr int32_t TURN_IN = 46;
    constexpr float RATE = 30;
    const float step = std::min(m_cover.speed * seconds, m_cover.distance);
    m_anim.SetPosition(GetPosition() + m_cover.way * step);
    SetHeading(ANGLE_turnTowards(ANGLE_WAY::SHORTER, GetHeading(), m_cover.turnTarget, m_cover.turnRate));
    m_cover.distance -= step;
    m_cover.speed = std::max(m_cover.speed - m_cover.deceleration * seconds, 0.0f);
    if (m_anim.base.IsWaiting() || !m_anim.IsFinished())
        return;
    if (m_cover.state != COVER_RUN_IN)
        return ArriveInCover();
    const float turn = std::max(ANIM_DB_getLength(GetCoverClip(TURN_IN)) - 1, 1.0f) / RATE;
    m_cover.state = COVER_TURN_IN;
    m_cover.speed = m_cover.distance * 2 / turn;
    m_cover.deceleration = m_cover.speed / turn;
    TurnOnTheWay(m_cover.heading + 180, turn);
    m_anim.Play(GetCoverClip(TURN_IN), {.flags = ANIM_PLAY_RESTART, .blendSeconds = 0.05f});
}

/// His clip has turned him round: from now on his heading says so, too.
void PLAYER::ArriveInCover()
{
    constexpr COVER_CLIPS SETTLE = {154, 154};
    constexpr float SECONDS = 0.2f;
    SetHeading(m_cover.heading);
    m_cover.settleTimer = SECONDS;
    StartCoverState(COVER_SETTLE, SETTLE, 0);
}

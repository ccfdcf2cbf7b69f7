// The way to the wall: a run, a few steps, or only the turn. The program moves him, the clips turn his body.
#include <algorithm>

#include "animation/database.h"
#include "player/player.h"

namespace {

constexpr float STAND = 0.4f, TURNS_FROM = 0.65f, QUICK = 0.2f, RATE = 30;

/// By the shorter way round: to the right, and to the left.
constexpr int32_t RUN[] = {45, 47}, TURN[] = {46, 48}, STEP[] = {49, 50}, ARRIVE = 51, ARRIVE_LOW = 52;

}  // namespace

void PLAYER::StartApproach()
{
    constexpr float STEPS_FROM = 1.75f, RUNS_FROM = 3.5f, RUNNING = 2, FAR = 2.6f, FASTEST = 1.5f;
    const VEC3 position = GetPosition();
    VEC3 way = m_cover.spot - position;
    way.z = 0;
    const float distance = VEC3_normalise(&way, &way);
    m_cover.way = way;
    m_cover.nearest = distance;
    m_cover.secondsStuck = 0;
    m_cover.pushed = GetStickWay();
    m_cover.heading = ANGLE_headingFromVector(-m_cover.spotNormal.x, -m_cover.spotNormal.y);
    m_cover.turnsRight = ANGLE_wrap(m_cover.heading - GetHeading()) < 180;
    m_cover.arrivesLow = false;
    MeasureCover();

    if (distance <= TURNS_FROM)
        return Arrive();
    const bool staysLow = m_movement.isCrouched && distance <= RUNS_FROM;
    if (distance > STEPS_FROM && distance <= RUNS_FROM && !staysLow)
        return ApproachBy(COVER_TURN_IN, STEP[!m_cover.turnsRight], std::clamp(FAR / (distance - STAND), 1.0f, FASTEST));
    if (distance > RUNS_FROM) {
        ApproachBy(COVER_RUN_IN, RUN[!m_cover.turnsRight]);
    } else {
        m_cover.state = COVER_WALK_IN;
        if (staysLow || VEC3_length(&m_velocity) < RUNNING)  // or he runs on
            m_anim.Play(m_anims.slots[PLAYER_ANIM_WALK], {.flags = ANIM_PLAY_RESTART, .blendSeconds = 0.1f});
    }
    TurnOnTheWay(ANGLE_headingFromVector(-way.x, -way.y), QUICK);  // he looks where he goes
}

/// He is there when the clip is over.
void PLAYER::ApproachBy(int32_t state, int32_t clip, float speed)
{
    const float seconds = std::max(ANIM_DB_getLength(GetCoverClip(clip)) - 1, 1.0f) / (RATE * speed);
    m_cover.state = state;
    m_cover.hurry = speed;
    m_cover.secondsLeft = seconds;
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

/// Something holds him up, or he wants to go elsewhere. While it is still far, he may also want to fight.
bool PLAYER::GivesUpCover(float left, float seconds)
{
    constexpr float STEP = 0.02f, PATIENCE = 0.35f, FAR = 3, ELSEWHERE = 0.5f, BACK = -0.3f;
    const bool isFar = left > FAR, comesNearer = left < m_cover.nearest - STEP || left <= TURNS_FROM;
    m_cover.nearest = comesNearer ? left : m_cover.nearest;
    m_cover.secondsStuck = comesNearer ? 0 : m_cover.secondsStuck + seconds;
    const VEC3 push = GetStickWay();
    const bool goesElsewhere = VEC3_lengthSq(&push) > 0 && dot(push, m_cover.pushed) < ELSEWHERE &&
                               dot(push, m_cover.way) < (isFar ? ELSEWHERE : BACK);
    const bool fights = m_buttons.IsDown(CONTROL_ACTION::ZOOM) ||
                        CONTROL_readAction(CONTROL_getCurrent(), CONTROL_ACTION::ATTACK, CONTROL_PRESSED) != 0;
    return m_cover.secondsStuck > PATIENCE || goesElsewhere || (isFar && fights);
}

void PLAYER::UpdateApproach(float seconds)
{
    constexpr float LAST_STEPS = 0.3f, SHORTEST = 0.1f, HURRY = 2.2f, CROUCHED_HURRY = 2.5f, TOO_FAR = 0.8f;
    const bool isRunning = m_cover.state == COVER_RUN_IN, isWalking = m_cover.state == COVER_WALK_IN;
    const float left = dot(m_cover.spot - GetPosition(), m_cover.way), distance = std::max(left - STAND, 0.0f);
    if (GivesUpCover(left, seconds))
        return LeaveCover();
    const bool isStarting = m_anim.base.GetNext() >= 0 && !m_anim.base.IsAbsolute();  // then the clip's own steps move him
    // At an even pace, or slower and slower.
    const float pace = (isRunning ? std::max(distance - LAST_STEPS, 0.0f) : 2 * distance) / std::max(m_cover.secondsLeft, SHORTEST);
    if (!isWalking && !isStarting)
        m_anim.SetPosition(GetPosition() + m_cover.way * (pace * seconds));
    SetHeading(ANGLE_turnTowards(ANGLE_WAY::SHORTER, GetHeading(), m_cover.turnTarget, m_cover.turnRate));
    m_cover.secondsLeft -= seconds;
    if (m_cover.hurry != 1)
        m_anim.SetSpeed(m_cover.hurry);
    if (isWalking) {
        if (m_anim.IsPlayingAnim(m_anims.slots[PLAYER_ANIM_WALK]))
            m_anim.SetSpeed(m_movement.isCrouched ? CROUCHED_HURRY : HURRY);
        if (left <= TURNS_FROM)
            Arrive();
    } else if (!m_anim.base.IsWaiting() && m_anim.IsFinished()) {
        if (isRunning)
            ApproachBy(COVER_TURN_IN, TURN[!m_cover.turnsRight]);
        else if (left > TOO_FAR)
            LeaveCover();
        else
            SettleAtWall();
    }
}

/// He only turns round any more, and sinks behind a low wall.
void PLAYER::Arrive()
{
    constexpr float LOW = 0.5f;
    m_cover.arrivesLow = m_movement.isCrouched || m_cover.weight < LOW;
    ApproachBy(COVER_ARRIVE, m_cover.arrivesLow ? ARRIVE_LOW : ARRIVE);
}

/// His clip has turned him round: from now on his heading says so, too.
void PLAYER::SettleAtWall()
{
    constexpr COVER_CLIPS SETTLE = {154, 154}, LOW = {82, 81};
    constexpr float SECONDS = 0.2f;
    SetHeading(m_cover.heading);
    m_cover.settleTimer = m_cover.weight < 1 ? 0 : SECONDS;
    m_cover.side = 0;
    StartCoverState(COVER_SETTLE, m_cover.arrivesLow ? LOW : SETTLE, 0);
}

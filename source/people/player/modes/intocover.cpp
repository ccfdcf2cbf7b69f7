// The way to the wall: a run, a few steps, or only the turn. The program moves the player, the clips turn his body.
#include <algorithm>
#include <cmath>

#include "player/modes/cover_local.h"
#include "world/heading.h"

static constexpr float FRAMES_A_SECOND = 30;

bool PLAYER_COVER::Enter(const VEC3& aim, int32_t walkClip, bool isCrouched)
{
    constexpr float HEIGHT = 0.5f, TURNS_FROM = 0.65f, STEPS_FROM = 1.75f, RUNS_FROM = 3.5f;
    constexpr float STEP_SHARE = 0.66f, RUN_SHARE = 0.95f, LAST_SHARE = 0.05f, LOWEST = 0.75f;
    const VEC3 from = GetFoot(HEIGHT);
    VEC3 way = aim - from;
    way.z = 0;
    VEC3_normalise(&way, &way);
    WALL wall;
    if (!CastCoverProbe(from, way, COVER_REACH, &wall) || COVER_isTooSteep(wall.normal))
        return false;
    m_way = way;
    m_heading = ANGLE_headingFromVector(-wall.normal.x, -wall.normal.y);
    m_figure.angles.z = ANGLE_headingFromVector(-way.x, -way.y);
    m_turnsRight = ANGLE_wrap(m_heading - m_figure.angles.z) < 180;
    m_arrivesLow = isCrouched;
    m_height = LOWEST;
    m_weight = m_bodyTurn = m_stretch = m_speed = 0;
    m_blocked = 0;
    m_stepped = {};

    const float distance = wall.distance;
    const COVER_SET& clips = GetClips();
    if (distance < TURNS_FROM) {
        Arrive();
    } else if (distance < STEPS_FROM) {
        m_state = COVER_WALK_IN;
        m_left = distance - TURNS_FROM;
        m_figure.Play(walkClip, {.flags = ANIM_PLAY_RESTART, .blendSeconds = 0.1f});
    } else if (distance <= RUNS_FROM) {
        const uint16_t clip = clips.stepIn[!m_turnsRight];
        m_state = COVER_TURN_IN;
        PlayOnce(clip);
        Brake(distance, STEP_SHARE * COVER_getLength(clip));
        TurnOnTheWay(COVER_getLength(clip));
    } else {
        const uint16_t clip = clips.run[!m_turnsRight];
        m_state = COVER_RUN_IN;
        PlayOnce(clip);
        m_speed = FRAMES_A_SECOND / COVER_getLength(clip) * distance * RUN_SHARE;
        m_runIn = distance * LAST_SHARE;
    }
    return true;
}

void PLAYER_COVER::PlayOnce(int32_t clip)
{
    m_figure.Play(clip, {.flags = ANIM_PLAY_RESTART, .blendSeconds = 0.0001f});
}

/// He glides the last of the way, slower and slower.
void PLAYER_COVER::Brake(float distance, float frames)
{
    m_slideFrames = frames;
    m_speed = FRAMES_A_SECOND / frames * distance * 2;
    m_braking = FRAMES_A_SECOND / frames * m_speed;
}

/// He turns a little faster than need be, so that he surely faces the wall when his clip ends.
void PLAYER_COVER::TurnOnTheWay(float frames)
{
    constexpr float SHARE = 0.9f;
    m_turnRate = ANGLE_difference(m_figure.angles.z, ANGLE_wrap(m_heading + 180)) / (frames * SHARE / FRAMES_A_SECOND);
}

void PLAYER_COVER::UpdateApproach()
{
    constexpr float TURN_SHARE = 0.6f;
    const auto go = [this] { m_figure.SetPosition(m_figure.GetPosition() + m_way * (m_speed * m_seconds)); };
    switch (m_state) {
    case COVER_WALK_IN: {
        // What his legs do counts, or who is held up would never arrive.
        const VEC3& step = m_figure.GetRootStep();
        m_left -= std::hypot(step.x, step.y);
        if (m_left <= 0)
            Arrive();
        return;
    }
    case COVER_RUN_IN:
        if (!IsDone())
            return go();
        PlayOnce(GetClips().turnIn[!m_turnsRight]);
        Brake(m_runIn, TURN_SHARE * COVER_getLength(GetClips().turnIn[0]));
        TurnOnTheWay(COVER_getLength(GetClips().turnIn[0]));
        m_state = COVER_TURN_IN;
        return;
    case COVER_TURN_IN:
        if (WALL wall; ProbeCoverWall(MIDDLE, false, &wall) == FOUND)
            AlignToCover(wall);
        m_figure.angles.z = ANGLE_turnTowards(ANGLE_WAY::SHORTER, m_figure.angles.z, ANGLE_wrap(m_heading + 180), m_turnRate);
        if (m_figure.GetFrame() < m_slideFrames) {
            go();
            m_speed = std::max(m_speed - m_braking * m_seconds, 0.0f);
        }
        if (IsDone())
            Settle(GetClips().settle);
        return;
    case COVER_ARRIVE_TURN:
        if (IsDone())
            Settle(GetClips().arrived);
        return;
    default: return;
    }
}

/// The wall is within his reach: he only turns his back to it.
void PLAYER_COVER::Arrive()
{
    m_state = COVER_ARRIVE_TURN;
    m_figure.angles.z = ANGLE_wrap(m_heading + 180);
    PlayOnce(m_arrivesLow ? GetClips().arriveLow : GetClips().arrive);
}

/// His clip has turned him round: from now on his heading says so, too.
void PLAYER_COVER::Settle(const COVER_CLIPS& clips)
{
    constexpr float SECONDS = 0.2f;
    m_figure.angles.z = m_heading;
    m_settleTimer = SECONDS;
    m_side = LEFT;
    Start(COVER_SETTLE, clips, 0);
}

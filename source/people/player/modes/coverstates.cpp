// What the player does at the wall. Each motion comes for a high wall and for a low one; the wall's height mixes the two.
#include <algorithm>
#include <cmath>
#include <iterator>
#include <utility>

#include "player/eye.h"
#include "player/modes/cover_local.h"
#include "world/heading.h"

namespace {

constexpr float PUSHED = 0.5f, LET_GO = 0.2f, PUSHED_AT_EDGE = 0.8f, QUICK = 0.0666667f, BLEND = 0.1f;

/// How far to the right he looks, seen from the wall's normal.
float getAside(float heading, float coverHeading)
{
    return std::remainder(heading - coverHeading - 180, 360.0f);
}

}  // namespace

// ---- What others ask ------------------------------------------------------------------------------------------------

bool PLAYER_COVER::IsHiding() const
{
    constexpr int32_t OPEN[] = {COVER_ARRIVE_TURN, COVER_SETTLE,     COVER_AIM,              COVER_AIM_RETURN,
                                COVER_LEAN_LEFT,   COVER_LEAN_RIGHT, COVER_LEAN_LEFT_RETURN, COVER_LEAN_RIGHT_RETURN};
    return std::ranges::find(OPEN, m_state) == std::end(OPEN);
}

bool PLAYER_COVER::MayLeave() const
{
    return m_state >= COVER_IDLE && m_state != COVER_AIM_RETURN && m_state != COVER_TURN_LEFT && m_state != COVER_TURN_RIGHT;
}

bool PLAYER_COVER::IsOut() const
{
    const bool hasBegun = m_figure.base.GetNext() < 0 && !m_figure.base.IsWaiting();
    const bool wasOut = m_outFrame == 0;  // between two such clips his gun stays up
    return m_bodyTurn != 0 && (wasOut || (hasBegun && m_figure.GetFrame() >= m_outFrame));
}

bool PLAYER_COVER::IsExposed() const
{
    return m_state >= COVER_IDLE && m_state != COVER_LEAVE && m_settleTimer == 0;
}

float PLAYER_COVER::GetViewSide() const
{
    constexpr float PAST_EDGE = 1.5f;
    const bool isAtEdge = m_state == COVER_EDGE_LEFT || m_state == COVER_EDGE_RIGHT, leans = m_state == COVER_LEAN_LEFT || m_state == COVER_LEAN_RIGHT;
    if (!isAtEdge && !leans && m_state != COVER_LEAN_LEFT_RETURN && m_state != COVER_LEAN_RIGHT_RETURN)
        return PLAYER_EYE::BESIDE_HIM;
    const float side = leans ? -PLAYER_EYE::BESIDE_HIM : PAST_EDGE;
    return m_side == LEFT ? side : -side;
}

// ---- Clips ----------------------------------------------------------------------------------------------------------

const COVER_SET& PLAYER_COVER::GetClips() const
{
    return COVER_getClips(m_set);
}

void PLAYER_COVER::Play(const COVER_CLIPS& clips, float blendSeconds)
{
    m_figure.PlayWithOverlay(clips.high, clips.low, std::min(m_weight + m_stretch, 1.0f), false, {.blendSeconds = blendSeconds});
}

void PLAYER_COVER::Start(int32_t state, const COVER_CLIPS& clips, float blendSeconds)
{
    m_state = state;
    Play(clips, blendSeconds);
}

/// He may hold another weapon now. While he slides he doesn't miss a step; what is soon over goes on as it is.
void PLAYER_COVER::SetClips(int32_t set)
{
    if (set == m_set)
        return;
    const COVER_SET &before = GetClips(), &now = COVER_getClips(set);
    m_set = set;
    if (IsOnHisWay() || m_state == COVER_LEAVE)
        return;
    const auto isPlaying = [this](const COVER_CLIPS& clips) { return m_figure.IsPlayingAnim(clips.high); };
    for (const int32_t side : {LEFT, RIGHT}) {
        if (isPlaying(before.move[side]))
            m_figure.SwitchKeepingFrames(now.move[side].high, now.move[side].low, BLEND);
        else if (isPlaying(before.idle[side]))
            Play(now.idle[side], BLEND);
        else if (isPlaying(before.edge[side]))
            Play(now.edge[side], BLEND);
    }
    if (isPlaying(before.settle))
        Play(now.settle, BLEND);
}

// ---- Each frame -----------------------------------------------------------------------------------------------------

bool PLAYER_COVER::Update(const WISH& wish, float seconds)
{
    constexpr float STRETCH = 0.35f, SHARE_A_SECOND = 2, MARK_PACE = 4;
    m_seconds = seconds;
    m_spot.seconds += m_spot.seconds > 0 ? MARK_PACE * seconds : 0;
    DrawSpot();
    if (IsOnHisWay()) {
        UpdateApproach();
        return true;
    }
    m_stretch = std::clamp(m_stretch + (m_state == COVER_AIM ? SHARE_A_SECOND : -SHARE_A_SECOND) * seconds, 0.0f, STRETCH);
    m_figure.overlayWeight = std::min(m_weight + m_stretch, 1.0f);
    return RunState(wish);
}

void PLAYER_COVER::Leave()
{
    m_state = COVER_LEAVE;
    // Who aims over the wall looks at it, and goes on doing so.
    m_figure.angles.z = ANGLE_wrap(m_figure.angles.z + std::exchange(m_bodyTurn, 0.0f));
    // Behind a low wall he is seen in the overlay, and rises from there.
    if (const ANIM_LAYER& low = m_figure.overlays[0]; m_figure.flags & ANIM_HOLDS_OVERLAY && m_figure.overlayWeight < 0.5f) {
        m_figure.base.Play(low.GetCurrent(), {.flags = ANIM_PLAY_RESTART, .startFrame = low.GetFrame()});
        m_figure.base.StartFirst();
    }
    for (const int32_t layer : {0, 1})
        m_figure.StopOverlay(layer);
    m_figure.ReleaseOverlayHold();
}

bool PLAYER_COVER::RunState(const WISH& wish)
{
    switch (m_state) {
    case COVER_SETTLE: return SettleDown(wish);
    case COVER_IDLE: return Rest(wish);
    case COVER_MOVE_LEFT:
    case COVER_MOVE_RIGHT: return Move(wish);
    case COVER_EDGE_LEFT:
    case COVER_EDGE_RIGHT: WaitAtEdge(wish); break;
    case COVER_AIM: AimOver(wish); break;
    case COVER_LEAN_LEFT:
    case COVER_LEAN_RIGHT: AimPast(wish); break;
    case COVER_AIM_RETURN:
        Return();
        if (IsDone())
            Start(COVER_IDLE, GetClips().idle[m_side], 0);
        break;
    case COVER_TURN_LEFT:
    case COVER_TURN_RIGHT:
        if (WALL wall; ProbeCoverWall(m_side, true, &wall) == FOUND)
            AlignToCover(wall);
        if (IsDone())
            Start(COVER_IDLE, GetClips().idle[m_side], 0);
        break;
    case COVER_LEAN_LEFT_RETURN:
    case COVER_LEAN_RIGHT_RETURN:
        StepTo({});
        if (!IsDone())
            break;
        if (IsWallAt(m_side, 0.63f))
            Start(COVER_IDLE, GetClips().idle[m_side], QUICK);
        else
            Start(COVER_EDGE_LEFT + m_side, GetClips().edge[m_side], QUICK);
        break;
    default: break;
    }
    return true;
}

/// Moves him out and back again, beside what his clip does.
void PLAYER_COVER::StepTo(const VEC3& target)
{
    constexpr float METRES_A_SECOND = 3;
    VEC3 way = target - m_stepped;
    const float distance = VEC3_normalise(&way, &way);
    way = way * std::min(distance, METRES_A_SECOND * m_seconds);
    m_stepped += way;
    m_figure.SetPosition(m_figure.GetPosition() + way);
}

/// Brings him to where he stood before he came out: a clip that was cut short has carried him elsewhere.
void PLAYER_COVER::Return()
{
    constexpr float METRES_A_SECOND = 1;
    VEC3 way = m_saved - m_figure.GetPosition();
    way.z = 0;
    const float distance = VEC3_normalise(&way, &way);
    m_figure.SetPosition(m_figure.GetPosition() + way * std::min(distance, METRES_A_SECOND * m_seconds));
}

/// He has just come: he finds out how high the wall is, and waits, low, until he is told what to do.
bool PLAYER_COVER::SettleDown(const WISH& wish)
{
    constexpr float OUT = 0.65f, STARTING = 0.1333f;
    m_settleTimer = std::max(m_settleTimer - m_seconds, 0.0f);
    if (WALL wall; ProbeCoverWall(m_side, true, &wall) == FOUND) {
        if (COVER_isTooSteep(wall.normal))
            return false;
        TurnTo(wall);
        AlignToCover(wall);
    }
    if (wish.wantsToAim) {
        m_side = getAside(wish.aimHeading, m_heading) > 0 ? RIGHT : LEFT;
        ComeOut(GetClips().riseAtOnce[m_side], OUT, BLEND);
    } else if (std::abs(wish.stick) > PUSHED) {
        m_side = wish.stick > 0 ? RIGHT : LEFT;
        Slide(false, STARTING);
    }
    return true;
}

bool PLAYER_COVER::Rest(const WISH& wish)
{
    constexpr float OUT = 0.5f;
    if (wish.wantsToAim) {
        ComeOut(GetClips().rise[m_side], OUT);
        return true;
    }
    WALL wall;
    const WALL_TEST found = ProbeCoverWall(m_side, false, &wall);
    if (found == FOUND) {
        if (COVER_isTooSteep(wall.normal))
            return false;
        AlignToCover(wall);
    }
    if (std::abs(wish.stick) <= PUSHED || !wish.areArmsFree)
        return true;
    const int32_t side = wish.stick > 0 ? RIGHT : LEFT;
    if (side != m_side) {
        m_side = side;
        Start(side == RIGHT ? COVER_TURN_RIGHT : COVER_TURN_LEFT, GetClips().face[side], 0);
    } else if (found != BLOCKED) {
        Slide(false);
    }
    return true;
}

/// Towards his side. Who aims shows himself to whoever is behind the wall.
void PLAYER_COVER::Slide(bool aims, float blendSeconds)
{
    m_bodyTurn = aims ? 180 : 0;
    m_outFrame = 0;
    Start(COVER_MOVE_LEFT + m_side, (aims ? GetClips().aimMove : GetClips().move)[m_side], blendSeconds);
}

/// To the end of the wall, or until something stands in his way.
bool PLAYER_COVER::Move(const WISH& wish)
{
    constexpr int32_t PATIENCE = 3;
    constexpr float CORNER = 30;
    const bool isAiming = m_bodyTurn != 0;
    const auto rest = [&] {
        if (isAiming)
            ComeOut(GetClips().aim, 0, BLEND);
        else
            Start(COVER_IDLE, GetClips().idle[m_side], BLEND);
        return true;
    };
    WALL wall;
    const WALL_TEST found = ProbeCoverWall(m_side, true, &wall);
    if (found == BLOCKED)
        return ++m_blocked < PATIENCE && rest();
    if (found == NO_WALL && !isAiming) {
        m_saved = m_figure.GetPosition();
        Start(COVER_EDGE_LEFT + m_side, GetClips().edge[m_side], QUICK);
        return true;
    }
    if (found == NO_WALL)
        return rest();
    m_blocked = 0;
    AlignToCover(wall);
    if (ANGLE_difference(ANGLE_headingFromVector(-wall.normal.x, -wall.normal.y), m_heading) > CORNER)
        return rest();
    TurnTo(wall);
    const float push = m_side == RIGHT ? wish.stick : -wish.stick;
    if (push < LET_GO)
        return rest();
    if (wish.wantsToAim != isAiming)
        Slide(wish.wantsToAim);
    return true;
}

void PLAYER_COVER::WaitAtEdge(const WISH& wish)
{
    Return();
    if (wish.wantsToAim) {
        HasEdge(m_side);
        return LeanOut(m_side);
    }
    const float away = m_side == RIGHT ? -wish.stick : wish.stick;
    if (away <= PUSHED_AT_EDGE || !wish.areArmsFree)
        return;
    m_side = m_side == RIGHT ? LEFT : RIGHT;
    Start(m_side == RIGHT ? COVER_TURN_RIGHT : COVER_TURN_LEFT, GetClips().face[m_side], 0);
}

// ---- Out ------------------------------------------------------------------------------------------------------------

/// He aims over the wall; or past its end, where that is near and he can't see over it. From a share of the clip on he may fire.
void PLAYER_COVER::ComeOut(const COVER_CLIPS& clips, float share, float blendSeconds)
{
    if (m_weight == 1)
        for (const int32_t side : {m_side, m_side == RIGHT ? +LEFT : +RIGHT})
            if (HasEdge(side))
                return LeanOut(side);
    m_saved = m_figure.GetPosition();
    m_bodyTurn = 180;
    m_outFrame = share * COVER_getLength(clips.high);
    Start(COVER_AIM, clips, blendSeconds);
}

void PLAYER_COVER::LeanOut(int32_t side)
{
    constexpr float OUT = 0.45f;
    m_side = side;
    m_saved = m_figure.GetPosition();
    m_bodyTurn = 180;
    m_outFrame = OUT * COVER_getLength(GetClips().lean[side].high);
    Start(COVER_LEAN_LEFT + side, GetClips().lean[side], 0);
}

void PLAYER_COVER::AimOver(const WISH& wish)
{
    if (!wish.wantsToAim) {
        m_bodyTurn = 0;
        return Start(COVER_AIM_RETURN, GetClips().drop[m_side], 0);
    }
    WALL wall;
    const int32_t side = wish.stick > 0 ? RIGHT : LEFT;
    if (std::abs(wish.stick) <= PUSHED || ProbeCoverWall(side, false, &wall) != FOUND)
        return;
    m_side = side;
    Slide(true);
}

/// He steps out until nothing is before his gun.
void PLAYER_COVER::AimPast(const WISH& wish)
{
    constexpr float METRES_A_SECOND = 1, PAST_EDGE = 0.1f, FARTHEST = 0.6f;
    if (!wish.wantsToAim) {
        m_bodyTurn = 0;
        return Start(COVER_LEAN_LEFT_RETURN + m_side, GetClips().back[m_side], 0);
    }
    if (IsDone() && (IsWallAt(m_side, -PAST_EDGE) || (!wish.isMuzzleFree && IsWallAt(m_side, -FARTHEST))))
        m_step += GetAlong(m_side) * (METRES_A_SECOND * m_seconds);
    StepTo(m_step);
}

// What he does at the wall. Each motion comes for a high wall and for a low one; the wall's height mixes the two.
#include <algorithm>
#include <cmath>
#include <iterator>
#include <utility>

#include "player/eye.h"
#include "player/modes/cover_local.h"
#include "world/heading.h"

namespace {

// He sets off above PUSHED but goes on down to LET_GO, so a stick that trembles around one value
// doesn't make him start and stop by turns. At an edge it takes PUSHED_AT_EDGE to turn him round.
constexpr float PUSHED = 0.5f, LET_GO = 0.2f, PUSHED_AT_EDGE = 0.8f, QUICK = 0.0666667f, BLEND = 0.1f;

/// How far to the right of the wall that is.
float getAside(float heading, float coverHeading)
{
    // The cover heading points into the wall and the result lies within -180 to 180. With a cover
    // heading of 90, an aim of 80 gives -190, wrapped to 170: right. An aim of 100 gives -170:
    // left. Straight at the wall the sign flips.
    return std::remainder(heading - coverHeading - 180, 360.0f);
}

}  // namespace

// ---- What others ask ------------------------------------------------------------------------------------------------

bool PLAYER_COVER::IsHiding() const
{
    constexpr int32_t OPEN[] = {ARRIVE, SETTLE, AIM, AIM_RETURN, LEAN_LEFT, LEAN_RIGHT, BACK_LEFT, BACK_RIGHT};
    // Whatever is not listed counts as hiding, so a new state in which he shows himself must be
    // added to the list.
    return std::ranges::find(OPEN, m_state) == std::end(OPEN);
}

bool PLAYER_COVER::MayLeave() const
{
    // This leans on the order of the states: those before IDLE refuse, and a turn or a return from
    // aiming must first run out.
    return m_state >= IDLE && m_state != AIM_RETURN && m_state != TURN_LEFT && m_state != TURN_RIGHT;
}

bool PLAYER_COVER::IsOut() const
{
    const bool isHalfWay = m_figure.base.GetNext() < 0 && !m_figure.base.IsWaiting();
    // A body turn other than 0 means that he aims. An out frame of 0 lets him count as out from
    // the first frame of a clip.
    return m_bodyTurn != 0 && isHalfWay && m_figure.GetFrame() >= m_outFrame;
}

float PLAYER_COVER::GetViewSide() const
{
    constexpr float PAST_EDGE = 0.83f;
    const bool isAtEdge = m_state == EDGE_LEFT || m_state == EDGE_RIGHT, leans = m_state == LEAN_LEFT || m_state == LEAN_RIGHT;
    if (!isAtEdge && !leans && m_state != BACK_LEFT && m_state != BACK_RIGHT)
        return PLAYER_EYE::BESIDE_HIM;
    // Waiting at an edge and leaning past it put the eye on opposite sides; stepping back already
    // uses the side for waiting. The values are for the left and are mirrored for the right.
    const float side = leans ? -PLAYER_EYE::BESIDE_HIM : PAST_EDGE;
    return m_side == LEFT ? side : -side;
}

// ---- Clips ----------------------------------------------------------------------------------------------------------

const COVER_SET& PLAYER_COVER::GetClips() const
{
    // Sets count from 1, so m_set must name one before any clip is fetched.
    return COVER_SETS[m_set - 1];
}

void PLAYER_COVER::Play(const COVER_CLIPS& clips, float blendSeconds)
{
    // A weight of 1 stands for a high wall, less for a lower one. The stretch lifts him further
    // towards the high motion, and the sum is capped at 1.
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
    // The old clips must be taken before m_set changes, since GetClips reads it.
    const COVER_SET &before = GetClips(), &now = COVER_SETS[set - 1];
    m_set = set;
    // The new set is kept all the same, and the next clip to start comes from it.
    if (IsOnHisWay() || m_state == LEAVE)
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
    constexpr float STRETCH = 0.35f, RATE = 2, FADING = 4;
    m_seconds = seconds;
    // The time runs on only once it is above 0; at 0 it stands still.
    m_spot.seconds += m_spot.seconds > 0 ? FADING * seconds : 0;
    DrawSpot();
    if (IsOnHisWay()) {
        UpdateApproach();
        return true;
    }
    // Only aiming over the wall stretches him: at a rate of 2 the full 0.35 takes 0.175 seconds,
    // and it goes back as fast in the other states. The weight is set anew in each frame because
    // Play sets it only when a clip starts.
    m_stretch = std::clamp(m_stretch + (m_state == AIM ? RATE : -RATE) * seconds, 0.0f, STRETCH);
    m_figure.overlayWeight = std::min(m_weight + m_stretch, 1.0f);
    return RunState(wish);
}

void PLAYER_COVER::Leave()
{
    // The half turn of aiming becomes part of his real heading, and m_bodyTurn is emptied so that
    // it isn't counted twice.
    m_state = LEAVE;
    // Who aims over the wall looks at it, and goes on doing so.
    m_figure.angles.z = ANGLE_wrap(m_figure.angles.z + std::exchange(m_bodyTurn, 0.0f));
    for (const int32_t layer : {0, 1})
        m_figure.StopOverlay(layer);
    m_figure.ReleaseOverlayHold();
}

bool PLAYER_COVER::RunState(const WISH& wish)
{
    switch (m_state) {
    case SETTLE: return SettleDown(wish);
    case IDLE: return Rest(wish);
    case MOVE_LEFT:
    case MOVE_RIGHT: return Move(wish);
    case EDGE_LEFT:
    case EDGE_RIGHT: WaitAtEdge(wish); break;
    case AIM: AimOver(wish); break;
    case LEAN_LEFT:
    case LEAN_RIGHT: AimPast(wish); break;
    case AIM_RETURN:
        Return();
        if (IsDone())
            Start(IDLE, GetClips().idle[m_side], 0);
        break;
    case TURN_LEFT:
    case TURN_RIGHT:
        if (WALL wall; ProbeWall(m_side, true, &wall) == FOUND)
            Align(wall);
        if (IsDone())
            Start(IDLE, GetClips().idle[m_side], 0);
        break;
    case BACK_LEFT:
    case BACK_RIGHT:
        // An empty target takes back the whole side step made while leaning.
        StepTo({});
        if (!IsDone())
            break;
        // He may have leaned out from a little before the end, so it depends on the wall beside
        // him whether he rests or waits at the edge.
        if (IsWallAt(m_side, 0.63f))
            Start(IDLE, GetClips().idle[m_side], QUICK);
        else
            Start(EDGE_LEFT + m_side, GetClips().edge[m_side], QUICK);
        break;
    default: break;
    }
    return true;
}

/// Beside what his clip does: out, and back again.
void PLAYER_COVER::StepTo(const VEC3& target)
{
    constexpr float PACE = 3;
    // The target is an offset from where he would be without side steps. Only the difference is
    // added to his position, so what the clip itself moves is kept. In a frame of 0.1 seconds he
    // goes at most 0.3, and a rest of 0.2 is met exactly.
    VEC3 way = target - m_stepped;
    const float distance = VEC3_normalise(&way, &way);
    way = way * std::min(distance, PACE * m_seconds);
    m_stepped += way;
    m_figure.SetPosition(m_figure.GetPosition() + way);
}

/// To where he stood before he aimed.
void PLAYER_COVER::Return()
{
    constexpr float PACE = 1;
    VEC3 way = m_saved - m_figure.GetPosition();
    // His height is left alone.
    way.z = 0;
    const float distance = VEC3_normalise(&way, &way);
    m_figure.SetPosition(m_figure.GetPosition() + way * std::min(distance, PACE * m_seconds));
}

/// He has just come: he finds out how high the wall is, and sinks down behind a low one.
bool PLAYER_COVER::SettleDown(const WISH& wish)
{
    constexpr float OUT = 0.65f, SINKING = 0.25f;
    m_settleTimer = std::max(m_settleTimer - m_seconds, 0.0f);
    if (WALL wall; ProbeWall(m_side, true, &wall) == FOUND) {
        if (COVER_isTooSteep(wall.normal))
            return false;
        TurnTo(wall);
        Align(wall);
    }
    // Aiming goes before walking, and walking before sinking down.
    if (wish.wantsToAim) {
        m_side = getAside(wish.aimHeading, m_heading) > 0 ? RIGHT : LEFT;
        ComeOut(GetClips().riseAtOnce[m_side], OUT);
    } else if (std::abs(wish.stick) > PUSHED) {
        m_side = wish.stick > 0 ? RIGHT : LEFT;
        Start(MOVE_LEFT + m_side, GetClips().move[m_side], BLEND);
    } else if (m_settleTimer == 0 && m_weight < 1) {
        // At a weight of 1 there is nothing to sink behind, and he stays as he is until he aims or
        // walks.
        Start(IDLE, GetClips().idle[m_side], SINKING);
    }
    return true;
}

bool PLAYER_COVER::Rest(const WISH& wish)
{
    constexpr float OUT = 0.5f, STARTING = 0.0333f;
    if (wish.wantsToAim) {
        ComeOut(GetClips().rise[m_side], OUT);
        return true;
    }
    WALL wall;
    const WALL_TEST found = ProbeWall(m_side, false, &wall);
    if (found == FOUND) {
        if (COVER_isTooSteep(wall.normal))
            return false;
        Align(wall);
    }
    if (std::abs(wish.stick) <= PUSHED || !wish.areArmsFree)
        return true;
    const int32_t side = wish.stick > 0 ? RIGHT : LEFT;
    // Against his side he only turns, even if the way is blocked. If the stick is still held when
    // the turn is over, he sets off from IDLE. Where the wall ends he may start too: Move then
    // brings him to the edge.
    if (side != m_side) {
        m_side = side;
        Start(side == RIGHT ? TURN_RIGHT : TURN_LEFT, GetClips().face[side], 0);
    } else if (found != BLOCKED) {
        Start(MOVE_LEFT + side, GetClips().move[side], STARTING);
    }
    return true;
}

/// To the end of the wall, or until something stands in his way. He goes on aiming when he did.
bool PLAYER_COVER::Move(const WISH& wish)
{
    constexpr int32_t PATIENCE = 3;
    constexpr float CORNER = 30;
    const bool isAiming = m_bodyTurn != 0;
    const auto rest = [&] {
        if (isAiming)
            Start(AIM, GetClips().aim, BLEND);
        else
            Start(IDLE, GetClips().idle[m_side], BLEND);
        // Still aiming, he stays out while the clip changes. The place saved next is where Return
        // brings him, not where he first began to aim.
        m_outFrame = 0;
        m_saved = m_figure.GetPosition();
        return true;
    };
    WALL wall;
    const WALL_TEST found = ProbeWall(m_side, true, &wall);
    if (found == BLOCKED)
        return ++m_blocked < PATIENCE && rest();
    // Who aims while walking along a high wall leans out at its end without lowering his weapon.
    // At a low one he stops and aims on over it.
    if (found == NO_WALL && isAiming && m_weight == 1 && HasEdge(m_side)) {
        LeanOut(m_side);
        return true;
    }
    if (found == NO_WALL && !isAiming) {
        m_saved = m_figure.GetPosition();
        Start(EDGE_LEFT + m_side, GetClips().edge[m_side], QUICK);
        return true;
    }
    if (found == NO_WALL)
        return rest();
    m_blocked = 0;
    Align(wall);
    // This comes before TurnTo, which would otherwise take him round the corner. With a heading of
    // 90, a wall at 110 is followed as a bend, while one at 125 stops him.
    if (ANGLE_difference(ANGLE_headingFromVector(-wall.normal.x, -wall.normal.y), m_heading) > CORNER)
        return rest();
    TurnTo(wall);
    // Mirrored, so that above 0 is onward: going left, a stick of -0.6 gives 0.6. When he begins
    // or ceases to aim he also stops, and the state he rests in deals with it in the next frame.
    const float push = m_side == RIGHT ? wish.stick : -wish.stick;
    return push >= LET_GO && wish.wantsToAim == isAiming ? true : rest();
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
    Start(m_side == RIGHT ? TURN_RIGHT : TURN_LEFT, GetClips().face[m_side], 0);
}

// ---- Out ------------------------------------------------------------------------------------------------------------

/// Over the wall; or past its end, where that is near and he can't see over it. From a share of the clip on he sees past it.
void PLAYER_COVER::ComeOut(const COVER_CLIPS& clips, float share)
{
    // Saved before anything moves him, as Return needs it later.
    m_saved = m_figure.GetPosition();
    // His own side is tried first, then the other. If neither has an edge he comes out over the
    // wall even here.
    if (m_weight == 1)
        for (const int32_t side : {m_side, m_side == RIGHT ? +LEFT : +RIGHT})
            if (HasEdge(side))
                return LeanOut(side);
    m_bodyTurn = 180;
    // Counted in frames of the clip: a share of 0.65 of 40 frames makes him out from frame 26.
    m_outFrame = share * COVER_getLength(clips.high);
    Start(AIM, clips, 0);
}

void PLAYER_COVER::LeanOut(int32_t side)
{
    constexpr float OUT = 0.45f;
    // Set first, since the steps while leaning and the way back go by this side, which may not be
    // the one he faced.
    m_side = side;
    m_bodyTurn = 180;
    m_outFrame = OUT * COVER_getLength(GetClips().lean[side].high);
    Start(LEAN_LEFT + side, GetClips().lean[side], 0);
}

void PLAYER_COVER::AimOver(const WISH& wish)
{
    if (!wish.wantsToAim) {
        // From here on he no longer counts as out, though the clip that takes him down has only
        // begun.
        m_bodyTurn = 0;
        return Start(AIM_RETURN, GetClips().drop[m_side], 0);
    }
    WALL wall;
    const int32_t side = wish.stick > 0 ? RIGHT : LEFT;
    // Without free wall on that side he stays and goes on aiming.
    if (std::abs(wish.stick) <= PUSHED || ProbeWall(side, false, &wall) != FOUND)
        return;
    m_side = side;
    m_outFrame = 0;
    Start(MOVE_LEFT + m_side, GetClips().aimMove[m_side], BLEND);
}

/// He steps out until nothing is before his gun.
void PLAYER_COVER::AimPast(const WISH& wish)
{
    constexpr float PACE = 1, PAST_EDGE = 0.1f, FARTHEST = 0.6f;
    if (!wish.wantsToAim) {
        m_bodyTurn = 0;
        return Start(BACK_LEFT + m_side, GetClips().back[m_side], 0);
    }
    // Only when the lean is over does he step further: first until the wall just behind him is
    // passed, then while his muzzle is blocked, but no longer than there is wall within 0.6 behind
    // him. StepTo follows faster than m_step grows.
    if (IsDone() && (IsWallAt(m_side, -PAST_EDGE) || (!wish.isMuzzleFree && IsWallAt(m_side, -FARTHEST))))
        m_step += GetAlong(m_side) * (PACE * m_seconds);
    StepTo(m_step);
}

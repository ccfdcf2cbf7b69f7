// With his back to a wall: he slides along it, and rises or leans out to aim. Each motion comes for a high wall and for a
// low one; the wall's height mixes the two.
#include <algorithm>
#include <utility>

#include "cameras/camera.h"
#include "controls/control.h"
#include "player/player.h"

namespace {

/// Left and right.
constexpr COVER_CLIPS IDLE[] = {{82, 81}, {86, 85}}, MOVE[] = {{80, 79}, {84, 83}}, AIM_MOVE[] = {{76, 75}, {78, 77}},
                      FACE[] = {{88, 87}, {90, 89}}, EDGE[] = {{92, 91}, {94, 93}}, LEAN[] = {{96, 95}, {98, 97}},
                      BACK[] = {{100, 99}, {102, 101}}, RISE[] = {{71, 69}, {67, 65}}, DROP[] = {{72, 70}, {68, 66}},
                      RISE_AT_ONCE[] = {{63, 61}, {64, 62}};
constexpr COVER_CLIPS AIM = {74, 73};

constexpr float MOST_OF_IT = 0.95f;  ///< Of the way to what he aims at.
constexpr float PUSHED = 0.5f, LET_GO = 0.2f, PUSHED_AT_EDGE = 0.8f, QUICK = 0.0666667f;

bool isAtEdge(int32_t state)
{
    return state == COVER_EDGE_LEFT || state == COVER_EDGE_RIGHT;
}

}  // namespace

// ---- In and out -----------------------------------------------------------------------------------------------------

/// Where the mark is.
bool PLAYER::EnterCover()
{
    constexpr int32_t WHOLE_BODY = 34;
    if (m_mode == PLAYER_MODE::COVER || m_melee.state != PLAYER_MELEE::NONE || IsMovementLocked())
        return false;
    if (m_mode != PLAYER_MODE::STANDARD)
        UpdateCoverSpot(true);
    if (!std::exchange(m_cover.isSpotVisible, false))
        return false;
    ResetView();
    CancelThrow();
    m_action.kind = ACTION_NONE;
    m_action.holdSeconds = 0;
    m_action.ForgetShots();
    SetMode(PLAYER_MODE::COVER);
    m_anim.StopOverlay(1);
    m_anim.morphs[0].Start(MORPH_MAP_TABLE::Get(WHOLE_BODY), 0.001f);
    m_cover.height = 0.75f;
    m_cover.weight = 0;
    m_cover.votes = m_cover.blocked = 0;
    m_cover.bodyTurn = m_cover.stretch = 0;
    m_cover.stepped = {};
    m_idle.timer = 0;
    m_cover.hasRested = false;
    m_cover.secondsPulled = 0;
    SelectWeaponAnims();
    StartApproach();
    return true;
}

void PLAYER::LeaveCover()
{
    if (m_mode != PLAYER_MODE::COVER)
        return;
    m_mode = PLAYER_MODE::STANDARD;  // before others ask
    m_cover.state = COVER_LEAVE;
    ResetView();
    if (CAMERA* camera = CAMERAS::GetPlayerCamera())
        camera->EndCoverOrbit();
    // Who aims over the wall looks at it, and goes on doing so.
    SetHeading(GetHeading() + m_cover.bodyTurn);
    m_cover.bodyTurn = 0;
    for (const int32_t layer : {0, 1})
        m_anim.StopOverlay(layer);
    m_anim.ReleaseOverlayHold();
    if (CONTROL_isKeyboardPlay())  // on the pad he crouches until the next press, also when he did before he came
        m_movement.isCrouched = CONTROL_readAction(CONTROL_getCurrent(), CONTROL_ACTION::CROUCH, CONTROL_HELD) != 0;
    SetMode(PLAYER_MODE::STANDARD);
    SelectAnimations();
    PlayIdle(0.2f);
}

/// Those for long guns stand behind the others.
int32_t PLAYER::GetCoverClip(int32_t clip) const
{
    constexpr int32_t FIRST_AT_WALL = 61, SETTLE = 154;
    if (m_cover.set == 1)
        return clip;
    return clip + (clip < FIRST_AT_WALL ? 8 : clip < SETTLE ? 46 : 2);
}

void PLAYER::PlayCover(const COVER_CLIPS& clips, float blendSeconds, bool keep)
{
    m_anim.PlayWithOverlay(GetCoverClip(clips.high), GetCoverClip(clips.low), m_cover.weight, keep, {.blendSeconds = blendSeconds});
}

void PLAYER::StartCoverState(int32_t state, const COVER_CLIPS& clips, float blendSeconds)
{
    m_cover.state = state;
    PlayCover(clips, blendSeconds);
}

// ---- Each frame -----------------------------------------------------------------------------------------------------

/// He holds the stick straight away from the wall, or into it: he wants to go on. Who came running has to let it go first.
bool PLAYER::PullsAway()
{
    constexpr float STRAIGHT = 0.85f, PATIENCE = 0.3f;
    const VEC3 push = GetStickWay();
    m_cover.hasRested |= VEC3_lengthSq(&push) == 0;
    const bool slides = std::abs(ReadCoverStick()) > PUSHED;  // also while he looks along the wall
    const bool pulls = m_cover.hasRested && m_cover.bodyTurn == 0 && !slides &&
                       std::abs(dot(push, ANGLE_getFacing(m_cover.heading))) > STRAIGHT;
    m_cover.secondsPulled = pulls ? m_cover.secondsPulled + m_realTime : 0;
    return m_cover.secondsPulled > PATIENCE;
}

/// To the right of who looks at the wall. The free camera has it for itself.
float PLAYER::ReadCoverStick() const
{
    const CAMERA* const camera = CAMERAS::GetPlayerCamera();
    if (!camera || camera->GetControl() == CAMERA_CONTROL::FREE)
        return 0;
    return ReadStick().x;
}

void PLAYER::UpdateCover(float seconds)
{
    CAMERA* const camera = CAMERAS::GetPlayerCamera();
    const bool isOnHisWay = m_cover.state < COVER_IDLE;
    if (m_water.isWading || !camera)
        return LeaveCover();
    UpdateVelocity(seconds);
    constexpr int32_t OPEN[] = {COVER_ARRIVE, COVER_SETTLE, COVER_AIM, COVER_AIM_RETURN, COVER_LEAN_LEFT, COVER_LEAN_RIGHT,
                                COVER_BACK_LEFT, COVER_BACK_RIGHT};
    camera->SetCoverOrbit(std::ranges::find(OPEN, m_cover.state) == std::end(OPEN), seconds);
    if (TakePress(CONTROL_ACTION::COVER) && !isOnHisWay) {  // twice on his way does not mean to come out again
        constexpr float TURN_RATE = 720;  // to where he looks: else his face would fill the picture
        LeaveCover();
        m_turn = {.isActive = true, .target = ANGLE_wrap(camera->GetOrbit().azimuth * TO_DEGREES + 180), .speed = TURN_RATE};
        return;
    }
    if (WantsToStrike()) {
        LeaveCover();
        return StartMelee();
    }
    UpdatePickups();
    UpdateSlowMotionTrigger();
    if (isOnHisWay) {
        UpdateApproach(seconds);
    } else {
        UpdateThrow();
        UpdateWeaponSwitch();
        UpdateZoom();
        if (PullsAway())
            return LeaveCover();
        RunCoverState();
        if (m_mode != PLAYER_MODE::COVER)
            return;
        UpdateAim();
        UpdateReadyPose();
        CombatStep();
    }
    UpdateFigure();
    m_collider.revertsOnContact = !isOnHisWay && m_cover.bodyTurn == 0;  // at the wall he does not slide off what is beside him
    UpdateFloor(seconds);
    UpdateDoors(seconds);
}

bool PLAYER::WantsToAim() const
{
    return m_zoom.IsOn() || m_action.kind == ACTION_THROW ||
           (!m_action.IsReloading() && (m_action.holdSeconds > 0 || m_action.wantsShot || m_action.hasShot));
}

/// He sees over the wall or past it, and can be seen.
bool PLAYER::IsOutOfCover() const
{
    const bool isHalfWay = m_anim.base.GetNext() < 0 && !m_anim.base.IsWaiting();
    return m_cover.bodyTurn != 0 && isHalfWay && m_cover.state != COVER_AIM_RETURN && m_cover.state < COVER_BACK_LEFT &&
           m_anim.GetFrame() >= m_cover.exposedFrame;
}

/// How far the view is shifted to the left. At the end of a wall he looks past it before he leans out.
float PLAYER::GetViewSide() const
{
    constexpr float PAST_EDGE = 0.83f;
    const bool leans = m_cover.state == COVER_LEAN_LEFT || m_cover.state == COVER_LEAN_RIGHT;
    if (m_mode == PLAYER_MODE::MOUNTED)
        return 0;
    if (m_mode != PLAYER_MODE::COVER || (!leans && !isAtEdge(m_cover.state) && m_cover.state < COVER_BACK_LEFT))
        return PLAYER_EYE::BESIDE_HIM;
    const float side = leans ? -PLAYER_EYE::BESIDE_HIM : PAST_EDGE;
    return m_cover.side != 0 ? -side : side;
}

void PLAYER::RunCoverState()
{
    constexpr float STRETCH = 0.35f, RATE = 2;
    const bool isDone = !m_anim.base.IsWaiting() && m_anim.IsFinished(),
               isStretching = m_cover.bodyTurn != 0 && m_cover.state >= COVER_AIM && m_cover.state <= COVER_MOVE_RIGHT;
    m_cover.stretch = std::clamp(m_cover.stretch + (isStretching ? RATE : -RATE) * m_frameTime, 0.0f, STRETCH);
    m_anim.overlayWeight = std::min(m_cover.weight + m_cover.stretch, 1.0f);
    switch (m_cover.state) {
    case COVER_SETTLE: return SettleInCover();
    case COVER_IDLE: return RestInCover();
    case COVER_MOVE_LEFT:
    case COVER_MOVE_RIGHT: return MoveInCover();
    case COVER_EDGE_LEFT:
    case COVER_EDGE_RIGHT: return WaitAtEdge();
    case COVER_AIM:
    case COVER_LEAN_LEFT:
    case COVER_LEAN_RIGHT: return AimFromCover();
    case COVER_AIM_RETURN:
        StepInCover({});
        ReturnInCover();
        [[fallthrough]];
    case COVER_TURN_LEFT:
    case COVER_TURN_RIGHT:
        if (isDone)
            StartCoverState(COVER_IDLE, IDLE[m_cover.side], 0);
        break;
    case COVER_BACK_LEFT:
    case COVER_BACK_RIGHT:
        StepInCover({});
        if (!isDone)
            break;
        if (ProbeCoverWall(m_cover.side, false) == NO_WALL)
            StartCoverState(COVER_EDGE_LEFT + m_cover.side, EDGE[m_cover.side], QUICK);
        else
            StartCoverState(COVER_IDLE, IDLE[m_cover.side], QUICK);
        break;
    default: break;
    }
}

/// To where he stood before he aimed, by and by.
void PLAYER::ReturnInCover()
{
    constexpr float PACE = 1;
    VEC3 way = m_cover.saved - GetPosition();
    way.z = 0;
    const float distance = VEC3_normalise(&way, &way);
    m_anim.SetPosition(GetPosition() + way * std::min(distance, PACE * m_frameTime));
}

/// Over the wall; past its end, if it is high, or if only from there he can hit what he looks at: first on the side where he
/// looks. Where no end is near he steps away from a high wall, and can aim along it. There he stays as long as he aims.
void PLAYER::ComeOut(const COVER_CLIPS& clips, float exposedFrame)
{
    constexpr float ARMS_LENGTH = 0.5f, REACH = 0.7f, ASIDE = 0.75f, RISEN = 1.45f, LEANING = 1;
    const bool isHigh = m_cover.weight == 1, looksRight = std::remainder(m_aim.heading - m_cover.heading - 180, 360.0f) > 0;
    const VEC3 out = ANGLE_getFacing(m_cover.heading), floor = GetPosition() - VEC3{0, 0, m_anim.GetHipHeight()};
    const auto canHit = [this](const VEC3& muzzle) {
        VEC3 solid;
        return !FindSolid(muzzle, muzzle + (m_aim.point - muzzle) * MOST_OF_IT, &solid);
    };
    m_cover.saved = GetPosition();
    m_cover.bodyTurn = 180;
    m_cover.exposedFrame = exposedFrame;
    if (isHigh || !canHit(floor - out * REACH + VEC3{0, 0, RISEN}))
        for (const int32_t side : {looksRight ? 1 : 0, looksRight ? 0 : 1})
            if (HasCoverEdge(side) &&
                (isHigh || canHit(floor + m_cover.step + GetAlongCover(side) * ASIDE - out * REACH + VEC3{0, 0, LEANING})))
                return LeanOut(side);
    m_cover.step = isHigh ? out * ARMS_LENGTH : VEC3{};
    StartCoverState(COVER_AIM, clips, 0);
}

void PLAYER::LeanOut(int32_t side)
{
    constexpr float OUT = 8;
    m_cover.side = side;
    m_cover.bodyTurn = 180;
    m_cover.exposedFrame = OUT;
    StartCoverState(COVER_LEAN_LEFT + side, LEAN[side], 0);
}

/// Beside what his clip does: out, and back again.
void PLAYER::StepInCover(const VEC3& target)
{
    constexpr float PACE = 3;
    VEC3 way = target - m_cover.stepped;
    const float distance = VEC3_normalise(&way, &way);
    way = way * std::min(distance, PACE * m_frameTime);
    m_cover.stepped += way;
    m_anim.SetPosition(GetPosition() + way);
}

/// He has just come: he finds out how high the wall is, and may aim or go on at once.
void PLAYER::SettleInCover()
{
    constexpr float OUT = 10, SINKING = 0.25f;
    const float stick = ReadCoverStick();
    m_cover.settleTimer -= m_frameTime;
    if (ProbeCoverWall(m_cover.side, true) == WALL_TOO_STEEP)
        return LeaveCover();
    const float aim = std::remainder(m_aim.heading - m_cover.heading - 180, 360.0f);
    m_cover.side = std::abs(stick) > PUSHED ? stick > 0 : aim > 0;
    if (WantsToAim())
        ComeOut(RISE_AT_ONCE[m_cover.side], OUT);
    else if (std::abs(stick) > PUSHED || m_cover.settleTimer <= 0)
        StartCoverState(COVER_IDLE, IDLE[m_cover.side], SINKING);
}

void PLAYER::RestInCover()
{
    constexpr float OUT = 8;
    const float stick = ReadCoverStick();
    const WALL_TEST wall = ProbeCoverWall(m_cover.side, false);
    if (wall == WALL_TOO_STEEP)
        return LeaveCover();
    if (WantsToAim())
        return ComeOut(RISE[m_cover.side], OUT);
    if (!m_anim.IsPlayingAnim(GetCoverClip(IDLE[m_cover.side].high)))  // he holds another weapon now
        PlayCover(IDLE[m_cover.side], 0.1f);
    if (std::abs(stick) <= PUSHED || m_action.kind != ACTION_NONE)
        return;
    const int32_t side = stick > 0;
    if (side != m_cover.side) {
        m_cover.side = side;
        return StartCoverState(side ? COVER_TURN_RIGHT : COVER_TURN_LEFT, FACE[side], 0);
    }
    if (wall == WALL_BLOCKED)
        return;
    m_cover.blocked = 0;
    StartCoverState(COVER_MOVE_LEFT + side, MOVE[side], 0.0333f);
}

/// To the end of the wall, or until something stands in his way. He goes on aiming when he did.
void PLAYER::MoveInCover()
{
    constexpr int32_t PATIENCE = 3;
    constexpr float BLEND = 0.1f;
    const int32_t side = m_cover.side;
    const float stick = side ? ReadCoverStick() : -ReadCoverStick();
    const bool isAiming = m_cover.bodyTurn != 0;
    const COVER_CLIPS& clips = isAiming ? AIM_MOVE[side] : MOVE[side];
    if (!m_anim.IsPlayingAnim(GetCoverClip(clips.high)))
        m_anim.SwitchKeepingFrames(GetCoverClip(clips.high), GetCoverClip(clips.low), BLEND);
    const WALL_TEST wall = ProbeCoverWall(side, false);
    if (wall == NO_WALL && !isAiming) {
        m_cover.saved = GetPosition();
        return StartCoverState(COVER_EDGE_LEFT + side, EDGE[side], QUICK);
    }
    m_cover.blocked = wall == WALL_BLOCKED ? m_cover.blocked + 1 : 0;
    if (stick >= LET_GO && WantsToAim() == isAiming && m_cover.blocked <= PATIENCE && wall != NO_WALL)
        return;
    if (!isAiming)
        return StartCoverState(COVER_IDLE, IDLE[side], BLEND);
    m_cover.saved = GetPosition();
    if (wall == NO_WALL && m_cover.weight == 1 && HasCoverEdge(side))
        return LeanOut(side);
    StartCoverState(COVER_AIM, AIM, BLEND);
}

void PLAYER::WaitAtEdge()
{
    const int32_t side = m_cover.side;
    ReturnInCover();
    if (WantsToAim()) {
        HasCoverEdge(side);
        return LeanOut(side);
    }
    const float away = side ? -ReadCoverStick() : ReadCoverStick();
    if (away <= PUSHED_AT_EDGE || m_action.kind != ACTION_NONE)
        return;
    m_cover.side = !side;
    StartCoverState(side ? COVER_TURN_LEFT : COVER_TURN_RIGHT, FACE[m_cover.side], 0);
}

/// With some more steps the leaf of a door is no longer before his gun.
bool PLAYER::CanLeanPast(int32_t side) const
{
    constexpr float STEPS[] = {0.1f, 0.3f, 0.5f}, FARTHEST = 0.6f;
    const VEC3 muzzle = GetMuzzle();
    VEC3 start, point;
    return FindObstacle(muzzle, &start, &point) && IsCoverAt(side, -FARTHEST) && std::ranges::any_of(STEPS, [&](float step) {
        const VEC3 from = muzzle + GetAlongCover(side) * step;
        return !FindSolid(from, from + (m_aim.point - from) * MOST_OF_IT, &point);
    });
}

void PLAYER::AimFromCover()
{
    constexpr float MORE = 1, PAST_EDGE = 0.1f;
    const bool leans = m_cover.state != COVER_AIM;
    const int32_t side = m_cover.side;
    if (!WantsToAim()) {
        m_cover.bodyTurn = 0;
        return leans ? StartCoverState(COVER_BACK_LEFT + side, BACK[side], 0)
                     : StartCoverState(COVER_AIM_RETURN, DROP[side], 0);
    }
    const bool isOut = leans && !m_anim.base.IsWaiting() && m_anim.IsFinished();
    if (isOut && (IsCoverAt(side, -PAST_EDGE) || CanLeanPast(side)))  // or something has held him up
        m_cover.step += GetAlongCover(side) * (MORE * m_frameTime);
    StepInCover(m_cover.step);
    const bool isUp = m_anim.IsPlayingAnim(GetCoverClip(AIM.high));
    if (leans || (!isUp && (m_anim.base.IsWaiting() || !m_anim.IsFinished())))
        return;
    if (!isUp)
        PlayCover(AIM, 0);
    m_cover.exposedFrame = 0;
    const float stick = ReadCoverStick();
    if (std::abs(stick) > PUSHED && ProbeCoverWall(stick > 0, false) == WALL_FOUND) {
        m_cover.side = stick > 0;
        StartCoverState(COVER_MOVE_LEFT + m_cover.side, AIM_MOVE[m_cover.side], 0.1f);
    }
}

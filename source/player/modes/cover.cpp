// With his back to a wall: he slides along it, and rises or leans out to aim. Each motion comes for a high wall and for a
// low one; the wall's height mixes the two.
#include "cameras/camera.h"
#include "controls/control.h"
#include "player/player.h"

namespace {

/// Left and right.
constexpr COVER_CLIPS IDLE[] = {{82, 81}, {86, 85}}, MOVE[] = {{80, 79}, {84, 83}}, AIM_MOVE[] = {{76, 75}, {78, 77}},
                      FACE[] = {{88, 87}, {90, 89}}, EDGE[] = {{92, 91}, {94, 93}}, LEAN[] = {{96, 95}, {98, 97}},
                      BACK[] = {{100, 99}, {102, 101}}, RISE[] = {{71, 69}, {67, 65}}, DROP[] = {{72, 70}, {68, 66}};
constexpr COVER_CLIPS AIM = {74, 73};

constexpr float PUSHED = 0.5f, LET_GO = 0.2f, PUSHED_AT_EDGE = 0.8f, QUICK = 0.0666667f;

/// To the right. The free camera has it for itself.
float readStick()
{
    const CAMERA* const camera = CAMERAS::GetPlayerCamera();
    if (!camera || camera->GetControl() == CAMERA_CONTROL::FREE)
        return 0;
    const CONTROL_RECORD& record = CONTROL_getCurrent();
    return CONTROL_readAction(record, CONTROL_ACTION::RIGHT, CONTROL_HELD) -
           CONTROL_readAction(record, CONTROL_ACTION::LEFT, CONTROL_HELD);
}

}  // namespace

// ---- In and out -----------------------------------------------------------------------------------------------------

void PLAYER::EnterCover()
{
    constexpr int32_t WHOLE_BODY = 34;
    if (m_mode == PLAYER_MODE::COVER || m_melee.state != PLAYER_MELEE::NONE || IsMovementLocked())
        return;
    UpdateCoverSpot();
    if (!m_cover.isSpotVisible)
        return;
    ResetView();
    CancelThrow();
    m_action.kind = ACTION_NONE;
    m_action.holdSeconds = 0;
    m_action.wantsShot = m_action.hasShot = false;
    SetMode(PLAYER_MODE::COVER);
    m_anim.StopOverlay(1);
    m_anim.morphs[0].Start(MORPH_MAP_TABLE::Get(WHOLE_BODY), 0.001f);
    m_cover.height = 0.75f;
    m_cover.weight = 0;
    m_cover.votes = m_cover.blocked = 0;
    m_cover.bodyTurn = 0;
    SelectWeaponAnims(5);
    StartApproach();
}

void PLAYER::LeaveCover()
{
    if (m_mode != PLAYER_MODE::COVER)
        return;
    m_mode = PLAYER_MODE::STANDARD;  // before others ask
    m_cover.state = COVER_LEAVE;
    ResetView();
    if (CAMERA* camera = CAMERAS::GetPlayerCamera())
        camera->SetCoverOrbit(COVER_LEAVE, m_frameTime);
    // Who aims over the wall looks at it, and goes on doing so.
    SetHeading(GetHeading() + m_cover.bodyTurn);
    m_cover.bodyTurn = 0;
    for (const int32_t layer : {0, 1})
        m_anim.StopOverlay(layer);
    m_anim.ReleaseOverlayHold();
    m_movement.isCrouched = m_cover.weight < 0.5f && CONTROL_readAction(CONTROL_getCurrent(), CONTROL_ACTION::CROUCH, CONTROL_HELD) != 0;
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

void PLAYER::UpdateCover(float seconds)
{
    CAMERA* const camera = CAMERAS::GetPlayerCamera();
    const bool isOnHisWay = m_cover.state < COVER_IDLE;
    if (m_water.isWading || !camera)
        return LeaveCover();
    UpdateVelocity(seconds);
    const bool isAtEdge = m_cover.state == COVER_EDGE_LEFT || m_cover.state == COVER_EDGE_RIGHT;
    camera->SetCoverOrbit(isAtEdge ? 40 - m_cover.state : m_cover.state, seconds);
    SmoothCameraOffsets();
    if (CONTROL_readAction(CONTROL_getCurrent(), CONTROL_ACTION::COVER, CONTROL_PRESSED) != 0 && !isOnHisWay)
        return LeaveCover();
    if (isOnHisWay) {
        UpdateApproach(seconds);
    } else {
        UpdateThrow();
        UpdateWeaponSwitch();
        UpdatePickups();
        UpdateSlowMotionTrigger();
        UpdateZoom();
        RunCoverState();
        if (m_mode != PLAYER_MODE::COVER)
            return;
        UpdateAim();
        UpdateReadyPose();
        CombatStep();
    }
    UpdateFigure();
    m_collider.revertsOnContact = !isOnHisWay;  // at the wall he does not slide off what is beside him
    UpdateFloor(seconds);
    UpdateDoors(seconds);
}

bool PLAYER::WantsToAim() const
{
    return m_zoom.isOn || m_action.kind == ACTION_THROW ||
           (!m_action.IsReloading() && (m_action.holdSeconds > 0 || m_action.wantsShot || m_action.hasShot));
}

/// He sees over the wall or past it, and can be seen.
bool PLAYER::IsOutOfCover() const
{
    const bool isHalfWay = m_anim.base.GetNext() < 0 && !m_anim.base.IsWaiting();
    return m_cover.bodyTurn != 0 && isHalfWay && m_cover.state != COVER_AIM_RETURN && m_cover.state < COVER_BACK_LEFT &&
           m_anim.GetFrame() >= m_cover.exposedFrame;
}

void PLAYER::RunCoverState()
{
    const bool isDone = !m_anim.base.IsWaiting() && m_anim.IsFinished();
    switch (m_cover.state) {
    case COVER_SETTLE:
        m_cover.settleTimer -= m_frameTime;
        ProbeCoverWall(m_cover.side, true);
        if (m_cover.settleTimer <= 0)
            StartCoverState(COVER_IDLE, IDLE[m_cover.side], 0.2f);
        break;
    case COVER_IDLE: return RestInCover();
    case COVER_MOVE_LEFT:
    case COVER_MOVE_RIGHT: return MoveInCover();
    case COVER_EDGE_LEFT:
    case COVER_EDGE_RIGHT: return WaitAtEdge();
    case COVER_AIM:
    case COVER_LEAN_LEFT:
    case COVER_LEAN_RIGHT: return AimFromCover();
    case COVER_TURN_LEFT:
    case COVER_TURN_RIGHT:
        if (isDone)
            StartCoverState(COVER_IDLE, IDLE[m_cover.side], 0);
        break;
    case COVER_AIM_RETURN:
        if (isDone)
            StartCoverState(COVER_IDLE, IDLE[m_cover.side], 0);
        break;
    case COVER_BACK_LEFT:
    case COVER_BACK_RIGHT:
        if (isDone) {
            m_anim.SetPosition(m_cover.saved);
            StartCoverState(COVER_EDGE_LEFT + m_cover.side, EDGE[m_cover.side], QUICK);
        }
        break;
    default: break;
    }
}

void PLAYER::RestInCover()
{
    const float stick = readStick();
    const WALL_TEST wall = ProbeCoverWall(m_cover.side, false);
    if (WantsToAim()) {
        m_cover.bodyTurn = 180;
        m_cover.exposedFrame = 8;
        return StartCoverState(COVER_AIM, RISE[m_cover.side], 0);
    }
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

/// To the end of the wall, or until something stands in his way.
void PLAYER::MoveInCover()
{
    constexpr int32_t PATIENCE = 3;
    const int32_t side = m_cover.side;
    const float stick = side ? readStick() : -readStick();
    const WALL_TEST wall = ProbeCoverWall(side, false);
    if (wall == NO_WALL) {
        m_cover.saved = GetPosition();
        return StartCoverState(COVER_EDGE_LEFT + side, EDGE[side], QUICK);
    }
    m_cover.blocked = wall == WALL_BLOCKED ? m_cover.blocked + 1 : 0;
    if (stick < LET_GO || WantsToAim() || m_cover.blocked > PATIENCE)
        StartCoverState(COVER_IDLE, IDLE[side], 0.1f);
}

void PLAYER::WaitAtEdge()
{
    const int32_t side = m_cover.side;
    m_anim.SetPosition({m_cover.saved.x, m_cover.saved.y, GetPosition().z});
    if (WantsToAim()) {
        m_cover.bodyTurn = 180;
        m_cover.exposedFrame = 8;
        return StartCoverState(COVER_LEAN_LEFT + side, LEAN[side], 0);
    }
    const float away = side ? -readStick() : readStick();
    if (away <= PUSHED_AT_EDGE || m_action.kind != ACTION_NONE)
        return;
    m_cover.side = !side;
    StartCoverState(side ? COVER_TURN_LEFT : COVER_TURN_RIGHT, FACE[m_cover.side], 0);
}

void PLAYER::AimFromCover()
{
    const bool leans = m_cover.state != COVER_AIM;
    const int32_t side = m_cover.side;
    if (!WantsToAim()) {
        m_cover.bodyTurn = 0;
        return leans ? StartCoverState(COVER_BACK_LEFT + side, BACK[side], 0)
                     : StartCoverState(COVER_AIM_RETURN, DROP[side], 0);
    }
    if (!leans && !m_anim.base.IsWaiting() && m_anim.IsFinished()) {
        m_cover.exposedFrame = 0;
        PlayCover(AIM, 0);
    }
}

// Under a script's control: the player walks, turns or plays a clip, or the user walks him about without a fight.
#include "animation/clips.h"
#include "cameras/camera.h"
#include "npcs/npc.h"
#include "player/claim.h"
#include "player/player.h"
#include "world/cell.h"

// ---- Claims ---------------------------------------------------------------------------------------------------------

uint32_t PLAYER_CLAIMS::Add()
{
    ++m_count;
    return m_number;
}

bool PLAYER_CLAIMS::Remove(uint32_t claim)
{
    return claim == m_number && m_count > 0 && --m_count == 0;
}

/// He comes back neither to his cover nor into a vehicle or to a gun.
PLAYER_MODE PLAYER_CLAIMS::GetModeBehind() const
{
    return m_isHeld ? PLAYER_MODE::SCRIPTED : PLAYER_MODE::STANDARD;
}

uint32_t PLAYER::ClaimScript()
{
    const uint32_t claim = m_claims.Add();
    if (m_mode != PLAYER_MODE::DOWN)
        SetMode(PLAYER_MODE::SCRIPTED);
    return claim;
}

void PLAYER::ReleaseScript(uint32_t claim)
{
    if (!m_claims.Remove(claim) || m_mode == PLAYER_MODE::DOWN)
        return;
    if (m_script.action != PLAYER_SCRIPT::FREE_WALK)  // nobody had claimed him for that
        ClearScript();
    SetMode(m_claims.GetModeBehind());
}

void PLAYER::HoldForScript()
{
    if (m_mode == PLAYER_MODE::DOWN)
        return;
    m_claims.Hold();
    if (m_mode == PLAYER_MODE::SCRIPTED && !IsScriptDone() && m_script.action != PLAYER_SCRIPT::FREE_WALK)
        return;  // scenes hold him twice at their start, and what they have begun in between goes on
    ClearScript();
    SetMode(PLAYER_MODE::SCRIPTED);
    StopMoving();
}

void PLAYER::ResumeControl()
{
    m_claims.Drop();
    if (m_mode == PLAYER_MODE::DOWN)
        return;
    ClearScript();
    SetMode(PLAYER_MODE::STANDARD);
}

PLAYER* PLAYER_CLAIM::Claim()
{
    PLAYER* const player = MAIN_getPlayer();
    if (!player || player->GetMode() == PLAYER_MODE::DOWN)
        return nullptr;
    if (m_number == 0)
        m_number = player->ClaimScript();
    return player;
}

PLAYER* PLAYER_CLAIM::Get() const
{
    return m_number ? MAIN_getPlayer() : nullptr;
}

void PLAYER_CLAIM::Release()
{
    if (PLAYER* const player = Get())
        player->ReleaseScript(m_number);
    m_number = 0;
}

// ---- Actions --------------------------------------------------------------------------------------------------------

void PLAYER::ClearScript()
{
    m_script = {.number = m_script.number};
}

/// While somebody claims him he stays where he is, else he is free again.
void PLAYER::EndScript()
{
    ClearScript();
    if (m_claims.AreNone())
        SetMode(PLAYER_MODE::STANDARD);
}

bool PLAYER::IsScriptDone() const
{
    return m_script.action == PLAYER_SCRIPT::NONE;
}

void PLAYER::StartScript(PLAYER_SCRIPT::ACTION action, const VEC3& target)
{
    if (!IsScriptDone())
        return;
    m_idle.Interrupt();  // so that the view goes with him
    const VEC3 way = GetPosition() - target;
    const float heading = ANGLE_headingFromVector(way.x, way.y);
    m_script = {.number = m_script.number + 1, .action = action, .target = target, .heading = heading == ANGLE_NO_HEADING ? GetHeading() : heading};
}

void PLAYER::ScriptWalkTo(const VEC3& target) { StartScript(PLAYER_SCRIPT::WALK, target); }
void PLAYER::ScriptRunTo(const VEC3& target) { StartScript(PLAYER_SCRIPT::RUN, target); }

void PLAYER::ScriptTurnTo(const VEC3& target, bool atOnce)
{
    StartScript(PLAYER_SCRIPT::TURN, target);
    if (!atOnce || m_script.action != PLAYER_SCRIPT::TURN || !TurnForScript(0))
        return;
    SetHeading(m_script.heading);
    EndScript();
}

void PLAYER::ScriptPlayAnim(int32_t animation)
{
    constexpr float BLEND = 0.1333333f;
    m_hands.Stop();  // it has his arms, too
    for (const int32_t layer : {0, 1})
        m_anim.StopOverlay(layer);
    m_anim.Play(animation, {.flags = ANIM_PLAY_RESTART, .blendSeconds = BLEND});
    m_script = {.number = m_script.number + 1, .action = PLAYER_SCRIPT::PLAY};
}

void PLAYER::DisableCombat()
{
    if (m_mode == PLAYER_MODE::DOWN)
        return;
    m_claims.Hold();
    SetMode(PLAYER_MODE::SCRIPTED);
    m_script = {.number = m_script.number + 1, .action = PLAYER_SCRIPT::FREE_WALK};
}

void PLAYER::SnapToIdle()
{
    constexpr float AT_ONCE = 0.0001f;
    m_anim.StopOverlay(1);
    m_anim.Play(m_anims.slots[PLAYER_ANIM_IDLE], {.blendSeconds = AT_ONCE});
}

/// For SetMode. He neither aims, fires nor throws any more; what else his hands do they finish.
void PLAYER::StopFighting()
{
    ResetView();
    CancelThrow();
    m_hands.ForgetShots();
    SelectAnimations();
}

// ---- Each frame -----------------------------------------------------------------------------------------------------

void PLAYER::UpdateScripted(float seconds)
{
    constexpr float BLEND = 0.3f;
    if (slowMotion.IsActive())
        slowMotion.Abort();
    UpdateVelocity(seconds);
    switch (m_script.action) {
    case PLAYER_SCRIPT::WALK:
    case PLAYER_SCRIPT::RUN: GoForScript(seconds); break;
    case PLAYER_SCRIPT::FREE_WALK: WalkFreely(); break;
    case PLAYER_SCRIPT::TURN:
        if (!TurnForScript(SLOW_TURN))
            EndScript();
        break;
    case PLAYER_SCRIPT::PLAY:
        if (!m_anim.base.IsWaiting() && m_anim.IsFinished())
            EndScript();
        break;
    case PLAYER_SCRIPT::NONE: break;
    }
    const int32_t idle = m_anims.slots[PLAYER_ANIM_IDLE];
    UpdateReadyPose();
    const bool hasClip = m_script.action == PLAYER_SCRIPT::PLAY || m_anim.IsFinished();  // it has his arms, also at its end
    if (!hasClip && !m_script.isGoing && idle != m_anims.slots[PLAYER_ANIM_IDLE] && m_anim.IsPlayingAnim(idle))
        PlayIdle(BLEND);  // his gun has sunk
    if (!hasClip || !m_hands.IsIdle())
        UpdateWeaponAction();
    UpdateSpineAim(IsHeldUp() ? m_aim.pitch : 0);
    UpdateFigure();
    if (m_isCollisionEnabled)
        UpdateFloor(seconds);
    else
        UpdateCell(GetPosition());
    UpdateDoors(seconds);
}

/// False: he faces the target. Degrees a second.
bool PLAYER::TurnForScript(float rate)
{
    constexpr float CLOSE = 0.001f;
    if (ANGLE_difference(GetHeading(), m_script.heading) <= CLOSE)
        return false;
    SetHeading(ANGLE_turnTowards(ANGLE_WAY::SHORTER, GetHeading(), m_script.heading, rate));
    return true;
}

/// First he turns, then his clip carries him. When something keeps him from coming nearer, that counts as arrived.
void PLAYER::GoForScript(float seconds)
{
    constexpr float AT_ONCE = 99500, BLEND = 0.15f, NEAR = 1, PATIENCE = 2, PROGRESS = 0.1f;
    const bool runs = m_script.action == PLAYER_SCRIPT::RUN;
    const VEC3 way = m_script.target - GetPosition();
    const float distance = VEC3_length(&way);
    if (!m_script.isGoing) {
        if (TurnForScript(runs ? AT_ONCE : SLOW_TURN))
            return;
        // While a film that stopped him lets his last run end, that still counts as playing.
        const bool stops = m_anim.base.GetNext() == m_anims.slots[PLAYER_ANIM_IDLE];
        m_anim.Play(runs ? CLIP::RUN : CLIP::WALK, {.flags = stops ? ANIM_PLAY_FORCE : 0u, .blendSeconds = BLEND});
        m_script.isGoing = true;
        m_script.nearest = distance;
        return;
    }
    m_script.secondsWithoutProgress += seconds;
    if (distance < m_script.nearest - PROGRESS) {
        m_script.nearest = distance;
        m_script.secondsWithoutProgress = 0;
    }
    if (distance >= NEAR && m_script.secondsWithoutProgress < PATIENCE)
        return;
    m_anim.Play(m_anims.slots[PLAYER_ANIM_IDLE], {.blendSeconds = BLEND});
    EndScript();
}

void PLAYER::WalkFreely()
{
    const CAMERA* const camera = CAMERAS::GetPlayerCamera();
    constexpr float BLEND = 0.1333333f;
    const PLAYER_STICK stick = camera && camera->GetControl() != CAMERA_CONTROL::FREE ? ReadStick() : PLAYER_STICK{};
    UpdateHeading(stick.x, stick.y);
    if (stick.x != 0 || stick.y != 0)
        UpdateMovement(stick.x, stick.y);
    else if (!m_anim.IsPlayingAnim(m_anims.slots[PLAYER_ANIM_IDLE]))
        m_anim.Play(m_anims.slots[PLAYER_ANIM_IDLE], {.flags = ANIM_PLAY_RESTART, .blendSeconds = BLEND});
}

// ---- Doubles --------------------------------------------------------------------------------------------------------

void PLAYER::Freeze()
{
    EndHeadbutt();  // its picture would stay
    for (const int32_t layer : {0, 1})
        m_anim.StopOverlay(layer);
    StopMoving();
    flags |= FROZEN;
    ResetView();
}

void PLAYER::Thaw(const VEC3& place)
{
    flags &= ~FROZEN;
    Place(place);
    SelectAnimations();
    PlayIdle(0);
    if (m_script.action == PLAYER_SCRIPT::PLAY)  // whose clip this has ended
        EndScript();
}

void PLAYER::EndDouble()
{
    if (NPC* const npc = IsFrozen() ? NPC::Find("player"_name) : nullptr) {
        MoveToEntity(*npc);
        npc->Delete();
    }
}

void PLAYER::MoveToEntity(const NPC& npc)
{
    if (!CELL::FindByPosition(npc.GetPosition()))  // he was sent through a wall
        return Thaw(m_fall.GetLastStand());
    Thaw(npc.GetPosition());
    m_ground.height = npc.floor.height;
    m_collider.CopyState(npc.collider);
}

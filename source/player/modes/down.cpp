// Dead or knocked down: after a while the level begins again at the last checkpoint.
#include <algorithm>
#include <cmath>

#include "ai/brain.h"
#include "animation/characters.h"
#include "base/maths/angles.h"
#include "cameras/camera.h"
#include "collision/segmentcollider.h"
#include "controls/control.h"
#include "interface/screens.h"
#include "levels/level.h"
#include "player/player.h"
#include "program/game.h"
#include "program/state.h"
#include "scenery/fades.h"
#include "weapons/arsenal.h"

namespace {

constexpr float FATAL_SECONDS = 5, QUICK_SECONDS = 0.1f, KNOCKED_SECONDS = 4;

/// Whoever has seen enough need not wait. At first he still fights while he falls.
bool wantsToGoOn(float seconds)
{
    using enum CONTROL_ACTION;
    constexpr struct { CONTROL_ACTION button; float from; } BUTTONS[] = {
        {ACCEPT, 0.5f}, {PAUSE, 0.5f}, {ACTION, 0.5f}, {PICKUP, 1.5f}, {COVER, 1.5f}, {MELEE, 1.5f}, {ATTACK, 1.5f}};
    return std::ranges::any_of(BUTTONS, [=](const auto& row) {
        return seconds > row.from && CONTROL_readAction(CONTROL_getCurrent(), row.button, CONTROL_PRESSED) != 0;
    });
}

}  // namespace

/// Nobody shoots at him any more, and nothing that he does goes on.
void PLAYER::FallDown(float seconds)
{
    constexpr float VANISHING = 1;
    AI::AllowShooting(false);
    if (m_gun.piece)
        DismountGun();
    if (m_headbutt.isActive)
        EndHeadbutt();
    slowMotion.End();
    MAIN_screenFadeIn(FADE_HUD, 0, VANISHING);
    if (m_speech != SOUND_NONE)
        SOUND_StopSoundImmediate(m_speech);
    UIManager::StopPIP();
    MAIN_setPauseLocked(true);  // which the end of a picture takes back
    ResetView();
    m_look.isEnabled = m_acceptsHits = false;
    m_melee.state = PLAYER_MELEE::NONE;
    m_action.kind = ACTION_NONE;
    m_anim.StopOverlay(1);
    m_crosshair.isVisible = false;
    m_anim.model.SetVisible(true);
    SetMode(PLAYER_MODE::DOWN);
    m_down = {.secondsLeft = seconds, .heading = GetHeading()};
    m_secondsSincePlaced = 0;
}

/// He falls on his knees, then on his left side. Where a wall or a crate stands there, he turns away from it meanwhile.
float PLAYER::FindRoomToFall() const
{
    constexpr float HEIGHT = 0.3f;  ///< Of who lies there.
    constexpr struct { float side, length; } REACHES[] = {{0, 0.7f}, {45, 0.8f}, {85, 0.95f}, {115, 1}, {180, 0.5f}};
    VEC3 middle = GetPosition();
    middle.z += HEIGHT - m_anim.GetHipHeight();
    const auto getOverlap = [&](float turn) {
        float sum = 0;
        for (const auto& [side, length] : REACHES)
            if (SEGMENTCOLLIDER cast; cast.CollideSegment({.start = middle,
                                                           .end = middle + ANGLE_getFacing(GetHeading() + turn - side) * length,
                                                           .cell = cell,
                                                           .kinds = 1u << CELLENTITY_FURNITURE,
                                                           .seenBy = SEEN_BY_ALL}))
                sum += length - std::sqrt(cast.hitSquaredDistance);
        return sum;
    };
    constexpr float TURNS[] = {0, 30, -30, 60, -60, 90, -90, 120, -120, 150, -150, 180};
    return ANGLE_wrap(GetHeading() + *std::ranges::min_element(TURNS, {}, getOverlap));
}

void PLAYER::Die(bool fatal)
{
    constexpr int32_t FALL = 25, QUICK_FALL = 244;
    if (!IsDead() || m_mode == PLAYER_MODE::DOWN)
        return;
    const VEC3 velocity = m_velocity;
    FallDown(fatal ? FATAL_SECONDS : QUICK_SECONDS);
    m_down.heading = FindRoomToFall();
    Cribs::StartDeathAnimation(m_rig, m_anim, fatal ? FALL : QUICK_FALL);
    m_velocity = velocity;
    if (CAMERA* camera = CAMERAS::GetPlayerCamera())
        camera->StartDeathCamera();
    MAIN_screenFadeOut(FADE_LETTERBOX, 0, 0.1f);
    MAIN_screenFadeOut(fatal ? FADE_RED : FADE_BLACK, 0, m_down.secondsLeft);
    if (!fatal)
        return;
    m_voice.Set("GLOBAL_EFFECTS", "FATAL");
    m_voice.PlayAtEntityKeep(this);
    DropWeapon();
    m_arsenal->KnockOffHelmet(0, 0);
}

/// He stands and looks at the camera: the level is lost, though he lives.
void PLAYER::KnockDown()
{
    constexpr float BLEND = 0.1f, VIEW = 35;
    if (m_mode == PLAYER_MODE::DOWN)
        return;
    FallDown(KNOCKED_SECONDS);
    m_alert = {};
    PlayIdle(BLEND);
    SetMoveState(STATE_MOVE_STOP);
    m_idle.timer = -10;
    if (CAMERA* camera = CAMERAS::GetPlayerCamera()) {
        const VEC3 way = GetPosition() - camera->GetPosition();
        m_down.heading = ANGLE_headingFromVector(way.x, way.y);
        SetHeading(m_down.heading);
        camera->SetFov(VIEW * TO_RADIANS);
    }
    MAIN_screenFadeOut(FADE_LETTERBOX, 0, 0.1f);
    MAIN_screenFadeOut(FADE_BLACK, 0, KNOCKED_SECONDS);
}

void PLAYER::UpdateDown(float seconds)
{
    UpdateVelocity(seconds);
    UpdateFloor(seconds);
    UpdateDoors(seconds);
    UpdateFigure();
    constexpr float TURN_RATE = 240;
    SetHeading(ANGLE_turnTowards(ANGLE_WAY::SHORTER, GetHeading(), m_down.heading, TURN_RATE));
    m_down.secondsLeft -= seconds;
    if (wantsToGoOn(m_secondsSincePlaced))
        m_down.secondsLeft = 0;
    if (m_down.secondsLeft > 0 || std::exchange(m_down.hasAskedForRestart, true))
        return;
    MAIN_getGame()->ReturnToCheckpoint();
}

/// With the weapons that he had at the last checkpoint, and in its place.
bool PLAYER::ResetArsenal()
{
    PLAYER_SAVE& save = MAIN_getGame()->GetPlayerSave();
    if (save.IsEmpty())
        return false;
    m_arsenal->RemoveAll();
    if (m_character && *m_character->helmet)
        m_arsenal->LoadHelmet(*this, &m_anim, m_character->helmet);
    save.Restore();
    EquipWeapon();
    return true;
}

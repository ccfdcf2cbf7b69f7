// The player is dead or knocked down: after a while the level begins again at the last checkpoint.
#include "animation/characters.h"
#include "animation/clips.h"
#include "base/maths/angles.h"
#include "cameras/camera.h"
#include "fullscreen/fades.h"
#include "interface/screens.h"
#include "npcs/ai/brain.h"
#include "player/game.h"
#include "player/player.h"
#include "player/playersave.h"
#include "session/state.h"
#include "weapons/arsenal.h"

namespace {

constexpr float FATAL_SECONDS = 8, QUICK_SECONDS = 0.1f, KNOCKED_SECONDS = 4;

}  // namespace

/// For SetMode. Nobody shoots at him any more, and nothing that he does goes on.
void PLAYER::FallDown()
{
    constexpr float VANISHING = 1;
    ClearScript();
    EndDouble();  // or the level would never begin again
    AI::AllowShooting(false);
    slowMotion.End();
    MAIN_screenFadeIn(FADE_HUD, 0, VANISHING);
    if (m_speech != SOUND_NONE)
        SOUND_StopSoundImmediate(m_speech);
    UIManager::StopPIP();
    MAIN_setPauseLocked(true);  // which the end of a picture takes back
    ResetView();
    m_look.isEnabled = m_acceptsHits = false;
    m_melee.End();
    m_hands.Stop();
    m_anim.StopOverlay(1);
    m_crosshair.isVisible = false;
    m_anim.model.SetVisible(true);
    m_secondsSincePlaced = 0;
}

void PLAYER::Die(bool fatal)
{
    if (!IsDead() || m_mode == PLAYER_MODE::DOWN)
        return;
    const VEC3 velocity = m_velocity;
    SetMode(PLAYER_MODE::DOWN);
    m_down = {.secondsLeft = fatal ? FATAL_SECONDS : QUICK_SECONDS};
    Cribs::StartDeathAnimation(m_rig, m_anim, fatal ? CLIP::DIE_HERO : CLIP::GUARD);
    m_velocity = velocity;
    if (CAMERA* camera = CAMERAS::GetPlayerCamera())
        camera->StartDeathCamera();
    MAIN_screenFadeOut(FADE_LETTERBOX, 0, 0.1f);
    MAIN_screenFadeOut(fatal ? FADE_RED : FADE_BLACK, 0, m_down.secondsLeft);
    if (!fatal)
        return;
    m_voice.Set("GLOBAL_EFFECTS", "FATAL");
    m_voice.PlayAtEntityKeep(this);
    DropWeapons();
    m_arsenal->KnockOffHelmet(0, 0);
}

/// He stands and looks at the camera: the level is lost, though he lives.
void PLAYER::KnockDown()
{
    constexpr float BLEND = 0.1f, VIEW = 35;
    if (m_mode == PLAYER_MODE::DOWN)
        return;
    SetMode(PLAYER_MODE::DOWN);
    m_down = {.secondsLeft = KNOCKED_SECONDS};
    ClearAlert();
    PlayIdle(BLEND);
    SetMoveState(STATE_MOVE_STOP);
    m_idle.Startle(10);
    if (CAMERA* camera = CAMERAS::GetPlayerCamera()) {
        const VEC3 way = GetPosition() - camera->GetPosition();
        SetHeading(ANGLE_headingFromVector(way.x, way.y));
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
    UpdateSpineAim(0);
    UpdateFigure();
    m_down.secondsLeft -= seconds;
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

// The look step: the view turns about him, and the crosshair with it. It runs behind all that moves in a frame.
#include "cameras/camera.h"
#include "controls/control.h"
#include "levels/level.h"
#include "player/player.h"
#include "program/state.h"

void PLAYER_updateLook(float seconds)
{
    PLAYER* const player = MAIN_getPlayer();
    if (player && seconds > 0 && !MAIN_isPaused() && !LEVEL::IsQuiet())
        player->UpdateLookStep(seconds);
}

void PLAYER::UpdateLookStep(float seconds)
{
    constexpr float STEEPEST = 60;
    CAMERA* const camera = CAMERAS::GetPlayerCamera();
    if (!camera || camera->GetControl() != CAMERA_CONTROL::NORMAL || !m_look.isEnabled)
        return;
    const CONTROL_RECORD& record = CONTROL_getCurrent();
    const auto read = [&](CONTROL_ACTION plus, CONTROL_ACTION minus) {
        return CONTROL_readAction(record, plus, CONTROL_HELD) - CONTROL_readAction(record, minus, CONTROL_HELD);
    };
    float x = read(CONTROL_ACTION::LOOK_RIGHT, CONTROL_ACTION::LOOK_LEFT),
          y = read(CONTROL_ACTION::LOOK_DOWN, CONTROL_ACTION::LOOK_UP);
    const CONTROL_BINDING& binding = record.bindings[static_cast<int32_t>(CONTROL_ACTION::LOOK_LEFT)];
    m_crosshair.ApplyAimResponse(binding.kinds[0], &x, &y, seconds);
    m_crosshair.TuningDisplay();
    camera->SetPlayerOrbit({.heading = GetHeading(), .azimuth = x, .polar = y, .polarMinimum = -STEEPEST, .polarMaximum = STEEPEST},
                           seconds);
    m_crosshair.Draw(CROSSHAIR_LOOK::GUN, seconds, 0);
}

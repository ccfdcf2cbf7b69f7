// What is seen and felt of the player beside his movements: a glow, a light, the shaking of the pad.
#include <cmath>

#include "base/input/pads.h"
#include "developer/gameconsole.h"
#include "player/player.h"
#include "render/models/models.h"

void PLAYER::StartTint(const TINT& tint)
{
    m_tint = {.secondsLeft = tint.seconds,
              .rate = tint.seconds > 0 ? tint.strength / tint.seconds : 0,
              .colour = {static_cast<float>(tint.red), static_cast<float>(tint.green), static_cast<float>(tint.blue)}};
}

/// Up and down again.
void PLAYER::UpdateFlash(float seconds)
{
    if (m_tint.secondsLeft <= 0)
        return;
    m_tint.secondsLeft -= seconds;
    m_tint.phase = std::fmod(m_tint.phase + m_tint.rate * seconds, 2.0f);
    const VEC3 colour = m_tint.colour * (m_tint.phase < 1 ? m_tint.phase : 2 - m_tint.phase);
    m_anim.model.OverrideColourC(m_tint.secondsLeft > 0, &colour);
}

void PLAYER::UpdateRumble()
{
    constexpr float FADING = 0.5f, LEAST = 0.01f;
    if (m_rumble <= 0)
        return;
    m_rumble *= FADING;
    if (m_rumble <= LEAST)
        m_rumble = 0;
    INPUT_padRumble(0, 0, m_rumble);
}

/// For level builders: "define PLAYER_LIGHT" on the console.
void PLAYER::UpdateLight() const
{
    constexpr VEC3 COLOUR = {0.5f, 0.45f, 0.3f};
    if (!GAMECONSOLE_isNotDefinedHash("PLAYER_LIGHT"_name))
        CELL::AddFlashLight(cell, GetPosition(), COLOUR, 0.1f, 0.01f);
}

void PLAYER::SetFade(float amount)
{
    if (VQ_MODEL* figure = m_anim.model.GetRenderModel())
        VQ_MODEL_setColour(figure, figure->colour[0], figure->colour[1], figure->colour[2], amount);
}

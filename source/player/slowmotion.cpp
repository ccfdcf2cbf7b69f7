/*
 * Runs slow motion as a countdown: Start sets the seconds left, Update takes them off while it
 * drains the meter, and End or Abort sets them below zero, which means off. Sound, glow and flash
 * follow that one state, so each way out goes through Abort, which puts pitch and glow back. The
 * meter itself is kept by CORPSE.
 */
#include "player/slowmotion.h"

#include <algorithm>

#include "developer/constants.h"
#include "npcs/corpse.h"
#include "program/state.h"
#include "scenery/bloom.h"

namespace {

constexpr float AT_ONCE = -1;

void forceGlow(const VEC3& colour, float seconds)
{
    if (BLOOM* bloom = MAIN_getBloom())
        bloom->Force(colour, seconds);
}

}  // namespace

float SLOW_MOTION::GetMeter() const
{
    return CORPSE::GetKillRack();
}

float SLOW_MOTION::GetMeterMaximum() const
{
    return g_constants.killrack.fullCount;
}

void SLOW_MOTION::Play(const char* sound)
{
    m_sound.Stop();
    if (m_sound.Set("STREAMS", sound))
        m_sound.voice = m_sound.PlayStereo();
}

void SLOW_MOTION::Start(float seconds, float cost)
{
    // Enough to tell that it is on: he wants to aim meanwhile.
    constexpr VEC3 GLOW = {0.4f, 0.1f, 0.1f};
    constexpr float GLOW_SECONDS = 30;
    if (seconds <= 0)
        return;
    // Started again while it runs, the old flash must go before its handle is overwritten.
    FEEDBACK::Free(m_flash);
    m_remaining = m_duration = seconds;
    m_cost = cost;
    m_hasAmbience = false;
    m_flash = FEEDBACK::Alloc({.intensity = 0.3f, .fadeIn = 0.1f, .hold = 0, .fadeOut = 0.8f});
    Play("SLOWDOWN");
    forceGlow(GLOW, AT_ONCE);
    forceGlow(GLOW, GLOW_SECONDS);
}

void SLOW_MOTION::End()
{
    if (!IsActive())
        return;
    // Abort first: it stops m_sound and would cut off the closing sound.
    Abort();
    Play("SPEEDUP");
}

void SLOW_MOTION::Abort()
{
    FEEDBACK::Free(m_flash);
    m_sound.Stop();
    m_remaining = -1;
    SOUND_SetFrequencyScale(1);
    forceGlow({}, AT_ONCE);
}

void SLOW_MOTION::Update(float seconds)
{
    constexpr float SOUND_PACE = 0.5f, SOUND_SLIDE = 0.25f;
    if (!IsActive())
        return;
    // The cost is spread over the whole time: 10 over 5 seconds takes 0.2 in a step of 0.1.
    CORPSE::SetKillRack(std::max(std::min(GetMeter(), GetMeterMaximum()) - m_cost * seconds / m_duration, 0.0f));
    if (m_remaining <= seconds)
        return End();
    m_remaining -= seconds;
    // There is one voice, so the ambience waits until the opening sound has ended.
    if (!m_hasAmbience && !m_sound.IsPlaying()) {
        m_hasAmbience = true;
        Play("SLOWAMBIENCE");
    }
    // The pitch slides from 1 to 0.5: 0.75 after 0.125 seconds.
    SOUND_SetFrequencyScale(1 + (SOUND_PACE - 1) * std::min(GetElapsed() / SOUND_SLIDE, 1.0f));
}

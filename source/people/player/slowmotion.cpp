/*
 * Runs a timed slow motion as a countdown in m_remaining: Start sets it, each Update takes it
 * down, halves the sound's frequency and writes the share that is left into CORPSE's kill rack.
 * Under two seconds FadeOut brings the closing flash and sound. Finish then sets the countdown to
 * -1, by which IsActive turns false, and gives the sound its full pace back.
 */
#include "player/slowmotion.h"

#include <algorithm>

#include "developer/constants.h"
#include "npcs/corpse.h"
#include "scenery/bloom.h"
#include "session/state.h"

namespace {

constexpr float END_SECONDS = 2;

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

void SLOW_MOTION::Start(float seconds)
{
    constexpr VEC3 GLOW = {1, 0.25f, 0.25f};
    constexpr float GLOW_SECONDS = 30;
    // Keeps m_duration above zero, since Update divides by it.
    if (seconds <= 0)
        return;
    FEEDBACK::Free(m_flash);
    m_remaining = m_duration = seconds;
    m_isEnding = m_isStopped = m_hasAmbience = false;
    m_flash = FEEDBACK::Alloc({.intensity = 0.3f, .fadeIn = 0.4f, .hold = 100, .fadeOut = END_SECONDS});
    Play("SLOWDOWN");
    forceGlow(GLOW, GLOW_SECONDS);
}

void SLOW_MOTION::FadeOut()
{
    m_isEnding = true;
    FEEDBACK::Free(m_flash);
    m_flash = FEEDBACK::Alloc({.intensity = 0.3f, .fadeIn = 0, .hold = 0, .fadeOut = END_SECONDS});
    Play("SPEEDUP");
    forceGlow({}, END_SECONDS);
}

void SLOW_MOTION::Stop()
{
    if (!IsActive() || m_isEnding)
        return;
    m_remaining = END_SECONDS;
    m_isStopped = true;
    FadeOut();
    forceGlow({}, 1);
}

void SLOW_MOTION::End()
{
    if (!IsActive())
        return;
    if (!m_isEnding)
        FadeOut();
    // The flash that FadeOut has begun is not freed here, while Abort frees it and stops the
    // sound.
    CORPSE::SetKillRack(0);
    Finish();
}

void SLOW_MOTION::Abort()
{
    FEEDBACK::Free(m_flash);
    m_sound.Stop();
    CORPSE::SetKillRack(0);
    Finish();
}

void SLOW_MOTION::Finish()
{
    m_remaining = -1;
    SOUND_SetFrequencyScale(1);
    forceGlow({}, 0);
}

void SLOW_MOTION::Update(float seconds, bool isKeyPressed)
{
    constexpr float EARLIEST_CANCEL = 0.4f, SOUND_PACE = 0.5f;
    if (!IsActive())
        return;
    // Of 10 seconds, the key counts from 0.4 seconds after the start until 2 are left.
    const bool mayCancel = !m_isEnding && m_duration - m_remaining > EARLIEST_CANCEL && m_remaining > END_SECONDS;
    if (mayCancel && isKeyPressed) {
        Stop();
        forceGlow({}, END_SECONDS);
        return CORPSE::SetKillRack(0);
    }
    // The ambience waits until the opening sound has run out, and the flag lets it start once for
    // each Start.
    if (!m_hasAmbience && !m_isEnding && !m_sound.IsPlaying()) {
        m_hasAmbience = true;
        Play("SLOWAMBIENCE");
    }
    SOUND_SetFrequencyScale(SOUND_PACE);
    m_remaining -= seconds;
    // With 5 of 10 seconds left and a maximum of 8, the meter shows 4. After Stop it is left
    // alone, so the zero set by the key stays.
    if (!m_isStopped)
        CORPSE::SetKillRack(std::max(m_remaining / m_duration, 0.0f) * GetMeterMaximum());
    if (m_remaining <= 0)
        Finish();
    else if (m_remaining < END_SECONDS && !m_isEnding)
        FadeOut();
}

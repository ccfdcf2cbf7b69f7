/// Slow motion: the world slows down to a quarter for some seconds, and the player to half his pace. It uses up the meter
/// that his kills fill (CORPSE::GetKillRack).
#pragma once
#include "scenery/feedback.h"
#include "sounds/gameaudio.h"

class SLOW_MOTION
{
public:
    static constexpr float WORLD_PACE = 0.25f, PARTICLE_PACE = 0.5f, PLAYER_PACE = 0.5f;

    void Start(float seconds);
    void Stop();   ///< With its closing sound; it takes two more seconds.
    void End();    ///< The same, but at once: he has fallen.
    void Abort();  ///< At once and in silence.
    void Update(float seconds, bool isKeyPressed);  ///< In the player's time. The key ends it.

    bool IsActive() const { return m_remaining > 0; }
    float GetMeter() const;         ///< What he has saved up,
    float GetMeterMaximum() const;  ///< and the most that he can.
    bool IsMeterFull() const { return GetMeterMaximum() > 0 && GetMeter() >= GetMeterMaximum(); }

private:
    void Play(const char* sound);
    void FadeOut();
    void Finish();

    float m_remaining = -1, m_duration = 1;
    bool m_isEnding = false;   ///< That is heard, and the glow fades.
    bool m_isStopped = false;  ///< Before its time: the meter does not follow any more.
    bool m_hasAmbience = false;
    AUDIO_VOICED_PARAMS m_sound;
    FEEDBACK_HANDLE m_flash;
};

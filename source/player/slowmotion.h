/// Slow motion: the world slows down to a quarter for some seconds, and the player to half his pace. It is on or off, for
/// eyes, ears and hands at once. Started by the player it uses up the meter that his kills fill (CORPSE::GetKillRack).
#pragma once
#include "scenery/feedback.h"
#include "sounds/gameaudio.h"

class SLOW_MOTION
{
public:
    static constexpr float WORLD_PACE = 0.25f, PARTICLE_PACE = 0.5f, PLAYER_PACE = 0.5f;

    void Start(float seconds, float cost = 0);  ///< The cost goes from the meter meanwhile: who ends it keeps the rest.
    void End();
    void Abort();                ///< In silence.
    void Update(float seconds);  ///< In the player's time.

    bool IsActive() const { return m_remaining > 0; }
    float GetElapsed() const { return m_duration - m_remaining; }
    float GetMeter() const;         ///< What he has saved up,
    float GetMeterMaximum() const;  ///< and the most that he can.
    bool IsMeterFull() const { return GetMeterMaximum() > 0 && GetMeter() >= GetMeterMaximum(); }

private:
    void Play(const char* sound);

    float m_remaining = -1, m_duration = 1, m_cost = 0;
    bool m_hasAmbience = false;
    AUDIO_VOICED_PARAMS m_sound;
    FEEDBACK_HANDLE m_flash;
};

/// Stands in for slow motion: the world slows down for some seconds, while the player keeps half his pace.
#pragma once

class SLOW_MOTION
{
public:
    void Start(float seconds) { m_remaining = seconds; }
    void Stop() { m_remaining = -1; }   ///< With its closing sound; it takes two more seconds.
    void Abort() { m_remaining = -1; }  ///< At once and in silence.
    bool IsActive() const { return m_remaining > 0; }
    float GetMeter() const { return 0; }         ///< What he has saved up,
    float GetMeterMaximum() const { return 1; }  ///< and the most that he can.

private:
    float m_remaining = -1;
};

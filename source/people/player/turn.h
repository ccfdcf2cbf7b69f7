/// The player turns on the spot.
#pragma once

class PLAYER_TURN
{
public:
    void Start(float heading, float degreesPerSecond) { m_target = heading, m_speed = degreesPerSecond; }
    void Stop() { m_speed = 0; }
    bool IsActive() const { return m_speed != 0; }
    float Update(float heading);  ///< His new one.

private:
    float m_target = 0, m_speed = 0;
};

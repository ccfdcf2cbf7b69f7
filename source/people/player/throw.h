/// The key by which the player throws something: one throw a pull, and the longer it is held, the farther it flies.
#pragma once
#include "base/containers/hashname.h"

class PLAYER_THROW
{
public:
    bool Update(float pull, float seconds);  ///< True: he may begin one.
    void ForgetPull() { m_isTriggerFree = false; }
    void Begin(HASHNAME weapon);
    float GetPower() const { return m_power; }        ///< In seconds.
    bool IsWindingUp() const { return m_isHeld && m_power < MOST_POWER; }
    HASHNAME GetWeapon() const { return m_weapon; }  ///< What his hand takes up again.

private:
    static constexpr float MOST_POWER = 0.75f;
    bool m_isTriggerFree = true, m_isHeld = false;
    float m_power = 0;
    HASHNAME m_weapon;
};

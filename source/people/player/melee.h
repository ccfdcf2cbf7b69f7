/// A blow of the player with fist, foot, blade or butt, from its beginning to the end of its clip. The clip opens windows in
/// which it can land, and it lands once.
#pragma once
#include <cstdint>

class PLAYER_MELEE
{
public:
    enum KIND : int32_t { PUNCH = 1, BUTT, KICK, BLADE };
    struct STRIKE {
        uint16_t animation = 0;
        KIND kind = PUNCH;
        float blendSeconds = 0;
    };

    bool TakePull(float trigger, bool strikesByTrigger);  ///< Once a pull.
    void ForgetPull() { m_isTriggerFree = false; }
    bool TakeKick();  ///< Without a weapon he kicks every other time.

    void Begin(const STRIKE& strike);
    bool UpdateWindow(bool isOpen);  ///< True: it has just opened.
    void Land() { m_hasStruck = true; }
    void End() { m_isActive = false; }

    bool IsActive() const { return m_isActive; }
    bool MayLand() const { return m_isActive && m_isWindowOpen && !m_hasStruck; }
    const STRIKE& GetStrike() const { return m_strike; }
    int32_t GetWindow() const { return m_window; }  ///< From 1 on.

private:
    STRIKE m_strike;
    int32_t m_window = 0;
    bool m_isActive = false, m_hasStruck = false, m_isWindowOpen = false;
    bool m_isTriggerFree = false, m_kicksNext = false;
};

// What he is told while he strikes, throws, or is on his way to a wall, he does as soon as he can.
#include <algorithm>
#include <utility>

#include "player/player.h"

void PLAYER::RememberPresses()
{
    using enum CONTROL_ACTION;
    constexpr CONTROL_ACTION KEPT[] = {NEXT_WEAPON, PREVIOUS_WEAPON, DUAL_WEAPON, HOLSTER_WEAPON, WEAPON_1,
                                       WEAPON_2,    WEAPON_3,        RELOAD,      RETORT_KILL,    MELEE,
                                       ZOOM,        COVER,           PICKUP,      CROUCH};
    const bool isBusy = m_melee.state != PLAYER_MELEE::NONE || m_throw.state == PLAYER_THROW::WINDING_UP ||
                        (m_mode == PLAYER_MODE::COVER && m_cover.IsOnHisWay());
    for (const CONTROL_ACTION action : KEPT) {
        float& left = m_presses.secondsLeft[static_cast<int32_t>(action)];
        if (CONTROL_readAction(CONTROL_getCurrent(), action, CONTROL_PRESSED) != 0)
            left = PLAYER_PRESSES::MEMORY;
        else if (!isBusy)
            left = std::max(left - m_realTime, 0.0f);
    }
}

/// Until this frame, and longer than one presses a button that switches something.
bool PLAYER::WasHeld(CONTROL_ACTION action, float& seconds)
{
    constexpr float WHILE = 0.2f;
    const bool isHeld = CONTROL_readAction(CONTROL_getCurrent(), action, CONTROL_HELD) != 0;
    return std::exchange(seconds, isHeld ? seconds + m_realTime : 0) > WHILE;
}

bool PLAYER::TakePress(CONTROL_ACTION action)
{
    return std::exchange(m_presses.secondsLeft[static_cast<int32_t>(action)], 0.0f) > 0;
}

// What he is told while he strikes, or on his way to a wall, he does as soon as he can.
#include <algorithm>
#include <utility>

#include "player/player.h"

void PLAYER::RememberPresses()
{
    using enum CONTROL_ACTION;
    constexpr CONTROL_ACTION KEPT[] = {NEXT_WEAPON, PREVIOUS_WEAPON, DUAL_WEAPON, HOLSTER_WEAPON, WEAPON_1, WEAPON_2, WEAPON_3,
                                       RELOAD, RETORT_KILL, MELEE, ZOOM, COVER, PICKUP, CROUCH};
    constexpr float MEMORY = 0.4f;
    const bool isBusy = m_melee.state != PLAYER_MELEE::NONE || (m_mode == PLAYER_MODE::COVER && m_cover.state < COVER_IDLE);
    for (const CONTROL_ACTION action : KEPT) {
        float& left = m_presses.secondsLeft[static_cast<int32_t>(action)];
        if (CONTROL_readAction(CONTROL_getCurrent(), action, CONTROL_PRESSED) != 0)
            left = MEMORY;
        else if (!isBusy || action == COVER)  // who presses that twice on his way does not mean to come out again
            left = std::max(left - m_realTime, 0.0f);
    }
}

bool PLAYER::TakePress(CONTROL_ACTION action)
{
    return std::exchange(m_presses.secondsLeft[static_cast<int32_t>(action)], 0.0f) > 0;
}

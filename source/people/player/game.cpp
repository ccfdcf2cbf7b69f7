#include "player/game.h"

#include <algorithm>

#include "base/maths/random.h"
#include "base/messages/messages.h"
#include "base/threads/threads.h"
#include "levels/level.h"
#include "session/state.h"

GAME::GAME()
{
    if (!MAIN_getGame())
        MAIN_setGame(this);
    // After the seed 0 random numbers repeat every few draws.
    RAND_seed(std::max(TIMER_getMilliseconds(), 1u));
}

GAME::~GAME()
{
    MSG_removeUserMessages();
}

void GAME::ReturnToCheckpoint() const
{
    LEVEL::RequestChange(m_playerSave.IsEmpty() ? 1 : static_cast<int32_t>(m_playerSave.checkpointSection), LEVEL_RESTART);
}

/// The names of what people do, of what happens to them, and what texts say behind a state's name.
///
///     state event_see_enemy  state_patrol boats run       ; a line of an AI file
#pragma once
#include <cstddef>
#include <cstdint>

class INIFILE_LINE_DATA;

enum class AI_STATE_ID : int16_t {
    NONE = -1, ANIM, PATROL, FLEE, COWER, DIE, DRIVER, PASSENGER, MENTAL, ATTACK, DEFEND, ATTACH, GANG, CUTSCENE, COUNT
};

enum class AI_EVENT_ID : int16_t {
    UNKNOWN = -1, STARTUP, FORCE, ARRIVED, STANDOWN, ONSCREEN, TIMER_COMPLETE, SEE_ARMED, SEE_ENEMY, SEE_CORPSE,
    HEAR_WARNING, HEAR_NOISE, HEALTH_INJURED, HEALTH_LOW,
    GROUP_1_REMAINING,  ///< And so on up to 10.
    GROUP_BOSS_DEAD = 23, COUNT
};

/// The words behind a state's name, as that state reads them.
struct AI_STATE_CONFIG {
    static constexpr uint32_t MAXIMUM = 64;
    uint32_t size = 0;  ///< 0: there were none.
    alignas(4) std::byte data[MAXIMUM] = {};
};

class AI_STATE
{
public:
    static AI_STATE_ID GetStateId(const char* name);  ///< "state_patrol", in any letter case. NONE: there is none.
    static const char* GetStateName(AI_STATE_ID id);
    static AI_STATE_CONFIG CreateConfig(AI_STATE_ID id, INIFILE_LINE_DATA* line);  ///< The line begins with the words.
};

/// Stands in for the states: nobody does anything yet.
#include "ai/state.h"

#include "base/ini/ini.h"
#include "base/strings/strings.h"

static constexpr const char* STATES[] = {
    "state_anim",   "state_patrol", "state_flee",   "state_cower",  "state_die",  "state_driver",   "state_passenger",
    "state_mental", "state_attack", "state_defend", "state_attach", "state_gang", "state_cutscene",
};

AI_STATE_ID AI_STATE::GetStateId(const char* name)
{
    for (int16_t id = 0; id < static_cast<int16_t>(AI_STATE_ID::COUNT); ++id)
        if (STRING_isSame(name, STATES[id]))
            return static_cast<AI_STATE_ID>(id);
    return AI_STATE_ID::NONE;
}

const char* AI_STATE::GetStateName(AI_STATE_ID id)
{
    return id > AI_STATE_ID::NONE && id < AI_STATE_ID::COUNT ? STATES[static_cast<int16_t>(id)] : "UNKNOWN";
}

AI_STATE_CONFIG AI_STATE::CreateConfig(AI_STATE_ID, INIFILE_LINE_DATA*)
{
    return {};
}

/*
 * Turns the words of AI files into numbers, and those numbers into states. GetStateId and
 * AI_getEventId look up a name and give its place in STATES or EVENTS as the enum's value, so both
 * tables must keep the order of their enums. CreateConfig and Create go the other way: they take a
 * number, pick its row in STATES and call that row's reader or maker. The tables are constant, so
 * the calls share nothing that changes. What matches no row gives UNKNOWN, NONE, null or an empty
 * config.
 */
#include "ai/state.h"

#include <algorithm>

#include "ai/states/anim.h"
#include "ai/states/cower.h"
#include "ai/states/attach.h"
#include "ai/states/die.h"
#include "ai/states/gang.h"
#include "ai/states/patrol.h"
#include "ai/states/ride.h"
#include "base/ini/ini.h"
#include "base/strings/strings.h"
#include "developer/dbg.h"
#include "npcs/npc.h"

namespace {

// Gives each state's constructor the same signature, so that a plain function pointer in STATES
// can stand for it.
template<class STATE>
std::unique_ptr<AI_STATE> make(NPC& npc)
{
    return std::make_unique<STATE>(npc);
}

// For states without words of their own: the line goes unread and the size stays 0.
AI_STATE_CONFIG readNothing(INIFILE_LINE_DATA*)
{
    return {};
}

/// A row's place is the state's number.
constexpr struct {
    const char* name;
    std::unique_ptr<AI_STATE> (*make)(NPC& npc);
    AI_STATE_CONFIG (*readConfig)(INIFILE_LINE_DATA* line);
} STATES[] = {
    {"state_anim",      make<AI_STATE_ANIM>, AI_STATE_ANIM::ReadConfig},
    {"state_patrol",    make<AI_STATE_PATROL>, AI_STATE_PATROL::ReadConfig},
    {"state_flee",      make<AI_STATE>, readNothing},  // he stands: who shall flee gets a route
    {"state_cower",     make<AI_STATE_COWER>, AI_STATE_COWER::ReadConfig},
    {"state_die",       make<AI_STATE_DIE>, AI_STATE_DIE::ReadConfig},
    {"state_driver",    make<AI_STATE_DRIVER>, AI_STATE_DRIVER::ReadConfig},
    {"state_passenger", make<AI_STATE_PASSENGER>, AI_STATE_PASSENGER::ReadConfig},
    {"state_mental",    make<AI_STATE_MENTAL>, AI_STATE_MENTAL::ReadConfig},
    {"state_attack",    make<AI_STATE_ATTACK>, AI_STATE_ATTACK::ReadConfig},
    {"state_defend",    make<AI_STATE_DEFEND>, AI_STATE_DEFEND::ReadConfig},
    {"state_attach",    make<AI_STATE_ATTACH>, AI_STATE_ATTACH::ReadConfig},
    {"state_gang",      make<AI_STATE_GANG>, AI_STATE_GANG::ReadConfig},
    {"state_cutscene",  make<AI_STATE>, readNothing},  // others move him
};
// This catches a missing row, but not two that are swapped: then a name would lead to the wrong
// state.
static_assert(std::size(STATES) == static_cast<size_t>(AI_STATE_ID::COUNT));

// The groups of 1 to 10 fill places 13 to 22, which is why GROUP_BOSS_DEAD is 23 in the enum.
constexpr const char* EVENTS[] = {
    "event_startup",           "event_force",             "event_arrived",           "event_standown",
    "event_onscreen",          "event_timer_complete",    "event_see_armed",         "event_see_enemy",
    "event_see_corpse",        "event_hear_warning",      "event_hear_noise",        "event_health_injured",
    "event_health_low",        "event_group_1_remaining", "event_group_2_remaining", "event_group_3_remaining",
    "event_group_4_remaining", "event_group_5_remaining", "event_group_6_remaining", "event_group_7_remaining",
    "event_group_8_remaining", "event_group_9_remaining", "event_group_10_remaining", "event_group_boss_dead",
};
static_assert(std::size(EVENTS) == static_cast<size_t>(AI_EVENT_ID::COUNT));

// NONE is -1 and would become a huge index as size_t, so ids are tested here before they index
// STATES.
bool exists(AI_STATE_ID id)
{
    return id > AI_STATE_ID::NONE && id < AI_STATE_ID::COUNT;
}

}  // namespace

AI_EVENT_ID AI_getEventId(const char* name)
{
    const auto place = std::ranges::find_if(EVENTS, [name](const char* event) { return STRING_isSame(name, event); });
    return place == std::end(EVENTS) ? AI_EVENT_ID::UNKNOWN : static_cast<AI_EVENT_ID>(place - EVENTS);
}

AI_STATE_ID AI_STATE::GetStateId(const char* name)
{
    const auto place = std::ranges::find_if(STATES, [name](const auto& row) { return STRING_isSame(name, row.name); });
    return place == std::end(STATES) ? AI_STATE_ID::NONE : static_cast<AI_STATE_ID>(place - STATES);
}

const char* AI_STATE::GetStateName(AI_STATE_ID id)
{
    return exists(id) ? STATES[static_cast<size_t>(id)].name : "UNKNOWN";
}

// The states made as plain AI_STATE, flee and cutscene, get this when they begin.
void AI_STATE::Enter(const AI_STATE_CONFIG&)
{
    m_npc.StopWalking();
}

std::unique_ptr<AI_STATE> AI_STATE::Create(AI_STATE_ID id, NPC& npc)
{
    if (exists(id))
        return STATES[static_cast<size_t>(id)].make(npc);
    DEBUG_printf("AI_STATE > WARNING > Cannot create unknown state %d\n", static_cast<int32_t>(id));
    return nullptr;
}

AI_STATE_CONFIG AI_STATE::CreateConfig(AI_STATE_ID id, INIFILE_LINE_DATA* line)
{
    if (exists(id))
        return STATES[static_cast<size_t>(id)].readConfig(line);
    DEBUG_printf("AI_STATE > WARNING > Cannot create unknown config %d\n", static_cast<int32_t>(id));
    return {};
}

/// What the texts of people can name: the files below ai/, and "state" in a person's section of entities.ini. The
/// program knows states and events by these tables, and the builder finds misspelt words with them.
#pragma once
#include <string_view>

struct AI_STATE_WORDS {
    const char* name;
    std::string_view things;    ///< Kinds of things that its words name: clips, routes, sets of nodes, furniture. "name" is any.
    std::string_view keywords;  ///< Separated by blanks; "navigate=set" takes the name of a set.
};
/// A row's place is the state's number.
constexpr AI_STATE_WORDS AI_STATE_NAMES[] = {
    {"state_anim", "clip", "loop looplast random single blend"},
    {"state_patrol", "route",
     "run trigger group delay anim=number moveanim=clip random cannot_fall navigate=set pickuphealth start=waypoint"},
    {"state_flee", "name", ""},
    {"state_cower", "clip", ""},
    {"state_die", "", "onfire delete"},
    {"state_driver", "furniture route set", "nospline enter exit"},
    {"state_passenger", "furniture set", "enter exit"},
    {"state_mental", "set", "preanim=clip"},
    {"state_attack", "set", "lock preanim=clip target=navnode"},
    {"state_defend", "set", "crouch stay locked preanim=clip target=navnode"},
    {"state_attach", "furniture", ""},
    {"state_gang", "", "boss"},
    {"state_cutscene", "", ""},
};
constexpr const char* AI_EVENT_NAMES[] = {
    "event_startup",           "event_force",             "event_arrived",           "event_standown",
    "event_onscreen",          "event_timer_complete",    "event_see_armed",         "event_see_enemy",
    "event_see_corpse",        "event_hear_warning",      "event_hear_noise",        "event_health_injured",
    "event_health_low",        "event_group_1_remaining", "event_group_2_remaining", "event_group_3_remaining",
    "event_group_4_remaining", "event_group_5_remaining", "event_group_6_remaining", "event_group_7_remaining",
    "event_group_8_remaining", "event_group_9_remaining", "event_group_10_remaining", "event_group_boss_dead",
};

/// Below ai/. The first letter of a file's name picks its folder; null: there is none for it.
constexpr const char* AI_getFolder(char firstLetter)
{
    switch (firstLetter | 0x20) {
    case 'c': return "common";
    case 'd': return "default";
    case 'm': return "custom";
    default: return nullptr;
    }
}

/// People of four sides who fight while new ones keep coming and scripts interfere: for tests, and for the pilot, who looks
/// on. BATTLE=1 or 2 in the environment leads them from the wharf to another level.
#pragma once
#include <algorithm>
#include <cstdlib>
#include <initializer_list>
#include <string>

#include "base/ini/ini.h"
#include "base/maths/random.h"
#include "npcs/npc.h"
#include "npcs/npcinit.h"
#include "outcomes/outcome.h"
#include "player/player.h"
#include "session/state.h"
#include "tests/support/wishes.h"

namespace BATTLE {

constexpr int PEOPLE = 30, SCRIPTS = 200;
constexpr struct PLACES {
    const char* level;
    int32_t section;
    const char* nodes;
    std::initializer_list<const char*> places;
} BATTLES[] = {{"places/breakwater/m19", 1, "wharf", {"2 2 ", "-3 5 ", "6 28 ", "-9 27 ", "-13 9 ", "-1 27 ", "-9.5 14 "}},
               {"places/test", 1, "none", {"2 2 ", "5 6 ", "-5 8 ", "-4 16 ", "2 14 ", "-14 2 ", "-20 3 ", "-12 3 "}},
               {"places/docks/m02", 3, "court", {"0 -23 ", "-3 -23 ", "-6 -25 ", "2 -28 "}}};

inline const auto& GetBattle()
{
    return BATTLES[std::clamp(static_cast<int>(GetNumber("BATTLE", 0)), 0, 2)];
}

inline const char* Pick(std::initializer_list<const char*> words)
{
    return words.begin()[RAND_getInt() % words.size()];
}
inline std::string PickMan() { return "man" + std::to_string(RAND_getInt() % PEOPLE); }

/// Whoever is dead is followed by another one.
inline void AddMissing()
{
    for (int i = 0; i < PEOPLE; ++i) {
        const std::string name = "man" + std::to_string(i);
        if (ENTITY_MANAGER::FindManager("NPCS"_name)->FindEntityByHash(HASHNAME(name.c_str())))
            continue;  // who is being deleted still has his name
        const std::string place = Pick(GetBattle().places);
        const double x = std::atof(place.c_str()), y = std::atof(place.c_str() + place.find(' '));
        const auto shift = [] { return static_cast<float>(RAND_getInt() % 300) / 100; };
        NPC_INIT::CreateFromIni(
            "[npc " + name + "]\nmodel = guard\nvisible = on\ntake_damage = on\nhealth = 100\nnavnodes = " +
            GetBattle().nodes + "\n"
            "sight = 25 120\nhearing = 15\nsecs_per_bullet = 0.4\nbullets_per_burst = 3\nsecs_between_bursts = 1\n"
            "prefer_run = on\nalways_on = on\ngrenades = 1\n"
            "pos = " + std::to_string(x + 0.4 * shift()) + " " + std::to_string(y + shift()) + " 0\n"
            "weapon = " + Pick({"mossberg", "sniper", "none"}) + "\n"
            "group = " + Pick({"one", "two", "three"}) + "\n"
            "affiliation = " + Pick({"enemy", "rival", "wild", "rogue"}) + "\n"
            "state = " + Pick({"state_attack", "state_gang boss", "state_gang", "state_defend", "state_mental"}) + "\n");
    }
}

/// What scripts may say at any moment.
inline void WriteScripts()
{
    for (int i = 0; i < SCRIPTS; ++i) {
        std::string line =
            "x npc " + PickMan() + " " +
            Pick({"state state_patrol round_a delay anim 1 navigate NODES", "state state_attack",
                  "state state_defend NODES stay", "state state_anim HIT_LEFT HIT_RIGHT", "state state_cower",
                  "state state_gang boss", "state state_mental", "state state_die", "state state_die onfire delete",
                  "state state_driver van nospline enter", "state state_attach van", "state state_cutscene", "damage 60",
                  "move ", "patrol 2", "patrol a4", "grenades 2 molotov", "lookat player",
                  "lookat npc man3", "lookat clear", "navnodes NODES", "navnodes none", "alignment rival",
                  "alignment player", "fov 10 360", "hearing 0", "accuracy 100", "collision off", "collision on",
                  "Immortal on", "Immortal off", "unspawn", "spawn", "delete"});
        if (const size_t nodes = line.find("NODES"); nodes != line.npos)
            line.replace(nodes, 5, GetBattle().nodes);
        if (line.ends_with("move "))
            line += Pick(GetBattle().places) + std::string("1");
        INIFILE_LINE_DATA data;
        data.Read(line.data(), line.data() + line.size());
        OUTCOME_LIST::FindOrCreate(HASHNAME(1 + i))->AddLine(&data);
    }
}

/// Of the game's time, 60 a second.
inline void UpdateFrame(int frame)
{
    if (frame % 30 == 0)
        AddMissing();
    if (frame % 7 == 0)
        OUTCOME::RunNamedList(HASHNAME(1 + RAND_getInt() % SCRIPTS));
    MAIN_getPlayer()->health.SetHealth(100);
}

}  // namespace BATTLE

/// Conditions on what happens in the level: so many killed, a door open, a pickup taken. When they hold, the objective
/// runs the outcome list that bears its name, and the story goes on.
#pragma once
#include <cstdint>

#include "base/containers/hashname.h"

class OBJECTIVE
{
public:
    /// What the player did in this step. See NoteEvent.
    enum EVENT : uint32_t {
        FIRED = 1,
        TOOK_HEALTH = 2,
        TOOK_AMMO = 4,
        TOOK_ARMOUR = 8,
        TOOK_WEAPON = 0x10,
        TOOK_FURNITURE = 0x20,
        TOOK_GAME_BOX = 0x40,
        KILL_RACK_FULL = 0x80,     ///< He has killed so many that the world may slow down,
        KILL_RACK_SECOND = 0x100,  ///< or enough for a short time of it.
    };

    static void LevelOpen();
    static void LevelClose();
    static void UpdateAll();  ///< Once a step. Forgets the events.
    static void NoteEvent(EVENT event);
    static OBJECTIVE* FindByName(const char* name);  ///< Null: there is none.
    void RunOutcome();                               ///< Whatever its conditions.
};

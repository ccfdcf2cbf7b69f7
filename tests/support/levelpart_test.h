/// Tests that try many places of the sample game's levels: the player is alone there, with a pistol in his hand.
#pragma once
#include "developer/gameconsole.h"
#include "tests/support/player_test.h"
#include "weapons/arsenal.h"

struct LEVEL_PART {
    const char* path;
    int32_t section;
    friend void PrintTo(const LEVEL_PART& part, std::ostream* out) { *out << part.path << " " << part.section; }
};

class LevelPartTest : public PlayerTest, public testing::WithParamInterface<LEVEL_PART>
{
protected:
    LevelPartTest() : PlayerTest(GetParam().path, Device::KEYBOARD, GetParam().section)
    {
        GAMECONSOLE_define("DONT_TRIP_TRIGGERS", 1, true);  // scripts would take him away
        RemovePeople();
        GetPlayer().SetImmortal(true);
        GetPlayer().GetArsenal()->AddWeapon("Beretta"_name, {.spare = 24, .rounds = AMMUNITION::FULL_CLIP});
        Tap(CONTROL_ACTION::WEAPON_1);
        Step(2);
        frameTime = 1 / 30.0f;
    }
};

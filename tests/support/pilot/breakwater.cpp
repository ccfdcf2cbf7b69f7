// The breakwater, from the wharf to the top of the tower.
#include "tests/support/pilot/pilot.h"

using namespace PILOT;

namespace {

/// Up the 41 steps. The last lamp burns when he is at the top.
void climbTheTower()
{
    TryToGo(0, 93);
    Picture("tower_door");
    GoTo(0, 95);
    GoTo(-2.6f, 95);
    Picture("stairs_1");
    GoTo(-2.6f, 98);
    Picture("stairs_2");
    GoTo(-2.6f, 100.1f);
    Picture("stairs_3");
    GoTo(0, 100.1f);
    Picture("stairs_4");
    GoTo(2.6f, 100.1f);
    Picture("stairs_5");
    GoTo(2.6f, 97.5f);
    Picture("stairs_6");
    GoTo(2.6f, 95);
    Picture("stairs_7");
    TryToGo(1, 95, 2);
}

const PLAN mole("mole", [] {
    WaitForControl();
    Type("define no_damage");
    Type("outcome section 2");
    Type("npcgroup watch delete");
    Type("outcome player position 0 34 1 180");
    Wait(0.5f);
    Picture("mole_00");
    TryToGo(0.2f, 45);
    for (int i = 1; i < 10; ++i) {
        Picture("mole_0" + std::to_string(i));
        Wait(2);
    }
    TryToGo(0.2f, 52);
    Picture("mole_10");
    TryToGo(0.2f, 60);
    Picture("mole_11");
    Type("outcome player position 0 80 1 180");
    TryToGo(-2, 84);
    TryToGo(-4, 89);
    for (int i = 2; i < 9; ++i) {
        LookAt({-22, 86, 9}, 2);
        Picture("mole_1" + std::to_string(i));
        Wait(1);
    }
});

const PLAN tower("tower", [] {
    WaitForControl();
    Type("define no_damage");
    Type("outcome section 2");
    Type("outcome player position 0 88 1 180");
    Wait(1);
    climbTheTower();
    Picture("top");
});

}  // namespace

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

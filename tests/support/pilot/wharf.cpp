// The people of the wharf when they are alone, as one sees them from the stack of crates.
#include "cameras/camera.h"
#include "developer/gameconsole.h"
#include "npcs/npc.h"
#include "player/player.h"
#include "program/state.h"
#include "tests/support/pilot/pilot.h"

using namespace PILOT;

namespace {

void setSight(float distance)
{
    for (const char* name : {"watch_a", "watch_b", "tench", "crew_1", "crew_2", "edge"})
        if (NPC* const npc = NPC::Find(HASHNAME(name)))
            npc->SetSight(distance, 120);
}

void watch()
{
    constexpr float SECONDS = 30, PAUSE = 0.5f;
    WaitForControl();
    GAMECONSOLE_define("CAMERA_SWITCH", 1, true);
    setSight(0.1f);
    PLAYER& player = *MAIN_getPlayer();
    player.SetPosition({0, 21.4f, 3.6f}, 180);
    CAMERAS::GetPlayerCamera()->SetOrbitFromHeading(180);
    LookAt({2, 29, 0.5f}, 1);
    Tap("f8");
    player.SetPosition({0, 60, 1}, 180);  // the camera stays
    setSight(25);
    for (int i = 100; i < 100 + SECONDS / PAUSE; ++i) {
        Wait(PAUSE);
        Picture("wharf" + std::to_string(i));
    }
}

const PLAN wharf("wharf_watch", watch);

}  // namespace

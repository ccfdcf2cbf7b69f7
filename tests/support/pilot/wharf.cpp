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

/// From the stack's northern end, or over its southern one.
void lookFrom(float y, const VEC3& at, const VEC3& player)
{
    GAMECONSOLE_define("CAMERA_SWITCH", 1, true);
    const float heading = at.y > y ? 180 : 0;
    MAIN_getPlayer()->SetPosition({0, y, 3.6f}, heading);
    CAMERAS::GetPlayerCamera()->SetOrbitFromHeading(heading);
    LookAt(at, 1);
    Tap("f8");
    MAIN_getPlayer()->SetPosition(player, 180);  // the camera stays
}

void film(float seconds, float pause)
{
    for (int i = 100; i < 100 + seconds / pause; ++i) {
        Wait(pause);
        Picture("wharf" + std::to_string(i));
    }
}

void watch()
{
    WaitForControl();
    setSight(0.1f);
    lookFrom(21.4f, {2, 29, 0.5f}, {0, 60, 1});
    setSight(25);
    film(30, 0.5f);
}

/// He has fired, and waits behind a crate: they come.
void hunt()
{
    WaitForControl();
    MAIN_getPlayer()->SetImmortal(true);
    setSight(0.1f);
    lookFrom(10.6f, {4, 6, 0.5f}, {2.6f, 6, 1});
    setSight(25);
    Tap("mouse left");
    Wait(3);
    MAIN_getPlayer()->SetPosition({4.7f, 7.3f, 1}, 180);
    film(40, 0.8f);
}

const PLAN wharf("wharf_watch", watch);
const PLAN hunted("wharf_hunt", hunt);

}  // namespace

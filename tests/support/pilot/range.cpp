// The yard for shooting: what is on its table, and on whom it is tried.
#include "npcs/corpse.h"
#include "npcs/npcinit.h"
#include "player/player.h"
#include "program/state.h"
#include "tests/support/pilot/pilot.h"
#include "weapons/arsenal.h"

using namespace PILOT;

namespace {

void addMan(float x, float y, const std::string& lines = "")
{
    NPC_INIT::CreateFromIni("[npc man]\nmodel = guard\nvisible = on\ntake_damage = on\nhealth = 30\npos = " + std::to_string(x) +
                            " " + std::to_string(y) + " 0\n" + lines + "\n");
}

/// What is nearest to him there.
void takeFromTable(float x)
{
    GoTo(x, 10);
    TryToGo(x, 8.5f, 5, 0.15f);
    LookAt({x, 7.45f, 0.8f});
    Tap("f");
    Wait(0.5f);
}

void fireAt(const VEC3& place, int shots)
{
    LookAt(place);
    for (; shots > 0; --shots)
        Tap("mouse left", 0.4f);
}

void film(const std::string& name, int pictures, float step = 0.15f)
{
    for (int i = 0; i < pictures; ++i) {
        Picture(name + std::to_string(100 + i));
        Wait(step);
    }
}

void tryTwoPistols()
{
    WaitForControl();
    takeFromTable(-10.2f);
    takeFromTable(-10.5f);
    Tap("x");
    Wait(0.5f);
    GoTo(-13.5f, 6);
    LookAt({-14, -2, 1});
    for (int i = 0; i < 5; ++i) {
        Hold("mouse left");
        film("pair" + std::to_string(i), 3, 0.1f);
        Release("mouse left");
        Wait(0.1f);
    }
}

void tryTheKnife()
{
    WaitForControl();
    takeFromTable(-11.65f);
    addMan(-14, 6, "rot = 0");
    GoTo(-14, 7.3f);
    LookAt({-14, 6, 1.2f});
    Tap("mouse left");
    film("knife", 20, 0.1f);
}

void finishTheWounded()
{
    WaitForControl();
    takeFromTable(-10.2f);
    addMan(-14, 2, "doubletap = on");
    GoTo(-14, 7);
    fireAt({-14, 2, 1.1f}, 4);
    GoTo(-14, 4);
    LookAt({-14, 2, 0.3f});
    film("wounded", 12, 0.5f);
    Tap("b");
    film("wounded_b", 16, 0.25f);
}

const PLAN plans[] = {{"pair", tryTwoPistols}, {"knife", tryTheKnife}, {"wounded", finishTheWounded}};

}  // namespace

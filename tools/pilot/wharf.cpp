// The people of the wharf when they are alone, as one sees them from the stack of crates.
#include <algorithm>
#include <cmath>
#include <iterator>
#include <span>

#include "cameras/camera.h"
#include "developer/gameconsole.h"
#include "fullscreen/fades.h"
#include "npcs/npc.h"
#include "player/player.h"
#include "tools/pilot/pilot.h"

using namespace PILOT;

namespace {

void setSight(float distance)
{
    for (const char* name : {"watch_a", "watch_b", "tench", "crew_1", "crew_2", "boatman"})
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

struct VIEW {
    const char* who;
    VEC3 eye;
    float fov;
};
constexpr VIEW VIEWS[] = {{"crew_2", {-1, 21, 5.6f}, 0.42f},   {"watch_a", {-9.5f, 16, 5.9f}, 0.42f},
                          {"watch_b", {9.6f, 16, 5.9f}, 0.42f}, {"boatman", {1, 14, 5.6f}, 0.42f},
                          {"crew_1", {1, 21.5f, 5.6f}, 0.42f}, {"brill", {-10.4f, 17.5f, 2.6f}, 0.8f}};

/// Who is in the shed is seen from its corner; the others from a roof, neither from above nor from far away.
const VIEW& chooseView(const VEC3& place)
{
    constexpr float SHED_WALL = -10, BEST = 7.5f;
    const std::span<const VIEW> roofs = std::span(VIEWS).first(std::size(VIEWS) - 1);
    const auto getFault = [&](const VIEW& view) {
        return std::fabs(std::hypot(place.x - view.eye.x, place.y - view.eye.y) - BEST);
    };
    return place.x < SHED_WALL ? VIEWS[std::size(VIEWS) - 1] : *std::ranges::min_element(roofs, {}, getFault);
}

/// Every other second, or in EVERY so many: those at the fire, and whoever walks, stands and carries. FROM and TO are
/// seconds.
void watch()
{
    constexpr float PICTURE = SHADOWS_COME / 60.0f;
    WaitForControl();
    setSight(0.1f);
    lookFrom(21.4f, {2, 29, 0.5f}, {0, 60, 1});
    setSight(25);
    MAIN_screenFadeIn(FADE_HUD, 0, 0.1f);
    const int from = static_cast<int>(GetNumber("FROM", 0)), to = static_cast<int>(GetNumber("TO", 30)),
              every = std::max(static_cast<int>(GetNumber("EVERY", 2)), 2);
    Wait(static_cast<float>(from));
    for (int second = from; second < to; second += every) {
        for (const VIEW& own : VIEWS) {
            const NPC* const npc = NPC::Find(HASHNAME(own.who));
            const VEC3 place = npc ? npc->GetPosition() : VEC3{};
            const VIEW& view = chooseView(place);
            MTX matrix;
            MTX_lookAlong(&matrix, view.eye, place - view.eye);
            CAMERAS::GetPlayerCamera()->FlyTo(matrix);
            CAMERAS::GetPlayerCamera()->SetFov(view.fov);
            Picture(std::to_string(10000 + second) + own.who, SHADOWS_COME);
        }
        Wait(static_cast<float>(every) - PICTURE * std::size(VIEWS));
    }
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

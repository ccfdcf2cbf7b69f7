// What one hears at a place, or when one thing is done, as a sound of its own: SOUNDS=/folder PLAN=hear_pistol, with
// CORVATH_SOUND. Each plan needs a fresh start; the word "musicvol 0" leaves the music out.
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <string>

#include "cameras/camera.h"
#include "developer/gameconsole.h"
#include "npcs/npc.h"
#include "player/player.h"
#include "sounds/gameaudio.h"
#include "tools/pilot/pilot.h"
#include "weapons/arsenal.h"

using namespace PILOT;

namespace {

/// While it lives, all that is heard goes to SOUNDS/NAME.wav.
class RECORDING
{
public:
    explicit RECORDING(const std::string& name) : m_name(name), m_begin(GetEnd()) {}
    ~RECORDING()
    {
        constexpr size_t HEADER = 44;
        const auto size = static_cast<uint32_t>(GetEnd() - m_begin);
        const uint32_t whole = size + HEADER - 8;
        std::ifstream all(std::getenv("CORVATH_SOUND"), std::ios::binary);
        std::ofstream piece(std::string(std::getenv("SOUNDS")) + "/" + m_name + ".wav", std::ios::binary);
        char bytes[HEADER];
        all.read(bytes, HEADER);
        std::memcpy(bytes + 4, &whole, sizeof whole);
        std::memcpy(bytes + HEADER - 4, &size, sizeof size);
        piece.write(bytes, HEADER);
        all.seekg(m_begin);
        piece << all.rdbuf();
        const VEC3 ears = CAMERAS::GetPlayerCamera()->GetPosition();
        std::fprintf(stderr, "PILOT: heard %s, with the ears at %.1f %.1f %.1f\n", m_name.c_str(), ears.x, ears.y, ears.z);
    }

private:
    static std::streamoff GetEnd() { return std::ifstream(std::getenv("CORVATH_SOUND"), std::ios::ate).tellg(); }
    std::string m_name;
    std::streamoff m_begin;
};

/// 0 looks south, 90 west.
void standAt(float x, float y, float heading)
{
    MAIN_getPlayer()->SetPosition({x, y, 1}, heading);
    CAMERAS::GetPlayerCamera()->SetOrbitFromHeading(heading);
    Wait(4);  // the last room's loops end
}

void beAlone()
{
    WaitForControl();
    GAMECONSOLE_define("DONT_TRIP_TRIGGERS", 1, true);
    RemovePeople();
}

struct ROOM { const char* name; float x, y, heading; };

/// He stands still, and then goes ten steps.
void hearRooms(std::initializer_list<ROOM> rooms)
{
    beAlone();
    for (const ROOM& room : rooms) {
        standAt(room.x, room.y, room.heading);
        const RECORDING recording(room.name);
        Wait(4);
        Hold("w");
        Wait(3.4f);
        Release("w");
        Wait(1);
    }
}

const PLAN course("hear_test_rooms", [] {
    hearRooms({{"test_yard", -6, 1.5f, 270}, {"test_hall", -5, 13.4f, 270}, {"test_store", 10.6f, 14.2f, 180}});
});
const PLAN docks("hear_docks_rooms", [] {
    hearRooms({{"docks_hall", -4, -2, 270}, {"docks_passage", 0, -5.5f, 0}, {"docks_passage_again", 0, -18, 180},
               {"docks_court", 3, -22, 90}, {"docks_quay", 6.5f, 1.8f, 270}});
});
const PLAN breakwater("hear_breakwater_rooms", [] {
    hearRooms({{"breakwater_wharf", 2.6f, 2, 180}, {"breakwater_shed", -11.4f, 17.4f, 180}, {"breakwater_mole", 0, 33.5f, 180}});
});

// ---- Weapons --------------------------------------------------------------------------------------------------------

struct WEAPON { const char* name; std::initializer_list<const char*> things; const char* key; float hold, pause; int times; };

void use(const WEAPON& weapon)
{
    WaitForControl();
    for (const char* const thing : weapon.things)
        TakeFromTable(thing);
    if (weapon.things.size() > 1 && *weapon.key == 'm')
        Tap("x");
    GoTo(-14, 8);
    LookAt({-14, -2.8f, 1.6f});
    if (const GunWeapon* const gun = MAIN_getPlayer()->GetArsenal()->GetCurrentGun(Arsenal::RIGHT))
        std::fprintf(stderr, "PILOT: he has %s\n", gun->GetSpec().name);
    if (const Weapon* const thrown = MAIN_getPlayer()->GetArsenal()->GetWeapon(Arsenal::THROWN_SLOT))
        std::fprintf(stderr, "PILOT: to throw: %s\n", thrown->GetSpec().name);
    Wait(3);
    const RECORDING recording(weapon.name);
    Wait(0.5f);
    for (int i = 0; i < weapon.times; ++i) {
        Hold(weapon.key);
        Wait(weapon.hold);
        Release(weapon.key);
        Wait(weapon.pause);
    }
}

const PLAN pistol("hear_pistol", [] { use({"pistol", {"pistol1"}, "mouse left", 0.1f, 1.9f, 3}); });
const PLAN pistols("hear_two_pistols", [] { use({"two_pistols", {"pistol1", "pistol2"}, "mouse left", 0.6f, 1.4f, 3}); });
const PLAN shotgun("hear_shotgun", [] { use({"shotgun", {"shotgun1"}, "mouse left", 0.1f, 2.4f, 3}); });
const PLAN rifle("hear_rifle", [] {
    WaitForControl();
    Type("outcome furniture range_shotgun1 unspawn");  // it lies in the way
    use({"rifle", {"rifle1"}, "mouse left", 0.1f, 2.4f, 3});
});
const PLAN knife("hear_knife", [] { use({"knife", {"knife1"}, "mouse left", 0.1f, 1.9f, 3}); });
const PLAN grenade("hear_grenade", [] { use({"grenade", {}, "g", 0.25f, 4.5f, 2}); });
const PLAN bottle("hear_fire_bottle", [] { use({"fire_bottle", {"bottle1"}, "g", 0.25f, 7, 1}); });

// ---- A fire, and things that happen ---------------------------------------------------------------------------------

const PLAN fire("hear_fire", [] {
    beAlone();
    constexpr struct { ROOM at; bool isShut; } PLACES[] = {
        {{"fire_near", 3, 16.8f, 180}, false}, {{"fire_far", -5.6f, 18, 270}, false}, {{"fire_left", 5.3f, 20.2f, 180}, false},
        {{"fire_right", 0.7f, 20.2f, 180}, false}, {{"fire_door", 8.6f, 16, 90}, true}};
    for (const auto& [at, isShut] : PLACES) {
        if (isShut)
            Type("outcome portal passage close");
        standAt(at.x, at.y, at.heading);
        const RECORDING recording(at.name);
        Wait(5);
    }
});

const PLAN door("hear_door", [] {
    beAlone();
    standAt(0, -3.05f, 0);
    const RECORDING recording("door");
    for (int i = 0; i < 2; ++i) {
        Wait(1);
        Tap("e");
        Wait(5);
    }
});

const PLAN gate("hear_gate", [] {
    beAlone();
    standAt(0, 29.6f, 180);
    const RECORDING recording("gate");
    Wait(1);
    Type("outcome portal wharf_gate open");
    Wait(5);
});

const PLAN chest("hear_chest", [] {
    beAlone();
    standAt(0, 10.5f, 90);
    const RECORDING recording("chest");
    Wait(1);
    GoTo(-3.3f, 10.5f);
    Wait(6);
});

const PLAN glass("hear_glass", [] {
    beAlone();
    standAt(-6, 2, 180);
    const RECORDING recording("glass");
    for (int i = 0; i < 3; ++i) {
        Wait(0.8f);
        AUDIO_play3DSound("GLOBAL_EFFECTS", "GLASS", {-5.5f, 4.5f, 0.2f});
        Wait(0.9f);
    }
});

/// What a bullet hits, from near.
const PLAN hits("hear_hits", [] {
    constexpr struct { ROOM from; VEC3 at; } GROUNDS[] = {{{"bullet_iron", -27.5f, 6, 180}, {-27.5f, 9, 1.3f}},
                                                          {{"bullet_wood", -32, 4, 90}, {-35, 4, 1.3f}},
                                                          {{"bullet_stone", -12, 1, 270}, {-9, 1, 1.3f}},
                                                          {{"bullet_water", -14.8f, 6.3f, 0}, {-14.8f, 3.3f, 0}}};
    WaitForControl();
    TakeFromTable("pistol1");
    for (const auto& [from, at] : GROUNDS) {
        standAt(from.x, from.y, from.heading);
        LookAt(at);
        const RECORDING recording(from.name);
        for (int i = 0; i < 3; ++i) {
            Wait(0.6f);
            Tap("mouse left", 0.1f);
            Wait(1.2f);
        }
        Picture(from.name);
    }
});

// ---- With music -----------------------------------------------------------------------------------------------------

const PLAN quay("hear_quay_fight", [] {
    WaitForControl();
    Type("outcome section 6");
    Wait(2);
    WaitForControl();
    MAIN_getPlayer()->SetImmortal(true);
    MAIN_getPlayer()->GetArsenal()->AddWeapon("Beretta"_name, {.spare = 60, .rounds = AMMUNITION::FULL_CLIP});
    Tap("1");
    standAt(17, -8, 180);
    const RECORDING recording("quay_fight");
    GoTo(17, -4.6f);
    Fight(12);
});

const PLAN wharf("hear_wharf_fight", [] {
    WaitForControl();
    MAIN_getPlayer()->SetImmortal(true);
    const RECORDING recording("wharf_fight");
    GoTo(0, 4);
    Fight(16);
});

}  // namespace

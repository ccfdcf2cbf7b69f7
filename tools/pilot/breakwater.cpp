// The breakwater, from the wharf to the top of the tower.
#include <algorithm>
#include <cstdio>

#include "cutscenes/cutscene.h"
#include "furniture/furniture.h"
#include "levels/level.h"
#include "player/game.h"
#include "player/player.h"
#include "session/state.h"
#include "tools/pilot/pilot.h"
#include "tools/pilot/plans.h"

using namespace PILOT;

namespace {

/// To the clerk in his shed, who has the key.
void takeTheKey()
{
    Picture("wharf");
    TryToGo(-8.6f, 4);
    TryToGo(-9, 8);
    Fight(20, 25);
    Picture("wharf_1");
    TryToGo(-11.2f, 8);
    TryToGo(-11.2f, 13);
    Picture("brill_0");
    Wait(2);
    Picture("brill_1");
    Wait(4);
    Picture("key");
}

/// Past those at the fire.
void openTheGate()
{
    TryToGo(-11, 13.4f);
    TryToGo(-11, 21);
    TryToGo(-11.4f, 24);
    // Who is hurt runs for the gate: once its lamp burns, they give up.
    const auto isStrong = [] { return MAIN_getPlayer() && MAIN_getPlayer()->health.GetHealth() > 65; };
    for (int i = 0; i < 6 && isStrong(); ++i) {
        Fight(8, 30);
        Picture("fight_" + std::to_string(i));
    }
    TryToGo(-11, 24, 5, 0.3f);  // straight through the doorway: he would stay in the corner beside it
    TryToGo(-8, 24);
    if (isStrong())
        Fight(6, 30);
    TryToGo(-1, 30);
    GoTo(0, 31);
    LookAt({0, 32, 1});
    Picture("gate");
    Tap("e");
    Wait(1);
    GoTo(0, 34);
    Picture("lamp6");
    Wait(1.5f);
    LookAt({-2.6f, 31, 1.6f});
    Picture("lamp6_lit");
}

const PLAN wharf("wharf", [] {
    WaitForControl();
    takeTheKey();
    openTheGate();
});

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
    GoTo(2.8f, 100.2f);
    Picture("stairs_5");
    GoTo(2.6f, 97.5f);
    Picture("stairs_6");
    GoTo(2.6f, 95);
    Picture("stairs_7");
    // Not a frame longer: what is shown then is compared with pictures.
    for (int i = 0; i < 120 && !CutSceneManager::IsPlaying(); ++i)
        TryToGo(1, 95, 0.01f);
}

void fireTheGun()
{
    const auto isBehindIt = [] { return MAIN_getPlayer()->GetMode() == PLAYER_MODE::MOUNTED; };
    TryToGo(-2, 84.5f);
    for (int i = 0; i < 4 && !isBehindIt(); ++i) {
        TryToGo(-4.5f, 86.4f, 3, 0.2f);
        LookAt({-4.9f, 86.4f, 1.2f}, 2);
        Picture("gun_" + std::to_string(i));
        Tap("f", 0.3f);
        Wait(0.5f);
    }
    if (!isBehindIt())
        return;
    Hold("mouse left");
    // He follows it all the time; when it has had enough, it flies away and is gone.
    const auto find = [] {
        const FURNITURE* const helicopter = FURNITURE::FindAny("helicopter"_name);
        return helicopter && !(helicopter->flags & FURNITURE_HIDDEN) ? helicopter : nullptr;
    };
    for (int i = 0; i < 1800 && find() && !HasDied(); ++i) {
        constexpr VEC3 CABIN = {0, 0, 0.8f};
        if (LookAt(find()->GetPosition() + CABIN, 0.02f))
            Wait(0.02f);
        if (i % 50 == 0)
            Picture("gun_" + std::to_string(i / 50 + 2));
    }
    Release("mouse left");
    if (HasDied())
        return;
    Expect([=] { return !find(); }, 1, "the helicopter has had enough");
    Tap("e", 0.3f);
    Wait(1);
    TryToGo(-2, 84);
}

/// The van comes, and fire from above; then the gun at the head against the helicopter.
void runAlongTheMole()
{
    TryToGo(-0.3f, 39.4f);
    TryToGo(-1.9f, 39.4f);
    Tap("f", 0.2f);
    Picture("mole_rifle");
    TryToGo(0.2f, 42);
    Fight(25, 40);
    Picture("mole_van");
    GoTo(0.2f, 51);
    Fight(20, 30);
    TryToGo(0.4f, 57);
    Picture("mole_tide");
    TryToGo(2.4f, 63);
    GoTo(2, 70);
    GoTo(0, 76);
    Picture("mole_end");
    GoTo(-2, 84);
    fireTheGun();
}

void leaveTheTown()
{
    runAlongTheMole();
    if (!HasDied())
        climbTheTower();
}

const PLAN mole("mole", [] {
    WaitForControl();
    Type("define no_damage");
    Type("outcome section 2");
    Type("outcome objective lamp6_burns on");
    Type("outcome player position 0 34 1 180");
    runAlongTheMole();
});

/// How often he comes through: "odds" on the wharf, "odds_mole" from there to the tower. GAMES=10 CLUMSY=2
void play(int32_t section, void (*part)())
{
    int won = 0;
    const int games = static_cast<int>(GetNumber("GAMES", 5));
    float health = 0;
    for (int i = 0; i < games; ++i) {
        WaitForControl();
        MAIN_getGame()->ResetPlayerSave();  // else he comes back at his last checkpoint
        LEVEL::RequestChange(section, LEVEL_RESTART);
        Wait(1);  // the old one is still open
        WaitForControl();
        part();
        won += !HasDied();
        health += HasDied() ? 0 : MAIN_getPlayer()->health.GetHealth();
    }
    std::fprintf(stderr, "ODDS: %d of %d, with a health of %.0f\n", won, games, health / static_cast<float>(std::max(won, 1)));
}

const PLAN odds("odds", [] {
    play(1, [] {
        takeTheKey();
        if (!HasDied())
            openTheGate();
    });
});
const PLAN oddsMole("odds_mole", [] { play(2, runAlongTheMole); });

/// Each time at the same moments, and never when the beam is there, which may look anywhere: the pictures are compared.
void watchTheEnd()
{
    if (!WaitUntil(CutSceneManager::IsPlaying, 10))
        return;
    constexpr struct { float seconds; const char* moment; } END[] = {{2, "hands"}, {11, "town"}, {12, "ship"}};
    for (const auto& [seconds, moment] : END) {
        Wait(seconds);
        Picture(moment);
    }
}

const PLAN tower("tower", [] {
    WaitForControl();
    Type("define no_damage");
    Type("outcome player position 0 81 1 180");
    Wait(1);
    fireTheGun();
    climbTheTower();
    watchTheEnd();
});

/// Death costs little: he comes back to the last lamp, and finds all as he left it.
const PLAN death("death", [] {
    WaitForControl();
    Type("outcome section 2");
    Wait(1);
    Type("outcome player kill");
    Wait(14);
    WaitForControl();
    for (const char* name : {"watch_a", "tench", "boatman"})
        if (IsSomebody(name))
            Fail("the wharf is his");
    Picture("again_gate");
    LookAt({-2.6f, 31, 2});
    Picture("again_lamp");
    LookAt({0, 10, 1}, 3);
    Picture("again_wharf");
    GoTo(0, 35);
    Wait(6);
    Picture("again_mole");
});

}  // namespace

void PLANS::PlayBreakwater()
{
    constexpr int TRIES = 10, HONEST_TRIES = 2;  // the wharf is no place for somebody who stands and fires
    WaitForControl();
    for (int tries = 0; !CutSceneManager::IsPlaying(); ++tries) {
        if (tries == TRIES)
            Fail("he gets to the top of the tower");
        if (GetSection() == 1) {
            takeTheKey();
            openTheGate();
        }
        if (!HasDied())
            leaveTheTown();
        if (HasDied()) {
            WaitForControl();
            if (tries >= HONEST_TRIES)
                Type("define no_damage");
        }
    }
    watchTheEnd();
    Expect([] { return !CutSceneManager::IsPlaying(); }, 110, "the credits end");
}

namespace {

const PLAN breakwater("breakwater", [] { PLANS::PlayBreakwater(); });

}  // namespace

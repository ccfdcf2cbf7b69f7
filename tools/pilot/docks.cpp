// The docks, from his home to the arch.
#include "furniture/furniture.h"
#include "tools/pilot/pilot.h"
#include "tools/pilot/plans.h"

using namespace PILOT;

namespace {

void lightFirstLamp()
{
    Picture("home");
    GoTo(0.1f, -2.7f);
    Wait(2);
    Picture("lamp1");
}

void reachSecondLamp()
{
    GoTo(0, -3.1f);
    Tap("e");
    Wait(0.6f);
    if (IsSomebody("man1") && StrikeFromBehind("man1")) {
        Wait(1);
        TakeGun();
        Picture("armed");
    }
    GoTo(0, -18.4f);
    Picture("lamp2");
}

void fightAt(float x, float y)
{
    TryToGo(x, y);
    Fight(60);
}

void reachThirdLamp()
{
    GoTo(1.7f, -17);  // behind the crate, until somebody opens the door
    LookAt({0, -20, 1});
    Wait(5);
    Fight(12);
    Picture("lured");
    GoTo(0, -19.2f);
    Tap("e");
    Wait(0.7f);
    Fight(30);
    fightAt(0, -21.6f);
    Picture("court");
    fightAt(-5.5f, -23);
    GoTo(-10.4f, -26);
    GoTo(-11, -28.2f);
    Wait(1);
    Picture("key");
    GoTo(-6, -22.8f);
    GoTo(3.4f, -23.5f);
    GoTo(4.6f, -26.6f);
    Wait(2);
    Picture("lamp3");
}

void fightInTheStore()
{
    GoTo(4.6f, -27);
    Tap("e");
    Wait(1.5f);
    Fight(40);
    Picture("store");
    fightAt(7.2f, -27);
    fightAt(7.2f, -24);
    fightAt(8.4f, -22.6f);
    fightAt(16.5f, -22.6f);
    Picture("store_end");
    GoTo(17, -22);
    Tap("e");
    Wait(1);
    GoTo(17, -19);
    Picture("alley");
    GoTo(16.6f, -12.6f);
    for (int i = 0; i < 6; ++i) {
        Wait(1);
        LookAt({18.7f, -13, 0.3f}, 0.5f);
        Picture("rudd");
    }
    GoTo(17, -7.4f);
    Wait(2);
    Picture("lamp4");
}

void takeTheBurner()
{
    for (const float x : {18.66f, 19.08f, 19.5f})  // cartridges, bandages and a vest lie beside the lamp
        TryToGo(x, -7.25f, 4, 0.15f);
    GoTo(17, -5);
    Picture("quay");
    // They throw something at whoever stays there.
    for (int i = 0; i < 6 && !HasDied(); ++i) {
        Fight(4);
        TryToGo(17, -11, 4);
        Wait(2);
        TryToGo(17, -5, 4);
    }
    fightAt(17, -3);
    Picture("quay_end");
    GoTo(23.6f, -3.7f);
    Wait(1);
    Picture("burner");
    GoTo(27.8f, -0.8f);
    Wait(2);
    Picture("lamp5");
}

void leave()
{
    Picture("arch");
    TryToGo(31, -1.5f);
    Expect([] { return GetSection() == 0; }, 8, "the level ends");  // she speaks first
}

}  // namespace

void PLANS::PlayDocks(int section)
{
    // What he does in each section: the first one is that of his home.
    constexpr void (*STEPS[])() = {lightFirstLamp,  reachSecondLamp, reachThirdLamp,
                                   fightInTheStore, takeTheBurner,   leave};
    constexpr int TRIES = 40;
    WaitForControl();
    for (int tries = 0; GetSection() != 0 && GetSection() < section; ++tries) {
        if (tries == TRIES)
            Fail("he gets through the docks");
        if (GetSection() > 2)
            TakeGun();
        if (const int now = GetSection())  // the level may have ended meanwhile
            STEPS[now - 1]();
        if (HasDied())
            WaitForControl();
    }
}

namespace {

const PLAN docks("docks", [] { PLANS::PlayDocks(); });

/// Of those that are loaded.
bool isAsItShould(int lamp, bool burns)
{
    const FURNITURE* const lit = FURNITURE::Find(HASHNAME(("lamp" + std::to_string(lamp)).c_str()));
    return !lit || !(lit->flags & FURNITURE_HIDDEN) == burns;
}

/// Who comes back finds what the lamps before have left behind.
const PLAN comesBack("comes_back", [] {
    constexpr struct {
        int section, lamps;
        const char* gone;  ///< Who is no longer there.
    } RETURNS[] = {{2, 1, nullptr}, {3, 2, "man1"}, {4, 3, "man2"}, {5, 4, "man4"}, {6, 5, "man9"}};
    for (const auto& [section, lamps, gone] : RETURNS) {
        PLANS::PlayDocks(section);
        Wait(2);
        Type("outcome section reset");
        Wait(1);
        WaitForControl();
        Wait(1);
        if (GetSection() != section)
            Fail("he comes back in section " + std::to_string(section));
        for (int lamp = 1; lamp <= 5; ++lamp)
            if (!isAsItShould(lamp, lamp <= lamps))
                Fail("lamp " + std::to_string(lamp) + " is as it was, in section " + std::to_string(section));
        if (gone && IsSomebody(gone))
            Fail(std::string(gone) + " is gone");
        Picture("back");
        // Who dies beyond the third or the fifth lamp finds the way open: they wait for the key, and for the burner.
        if (section == 3 || section == 5) {
            Type(section == 3 ? "outcome player position 4.6 -25.6 1 270" : "outcome player position 28.2 -0.6 1 270");
            Wait(1);
            if (GetSection() != section)
                Fail("lamp " + std::to_string(section) + " stays dark without what he has to find first");
            Type("outcome section reset");
            Wait(1);
            WaitForControl();
        }
    }
});

void peep()
{
    WaitForControl();
    GoTo(3.6f, -1.4f);
    for (int i = 0; i < 6; ++i) {
        Wait(0.8f);
        Picture("keyhole");
    }
}
const PLAN keyhole("keyhole", peep);

void open()
{
    for (int i = 0; i < 30; ++i) {
        Wait(1);
        Picture("opening");
    }
}
const PLAN opening("opening", open);

}  // namespace

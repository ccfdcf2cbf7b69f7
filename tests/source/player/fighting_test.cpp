#include "ai/soundevents.h"
#include "furniture/furniture.h"
#include "npcs/npc.h"
#include "npcs/npcinit.h"
#include "npcs/retort.h"
#include "render/cameras/cameras.h"
#include "tests/support/player_test.h"
#include "world/portal.h"

namespace {

using enum CONTROL_ACTION;

class FightingTest : public PlayerTest
{
protected:
    FightingTest()
    {
        GetPlayer().SetPosition({2, 3, 1}, 180);  // he looks north, into the yard
        CAMERAS::GetPlayerCamera()->SetOrbitFromHeading(180);
        Step(0.3f);
    }
    /// He stands there and does nothing.
    static NPC& MakeMan(const VEC3& place, const char* name = "man")
    {
        char lines[200];
        std::snprintf(lines, sizeof lines,
                      "[npc %s]\nmodel = guard\npos = %g %g %g\nvisible = on\ntake_damage = on\nhealth = 100\n"
                      "affiliation = enemy\nstate = state_anim loop STAND\n",
                      name, static_cast<double>(place.x), static_cast<double>(place.y), static_cast<double>(place.z));
        NPC_INIT::CreateFromIni(lines);
        return *NPC::Find(HASHNAME(name));
    }
    static GunWeapon& GetGun() { return *GetPlayer().GetArsenal()->GetCurrentGun(Arsenal::RIGHT); }
};

TEST_F(FightingTest, HitsWhatTheCrosshairPointsAt)
{
    NPC& man = MakeMan({2, 9, 0});
    Step(0.2f);
    LookAt(man.GetPosition() + VEC3{0, 0, 0.3f});
    const int32_t rounds = GetGun().RoundsRemaining;
    Hold(ATTACK);
    EXPECT_TRUE(StepUntil(0.25f, [&] { return GetGun().RoundsRemaining < rounds; })) << "a quarter of a second at most";
    Step(0.2f);
    EXPECT_LT(man.health, 100);
    Step(1);
    EXPECT_EQ(GetGun().RoundsRemaining, rounds - 1) << "one shot a click";
    Release(ATTACK);
}

/// The muzzle of a long gun reaches past somebody at arm's length.
TEST_F(FightingTest, HitsWhoStandsAtArmsLength)
{
    for (const CONTROL_ACTION weapon : {WEAPON_1, WEAPON_2}) {
        Tap(weapon);
        Step(0.5f);
        NPC& man = MakeMan({2, 3.8f, 0});
        Step(0.2f);
        LookAt(man.GetPosition() + VEC3{0, 0, 0.3f});
        Tap(ATTACK);
        EXPECT_TRUE(StepUntil(0.8f, [&] { return man.health < 100; })) << static_cast<int>(weapon);
        man.Delete();
        Step(1);
    }
}

/// From behind the end of a high wall the eye sees more than the muzzle would: he leans the gun out.
TEST_F(FightingTest, HitsWhomHeSeesPastAWall)
{
    constexpr float END = 9, SOUTH = -18;
    int seen = 0;
    for (const float aside : {-0.35f, -0.25f, -0.15f, 0.0f}) {
        GetPlayer().SetPosition({END, SOUTH - 6, 1.15f}, 180);  // else the view holds still
        StepFrame();
        GetPlayer().SetPosition({END + aside, SOUTH - 0.5f, 1.15f}, 180);
        CAMERAS::GetPlayerCamera()->SetOrbitFromHeading(180);
        NPC& man = MakeMan({END, SOUTH + 6, 0.15f});
        Step(0.5f);
        const VEC3 chest = man.GetPosition() + VEC3{0, 0, 0.3f};
        LookAt(chest);
        VEC3 shown;
        TARGET_getAimPoint(&shown, 0, 0);
        if (VEC3_distanceSq(&shown, &chest) < 1) {
            ++seen;
            Tap(ATTACK);
            EXPECT_TRUE(StepUntil(0.8f, [&] { return man.health < 100; })) << aside;
        }
        man.Delete();
        Step(1);
    }
    EXPECT_GE(seen, 3);
}

/// The eye is close to the open leaf beside him: his shots begin before it.
TEST_F(FightingTest, HitsFromADoorwayBesideTheLeaf)
{
    PORTAL& gate = *PORTAL::FindByName("gate");
    gate.Open(gate.cells[0], true, 1);
    Step(1);
    const VEC3 threshold = {gate.box.centre.x, gate.box.centre.y, gate.box.minimum.z};
    int seen = 0;
    for (const float side : {-0.5f, 0.5f})
        for (const float aside : {-3.0f, 0.0f, 3.0f}) {
            GetPlayer().SetPosition(threshold + VEC3{side, 0.6f, 1}, 180);
            CAMERAS::GetPlayerCamera()->SetOrbitFromHeading(180);
            NPC& man = MakeMan(threshold + VEC3{aside, 4.5f, 0});
            Hold(ZOOM);
            const VEC3 chest = man.GetPosition() + VEC3{0, 0, 0.3f};
            LookAt(chest);
            VEC3 shown;
            TARGET_getAimPoint(&shown, 0, 0);
            if (VEC3_distanceSq(&shown, &chest) < 0.3f) {
                ++seen;
                Tap(ATTACK);
                EXPECT_TRUE(StepUntil(0.8f, [&] { return man.health < 100; })) << side << " " << aside;
            }
            Release(ZOOM);
            man.Delete();
            Step(0.3f);
        }
    EXPECT_GE(seen, 4);
}

/// The muzzle is beside the eye, but shots go where one looks: past him by a hand's breadth is past him.
TEST_F(FightingTest, HitsNobodyBesideTheCrosshair)
{
    constexpr struct { float aside, above; bool isHit; } CASES[] = {
        {0, 0.3f, true}, {0.45f, 0.3f, false}, {-0.45f, 0.3f, false}, {0, 1.15f, false}};
    for (const auto& [aside, above, isHit] : CASES) {
        NPC& man = MakeMan({2, 5.5f, 0});
        Step(0.2f);
        LookAt(man.GetPosition() + VEC3{aside, 0, above});
        Tap(ATTACK);
        Step(0.5f);
        EXPECT_EQ(man.health < 100, isHit) << aside << ' ' << above;
        man.Delete();
        Step(1.5f);
    }
}

/// So near a miss counts as a hit for who looks along a pistol, but not in a scope.
TEST_F(FightingTest, AScopeShowsEachMiss)
{
    GetPlayer().GetArsenal()->AddWeapon("sniper"_name, {.rounds = 5});
    GetPlayer().SetPosition({2, 0.6f, 1}, 180);
    for (const CONTROL_ACTION weapon : {WEAPON_1, WEAPON_3}) {
        Tap(weapon);
        Hold(ZOOM);
        Step(1);
        NPC& man = MakeMan({2, 10, 0});
        Step(0.2f);
        LookAt(man.GetPosition() + VEC3{0.39f, 0, 0.3f}, 2);
        Tap(ATTACK);
        Step(0.5f);
        EXPECT_EQ(man.health < 100, weapon == WEAPON_1);
        man.Delete();
        Release(ZOOM);
        Step(1.5f);
    }
}

/// Just past the edge of a high wall, too, a grenade flies where the crosshair is.
TEST_F(FightingTest, ThrowsPastAnEdge)
{
    constexpr float END = 9, SOUTH = -18;
    MissileWeapon& grenades = *GetPlayer().GetArsenal()->GetMissileWeapon(Arsenal::THROWN_SLOT);
    grenades.count = 4;  // one stays: the record goes with the last
    for (const float aside : {-0.5f, -0.3f, -0.1f}) {
        GetPlayer().SetPosition({END + aside, SOUTH - 1, 1.15f}, 180);
        CAMERAS::GetPlayerCamera()->SetOrbitFromHeading(180);
        Step(0.5f);
        VEC3 shown = {END, SOUTH, 0};
        for (float x = END; x < END + 3 && shown.y < SOUTH + 4; x += 0.1f) {  // until he sees past it
            LookAt({x, SOUTH + 6, 1.2f}, 0.2f);
            TARGET_getAimPoint(&shown, 0, 0);
        }
        const int32_t count = grenades.count;
        const FURNITURE* grenade = nullptr;
        Hold(THROW_ITEM);
        EXPECT_TRUE(StepUntil(1.5f, [&] {
            if (GetPlayer().GetArsenal()->GetCurrentWeapon(Arsenal::RIGHT) == &grenades)
                grenade = GetPlayer().GetArsenal()->GetHandModel(Arsenal::RIGHT);
            return grenades.count < count;
        }));
        Release(THROW_ITEM);
        Step(0.5f);
        ASSERT_TRUE(grenade);
        EXPECT_GT(grenade->GetPosition().y, SOUTH + 1) << aside;
        Step(1);
    }
}

/// Who takes aim may miss a little, but not beside somebody who stands close by.
TEST_F(FightingTest, ForgivesLittleMissesFromAfar)
{
    constexpr struct { float distance; bool isHit; } CASES[] = {{1.5f, false}, {8, true}};
    Tap(ZOOM);
    for (const auto& [distance, isHit] : CASES) {
        NPC& man = MakeMan({2, 3 + distance, 0});
        Step(0.5f);
        const VEC3 beside = man.GetPosition() + VEC3{0.36f, 0, 0.3f}, way = {0, 1, 0};
        HIT_RESULT result;
        EXPECT_EQ(man.HitTest(beside - way, beside + way, true, &result), isHit) << distance;
        man.Delete();
        Step(0.1f);
    }
}

TEST_F(FightingTest, RunsAwayAfterAShot)
{
    GetPlayer().SetPosition({2, 12, 1}, 180);
    Tap(ATTACK);
    Step(1.5f);
    const VEC3 start = GetPlayer().GetPosition();
    int32_t changes = 0, animation = -1;
    Hold(BACKWARD);
    for (int frame = 0; frame < 120; ++frame) {
        StepFrame();
        changes += std::exchange(animation, GetPlayer().GetAnimation()->base.GetCurrent()) != animation;
    }
    Release(BACKWARD);
    const VEC3 way = GetPlayer().GetPosition() - start;
    EXPECT_LT(way.y, -6);
    EXPECT_LT(std::abs(way.x), 2) << "round the crates";
    EXPECT_LT(changes, 8);
}

TEST_F(FightingTest, ReloadsAndPutsAway)
{
    const int32_t all = GetGun().RoundsRemaining + GetGun().ClipsRemaining;
    for (int shot = 0; shot < 3; ++shot) {
        Tap(ATTACK);
        Step(0.5f);
    }
    EXPECT_EQ(GetGun().RoundsRemaining, 9);
    Tap(RELOAD);
    EXPECT_TRUE(StepUntil(4, [] { return GetGun().RoundsRemaining == 12; }));
    EXPECT_EQ(GetGun().RoundsRemaining + GetGun().ClipsRemaining, all - 3);
    Tap(HOLSTER_WEAPON);
    EXPECT_TRUE(GetPlayer().IsWeaponStowed());
    Tap(NEXT_WEAPON);
    EXPECT_EQ(GetPlayer().GetArsenal()->GetCurrentWeapon(Arsenal::RIGHT)->GetSpec().nameHash, "Beretta"_name);
    Tap(WEAPON_2);
    EXPECT_EQ(GetPlayer().GetArsenal()->GetCurrentWeapon(Arsenal::RIGHT)->GetSpec().nameHash, "mossberg"_name);
}

/// One notch beyond the last weapon empties his hands only while all is quiet.
TEST_F(FightingTest, ChangesWeaponsRoundAndRoundInAFight)
{
    const Arsenal& arsenal = *GetPlayer().GetArsenal();
    Tap(PREVIOUS_WEAPON);
    EXPECT_FALSE(arsenal.GetCurrentWeapon(Arsenal::RIGHT));
    Tap(WEAPON_1);
    Step(0.5f);
    Tap(ATTACK);
    Step(0.5f);
    Tap(PREVIOUS_WEAPON);
    EXPECT_EQ(arsenal.GetCurrentWeapon(Arsenal::RIGHT)->GetSpec().nameHash, "mossberg"_name);
    Tap(NEXT_WEAPON);
    EXPECT_EQ(arsenal.GetCurrentWeapon(Arsenal::RIGHT)->GetSpec().nameHash, "Beretta"_name);
}

/// He does not fire by himself later on, and stays behind his wall; a trigger that is still pulled fires.
TEST_F(FightingTest, ForgetsShotsWhileHeLoads)
{
    for (const bool isHeld : {false, true}) {
        GetGun().RoundsRemaining = 5;
        Tap(RELOAD);
        Step(0.5f);
        Hold(ATTACK);
        Step(0.1f);
        if (!isHeld)
            Release(ATTACK);
        ASSERT_TRUE(StepUntil(4, [] { return GetGun().RoundsRemaining == 12; }));
        Step(1.5f);
        EXPECT_EQ(GetGun().RoundsRemaining, isHeld ? 11 : 12);
        Release(ATTACK);
    }
}

/// At once; then he goes on loading.
TEST_F(FightingTest, ThrowsWhileHeLoads)
{
    const MissileWeapon& grenades = *GetPlayer().GetArsenal()->GetMissileWeapon(Arsenal::THROWN_SLOT);
    const int32_t count = grenades.count, full = GetGun().RoundsRemaining;
    Tap(ATTACK);
    Step(1.5f);
    Tap(RELOAD);
    Step(0.3f);
    Tap(THROW_ITEM);
    EXPECT_TRUE(StepUntil(0.8f, [&] { return grenades.count < count; }));
    EXPECT_TRUE(StepUntil(4, [&] { return GetPlayer().GetArsenal()->GetCurrentRounds(Arsenal::RIGHT) == full; }));
}

TEST_F(FightingTest, FiresAfterAThrow)
{
    const int32_t rounds = GetGun().RoundsRemaining;
    Tap(THROW_ITEM);
    Step(0.3f);
    Tap(ATTACK);
    EXPECT_TRUE(StepUntil(2, [&] { return GetPlayer().GetArsenal()->GetCurrentRounds(Arsenal::RIGHT) == rounds - 1; }));
}

TEST_F(FightingTest, HisLeftHandTakesUpTheSecondGunAfterAThrow)
{
    GunWeapon& gun = GetGun();
    gun.isPairAvailable = true;
    Tap(DUAL_WEAPON);
    const int32_t rounds = gun.RoundsRemaining + gun.ClipsRemaining;
    Tap(THROW_ITEM);
    ASSERT_TRUE(StepUntil(1, [&] { return !gun.isPaired; }));
    EXPECT_TRUE(StepUntil(4, [&] { return gun.isPaired; }));
    EXPECT_EQ(gun.RoundsRemaining + gun.ClipsRemaining, rounds);
}

/// Round by round, and a shot in between stops it, whenever the trigger is pulled.
TEST_F(FightingTest, LoadsAShotgunUntilHeWantsToFire)
{
    constexpr float SOON = 0.45f;
    Tap(WEAPON_2);
    for (const bool aims : {false, true})
        for (const float after : {0.0f, 0.2f, 0.4f, 0.6f, 0.8f}) {
            Step(1.5f);
            GetGun().RoundsRemaining = 1;
            GetGun().ClipsRemaining = 20;
            Tap(RELOAD);
            ASSERT_TRUE(StepUntil(4, [] { return GetGun().RoundsRemaining == 3; }));
            if (aims)
                Hold(ZOOM);
            Step(after);
            Tap(ATTACK);
            bool hasFired = false;
            for (int32_t frame = 0, rounds = 0; frame < SOON / frameTime; ++frame) {
                StepFrame();
                hasFired |= GetGun().RoundsRemaining < std::exchange(rounds, GetGun().RoundsRemaining);
            }
            EXPECT_TRUE(hasFired) << aims << ' ' << after;
            Release(ZOOM);
        }
    Step(1);
    Tap(RELOAD);
    EXPECT_TRUE(StepUntil(8, [] { return GetGun().RoundsRemaining == 6; }));
}

/// It takes long until it is ready: a pull meanwhile counts then, once.
TEST_F(FightingTest, AShotgunLosesNoPull)
{
    constexpr float READY = 1.1f;
    Tap(WEAPON_2);
    for (const bool aims : {false, true})
        for (const float after : {0.1f, 0.3f, 0.45f, 0.6f, 0.75f}) {
            Step(1.5f);
            if (aims)
                Hold(ZOOM);
            Step(0.5f);
            const int32_t rounds = GetGun().RoundsRemaining = 6;
            Tap(ATTACK);
            ASSERT_TRUE(StepUntil(0.5f, [&] { return GetGun().RoundsRemaining < rounds; }));
            Step(after);
            Tap(ATTACK);
            Tap(ATTACK);
            Step(READY - after);
            EXPECT_EQ(GetGun().RoundsRemaining, rounds - 2) << aims << ' ' << after;
            Step(1.5f);
            EXPECT_EQ(GetGun().RoundsRemaining, rounds - 2) << aims << ' ' << after;
            Release(ZOOM);
        }
}

TEST_F(FightingTest, StrikesWhereHeLooks)
{
    const float heading = ANGLE_wrap(GetPlayer().GetHeading() + 150);
    CAMERAS::GetPlayerCamera()->SetOrbitFromHeading(heading);
    StepFrame();
    Tap(MELEE);
    Step(0.25f);
    EXPECT_LT(ANGLE_difference(GetPlayer().GetHeading(), heading), 20);
}

TEST_F(FightingTest, StrikesAndThrows)
{
    NPC& man = MakeMan({2, 3.75f, 0});
    Step(0.2f);
    Tap(HOLSTER_WEAPON);
    Tap(MELEE);
    EXPECT_TRUE(StepUntil(1.5f, [&] { return man.health < 100; }));
    man.Delete();
    Step(1.5f);

    const MissileWeapon& grenades = *GetPlayer().GetArsenal()->GetMissileWeapon(Arsenal::THROWN_SLOT);
    EXPECT_EQ(grenades.count, 3);
    GetPlayer().SetPosition(GetPlayer().GetPosition(), 90);
    Step(0.2f);
    Hold(THROW_ITEM);
    Step(0.5f);
    EXPECT_LT(ANGLE_difference(GetPlayer().GetHeading(), 180), 20) << "he faces where it flies";
    Release(THROW_ITEM);
    Step(1);
    EXPECT_EQ(grenades.count, 2);
}

/// Somebody stands before the corner where he is: there are 70 cm on both sides.
TEST_F(FightingTest, NobodyIsHeldInACorner)
{
    constexpr VEC3 CORNER = {8.4f, 0.6f, 1};
    MakeMan({7.75f, 1.25f, 0});
    GetPlayer().SetPosition(CORNER, 180);
    CAMERAS::GetPlayerCamera()->SetOrbitFromHeading(180);
    Step(0.3f);
    Hold(FORWARD);
    EXPECT_TRUE(StepUntil(1.5f, [&] { return GetPlayer().GetPosition().y > CORNER.y + 2; }));
}

/// What is pressed during a blow comes after it.
TEST_F(FightingTest, LosesNoPress)
{
    const Arsenal& arsenal = *GetPlayer().GetArsenal();
    Tap(HOLSTER_WEAPON);
    Step(0.5f);
    Tap(MELEE);
    Step(0.2f);
    Tap(WEAPON_1);
    EXPECT_TRUE(StepUntil(1.5f, [&] { return arsenal.GetCurrentGun(Arsenal::RIGHT) != nullptr; }));
    Step(0.5f);
    GetGun().RoundsRemaining = 5;
    Tap(MELEE);
    Step(0.2f);
    Tap(RELOAD);
    EXPECT_TRUE(StepUntil(4, [] { return GetGun().RoundsRemaining == 12; }));
    for (const bool isSomebodyNear : {false, true}) {
        if (isSomebodyNear) {  // the first blow fells one of them
            const VEC3 feet = GetPlayer().GetPosition() - VEC3{0, 0, 1};
            MakeMan(feet + ANGLE_getFacing(145) * 1.4f, "left");
            MakeMan(feet + ANGLE_getFacing(215) * 1.4f, "right");
        }
        Step(1);
        Tap(MELEE);
        Step(0.2f);
        Tap(MELEE);
        Step(0.6f);
        EXPECT_EQ(GetPlayer().IsStriking(), isSomebodyNear) << "the second blow";
    }
}

/// Who presses once too often does not strike the air over him.
TEST_F(FightingTest, StrikesNobodyWhoHasFallen)
{
    NPC& man = MakeMan({2, 4.2f, 0});
    Step(0.2f);
    Tap(MELEE);
    ASSERT_TRUE(StepUntil(0.6f, [&] { return man.IsDead(); }));
    Hold(ZOOM);  // this ends the blow
    ASSERT_TRUE(StepUntil(0.2f, [] { return !GetPlayer().IsStriking(); }));
    Tap(MELEE);
    EXPECT_FALSE(GetPlayer().IsStriking());
    Step(1);
    Tap(MELEE);
    EXPECT_TRUE(GetPlayer().IsStriking());
    Release(ZOOM);
}

/// The blow itself takes a third of a second, whatever his legs want.
TEST_F(FightingTest, GoesOnAfterABlow)
{
    for (const CONTROL_ACTION next : {FORWARD, ATTACK, CROUCH}) {
        Tap(MELEE);
        Step(0.1f);
        Hold(next);
        EXPECT_FALSE(StepUntil(0.15f, [] { return !GetPlayer().IsStriking(); })) << static_cast<int>(next);
        EXPECT_TRUE(StepUntil(0.2f, [] { return !GetPlayer().IsStriking(); })) << static_cast<int>(next);
        Release(next);
        Step(1);
    }
}

/// A quick click too many does not fire the gun that he takes next.
TEST_F(FightingTest, ForgetsClicksWithTheGun)
{
    const Arsenal& arsenal = *GetPlayer().GetArsenal();
    for (const int32_t frames : {4, 8, 12, 16}) {
        Tap(WEAPON_1);
        Step(2);
        for (int32_t click = 0; click < frames; click += 4) {
            Tap(ATTACK);
            Step(2 * frameTime);
        }
        Tap(WEAPON_2);
        const int32_t rounds = arsenal.GetCurrentRounds(Arsenal::RIGHT);
        Step(1.5f);
        EXPECT_EQ(arsenal.GetCurrentRounds(Arsenal::RIGHT), rounds) << frames;
    }
}

/// As often as the gun can, however quick the fingers are; and the shots end with them.
TEST_F(FightingTest, FiresAsLongAsSomebodyClicks)
{
    constexpr float CLICKING = 2, SILENCE = 0.3f, SECOND_GUN = 0.1f;
    constexpr struct { bool isPaired; float between; int32_t shots; } CASES[] = {
        {false, 0.07f, 7}, {false, 0.2f, 7}, {false, 0.4f, 5}, {true, 0.07f, 12}, {true, 0.2f, 12}, {true, 0.4f, 10}};
    GetGun().isPairAvailable = true;
    for (const auto& [isPaired, between, shots] : CASES) {
        if (GetGun().isPaired != isPaired)
            Tap(DUAL_WEAPON);
        Step(3);
        const int32_t first = GetGun().RoundsRemaining = 24;
        for (float now = 0; now < CLICKING; now += between) {
            Tap(ATTACK);
            Step(between - 2 * frameTime);
        }
        Step(SILENCE + (isPaired ? SECOND_GUN : 0) - between);
        const int32_t fired = first - GetGun().RoundsRemaining;
        EXPECT_GE(fired, shots) << isPaired << " " << between;
        Step(2);
        EXPECT_EQ(first - GetGun().RoundsRemaining, fired) << isPaired << " " << between;
    }
}

/// One blow, wherever he stands, and before he can turn round.
TEST_F(FightingTest, WhoExpectsNothingFallsAtOnce)
{
    Tap(HOLSTER_WEAPON);
    for (const float distance : {0.8f, 1.4f, 2.8f}) {
        GetPlayer().SetPosition({2, 3, 1}, 180);
        NPC& man = MakeMan({2, 3 + distance, 0});
        man.health = 250;
        Step(0.2f);
        Tap(MELEE);
        EXPECT_TRUE(StepUntil(0.6f, [&] { return man.IsDead(); })) << distance;
        man.Delete();
        Step(1.5f);
    }
}

/// Wherever the man beside him stands, his fist finds him: also in the next room, but not through its wall.
TEST_F(FightingTest, TurnsToWhomHeStrikes)
{
    constexpr VEC3 YARD = {2, 3, 1}, BEFORE_GATE = {0, 11.4f, 1}, BEFORE_WALL = {4, 11.4f, 1};
    constexpr struct { VEC3 place; float side, distance; bool isHit; } CASES[] = {
        {YARD, -90, 1.4f, true},      {YARD, -45, 1.4f, true},       {YARD, 30, 1.4f, true},
        {YARD, 90, 1.4f, true},       {YARD, 0, 3, true},            {YARD, 0, 3.6f, false},
        {BEFORE_GATE, 0, 1.4f, true}, {BEFORE_GATE, 20, 1.4f, true}, {BEFORE_WALL, 0, 1.4f, false}};
    Tap(HOLSTER_WEAPON);
    for (const auto& [place, side, distance, isHit] : CASES) {
        GetPlayer().SetPosition(place, 180);
        NPC& man = MakeMan(place + ANGLE_getFacing(180 + side) * distance - VEC3{0, 0, 1});
        Step(0.2f);
        EXPECT_EQ(man.cell == GetPlayer().cell, place.y == YARD.y);
        Tap(MELEE);
        EXPECT_EQ(StepUntil(1, [&] { return man.health < 100; }), isHit) << place.x << ' ' << side << ' ' << distance;
        man.Delete();
        Step(1.5f);
    }
}

/// A short press pushes a door open, a long one kicks it in, also from two steps away and at an angle: people hear that.
TEST_F(FightingTest, OpensDoors)
{
    GetPlayer().SetPosition({0.5f, 10.6f, 1}, 205);
    PORTAL& gate = *PORTAL::FindByName("gate");
    gate.flags &= ~(PORTAL_LOCKED | PORTAL_OPEN);
    for (const float held : {0.1f, 0.7f}) {
        gate.CloseDoors(true);
        const auto getAngle = [&] { return std::abs(gate.GetDoors()[0]->GetDoorAngle()); };
        ASSERT_TRUE(StepUntil(5, [&] { return getAngle() < 1; }));
        Hold(ACTION);
        Step(held);
        Release(ACTION);
        bool isHeard = false;
        EXPECT_TRUE(StepUntil(1.5f, [&] {
            isHeard |= !SOUNDEVENTS_get().empty();
            return getAngle() > 60;
        })) << held;
        EXPECT_EQ(isHeard, held > 0.5f);
        Step(1.5f);
    }
}

/// He hears him; whoever expects nothing behind his back is safe.
TEST_F(FightingTest, StrikesWhoFightsAtHisBack)
{
    for (const AI_STATE_ID state : {AI_STATE_ID::ATTACK, AI_STATE_ID::MENTAL, AI_STATE_ID::ANIM}) {
        GetPlayer().SetPosition({2, 3, 1}, 180);
        CAMERAS::GetPlayerCamera()->SetOrbitFromHeading(180);
        NPC& man = MakeMan({2, 1.2f, 0});
        if (state != AI_STATE_ID::ANIM)
            man.brain.ForceState(state, nullptr);
        Step(0.1f);
        Tap(MELEE);
        EXPECT_EQ(StepUntil(0.6f, [&] { return man.health < 100; }), state != AI_STATE_ID::ANIM) << static_cast<int>(state);
        man.Delete();
        Step(1.5f);
    }
}

/// But whoever is under the crosshair comes first.
TEST_F(FightingTest, ShootsWhoFightsAtHisElbow)
{
    for (const bool isAimedAtAnother : {false, true})
        for (const float side : {-50.0f, 50.0f}) {
            GetPlayer().SetPosition({2, 3, 1}, 180);
            CAMERAS::GetPlayerCamera()->SetOrbitFromHeading(180);
            NPC& man = MakeMan(VEC3{2, 3, 0} + ANGLE_getFacing(180 + side) * 1.1f);
            man.brain.ForceState(AI_STATE_ID::ATTACK, nullptr);
            man.GetArsenal().RemoveAll();
            NPC* const another = isAimedAtAnother ? &MakeMan({2, 9, 0}, "another") : nullptr;
            LookAt(another ? another->GetPosition() + VEC3{0, 0, 0.3f} : VEC3{2, 9, 4}, 0.3f);
            Tap(ATTACK);
            Step(0.4f);
            EXPECT_EQ(man.health < 100, !another) << side;
            EXPECT_TRUE(!another || another->health < 100);
            man.Delete();
            if (another)
                another->Delete();
            Step(1.5f);
        }
}

/// Somebody lies there wounded and speaks.
TEST_F(FightingTest, FinishesAWoundedMan)
{
    char lines[200];
    std::snprintf(lines, sizeof lines,
                  "[npc man]\nmodel = guard\npos = 2 7 0\nvisible = on\ntake_damage = on\ndoubletap = on\n"
                  "affiliation = enemy\nstate = state_anim loop STAND\n");
    NPC_INIT::CreateFromIni(lines);
    NPC::Find("man"_name)->ApplyDamage(1000);
    const CORPSE_RETORT& retort = CORPSE_getRetort();
    ASSERT_TRUE(StepUntil(6, [&] { return retort.isActive; }));
    Step(1);
    GetPlayer().SetPosition(retort.points[1] + VEC3{0.8f, 0, 1 - retort.points[1].z}, 90);
    ASSERT_TRUE(StepUntil(2, [] { return GetPlayer().prompts.canHeadbutt; }));
    Tap(MELEE);
    EXPECT_FALSE(MAIN_isHudAllowed());
    const VEC3 start = GetPlayer().GetPosition();
    Hold(BACKWARD);
    Step(0.8f);
    const VEC3 held = GetPlayer().GetPosition() - start;
    EXPECT_LT(VEC3_length(&held), 0.3f);
    Step(0.8f);
    EXPECT_TRUE(MAIN_isHudAllowed());
    EXPECT_FALSE(retort.isActive) << "it has struck him";
    const VEC3 way = GetPlayer().GetPosition() - start;
    EXPECT_GT(VEC3_length(&way), 0.5f) << "he may go";
    Release(BACKWARD);
}

}  // namespace

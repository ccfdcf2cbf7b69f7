#include "tests/support/people_test.h"

#include "animation/anim.h"
#include "audio/sound.h"
#include "base/startup/title.h"
#include "furniture/furniture.h"
#include "interface/layout.h"
#include "interface/objects.h"
#include "interface/screens.h"
#include "weapons/projectile.h"
#include "world/hit.h"
#include "world/portal.h"

using testing::HasSubstr;

namespace {

class NpcTest : public PeopleTest
{
protected:
    static constexpr char PLACE[] = "pos = -4 6 0\n";

    NpcTest() { RemovePeople(); }

    static const Projectile* GetBullet()
    {
        static const Projectile BULLET = [] {
            Projectile bullet("test");
            bullet.damage = 60;
            bullet.damageMin = 20;
            return bullet;
        }();
        return &BULLET;
    }
    /// A shot from two metres before him, at the height of his hips.
    static void Shoot(NPC& npc, HIT hit = {})
    {
        const VEC3 hips = npc.GetPosition() + VEC3{0, 0, 0.1f}, start = hips + VEC3{0, -2, 0};
        HIT_RESULT result;
        ASSERT_TRUE(npc.HitTest(start, hips + VEC3{0, 2, 0}, GetBullet(), &result));
        hit.point = result.point;
        hit.origin = start;
        hit.direction = {0, 1, 0};
        hit.projectile = GetBullet();
        npc.ApplyHit(hit, nullptr);
    }
    /// Their AI files say what happens to them: the state tells it.
    NPC& MakeMember(const std::string& name)
    {
        const char* const logic = writeFile("member.ini", "[state_cower]\nstate event_group_1_remaining state_flee\n"
                                                          "state event_group_2_remaining state_cutscene\n"
                                                          "state event_health_low state_anim\n"
                                                          "state event_health_injured state_anim\n");
        return Make(name, std::string(PLACE) + "group = gang\nstate = state_cower\nlogic = " + logic);
    }
};

/// Afterwards no script can name him to take it away.
TEST_F(NpcTest, TheBarOfHisHealthGoesWithHim)
{
    UI& screens = *MAIN_getGameUI();
    screens.GotoScreen(UI_SCREEN_HUD);
    const auto isShown = [&] {
        Step(0.1f);
        for (int second = 0; second < 3; ++second)
            screens.Update(1);
        return screens.GetLayfile()->FindObject("tracker"_name)->IsShown();
    };
    for (const bool dies : {true, false}) {
        NPC& boss = Make("boss", PLACE);
        boss.SetHudDisplay(true, false, u"BOSS");
        EXPECT_TRUE(isShown());
        dies ? boss.Die() : boss.Delete();
        EXPECT_FALSE(isShown()) << dies;
    }
}

TEST_F(NpcTest, StandsWhereTheLevelPutsHim)
{
    NPC& npc = Make("guard", "pos = -4 6 0.3\nrot = 450\ngroup = watch\nsight = 20 120\naffiliation = rival");
    EXPECT_EQ(npc.GetHeading(), 90);
    EXPECT_EQ(npc.traits.affiliation, 3);
    EXPECT_EQ(npc.GetGroup()->GetMemberCount(), 1);
    Step(0.5f);
    EXPECT_NEAR(npc.GetPosition().z, npc.GetHipHeight(), 0.02f);
    EXPECT_TRUE(npc.cell);
}

TEST_F(NpcTest, DoorsLetHimPass)
{
    PLAYER& player = *MAIN_getPlayer();
    PORTAL& passage = *PORTAL::FindByName("passage");
    player.SetPosition({8, 18, 1}, 0);
    passage.SetDoorAngle(0);  // he sees only the store
    AddEntities("[navnode n1]\nset = n\nlink1 = n2\npos = 6.2 13 0\n[navnode n2]\nset = n\nlink1 = n1\npos = 6.2 20 0\n");
    Step(1);
    Make("alone", "pos = 20 1.5 0\nalways_on = on\nstate = state_anim loop STAND");
    const PORTAL& shutter = *PORTAL::FindByName("shutter");
    EXPECT_TRUE(StepUntil(3, [&] { return shutter.flags & PORTAL_FULLY_OPEN; })) << "where nobody sees them, too";

    player.SetPosition({6.2f, 20.3f, 1}, 0);
    passage.flags &= ~PORTAL_LOCKED;
    for (const float angle : {90.0f, -90.0f}) {
        RemovePeople();
        passage.SetDoorAngle(angle);
        const NPC& man = Make("man", "pos = 6.2 13 0\nweapon = BKNIFE\naffiliation = enemy\nstate = state_mental n");
        EXPECT_TRUE(StepUntil(15, [&] { return man.GetPosition().y > 19; })) << "the open leaf was in his way";
    }
}

TEST_F(NpcTest, HisStepsAreHeard)
{
    constexpr uint32_t EFFECTS = 0;
    NPC& npc = Make("guard", "pos = -4 6 0");
    Step(1);
    EXPECT_FALSE(SOUND_IsCategoryPlaying(EFFECTS));
    npc.Play(NPC_ACTION::WALK);
    EXPECT_TRUE(StepUntil(1.5f, [] { return SOUND_IsCategoryPlaying(EFFECTS); }));
}

TEST_F(NpcTest, SwitchedOffHeIsInNobodysWay)
{
    NPC &guard = Make("guard", "pos = -4 6 0"), &other = Make("other", "pos = -4 8 0");
    Step(0.1f);
    const auto isStopped = [&] {
        MTX upright;
        MTX_identity(&upright);
        VEC3 place = other.GetPosition();
        other.collider.Reset();
        other.collider.Move(&other, upright, &place);
        place = guard.GetPosition() + VEC3{0, 0.2f, 0};
        return other.collider.Move(&other, upright, &place);
    };
    EXPECT_TRUE(isStopped());
    guard.SetActive(false);
    EXPECT_FALSE(isStopped());
    guard.SetActive(true);
    EXPECT_TRUE(isStopped());
}

TEST_F(NpcTest, HisHelmetIsThereWithHimAndFallsWithHim)
{
    NPC& npc = Make("guard", "pos = -4 6 0");
    npc.GetArsenal().LoadHelmet(npc, npc.GetAnim(), "Beretta");
    FURNITURE& helmet = *npc.GetArsenal().GetHelmet();
    npc.SetActive(false);
    EXPECT_TRUE(helmet.flags & FURNITURE_HIDDEN);
    npc.SetActive(true);
    EXPECT_FALSE(helmet.flags & FURNITURE_HIDDEN);
    Step(0.1f);
    npc.Die();
    Step(1);
    EXPECT_LT(helmet.GetPosition().z, 0.5f);
}

/// Who holds his place, or walks his round, would else be drawn back there as one of the other room, and fall.
TEST_F(NpcTest, TheFireOnHimIsThereWithHim)
{
    const auto& effects = ENTITY_MANAGER::FindManager("PARTICLESYS"_name)->GetEntities();
    NPC& guard = Make("guard", PLACE);
    StepFrame();
    const auto before = effects.GetCount();
    guard.SetOnFire();
    for (const bool isThere : {true, false, true}) {
        guard.SetActive(isThere);
        Step(0.1f);
        EXPECT_EQ(effects.GetCount(), before + isThere);
    }
}

TEST_F(NpcTest, StaysWhereAScriptPutsHim)
{
    NPC& guard = Make("guard", "pos = -4 6 0\nstate = state_defend stay");
    Step(1);
    guard.MoveTo({-3, 15, 1});
    Step(2);
    EXPECT_STREQ(guard.cell->name, "hall");
    EXPECT_NEAR(guard.GetPosition().y, 15, 0.5f);
    EXPECT_NEAR(guard.GetPosition().z, 1, 0.2f);
    guard.PlaceAt({-4, 6, 0});
    EXPECT_STREQ(guard.cell->name, "yard");
}

/// The level goes on, without him or without what he cannot hold.
TEST_F(NpcTest, SlipsAreToldAndNoMore)
{
    const struct { const char *lines, *told; bool isThere; } cases[] = {
        {"model = nobody", "(2): npc 'slip': his model is not in chars.ini", false},
        {"pos = 500 0 0", "(2): npc 'slip': he stands in no room", false},
        {"weapon = M60", "'slip' cannot use a 'M60'", true},
        {"weapon = grenade", "'slip' cannot use a 'grenade'", true},
        {"weapon = misspelt", "Attemping to create none existant weapon", true},
        {"grenades = 2 pipe", "'slip' has nothing to throw", true},
        {"deathanim = misspelt", "there is no such clip", true},
        {"state = state_attack preanim misspelt", "there is no clip misspelt", true},
        {"state = state_lost", "there is no such state", true},
        {"affiliation = plaeyr", "there is no such side", true},
        {"state = state_patrol lost", "'slip', state_patrol: there is no such route", true},
        {"state = state_attack lost", "'slip', state_attack: there is no such set of nodes", true},
        {"state = state_driver lost nospline", "'slip', state_driver: there is no such vehicle", true},
        {"state = state_gang bos", "bos means nothing here", true},
        {"logic = d_lost.ini", "There is no file 'ai\\default\\d_lost.ini'", true},
    };
    expectAssert("cannot use a", 2);
    expectAssert("none existant weapon");
    for (const auto& [lines, told, isThere] : cases) {
        NPC_INIT::CreateFromIni("\n[npc slip]\nvisible = on\nmodel = guard\n" + std::string(PLACE) + lines + "\n");
        Step(0.1f);
        EXPECT_THAT(log(), HasSubstr(told)) << lines;
        NPC* const npc = NPC::Find("slip"_name);
        ASSERT_EQ(npc != nullptr, isThere) << lines;
        if (!npc)
            continue;
        EXPECT_EQ(npc->weaponry.kind, WEAPON_CLASS::UNARMED);
        EXPECT_FALSE(npc->GetArsenal().GetCurrentWeapon(Arsenal::RIGHT));
        EXPECT_FALSE(npc->weaponry.hasThrown);
        npc->Destroy();
    }
}

TEST_F(NpcTest, StandsOnWhatIsBelowHim)
{
    NPC& npc = Make("guard", "pos = 1.5 8 1.9\nstand_on_furn = on");  // on three crates
    Step(0.2f);
    EXPECT_NEAR(npc.GetPosition().z - npc.GetHipHeight(), 1.86f, 0.05f);
    npc.MoveTo({-4, 6, 1});
    Step(0.2f);
    EXPECT_NEAR(npc.GetPosition().z - npc.GetHipHeight(), 0, 0.05f);
    npc.MoveTo({1.5f, 8, 3});
    Step(0.2f);
    EXPECT_NEAR(npc.GetPosition().z - npc.GetHipHeight(), 1.86f, 0.05f);
}

TEST_F(NpcTest, BeginsCrouched)
{
    for (const auto& [weapon, clip] : {std::pair{"none", 323}, {"mossberg", 324}, {"sniper", 325}}) {
        NPC& npc = Make("guard", std::string(PLACE) + "crouched = on\nweapon = " + weapon);
        const NPC& copy = *NPC::CreateFromGenerator("copy", {}, npc);
        Step(0.3f);
        EXPECT_EQ(npc.GetAnim()->base.GetCurrent(), clip) << weapon;
        EXPECT_EQ(copy.GetAnim()->base.GetCurrent(), clip) << weapon;
        RemovePeople();
    }
}

TEST_F(NpcTest, LinesOverrideTheAiFile)
{
    const std::string files = "settings = " + std::string(writeFile("settings.ini", "[init]\nhealth 70\nsight 25 120\nhearing 9\n"
                                                                                    "bullets_per_burst 3\n")) + "\n";
    const struct { const char* lines; float health, distance, angle; } cases[] = {
        {"health = -1\n", 70, 25, 120}, {"health = 0\nsight = 10 -1", 0, 10, -1}, {"health = 5\nsight = -1 10", 5, 25, 120}};
    for (const auto& [lines, health, distance, angle] : cases) {
        NPC& npc = Make("guard", files + PLACE + lines);
        EXPECT_EQ(npc.health, health) << lines;
        EXPECT_EQ(npc.traits.sightDistance, distance) << lines;
        EXPECT_EQ(npc.traits.sightAngle, angle) << lines;
        npc.Destroy();
    }
    REG_setDifficulty(2);
    EXPECT_EQ(Make("guard", files + PLACE).traits.bulletsPerBurst, 5);
    REG_setDifficulty(1);
    NPC_INIT::CreateFromIni("[npc other]\nmodel = DACE\nplatform = console\n");
    EXPECT_EQ(NPC::Find("other"), nullptr);
}

TEST_F(NpcTest, ShotsHurtAndKill)
{
    NPC& npc = Make("guard", PLACE);
    StepFrame();
    Shoot(npc, {.distance = 5, .range = 10});
    EXPECT_FLOAT_EQ(npc.health, 70);
    Shoot(npc, {.distance = 5, .range = 10, .isHarmless = true});
    npc.takesDamage = false;
    Shoot(npc, {.distance = 5, .range = 10});
    EXPECT_FLOAT_EQ(npc.health, 70);
    npc.takesDamage = true;
    Shoot(npc, {.distance = 0, .range = 10});
    EXPECT_FALSE(npc.IsDead());
    Shoot(npc, {.distance = 0, .range = 10});
    EXPECT_TRUE(npc.IsDead());
    EXPECT_EQ(NPC::Find("guard"), nullptr);
    // Whoever still has a hold of him can do no harm.
    EXPECT_FALSE(npc.ApplyDamage(10));
    npc.MoveTo({-4, 4, 1});
    npc.Die();
    EXPECT_NEAR(npc.GetPosition().y, 6, 0.01f);
    Step(0.1f);
    EXPECT_EQ(ENTITY_MANAGER::FindManager("NPCS"_name)->GetEntities().GetCount(), 0);
}

TEST_F(NpcTest, ASilentShotKillsWhoExpectsNothing)
{
    NPC &calm = Make("calm", PLACE), &alert = Make("alert", PLACE);
    alert.stance.isFighting = true;
    StepFrame();
    for (NPC* npc : {&calm, &alert})
        Shoot(*npc, {.distance = 0, .range = 10, .isSilenced = true});
    EXPECT_TRUE(calm.IsDead());
    EXPECT_FALSE(alert.IsDead());
}

/// A sniper's bullet in trunk or head is enough for anybody.
TEST_F(NpcTest, ShotsOfAShotgunNeedNotMeetABone)
{
    NPC &enemy = Make("enemy", std::string(PLACE) + "affiliation = enemy\nhealth = 1000"),
        &friendly = Make("friendly", "pos = -4 2 0\naffiliation = player");
    StepFrame();
    const auto meets = [](NPC& npc) {
        const VEC3 beside = npc.GetPosition() + VEC3{0.5f, -2, 0.1f};
        HIT_RESULT result;
        return npc.HitTest(beside, beside + VEC3{0, 4, 0}, GetBullet(), &result);
    };
    EXPECT_FALSE(meets(enemy));
    MAIN_getPlayer()->GetArsenal()->AddWeapon("mossberg"_name);
    MAIN_getPlayer()->GetArsenal()->SelectWeapon("mossberg"_name, Arsenal::RIGHT);
    EXPECT_TRUE(meets(enemy));
    EXPECT_FALSE(meets(friendly));
    Shoot(enemy, {.isSniper = true});
    EXPECT_TRUE(enemy.IsDead());
}

TEST_F(NpcTest, AGroupNoticesItsLosses)
{
    NPC *members[] = {&MakeMember("a"), &MakeMember("b"), &MakeMember("c")};
    members[0]->ApplyDamage(100);  // exactly all that he has
    EXPECT_FALSE(members[0]->IsDead());
    members[0]->ApplyDamage(1);
    StepFrame();
    EXPECT_EQ(members[1]->brain.GetStateId(), AI_STATE_ID::CUTSCENE);
    EXPECT_EQ(members[2]->brain.GetStateId(), AI_STATE_ID::CUTSCENE);
    Step(0.1f);
    members[2]->brain.ForceState(AI_STATE_ID::COWER, nullptr);
    members[1]->ApplyDamage(200);
    StepFrame();
    EXPECT_EQ(members[2]->brain.GetStateId(), AI_STATE_ID::FLEE);
}

TEST_F(NpcTest, GeneratorsCopyPeople)
{
    NPC& pattern = Make("pattern", std::string(PLACE) + "weapon = mossberg\ngrenades = 2 molotov\nstate = state_anim\nrot = 40");
    pattern.SetActive(false);
    pattern.death.leavesNothing = true;
    pattern.health = 1;
    pattern.cannotFall = true;
    NPC& copy = *NPC::CreateFromGenerator("copy", "wave"_name, pattern);
    EXPECT_EQ(copy.health, 100);
    EXPECT_EQ(copy.weaponry.kind, WEAPON_CLASS::SHOTGUN);
    EXPECT_TRUE(copy.weaponry.hasThrown);
    EXPECT_FALSE(copy.death.leavesNothing);
    EXPECT_TRUE(copy.cannotFall);
    EXPECT_EQ(copy.brain.GetStateId(), AI_STATE_ID::ANIM);
    EXPECT_EQ(copy.GetHeading(), 40);
    EXPECT_EQ(copy.GetGroup()->GetMemberCount(), 1);
    const VEC3 place = pattern.GetPosition(), its = copy.GetPosition();
    EXPECT_LT(VEC3_distanceSq(&place, &its), 0.01f);
}

TEST_F(NpcTest, ACopyOfAGunnerKeepsHisGun)
{
    NPC& pattern = Make("pattern", std::string(PLACE) + "weapon = mossberg");
    Arsenal& arsenal = pattern.GetArsenal();
    arsenal.AddWeapon("M60"_name);
    arsenal.SelectWeapon("M60"_name, Arsenal::RIGHT);
    ASSERT_TRUE(arsenal.GetCurrentWeapon(Arsenal::RIGHT));
    EXPECT_EQ(NPC::CreateFromGenerator("copy", {}, pattern)->weaponry.kind, WEAPON_CLASS::SHOTGUN);
}

TEST_F(NpcTest, WhoIsMovedAndKilledLosesHisGunThere)
{
    NPC& guard = Make("guard", std::string(PLACE) + "weapon = mossberg");
    StepFrame();
    const FURNITURE* const gun = guard.GetArsenal().GetHandModel(Arsenal::RIGHT);
    ASSERT_TRUE(gun);
    guard.MoveTo({3, 8, 1});
    guard.TakeDamage(1000);
    const VEC3 way = gun->GetPosition() - VEC3{3, 8, 1};
    EXPECT_LT(VEC3_length(&way), 1.5f);
}

TEST_F(NpcTest, OnlyWhoIsThereIsInTheWay)
{
    NPC &walker = Make("walker", PLACE), &other = Make("other", "pos = -4 5.2 0");
    StepFrame();
    const MTX spine = walker.GetAnim()->GetBoneWorldMatrix(ANIM_BONE_SKEL_SPINE);
    for (const bool isThere : {true, false, true}) {
        other.SetActive(isThere);
        walker.collider.Reset();
        VEC3 place = walker.GetPosition();
        walker.collider.Move(&walker, spine, &place);
        place.y -= 0.4f;
        walker.collider.Move(&walker, spine, &place);
        EXPECT_EQ(walker.collider.GetTouched().size(), isThere);
    }
    const NPC& actor = *NPC::CreatePlayerDouble(*MAIN_getPlayer());
    EXPECT_EQ(actor.collider.capsule.radius, walker.collider.capsule.radius);
    EXPECT_EQ(actor.collider.capsule.length, walker.collider.capsule.length);
}

TEST_F(NpcTest, ThePlayersDoubleStandsWhereHeStood)
{
    const VEC3 place = {0, 4, 0};
    FURNITURE::CreateInstance(CELL::FindByPosition(place), {.name = "c", .model = "crate", .position = place});
    MAIN_getPlayer()->SetPosition({0, 4, 1.7f});
    const NPC& actor = *NPC::CreatePlayerDouble(*MAIN_getPlayer());
    MAIN_getPlayer()->Freeze();
    Step(0.5f);
    EXPECT_GT(actor.GetPosition().z, 1.4f) << "on the crate";
    MAIN_getPlayer()->EndDouble();
}

TEST_F(NpcTest, ABlowThatHeSurvivesIsNoKill)
{
    for (const bool isDeadly : {false, true}) {
        NPC& npc = Make("guard", std::string(PLACE) + "affiliation = rival");
        StepFrame();
        const float score = CORPSE::GetKillRack();
        npc.ApplyMeleeHit({.damage = isDeadly ? 1000.0f : 10.0f, .heading = 0, .point = {}, .attacker = {},
                           .isArmed = true, .isStealthy = false});
        npc.ApplyDamage(1000);
        EXPECT_EQ(CORPSE::GetKillRack() > score, isDeadly);
        Step(0.1f);
    }
}

TEST_F(NpcTest, WhoLooksForNobodyKeepsLookingThere)
{
    NPC& npc = Make("guard", PLACE);
    npc.SetLookTarget({.kind = NPC_LOOK::AT_POINT, .point = {1, 2, 3}});
    npc.SetLookTarget({.kind = NPC_LOOK::AT_NPC, .entity = "nobody"_name});
    StepFrame();
    EXPECT_EQ(npc.brain.look.point.y, 2);
}

TEST_F(NpcTest, WhoLeavesTheWorldIsGone)
{
    NPC &lost = Make("lost", PLACE), &needed = Make("needed", std::string(PLACE) + "take_damage = off");
    for (NPC* npc : {&lost, &needed})
        npc->SetCell(nullptr);
    Step(0.2f);
    EXPECT_EQ(NPC::Find("lost"), nullptr);
    EXPECT_EQ(NPC::Find("needed"), &needed);
    needed.MoveTo({-4, 6, 1});
    Step(0.2f);
    EXPECT_TRUE(needed.cell);
    NPC_INIT::CreateFromIni("[npc nowhere]\nmodel = DACE\nvisible = on\npos = 500 0 0\n");
    EXPECT_THAT(log(), HasSubstr("'nowhere' is not in a CELL"));
    Step(0.1f);
    EXPECT_EQ(ENTITY_MANAGER::FindManager("NPCS"_name)->GetEntities().GetCount(), 1);
}

TEST_F(NpcTest, ClipsDependOnWeaponAndStance)
{
    NPC& npc = Make("guard", PLACE);
    using STANCE = NPC::STANCE;
    const struct { WEAPON_CLASS weapon; STANCE stance; NPC_ACTION action; int32_t clip; } cases[] = {
        {WEAPON_CLASS::UNARMED,     {},                                                  NPC_ACTION::STAND, 244},
        {WEAPON_CLASS::RIFLE,       {.isFighting = true},                                NPC_ACTION::STAND, 315},
        {WEAPON_CLASS::RIFLE,       {.isCrouched = true},                                NPC_ACTION::STAND, 325},
        {WEAPON_CLASS::UNARMED,     {.isFighting = true, .isCrouched = true},            NPC_ACTION::STAND, 323},
        {WEAPON_CLASS::UNARMED,     {.isFighting = true, .isCrouched = true},            NPC_ACTION::READY, 336},
        {WEAPON_CLASS::RIFLE,       {.cover = STANCE::KNEELING, .leansLeft = true},      NPC_ACTION::LOOK_OUT, 342},
        {WEAPON_CLASS::RIFLE,       {.cover = STANCE::KNEELING, .leansLeft = true},      NPC_ACTION::LEAN_OUT, 354},
        {WEAPON_CLASS::SHOTGUN,     {.cover = STANCE::KNEELING, .leansLeft = true},      NPC_ACTION::LEAN_BACK, 357},
        {WEAPON_CLASS::PISTOL,      {.cover = STANCE::OVER},                             NPC_ACTION::LEAN_OUT, 370},
        {WEAPON_CLASS::MACHINE_GUN, {.cover = STANCE::STANDING},                         NPC_ACTION::RELOAD, 385},
        {WEAPON_CLASS::KNIFE,       {.isFighting = true},                                NPC_ACTION::WALK, 251},
        {WEAPON_CLASS::KNIFE,       {},                                                  NPC_ACTION::BLOW, 163},
        {WEAPON_CLASS::SHOTGUN,     {},                                                  NPC_ACTION{10}, 291},
        {WEAPON_CLASS::SHOTGUN,     {},                                                  NPC_ACTION{9}, 266},
        {WEAPON_CLASS::PISTOL,      {},                                                  NPC_ACTION{9}, 282},
        {WEAPON_CLASS::PISTOL,      {},                                                  NPC_ACTION{23}, -1},
    };
    npc.movement.isRunning = true;
    for (const auto& [weapon, stance, action, clip] : cases) {
        npc.weaponry.kind = weapon;
        npc.stance = stance;
        EXPECT_EQ(npc.GetAnimation(action), clip) << static_cast<int>(action) << " " << clip;
    }
    npc.critter = CRITTER::DOG;
    EXPECT_EQ(npc.GetAnimation(NPC_ACTION::CRITTER_DEATH), 431);
    EXPECT_EQ(npc.GetAnimation(NPC_ACTION::RELOAD), -1);
}

}  // namespace

// The wharf as one plays it: whom its people notice, whom they call, and how one gets out.
#include "tests/support/people_test.h"

#include <map>
#include <set>

#include "animation/anim.h"
#include "base/maths/random.h"
#include "developer/gameconsole.h"
#include "navigation/cover.h"
#include "npcs/corpse.h"
#include "scripts/objective.h"
#include "world/heading.h"

namespace {

class WharfTest : public PeopleTest
{
protected:
    WharfTest() : PeopleTest("places/breakwater/m19") { RAND_seed(3); }

    static void Place(float x, float y) { MAIN_getPlayer()->SetPosition({x, y, 1}, 0); }
    static void CheckCovers(const std::string& state, bool alsoHigh);
    static AI_STATE_ID GetState(const char* name) { return NPC::Find(HASHNAME(name))->brain.GetStateId(); }
};

}  // namespace

TEST_F(WharfTest, AWatchmanSeesWhatIsBeforeHim)
{
    enum { NEVER, AT_ONCE, AFTER_A_MOMENT };
    const struct { const char* how; float x, y; int seen; } cases[] = {
        {"12 m before him", 2.6f, 14, AFTER_A_MOMENT},
        {"24 m before him", 2.6f, 26, AFTER_A_MOMENT},
        {"further away than he sees", 2.6f, 29, NEVER},
        {"beside him", 8, 2, NEVER},
        {"at his elbow", 4.2f, 2.2f, AT_ONCE},
        {"close behind him", 2.6f, 0.8f, NEVER},
        {"behind the stack", -2.6f, 16, NEVER},
    };
    for (const auto& [how, x, y, seen] : cases) {
        RemovePeople();
        Place(-13, 20);
        Step(2);  // until the last one's shout is over
        NPC& man = Make("man", "pos = 2.6 2 0\nrot = 180\nweapon = Beretta\nnavnodes = wharf\nsettings = c_watch.ini\n"
                               "logic = d_watch.ini\nstate = state_anim loop STAND STAND");
        const auto knows = [&] { return man.brain.GetStateId() == AI_STATE_ID::ATTACK; };
        Step(2);
        Place(x, y);
        Step(0.3f);
        EXPECT_EQ(knows(), seen == AT_ONCE) << how;
        EXPECT_EQ(StepUntil(2.8f, knows), seen != NEVER) << how;
    }
}

/// He runs past all of them, and lights the lamp by the gate: their dark night is over.
TEST_F(WharfTest, TheSixthLampEndsTheFight)
{
    MAIN_getPlayer()->SetImmortal(true);
    Place(2.6f, 12);
    ASSERT_TRUE(StepUntil(30, [] { return GetState("watch_b") == AI_STATE_ID::ATTACK; }));
    Step(1);
    GAMECONSOLE_execute("outcome portal wharf_gate open");
    GAMECONSOLE_execute("outcome trigger t_lamp6 on");
    Place(0, 31.8f);
    Step(1);
    Place(0, 45);
    Step(5);
    for (const char* name : {"watch_a", "watch_b", "tench", "crew_1"}) {
        EXPECT_EQ(GetState(name), AI_STATE_ID::COWER) << name;
        EXPECT_EQ(NPC::Find(HASHNAME(name))->GetArsenal().GetCurrentGun(Arsenal::RIGHT), nullptr) << name;
        EXPECT_FALSE(NPC::Find(HASHNAME(name))->IsHostile()) << name;
    }
}

/// Their bodies turn and move as bodies do, on their rounds and in a fight.
TEST_F(WharfTest, NobodyJumpsOrSpins)
{
    MAIN_getPlayer()->SetImmortal(true);
    struct SEEN { VEC3 place; float heading; };
    std::map<const ENTITY*, SEEN> people;
    for (const VEC3& player : {VEC3{0, 60, 1}, VEC3{4.7f, 7.3f, 1}}) {
        MAIN_getPlayer()->SetPosition(player, 180);
        Step(1);
        people.clear();
        for (const float end = MAIN_getGame()->GetTime() + 60; MAIN_getGame()->GetTime() < end && !HasFailure(); StepFrame())
            for (LINKEDLIST<ENTITY>::PASS pass(ENTITY_MANAGER::FindManager("NPCS"_name)->GetEntities());
                 ENTITY* entity = pass.Next();) {
                const auto& npc = static_cast<const NPC&>(*entity);
                if (!npc.IsActive() || npc.IsDying())
                    continue;
                const VEC3 step = npc.GetAnim()->GetRootStep();
                const SEEN now = {npc.GetPosition(), ANGLE_wrap(npc.GetHeading() + npc.GetAnim()->turnLag)};
                const SEEN before = people.contains(&npc) ? people[&npc] : now;
                people[&npc] = now;
                EXPECT_LT(std::hypot(now.place.x - before.place.x, now.place.y - before.place.y),
                          std::hypot(step.x, step.y) + 0.2f)
                    << npc.GetName() << " at " << now.place.x << " " << now.place.y << " from " << before.place.x << " "
                    << before.place.y;
                EXPECT_LT(ANGLE_difference(now.heading, before.heading), 25) << npc.GetName();
            }
    }
}

/// The clerk confesses aloud: a guard in the same room looks round.
TEST_F(WharfTest, WordsAreHeardInTheRoom)
{
    Place(-9, 1);
    Make("near", "pos = -11.8 18 0\nrot = 180\nsettings = c_watch.ini\nlogic = d_watch.ini\nstate = state_patrol round_a "
                 "delay anim 1 start round_a11");
    Make("far", "pos = 0 26 0\nrot = 180\nsettings = c_watch.ini\nlogic = d_watch.ini\nstate = state_patrol round_a delay "
                "anim 1 start round_a18");
    Step(0.1f);
    GAMECONSOLE_execute("outcome npc brill speech GLOBAL_EFFECTS BRILL -");
    Step(0.1f);
    EXPECT_EQ(GetState("near"), AI_STATE_ID::ANIM);
    EXPECT_EQ(GetState("far"), AI_STATE_ID::PATROL);
}

TEST_F(WharfTest, ShotsBringTwoMore)
{
    Place(-9, 1);
    OBJECTIVE::NoteEvent(OBJECTIVE::FIRED);
    Step(29);
    EXPECT_EQ(ENTITY_GROUP::FindByHash("MG00000001"_name, true)->GetMemberCount(), 0);
    Step(3);
    EXPECT_EQ(ENTITY_GROUP::FindByHash("MG00000001"_name, true)->GetMemberCount(), 2);
}

TEST_F(WharfTest, AfterTheFirstShotTheFireListens)
{
    Place(-9, 1);
    OBJECTIVE::NoteEvent(OBJECTIVE::FIRED);
    Step(0.5f);
    EXPECT_EQ(GetState("brill"), AI_STATE_ID::COWER);
    EXPECT_EQ(GetState("tench"), AI_STATE_ID::DEFEND) << "he gets behind the stack";
    EXPECT_EQ(GetState("crew_1"), AI_STATE_ID::PATROL);
    const VEC3 muzzle = {2.6f, 8, 1.4f};  // 20 m away
    AI::PostSoundEvent({.position = muzzle, .source = muzzle, .kind = AI_SOUND::SHOT, .affiliation = 1});
    Step(0.25f);
    for (const char* name : {"crew_1", "crew_2"})
        EXPECT_EQ(GetState(name), AI_STATE_ID::GANG) << name;
}

TEST_F(WharfTest, WhoIsHitLeavesHisCover)
{
    RemovePeople();
    MAIN_getPlayer()->SetImmortal(true);
    Place(4.7f, 2);
    NPC& guard =
        Make("guard", "pos = 4.7 11 0\nweapon = Beretta\nnavnodes = wharf\nsettings = c_watch.ini\nstate = state_attack");
    const VEC3 cover = NAVNODE::FindInSet("wharf"_name, "c1n"_name)->position;
    const auto isThere = [&] {
        const VEC3 way = guard.GetPosition() - cover;
        return way.x * way.x + way.y * way.y < 0.4f * 0.4f;
    };
    ASSERT_TRUE(StepUntil(6, isThere));
    Step(3);
    EXPECT_TRUE(isThere());
    guard.GetSpine()->Hit({1, 0, 0}, 60, guard.GetHeading());
    EXPECT_TRUE(StepUntil(3, [&] { return !isThere(); }));
}

TEST_F(WharfTest, PeopleRunFromAGrenade)
{
    RemovePeople();
    Place(4.7f, 2);
    for (const std::string state : {"state_attack", "state_defend"}) {
        NPC& guard = Make("guard_" + state,
                          "pos = 4.7 11 0\nweapon = Beretta\nnavnodes = wharf\nsettings = c_watch.ini\nstate = " + state);
        Step(4);
        const VEC3 grenade = guard.GetPosition();
        EXPECT_TRUE(StepUntil(3, [&] {
            guard.brain.NoticeMissile(grenade);
            const VEC3 way = guard.GetPosition() - grenade;
            return std::hypot(way.x, way.y) > 3;
        })) << state;
    }
}

TEST_F(WharfTest, WhoCannotFireTriesAnotherCover)
{
    RemovePeople();
    MAIN_getPlayer()->SetImmortal(true);
    Place(4.7f, 2);
    NPC& guard =
        Make("guard", "pos = 4.7 11 0\nweapon = Beretta\nnavnodes = wharf\nsettings = c_watch.ini\nstate = state_attack");
    const GunWeapon& gun = *guard.GetArsenal().GetCurrentGun(Arsenal::RIGHT);
    Step(6);
    const int32_t rounds = gun.RoundsRemaining;
    ASSERT_TRUE(StepUntil(15, [&] { return gun.RoundsRemaining < rounds; }));
    guard.traits.secsPerBullet = guard.traits.bulletsPerBurst = 1000;
    const VEC3 place = guard.GetPosition();
    EXPECT_TRUE(StepUntil(15, [&] {
        const VEC3 way = guard.GetPosition() - place;
        return std::hypot(way.x, way.y) > 1;
    }));
}

void WharfTest::CheckCovers(const std::string& state, bool alsoHigh)
{
    ENTITY_MANAGER* const nodes = ENTITY_MANAGER::FindManager("NAVNODE"_name);
    for (LINKEDLIST<ENTITY>::PASS pass(nodes->GetEntities()); ENTITY* entity = pass.Next();) {
        const auto& node = static_cast<const NAVNODE&>(*entity);
        if (!node.cover || node.cover->hasFixedGun || !(node.cover->over || alsoHigh) ||
            NAVNODE::FindInSet("wharf"_name, node.GetNameHash()) != &node)
            continue;
        RemovePeople();
        const float ahead = node.cover->angle == 0 ? -1 : 1;
        const auto place = [&](float distance, float side) {
            return "pos = " + std::to_string(node.position.x + side * distance) + " " +
                   std::to_string(node.position.y + ahead * distance) + " 0\n";
        };
        // Past a high one he sees only to the sides, and first tries any of them.
        const bool isBetween = !node.cover->over && std::fabs(node.position.x) < 3;
        const float side = node.cover->over ? 0 : node.position.x < -3 ? -1 : 1;
        Make("victim", place(4.5f, side) + "affiliation = rival").takesDamage = false;
        if (isBetween)
            Make("other_victim", place(4.5f, -side) + "affiliation = rival").takesDamage = false;
        NPC& guard = Make("guard", place(0, 0) +
                                       "weapon = Beretta\nnavnodes = wharf\nsettings = c_watch.ini\nsight = 30 360\n"
                                       "state = " +
                                       state + node.GetName());
        int32_t shots = 0, rounds = 0;
        StepUntil(20, [&] {
            const int32_t left = guard.GetArsenal().GetCurrentGun(Arsenal::RIGHT)->RoundsRemaining;
            shots += std::exchange(rounds, left) > left;
            return shots >= 6;
        });
        EXPECT_GE(shots, 6) << state << node.GetName();
    }
}

/// Behind each cover one can shoot at what it protects against.
TEST_F(WharfTest, CoversLetPeopleFire)
{
    Place(-14, 7);
    CheckCovers("state_attack wharf lock target ", true);
    CheckCovers("state_defend wharf target ", false);  // behind a high one he looks out on one side only
}

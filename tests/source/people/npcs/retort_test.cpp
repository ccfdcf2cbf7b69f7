// Who is wounded to death may have a last word.
#include "npcs/corpse.h"
#include "npcs/retort.h"
#include "tests/support/people_test.h"
#include "world/hit.h"

namespace {

using RetortTest = PeopleTest;

TEST_F(RetortTest, AWoundedManRisesAndCanBeFinished)
{
    PLAYER& player = *MAIN_getPlayer();
    const VEC3 place = player.GetPosition();
    const std::string where = std::to_string(place.x + 2) + " " + std::to_string(place.y) + " 0";
    NPC& man = Make("man", "doubletap = on\npos = " + where);
    NPC& second = Make("other", "pos = " + std::to_string(place.x + 2) + " " + std::to_string(place.y - 2) + " 0\ndoubletap = on");
    Step(0.5f);
    man.ApplyDamage(1000);
    Step(0.1f);
    const auto find = [](const char* name) {
        // The body is looked up by the name its NPC had. The cast is unchecked, so it relies on
        // this manager holding CORPSEs.
        return static_cast<CORPSE*>(ENTITY_MANAGER::FindManager("CORPSEs"_name)->FindEntity(name));
    };
    CORPSE* const corpse = find("man");
    ASSERT_TRUE(corpse);
    const auto getHead = [&] {
        VEC3 head = {};
        corpse->GetBonePosition(ANIM_BONE_SKEL_HEAD, &head);
        return head.z;
    };
    Step(1.5f);
    // His head's height 1.6 s after death is the measure for the rest: more than 0.15 m above it
    // is risen, within 0.15 m of it is sunk back.
    const float lying = getHead();
    second.ApplyDamage(1000);
    Step(4);
    EXPECT_GT(getHead(), lying + 0.15f) << "he lifts himself";

    // A shot at somebody else who lies there does not end it.
    const HIT hit = {.point = corpse->GetPosition(), .direction = {1, 0, 0}};
    find("other")->ApplyHit(hit, nullptr);
    EXPECT_TRUE(StepUntil(4, [] { return !CORPSE_getRetort().isActive; }));
    Step(0.5f);
    EXPECT_GT(getHead(), lying + 0.15f) << "he speaks on";

    // Lowered first, so that the health gained by finishing him can show as more than 20.
    player.health.SetHealth(20);
    const float score = CORPSE::GetKillRack();
    corpse->ApplyHit(hit, nullptr);
    const float finished = CORPSE::GetKillRack();
    // The same hit again, with no frame between: the rack must stay as the first hit left it, so a
    // body already finished adds nothing.
    corpse->ApplyHit(hit, nullptr);
    EXPECT_EQ(CORPSE::GetKillRack(), finished) << "once, though a shotgun has many pellets";
    Step(3);
    EXPECT_NEAR(getHead(), lying, 0.15f) << "and sinks back";
    EXPECT_GT(player.health.GetHealth(), 20);
    EXPECT_GT(CORPSE::GetKillRack(), score);
}

}  // namespace

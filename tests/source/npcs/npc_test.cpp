#include "tests/support/people_test.h"

#include "weapons/projectile.h"
#include "world/hit.h"

using testing::HasSubstr;

namespace {

class NpcTest : public PeopleTest {};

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

/// A shot that begins two metres before him, at the height of his hips.
HIT Shoot(NPC& npc, const Projectile& projectile, HIT hit = {})
{
    const VEC3 chest = npc.GetPosition(), start = chest + VEC3{0, -2, 0};
    HIT_RESULT result;
    EXPECT_TRUE(npc.HitTest(start, chest + VEC3{0, 2, 0}, true, &result));
    hit.point = result.point;
    hit.origin = start;
    hit.direction = {0, 1, 0};
    hit.projectile = &projectile;
    npc.ApplyHit(hit, nullptr);
    return hit;
}

TEST_F(NpcTest, ShotsHurtAndKill)
{
    Projectile bullet("test");
    bullet.damage = 60;
    bullet.damageMin = 20;
    NPC& npc = Make("guard", "pos = -4 6 0");
    StepFrame();
    Shoot(npc, bullet, {.distance = 5, .range = 10});
    EXPECT_FLOAT_EQ(npc.health, 70);
    npc.takesDamage = false;
    Shoot(npc, bullet, {.distance = 5, .range = 10});
    EXPECT_FLOAT_EQ(npc.health, 70);
    npc.takesDamage = true;
    Shoot(npc, bullet, {.distance = 0, .range = 10});
    EXPECT_FALSE(npc.IsDead());
    Shoot(npc, bullet, {.distance = 0, .range = 10});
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

}  // namespace

// The player ends a wounded man who speaks.
#include "npcs/corpse.h"
#include "npcs/npc.h"
#include "npcs/npcinit.h"
#include "npcs/retort.h"
#include "tests/support/player_test.h"
#include "weapons/arsenal.h"

namespace {

using HeadbuttTest = PlayerTest;

TEST_F(HeadbuttTest, EndsTheWoundedAndTheSpeech)
{
    PLAYER& player = GetPlayer();
    player.SetPosition({-14, 4.1f, 1}, 0);
    NPC_INIT::CreateFromIni("[npc man]\nmodel = guard\nvisible = on\ntake_damage = on\ndoubletap = on\npos = -14 3 0\n");
    Step(0.5f);
    NPC::Find("man"_name)->ApplyDamage(1000);
    ASSERT_TRUE(StepUntil(15, [&] { return player.prompts.canHeadbutt; }));
    Tap(CONTROL_ACTION::RETORT_KILL);
    EXPECT_TRUE(StepUntil(3, [] { return !CORPSE_getRetort().isActive; }));
    Step(3);
    EXPECT_FALSE(player.prompts.canHeadbutt);
}

/// Crouched, from some steps away, with two shots: that counts for his health and the rack.
TEST_F(HeadbuttTest, ShootsHimWhenCrouched)
{
    PLAYER& player = GetPlayer();
    player.SetPosition({-14, 6.2f, 1}, 0);
    NPC_INIT::CreateFromIni("[npc man]\nmodel = guard\nvisible = on\ntake_damage = on\ndoubletap = on\npos = -14 3 0\n");
    Step(0.5f);
    Hold(CONTROL_ACTION::CROUCH);
    NPC::Find("man"_name)->ApplyDamage(1000);
    ASSERT_TRUE(StepUntil(15, [&] { return player.prompts.canHeadbutt; }));
    player.health.SetHealth(20);
    const float score = CORPSE::GetKillRack();
    const int32_t rounds = player.GetArsenal()->GetCurrentRounds(Arsenal::RIGHT);
    Tap(CONTROL_ACTION::RETORT_KILL);
    Step(4);
    EXPECT_EQ(player.GetArsenal()->GetCurrentRounds(Arsenal::RIGHT), rounds - 2);
    EXPECT_FALSE(CORPSE_getRetort().isActive);
    EXPECT_GT(CORPSE::GetKillRack(), score);
    EXPECT_GT(player.health.GetHealth(), 20);
}

}  // namespace

// The player ends a wounded man who speaks.
#include "npcs/npc.h"
#include "npcs/npcinit.h"
#include "npcs/retort.h"
#include "tests/support/player_test.h"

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

}  // namespace

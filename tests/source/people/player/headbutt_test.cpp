// The player ends a wounded man who speaks.
#include "interface/screens.h"
#include "npcs/corpse.h"
#include "npcs/npc.h"
#include "npcs/npcinit.h"
#include "npcs/retort.h"
#include "tests/support/player_test.h"
#include "weapons/arsenal.h"

namespace {

class HeadbuttTest : public PlayerTest
{
protected:
    /// A man lies so many metres before him. False: he cannot end him.
    bool MeetWounded(float distance)
    {
        GetPlayer().SetPosition({-14, 3 + distance, 1}, 0);
        NPC_INIT::CreateFromIni("[npc man]\nmodel = guard\nvisible = on\ntake_damage = on\ndoubletap = on\naffiliation = "
                                "enemy\npos = -14 3 0\n");
        Step(0.5f);
        NPC::Find("man"_name)->ApplyDamage(1000);
        return StepUntil(15, [] { return GetPlayer().prompts.canHeadbutt; });
    }
};

TEST_F(HeadbuttTest, EndsTheWoundedAndTheSpeech)
{
    PLAYER& player = GetPlayer();
    ASSERT_TRUE(MeetWounded(1.1f));
    Tap(CONTROL_ACTION::RETORT_KILL);
    EXPECT_TRUE(StepUntil(3, [] { return !CORPSE_getRetort().isActive; }));
    Step(3);
    EXPECT_FALSE(player.prompts.canHeadbutt);
}

TEST_F(HeadbuttTest, IsSeenFromTheWoundedMan)
{
    ASSERT_TRUE(MeetWounded(1.1f));
    const VEC3 neck = CORPSE_getRetort().points[1], chest = GetPlayer().GetPosition() + VEC3{0, 0, 0.4f};
    Tap(CONTROL_ACTION::RETORT_KILL);
    CAMERA& camera = *static_cast<CAMERA*>(CAMERAS::GetManager().FindEntity("WUMO"));
    camera.SetActive(true);  // as the picture in the picture does
    Step(0.5f);
    const VEC3 over = camera.GetPosition() - neck, way = Unit(chest - camera.GetPosition());
    EXPECT_LT(std::hypot(over.x, over.y), 0.6f);
    EXPECT_GT(dot(way, MTX_getRow(camera.GetMatrix(), 2)), 0.9f);
}

TEST_F(HeadbuttTest, IsOverWhenSomethingElseTakesHim)
{
    PLAYER& player = GetPlayer();
    for (const bool isDoubled : {false, true}) {
        ASSERT_TRUE(MeetWounded(1.1f));
        Tap(CONTROL_ACTION::RETORT_KILL);
        Step(0.2f);
        EXPECT_FALSE(MAIN_isHudAllowed());
        if (isDoubled)
            player.Freeze();
        else
            player.ClaimScript();
        EXPECT_TRUE(MAIN_isHudAllowed());
        EXPECT_FALSE(UIManager::IsPIPActive());
        player.ResumeControl();
        CORPSE::DeleteAll();
    }
}

/// Crouched, from some steps away, with two shots: that counts for his health and the rack.
TEST_F(HeadbuttTest, ShootsHimWhenCrouched)
{
    PLAYER& player = GetPlayer();
    Hold(CONTROL_ACTION::CROUCH);
    ASSERT_TRUE(MeetWounded(3.2f));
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

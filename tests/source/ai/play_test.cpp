/// Somebody plays the wharf with real keys: from cover to cover towards the gate. By his games, twenty on each difficulty,
/// the numbers of the texts below `ai/` are judged, by hand, in build/game:
///
///     ../bin/test_source_ai --gtest_also_run_disabled_tests --gtest_filter='PlayedWharfTest.*'
#include "tests/support/player_test.h"

#include <cstdlib>

#include "base/maths/random.h"
#include "base/startup/title.h"
#include "collision/segmentcollider.h"
#include "npcs/npc.h"

namespace {

using enum CONTROL_ACTION;

/// A point on his way. Covers stand north of him.
struct STOP { float x, y; bool isCover = false; };
using LANE = std::vector<STOP>;

class PlayedWharfTest : public PlayerTest
{
protected:
    PlayedWharfTest() : PlayerTest("places/breakwater/m19") {}
    ~PlayedWharfTest() override { REG_setDifficulty(1); }

    /// Of a man who stands there.
    static VEC3 GetEyes()
    {
        const VEC3 place = GetPlayer().GetPosition();
        return {place.x, place.y, 1.6f};
    }
    static bool IsFree(const VEC3& from, const VEC3& to)
    {
        return !SEGMENTCOLLIDER().IntersectSegment({.start = from, .end = to, .cell = GetPlayer().cell, .seenBy = SEEN_BY_EYES});
    }
    static NPC* FindEnemyInSight()
    {
        NPC* nearest = nullptr;
        float best = 40 * 40;
        for (LINKEDLIST<ENTITY>::PASS pass(ENTITY_MANAGER::FindManager("NPCS"_name)->GetEntities()); ENTITY* entity = pass.Next();) {
            auto& npc = static_cast<NPC&>(*entity);
            VEC3 chest;
            if (!npc.IsActive() || npc.IsDead() || npc.IsDying() || !npc.IsHostile() ||
                !npc.GetBonePosition(ANIM_BONE_SKEL_NECK, &chest))
                continue;
            const VEC3 eyes = GetEyes();
            const float distance = VEC3_distanceSq(&eyes, &chest);
            if (distance < best && IsFree(eyes, chest)) {
                best = distance;
                nearest = &npc;
            }
        }
        return nearest;
    }

    /// He is dead, or has lost his patience.
    bool IsOver() const { return GetPlayer().IsDead() || MAIN_getGame()->GetTime() > m_start + 300; }
    void Run(float x, float y)
    {
        const auto distance = [&] { return std::hypot(GetPlayer().GetPosition().x - x, GetPlayer().GetPosition().y - y); };
        LookAt({x, y, 1.2f}, 0.25f);
        Hold(FORWARD);
        for (float seconds = 0; seconds < 12 && !IsOver() && distance() > 0.45f; seconds += frameTime) {
            TurnTowards({x, y, 1.2f});
            StepFrame();
        }
        Release(FORWARD);
        StepFrame();
    }
    /// Fires at the nearest man in sight for a second. Whether there was one.
    bool FireAtNearest()
    {
        constexpr float TAKES_AIM = 0.4f, ENDS = 1.4f, ERROR = 0.4f;
        constexpr int FRAMES_A_SHOT = 18;
        NPC* const enemy = FindEnemyInSight();
        VEC3 error = {};
        int frame = 0;
        for (float seconds = 0; enemy && seconds < ENDS && !IsOver() && !enemy->IsDead(); seconds += frameTime) {
            TurnTowards(enemy->GetPosition() + VEC3{0, 0, 0.25f} + error);
            if (seconds > TAKES_AIM && ++frame % FRAMES_A_SHOT == 1) {
                error = {RAND_getFloat(-ERROR, ERROR), RAND_getFloat(-ERROR, ERROR), RAND_getFloat(-ERROR, ERROR)};
                Hold(ATTACK);
                ++m_shots;
            } else if (frame % FRAMES_A_SHOT == FRAMES_A_SHOT / 2) {
                Release(ATTACK);
            }
            StepFrame();
        }
        Release(ATTACK);
        return enemy;
    }
    void Duck()
    {
        Hold(CROUCH);
        const GunWeapon* const gun = GetPlayer().GetArsenal()->GetCurrentGun(Arsenal::RIGHT);
        if (gun && gun->RoundsRemaining < 6)
            Tap(RELOAD);
        Step(RAND_getFloat(1.2f, 2.4f));
        Release(CROUCH);
        Step(0.3f);
    }
    /// Whether he comes to the gate.
    bool Play(const LANE& lane)
    {
        for (const STOP& stop : lane) {
            Run(stop.x, stop.y);
            for (int quiet = 0; stop.isCover && quiet < 3 && !IsOver();) {
                Duck();
                quiet = FireAtNearest() ? 0 : quiet + 1;
            }
            if (IsOver())
                return false;
        }
        return true;
    }
    /// In the middle of the lane, until nobody is left.
    bool StandAndFire(const LANE& lane)
    {
        Run(lane[2].x, lane[2].y);
        for (int quiet = 0; quiet < 20 && !IsOver();) {
            Step(0.3f);
            quiet = FireAtNearest() ? 0 : quiet + 1;
        }
        return !IsOver() && CountGuards() == 0;
    }
    static int32_t CountGuards()
    {
        int32_t count = 0;
        for (LINKEDLIST<ENTITY>::PASS pass(ENTITY_MANAGER::FindManager("NPCS"_name)->GetEntities()); ENTITY* entity = pass.Next();)
            count += static_cast<NPC&>(*entity).IsActive() && static_cast<NPC&>(*entity).IsHostile();
        return count;
    }
    int32_t PlayGames(uint32_t difficulty, bool onlyStands = false);
    void Restart()
    {
        LEVEL::SetLevel("places/breakwater/m19", 1, LEVEL_NORMAL);
        WaitForLevel();
        Step(0.5f);
    }

    int m_shots = 0;
    float m_start = 0;
};

const LANE EAST = {{-4.6f, 2, true}, {-2.2f, 2}, {4.7f, 7.25f, true}, {2.7f, 8.6f}, {4.5f, 12.65f}, {6.5f, 12.65f, true},
                   {4.5f, 13}, {2.7f, 18.05f}, {4.7f, 18.05f, true}, {2.7f, 19}, {4.1f, 23.65f}, {6.5f, 23.65f, true},
                   {4.1f, 24}, {0, 29.4f}, {0, 30.5f}};
const LANE WEST = {{-4.6f, 2, true}, {-7.8f, 2}, {-6.3f, 8.25f, true}, {-4.3f, 9}, {-2.7f, 13}, {-4.4f, 13.65f, true},
                   {-2.7f, 14}, {-4.3f, 19.25f}, {-6.3f, 19.25f, true}, {-4.3f, 20}, {-1.4f, 24.45f}, {-3.5f, 24.45f, true},
                   {-1.4f, 25}, {0, 29.4f}, {0, 30.5f}};

}  // namespace

/// How many of the games he wins.
int32_t PlayedWharfTest::PlayGames(uint32_t difficulty, bool onlyStands)
{
    int32_t won = 0;
    const char* const games = std::getenv("GAMES");
    for (int game = 0; game < (games ? std::atoi(games) : 20); ++game) {
        REG_setDifficulty(difficulty);
        Restart();
        RAND_seed(static_cast<uint32_t>(100 + game));
        m_shots = 0;
        m_start = MAIN_getGame()->GetTime();
        const LANE& lane = game % 2 ? WEST : EAST;
        const bool isWon = onlyStands ? StandAndFire(lane) : Play(lane);
        won += isWon;
        const VEC3 place = GetPlayer().GetPosition();
        std::fprintf(stderr, "@@ %u, game %d: %s after %.0f s at %.1f %.1f, health %.0f, %d shots, %d guards left\n", difficulty, game,
                     isWon ? "won" : "lost", MAIN_getGame()->GetTime() - m_start, place.x, place.y,
                     GetPlayer().health.GetHealth(), m_shots, CountGuards());
    }
    std::fprintf(stderr, "@@ %u: %d won\n", difficulty, won);
    return won;
}

TEST_F(PlayedWharfTest, DISABLED_Easy)
{
    EXPECT_GE(PlayGames(0), 10);
}

TEST_F(PlayedWharfTest, DISABLED_Normal)
{
    const int32_t won = PlayGames(1);
    EXPECT_GE(won, 8);
    EXPECT_LE(won, 14);
}

TEST_F(PlayedWharfTest, DISABLED_Hard)
{
    EXPECT_LE(PlayGames(2), 7);
}

TEST_F(PlayedWharfTest, DISABLED_WhoOnlyStandsAndFiresLoses)
{
    EXPECT_LE(PlayGames(1, true), 2);
}

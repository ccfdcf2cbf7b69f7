// Somebody plays the wharf with real keys: from cover to cover towards the gate. By his games, twenty on each difficulty,
// the numbers of the texts below `ai/` are judged, by hand, in build/game:
//
//     ../bin/test_source_ai --gtest_also_run_disabled_tests --gtest_filter='PlayedWharfTest.*'
#include "tests/support/player_test.h"
#include "tests/support/wishes.h"

#include <algorithm>
#include <cstdlib>

#include "base/maths/random.h"
#include "base/startup/title.h"
#include "collision/segmentcollider.h"
#include "levels/levelfiles.h"
#include "navigation/spline.h"
#include "npcs/npc.h"
#include "npcs/npcinit.h"
#include "world/heading.h"

namespace {

using enum CONTROL_ACTION;

/// A point on his way. Covers stand north of him.
struct STOP { float x, y; bool isCover = false; };
using LANE = std::vector<STOP>;

class PlayedWharfTest : public PlayerTest
{
protected:
    PlayedWharfTest() : PlayerTest("places/breakwater/m19") { Restart(); }
    ~PlayedWharfTest() override { REG_setDifficulty(1); }

    /// A watchman, alone on the wharf. He stands in the eastern lane and looks north.
    static NPC& MakeGuard()
    {
        RemovePeople();
        LEVELFILES::ProcessText("[waypoint p1]\ngroup=post\npos=2.6 7.5 0\norder=1\ndelay=999\n"
                                "[waypoint p2]\ngroup=post\npos=2.6 12 0\norder=2\n");
        WAYPOINT_SPLINE::RebuildAll();
        NPC_INIT::CreateFromIni(
            "[npc man]\nmodel = guard\nvisible = on\ntake_damage = on\nalways_on = on\nweapon = Beretta\n"
            "navnodes = wharf\nsettings = c_watch.ini\nlogic = d_watch.ini\n"
            "pos = 2.6 7.5 0\nrot = 180\nstate = state_patrol post delay\n");
        return *NPC::Find("man"_name);
    }
    void Stand(float x, float y, float heading)
    {
        GetPlayer().SetPosition({x, y, 1}, heading);
        CAMERAS::GetPlayerCamera()->SetOrbitFromHeading(heading);
        Step(0.2f);
    }

    /// Of a man who stands there.
    static VEC3 GetEyes()
    {
        const VEC3 place = GetPlayer().GetPosition();
        return {place.x, place.y, 1.6f};
    }
    static std::vector<NPC*> GetGuards()
    {
        std::vector<NPC*> guards;
        for (LINKEDLIST<ENTITY>::PASS pass(ENTITY_MANAGER::FindManager("NPCS"_name)->GetEntities());
             ENTITY* entity = pass.Next();) {
            auto* const npc = static_cast<NPC*>(entity);
            if (npc->IsActive() && npc->IsHostile() && !npc->IsDead() && !npc->IsDying())
                guards.push_back(npc);
        }
        return guards;
    }
    static bool IsInSight(const NPC& npc)
    {
        VEC3 chest;
        return npc.GetBonePosition(ANIM_BONE_SKEL_NECK, &chest) &&
               !COLLIS_isWallBetween(GetEyes(), chest, GetPlayer().cell, SEEN_BY_EYES);
    }
    static NPC* FindEnemyInSight()
    {
        const VEC3 eyes = GetEyes();
        NPC* nearest = nullptr;
        float best = 40 * 40;
        for (NPC* const guard : GetGuards()) {
            const VEC3 place = guard->GetPosition();
            const float distance = VEC3_distanceSq(&eyes, &place);
            if (distance < best && IsInSight(*guard)) {
                best = distance;
                nearest = guard;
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
        return !IsOver() && GetGuards().empty();
    }
    bool CrossUnseen();
    int32_t PlayGames(uint32_t difficulty, bool onlyStands = false);
    void Restart()
    {
        constexpr int32_t AFTER_THE_FILM = 5;
        LEVEL::SetLevel("places/breakwater/m19", AFTER_THE_FILM, LEVEL_RESTART);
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

TEST_F(PlayedWharfTest, GuardsNoticeWhatTheyShould)
{
    enum PACE { STANDS, CROUCHES, WALKS, RUNS };
    const struct { const char* how; float y, seconds; PACE pace; AI_STATE_ID state; } cases[] = {
        {"walks up behind him",    1.5f,  10,   WALKS,    AI_STATE_ID::PATROL},
        {"runs behind him",        1.5f,  0.6f, RUNS,     AI_STATE_ID::ANIM},
        {"stands 20 m before him", 27.5f, 2.5f, STANDS,   AI_STATE_ID::ATTACK},
        {"crouches there",         27.5f, 2.5f, CROUCHES, AI_STATE_ID::PATROL},
        {"crouches 13 m away",     20.5f, 1.9f, CROUCHES, AI_STATE_ID::ATTACK},
    };
    for (const auto& [how, y, seconds, pace, state] : cases) {
        Stand(-13, 20, 0);
        if (pace == CROUCHES)
            Hold(CROUCH);
        const NPC& man = MakeGuard();
        Step(2);
        Stand(2.6f, y, 180);
        if (pace >= WALKS)
            Hold(FORWARD);
        if (pace == WALKS)
            Hold(WALK);
        const auto isNear = [&] { return std::abs(man.GetPosition().y - GetPlayer().GetPosition().y) < 1; };
        if (pace == WALKS) {
            EXPECT_TRUE(StepUntil(seconds, isNear)) << "within arm's length";
        } else {
            Step(seconds);
        }
        for (const CONTROL_ACTION key : {FORWARD, WALK, CROUCH})
            Release(key);
        EXPECT_EQ(man.brain.GetStateId(), state) << how << ", " << man.GetPosition().y - GetPlayer().GetPosition().y;
        if (state == AI_STATE_ID::ANIM) {
            Stand(-13, 20, 0);
            EXPECT_TRUE(StepUntil(10, [&] { return man.brain.GetStateId() == AI_STATE_ID::PATROL; })) << "back to his round";
        }
    }
}

/// His shot is heard by all, whoever sees him; and when he is gone behind the stack, they still face the old place.
TEST_F(PlayedWharfTest, ShotsCallThemAndTheyWatchWhereHeWas)
{
    Stand(2.6f, 6, 180);
    GetPlayer().SetImmortal(true);
    LookAt({2.6f, 28, 1}, 0.5f);
    Tap(ATTACK);
    const auto fights = [](const char* name) {
        const AI_STATE_ID state = NPC::Find(HASHNAME(name))->brain.GetStateId();
        return state == AI_STATE_ID::ATTACK || state == AI_STATE_ID::DEFEND || state == AI_STATE_ID::GANG;
    };
    EXPECT_TRUE(StepUntil(3, [&] { return fights("watch_b") && fights("tench") && fights("crew_1") && fights("crew_2"); }));
    Step(8);
    Stand(-14, 15, 0);
    Step(3);
    int32_t watching = 0;
    for (const char* name : {"watch_a", "watch_b", "crew_1", "crew_2"}) {
        const AI_TARGET& target = NPC::Find(HASHNAME(name))->brain.target;
        watching += target.wasKnown && target.position.x > 0 && target.position.y < 10;
    }
    EXPECT_GE(watching, 1);  // who has looked round the stack since knows better
}

/// From behind one wall he rises to fire: within a minute two of them have a free line to him from different sides.
TEST_F(PlayedWharfTest, TheyCloseIn)
{
    Run(4.7f, 7.25f);
    GetPlayer().SetImmortal(true);
    const auto isSurrounded = [] {
        const VEC3 place = GetPlayer().GetPosition();
        std::vector<float> headings;
        for (const NPC* const guard : GetGuards())
            if (const VEC3 way = guard->GetPosition() - place; IsInSight(*guard))
                headings.push_back(ANGLE_headingFromVector(way.x, way.y));
        return std::ranges::any_of(headings, [&](float a) {
            return std::ranges::any_of(headings, [a](float b) { return ANGLE_difference(a, b) >= 60; });
        });
    };
    bool isDone = false;
    const float start = MAIN_getGame()->GetTime();
    while (!isDone && MAIN_getGame()->GetTime() < start + 60) {
        Hold(CROUCH);
        isDone = StepUntil(2, isSurrounded);
        Release(CROUCH);
        Step(0.4f);
        Tap(ATTACK);
    }
    EXPECT_TRUE(isDone);
}

/// They have seen him. Whoever stays behind one wall then, and does nothing, is found there, or a grenade comes.
TEST_F(PlayedWharfTest, WhoHidesIsLookedFor)
{
    const auto isSeen = [] {
        return std::ranges::any_of(GetGuards(), [](const NPC* guard) { return guard->brain.vision.current & SEES_PLAYER; });
    };
    GetPlayer().SetImmortal(true);
    Run(2.6f, 6);
    LookAt({2.6f, 22, 1}, 0.5f);
    for (int shots = 0; shots < 20 && !isSeen(); ++shots) {
        Tap(ATTACK);
        Step(1);
    }
    Run(4.7f, 7.25f);
    Hold(CROUCH);
    Step(4);
    EXPECT_TRUE(StepUntil(60, [&] { return isSeen() || !AI::IsThrowingAllowed(); }));
    Release(CROUCH);
}

/// In a fight, whoever has the player beside him hurts him.
TEST_F(PlayedWharfTest, NobodyMissesAtArmsLength)
{
    for (const char* name : {"watch_a", "tench"}) {
        Restart();
        GetPlayer().SetImmortal(true);
        Run(2.6f, 5);
        for (int shots = 0; shots < 3; ++shots) {
            Tap(ATTACK);
            Step(1);
        }
        Step(6);
        const NPC* const man = NPC::Find(HASHNAME(name));
        for (NPC* const guard : GetGuards())
            if (guard != man)
                guard->Delete();
        Stand(man->GetPosition().x + 1.8f, man->GetPosition().y, 0);
        GetPlayer().SetImmortal(false);
        GetPlayer().health.SetHealth(100);
        EXPECT_TRUE(StepUntil(25, [] { return GetPlayer().health.GetHealth() < 100; })) << name;
    }
}

/// Whether a guard would see somebody who crouches there, or nearly.
static bool isWatched(const NPC& guard, const VEC3& place)
{
    constexpr float MARGIN = 5;
    const float reach = guard.speechGroup == "crew"_name ? 7 : 11.5f;  // until there is a shot
    VEC3 eyes;
    if (!guard.GetBonePosition(ANIM_BONE_SKEL_HEAD, &eyes))
        return false;
    const VEC3 head = {place.x, place.y, 1.1f};
    const float heading = ANGLE_headingFromVector(eyes.x - head.x, eyes.y - head.y);
    return VEC3_distanceSq(&eyes, &head) < reach * reach &&
           ANGLE_difference(heading, guard.GetHeading()) < guard.traits.sightAngle / 2 + MARGIN &&
           !COLLIS_isWallBetween(eyes, head, guard.cell, SEEN_BY_EYES);
}

/// He gets the key, following the watchman through the shed, and passes the gate behind the crew's backs. Whether nobody
/// has noticed.
bool PlayedWharfTest::CrossUnseen()
{
    constexpr auto HAS_LEFT_SHED = [](const VEC3& watchman) { return watchman.x > -9.5f && watchman.y > 20; };
    const struct { float x, y; bool (*when)(const VEC3& watchman) = nullptr; } way[] = {
        {-8.2f, 2.5f, HAS_LEFT_SHED}, {-8.8f, 8}, {-11.5f, 8}, {-13.6f, 14.6f}, {-11.5f, 14.6f}, {-11.4f, 24},
        {-8.8f, 24}, {-5.2f, 27}, {-0.2f, 29.8f}, {0, 31}, {0, 33}};
    const auto isFighting = [](const NPC* guard) {
        return guard->brain.GetStateId() == AI_STATE_ID::ATTACK || guard->brain.GetStateId() == AI_STATE_ID::GANG;
    };
    Hold(CROUCH);
    for (const auto& [x, y, when] : way) {
        const VEC3 start = GetPlayer().GetPosition(), leg = VEC3{x, y, start.z} - start;
        StepUntil(when ? 240 : 90, [&] {
            return (!when || when(NPC::Find("watch_a"_name)->GetPosition())) &&
                   std::ranges::none_of(GetGuards(), [&](const NPC* guard) {
                       return isWatched(*guard, start + leg * 0.5f) || isWatched(*guard, start + leg);
                   });
        });
        Run(x, y);
        if (std::ranges::any_of(GetGuards(), isFighting))
            break;
    }
    Release(CROUCH);
    return GetPlayer().GetPosition().y > 32 && std::ranges::none_of(GetGuards(), isFighting);
}

TEST_F(PlayedWharfTest, DISABLED_CanBeCrossedUnseen)
{
    bool isAcross = false;
    for (int tries = 0; tries < 4 && !isAcross; ++tries) {
        Restart();
        isAcross = CrossUnseen();
    }
    EXPECT_TRUE(isAcross) << "with some luck";
}

/// How many of the games he wins.
int32_t PlayedWharfTest::PlayGames(uint32_t difficulty, bool onlyStands)
{
    int32_t won = 0;
    const int games = static_cast<int>(GetNumber("GAMES", 20)), seed = static_cast<int>(GetNumber("SEED", 100));
    for (int game = 0; game < games; ++game) {
        REG_setDifficulty(difficulty);
        Restart();
        RAND_seed(static_cast<uint32_t>(seed + game));
        m_shots = 0;
        m_start = MAIN_getGame()->GetTime();
        const LANE& lane = game % 2 ? WEST : EAST;
        const bool isWon = onlyStands ? StandAndFire(lane) : Play(lane);
        won += isWon;
        const VEC3 place = GetPlayer().GetPosition();
        std::fprintf(stderr, "@@ %u, game %d: %s after %.0f s at %.1f %.1f, health %.0f, %d shots, %zu guards left\n",
                     difficulty, game, isWon ? "won" : "lost", MAIN_getGame()->GetTime() - m_start, place.x, place.y,
                     GetPlayer().health.GetHealth(), m_shots, GetGuards().size());
    }
    std::fprintf(stderr, "@@ %u: %d won\n", difficulty, won);
    return won;
}

TEST_F(PlayedWharfTest, DISABLED_Easy)
{
    EXPECT_GE(PlayGames(0), 14);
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

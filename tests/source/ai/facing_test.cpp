// In fights people face whom they fight: nobody hides on his enemy's side of a crate, or shows him his back. In all rooms
// the player runs from place to place among them and fires; FIGHTS=10 in the environment makes it ten fights a room.
#include "tests/support/player_test.h"
#include "tests/support/wishes.h"

#include <map>

#include "animation/anim.h"
#include "collision/segmentcollider.h"
#include "furniture/furniture.h"
#include "navigation/cover.h"
#include "navigation/node_local.h"
#include "navigation/path.h"
#include "npcs/npc.h"
#include "world/heading.h"

namespace {

using enum CONTROL_ACTION;

/// Where a fight takes place, and from where he comes.
struct ROOM {
    const char *level, *nodes;
    int32_t section;
    float x, y, heading;
};
constexpr ROOM ROOMS[] = {{"places/docks/m02", "court", 3, 0, -21.4f, 0},
                          {"places/docks/m02", "store", 5, 7.4f, -27, 90},
                          {"places/docks/m02", "quay", 6, 17, -5, 180},
                          {"places/breakwater/m19", "wharf", 5, -3.6f, 2.1f, 161}};

class FacingTest : public PlayerTest
{
protected:
    FacingTest() : PlayerTest("places/docks/m02") {}

    static bool IsFighting(const NPC& npc)
    {
        const AI_STATE_ID state = npc.brain.GetStateId();
        return npc.IsActive() && npc.IsHostile() && !npc.IsDead() && !npc.IsDying() &&
               (state == AI_STATE_ID::ATTACK || state == AI_STATE_ID::DEFEND || state == AI_STATE_ID::GANG ||
                state == AI_STATE_ID::MENTAL);
    }
    /// Does his gun point at his enemy as it fires? Level is enough.
    void JudgeShot(NPC& npc)
    {
        constexpr float CLOSE = 0.7f, ARM = 1.5f;
        const Arsenal& arsenal = npc.GetArsenal();
        const FURNITURE* const gun = arsenal.GetHandModel(Arsenal::RIGHT);
        const int32_t rounds = arsenal.GetCurrentRounds(Arsenal::RIGHT), before = std::exchange(m_rounds[&npc], rounds);
        if (!gun || gun->flags & FURNITURE_HIDDEN || rounds != before - 1)
            return;
        VEC3 way = npc.brain.target.position - gun->GetFirePoint();
        way.z = 0;
        ++m_shots;
        m_wildShots += VEC3_length(&way) > ARM && -dot(Unit(way), MTX_getRow(gun->GetMatrix(), 1)) < CLOSE;
    }
    void Judge(NPC& npc)
    {
        constexpr float FAR_AWAY = 16, BACK = 80, WALKS = 0.008f;
        VEC3 head, his;
        if (!IsFighting(npc) || !npc.GetBonePosition(ANIM_BONE_SKEL_HEAD, &head) ||
            !GetPlayer().GetBonePosition(ANIM_BONE_SKEL_HEAD, &his))
            return;
        JudgeShot(npc);
        const VEC3 way = head - his, step = npc.GetAnim()->GetRootStep();
        m_fight += frameTime;
        const bool isSeen = VEC3_length(&way) < FAR_AWAY && !COLLIS_isWallBetween(head, his, npc.cell, SEEN_BY_EYES);
        const bool isAway = isSeen && std::hypot(step.x, step.y) < WALKS &&
                            ANGLE_difference(npc.GetHeading(), ANGLE_headingFromVector(way.x, way.y)) > BACK;
        m_away += isAway ? frameTime : 0;
    }
    void StepFrame()
    {
        PlayerTest::StepFrame();
        GetPlayer().SetImmortal(true);
        for (LINKEDLIST<ENTITY>::PASS pass(ENTITY_MANAGER::FindManager("NPCS"_name)->GetEntities());
             ENTITY* entity = pass.Next();) {
            auto& npc = static_cast<NPC&>(*entity);
            if (npc.IsHostile() && !npc.IsDead())
                npc.health = std::max(npc.health, npc.traits.health * 0.6f);
            Judge(npc);
        }
    }
    void Wait(float seconds)
    {
        for (; seconds > 0; seconds -= frameTime)
            StepFrame();
    }
    void Run(const VEC3& place, float seconds)
    {
        const auto isThere = [&] {
            return std::hypot(GetPlayer().GetPosition().x - place.x, GetPlayer().GetPosition().y - place.y) < 0.4f;
        };
        Hold(FORWARD);
        for (; seconds > 0 && !isThere(); seconds -= frameTime) {
            TurnTowards({place.x, place.y, 1.2f});
            StepFrame();
        }
        Release(FORWARD);
    }
    static const NPC* FindNearest()
    {
        const NPC* nearest = nullptr;
        float best = 400;
        for (LINKEDLIST<ENTITY>::PASS pass(ENTITY_MANAGER::FindManager("NPCS"_name)->GetEntities());
             ENTITY* entity = pass.Next();) {
            const auto& npc = static_cast<const NPC&>(*entity);
            const VEC3 way = npc.GetPosition() - GetPlayer().GetPosition();
            if (npc.IsActive() && npc.IsHostile() && !npc.IsDead() && dot(way, way) < best) {
                best = dot(way, way);
                nearest = &npc;
            }
        }
        return nearest;
    }
    void FireAtNearest()
    {
        const NPC* const nearest = FindNearest();
        const HASHNAME name = nearest ? nearest->GetNameHash() : HASHNAME();
        for (int frame = 0; frame < 90; ++frame) {
            if (const NPC* const enemy = name ? NPC::Find(name) : nullptr)
                TurnTowards(enemy->GetPosition());
            if (frame == 45)
                Hold(ATTACK);
            if (frame == 50)
                Release(ATTACK);
            StepFrame();
        }
        Release(ATTACK);
    }
    void Fight(const ROOM& room, int number)
    {
        constexpr int LEGS = 5;
        LEVEL::SetLevel(room.level, room.section, LEVEL_RESTART);
        WaitForLevel();
        RAND_seed(static_cast<uint32_t>(100 + number));
        GetPlayer().SetPosition({room.x, room.y, 1}, room.heading);
        CAMERAS::GetPlayerCamera()->SetOrbitFromHeading(room.heading);
        Wait(1);
        const NAVSET& set = *NAVSET_find(HASHNAME(room.nodes));
        for (int leg = 0; leg < LEGS; ++leg) {
            FireAtNearest();
            Wait(1.5f);
            NAVPATH path;
            path.FindPath(NAVNODE::FindNearestFree(set.name, GetPlayer().GetPosition()),
                          set.nodes[RAND_getInt() % set.nodes.size()]);
            for (int32_t i = 0; i < std::min(path.GetCount(), 5); ++i)
                Run(path.GetNode(i)->position, 2.5f);
        }
    }

    float m_fight = 0, m_away = 0;  ///< Seconds of all who fight; and with their backs to him, in plain sight.
    std::map<const NPC*, int32_t> m_rounds;
    int m_shots = 0, m_wildShots = 0;
};

TEST_F(FacingTest, NobodyWhoFightsTurnsHisBack)
{
    const int fights = static_cast<int>(GetNumber("FIGHTS", 1)), only = static_cast<int>(GetNumber("ROOM", -1));
    float fight = 0, away = 0;  // of all rooms: one man's bad moment is much of a room's
    for (const ROOM& room : ROOMS) {
        if (only >= 0 && &room != &ROOMS[only])
            continue;
        m_fight = m_away = 0;
        for (int i = 0; i < fights; ++i)
            Fight(room, i);
        std::fprintf(stderr, "@@ %s: fights %.0f s, turned away %.1f s (%.1f %%), %d of %d shots so far past their guns\n",
                     room.nodes, m_fight, m_away, 100 * m_away / m_fight, m_wildShots, m_shots);
        fight += m_fight;
        away += m_away;
    }
    EXPECT_LT(away, 0.02f * fight);
    EXPECT_LE(m_wildShots, m_shots / 100);
}

/// From the doorway he sees who lies there, and takes the far side of the bales.
TEST_F(FacingTest, WhoFindsADeadManHidesFromWhereHeLies)
{
    LEVEL::SetLevel("places/docks/m02", 2, LEVEL_RESTART);
    WaitForLevel();
    GetPlayer().SetPosition({0, -10, 1}, 0);
    Wait(0.3f);
    const VEC3 dead = NPC::Find("man1"_name)->GetPosition();
    NPC::Find("man1"_name)->ApplyDamage(1000);
    Wait(1);
    GetPlayer().SetPosition({-0.6f, -18, 1}, 0);  // where the second lamp lures somebody
    Wait(2);
    GetPlayer().SetPosition({-1.7f, -9.85f, 1}, 0);
    const NPC& man = *NPC::Find("man3"_name);
    ASSERT_TRUE(StepUntil(20, [&] { return man.stance.cover != NPC::STANCE::NO_COVER; }));
    Wait(1);
    const VEC3 way = man.GetPosition() - dead;
    EXPECT_LT(ANGLE_difference(man.GetHeading(), ANGLE_headingFromVector(way.x, way.y)), 60);
}

}  // namespace

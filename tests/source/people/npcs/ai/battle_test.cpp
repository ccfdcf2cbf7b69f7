// People of four sides fight while new ones keep coming and scripts interfere. MINUTES=60 in the environment makes it an
// hour, BATTLE=1 or 2 leads them from the wharf to another level, SEED=3 gives the fight another course.
#include "tests/support/battle.h"
#include "tests/support/people_test.h"

#include <cmath>
#include <map>
#include <set>

#include "animation/anim.h"
#include "base/maths/random.h"
#include "base/memory/pools.h"

namespace {

class BattleTest : public PeopleTest
{
protected:
    BattleTest() : PeopleTest(BATTLE::GetBattle().level, BATTLE::GetBattle().section)
    {
        RAND_seed(static_cast<uint32_t>(GetNumber("SEED", 7)));
    }

    /// Everybody is in a room, and stands on its floor or falls to it.
    static void CheckPlaces()
    {
        ENTITY_MANAGER* const people = ENTITY_MANAGER::FindManager("NPCS"_name);
        for (LINKEDLIST<ENTITY>::PASS pass(people->GetEntities()); ENTITY* entity = pass.Next();) {
            const auto& npc = static_cast<const NPC&>(*entity);
            if (npc.brain.GetStateId() == AI_STATE_ID::ATTACH)
                continue;  // he may fly
            const VEC3 place = npc.GetPosition();
            const bool isInside =
                npc.cell && place.z > -0.5f && place.z < 4 && (npc.portal || CELL::FindByPosition(place + VEC3{0, 0, 0.5f}));
            EXPECT_TRUE(isInside || npc.IsDying())
                << npc.GetName() << " " << AI_STATE::GetStateName(npc.brain.GetStateId()) << " " << place.x << " " << place.y
                << " " << place.z;
        }
        int32_t corpses = 0;
        for (LINKEDLIST<ENTITY>::PASS pass(ENTITY_MANAGER::FindManager("CORPSEs"_name)->GetEntities());
             const ENTITY* corpse = pass.Next();)
            corpses += !corpse->IsDying();
        EXPECT_LE(corpses, 16);
    }

    /// Once a second: who walks on the spot for long?
    void CheckProgress()
    {
        constexpr float NEAR = 0.3f, WALKS = 0.012f;  // metres; in a frame
        constexpr int LONGEST = 30;
        ENTITY_MANAGER* const people = ENTITY_MANAGER::FindManager("NPCS"_name);
        for (LINKEDLIST<ENTITY>::PASS pass(people->GetEntities()); ENTITY* entity = pass.Next();) {
            const auto& npc = static_cast<const NPC&>(*entity);
            STAY& stay = m_stays[entity];
            const VEC3 place = npc.GetPosition(), step = npc.GetAnim() ? npc.GetAnim()->GetRootStep() : VEC3{};
            const bool isWalking = npc.IsActive() && !npc.isHeld && std::hypot(step.x, step.y) > WALKS;
            if (!isWalking || std::hypot(place.x - stay.place.x, place.y - stay.place.y) > NEAR)
                stay = {place, 0};
            if (++stay.seconds == LONGEST)
                m_stuck.insert(entity);
        }
    }

    static uint32_t GetUsedMemory()
    {
        MEM_INFO memory;
        MEM_avail(&memory);
        return memory.used;
    }

    struct STAY {
        VEC3 place;
        int seconds;
    };
    std::map<const ENTITY*, STAY> m_stays;
    std::set<const ENTITY*> m_stuck;
};

TEST_F(BattleTest, GoesOnAndOn)
{
    const int frames = static_cast<int>(60 * 60 * GetNumber("MINUTES", 0.5f));
    int dead = 0;
    uint32_t usedAtFirst = 0;
    BATTLE::WriteScripts();
    for (int frame = 0; frame < frames && !HasFailure(); ++frame) {
        const int32_t before = ENTITY_MANAGER::FindManager("NPCS"_name)->GetEntities().GetCount();
        BATTLE::UpdateFrame(frame);
        dead += ENTITY_MANAGER::FindManager("NPCS"_name)->GetEntities().GetCount() - before;
        StepFrame();
        CheckPlaces();
        if (frame % 60 == 0)
            CheckProgress();
        if (frame == 60 * 60)
            usedAtFirst = GetUsedMemory();
    }
    EXPECT_GT(dead, BATTLE::PEOPLE);
    // A script may take somebody's collision away, and he ends behind a locked gate.
    EXPECT_LE(m_stuck.size(), 2u + frames / (5 * 60 * 60));
    if (usedAtFirst) {
        EXPECT_LT(GetUsedMemory(), usedAtFirst * 1.1) << "memory grows";
    }
}

}  // namespace

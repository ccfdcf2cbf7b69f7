// People of four sides fight while new ones keep coming and scripts interfere. MINUTES=60 in the environment makes it an
// hour, BATTLE=1 or 2 leads them from the wharf to another level, SEED=3 gives the fight another course.
#include "tests/source/people/npcs/ai/course.h"
#include "tests/support/battle.h"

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
    explicit BattleTest(const BATTLE::PLACES& place = BATTLE::GetBattle()) : PeopleTest(place.level, place.section)
    {
        RAND_seed(static_cast<uint32_t>(GetNumber("SEED", 7)));
    }

    /// Everybody is in a room, and stands on its floor or falls to it.
    static void CheckPlaces()
    {
        ENTITY_MANAGER* const people = ENTITY_MANAGER::FindManager("NPCS"_name);
        for (LINKEDLIST<ENTITY>::PASS pass(people->GetEntities()); ENTITY* entity = pass.Next();) {
            const auto& npc = static_cast<const NPC&>(*entity);
            const AI_STATE_ID state = npc.brain.GetStateId();
            if (state == AI_STATE_ID::ATTACH || state == AI_STATE_ID::DRIVER)
                continue;  // he may fly
            const VEC3 place = npc.GetPosition();
            const bool isInside =
                npc.cell && place.z > -0.5f && place.z < 4 && (npc.portal || CELL::FindByPosition(place + VEC3{0, 0, 0.5f}));
            EXPECT_TRUE(isInside || npc.IsDying())
                << npc.GetName() << " " << AI_STATE::GetStateName(state) << " " << place.x << " " << place.y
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

/// Three armies, on the course with dogs. Whoever falls is followed by another one.
class ArmiesTest : public BattleTest, public testing::WithParamInterface<BATTLE::PLACES>
{
protected:
    static constexpr int SOLDIERS = 15, DOGS = 3;

    ArmiesTest() : BattleTest(GetParam())
    {
        if (HasDogs())
            AddEntities(COURSE_NODES);
    }
    static bool HasDogs() { return std::string(GetParam().nodes) == "course"; }

    static void AddMissing()
    {
        constexpr const char *SIDES[] = {"enemy", "rival", "wild"}, *GUNS[] = {"Beretta", "mossberg", "sniper"},
                             *STATES[] = {"attack", "defend", "gang", "mental", "attack"};
        const std::string all = "\nalways_on = on\nsight = 25 120\nhearing = 15\nsecs_per_bullet = 0.4\n"
                                "bullets_per_burst = 3\nsecs_between_bursts = 1\nnavnodes = " + std::string(GetParam().nodes);
        for (int i = 0; i < SOLDIERS + (HasDogs() ? DOGS : 0); ++i) {
            const std::string name = (i < SOLDIERS ? "man" : "dog") + std::to_string(i), side = SIDES[i % 3];
            if (ENTITY_MANAGER::FindManager("NPCS"_name)->FindEntityByHash(HASHNAME(name.c_str())))
                continue;
            const std::string what = i >= SOLDIERS ? "model = dog\ncritter = dog\nstate = state_attack"
                                                   : std::string("weapon = ") + GUNS[i / 3 % 3] + "\nstate = state_" + STATES[i / 3];
            const std::string place = BATTLE::Pick(GetParam().places) + std::string("0");
            Make(name, what + all + "\naffiliation = " + side + "\ngroup = " + side + "\npos = " + place);
        }
    }

    /// Once a second: who stays there, sees his enemy, and does not fire?
    void CheckShots()
    {
        constexpr float NEAR = 1;
        constexpr int LONGEST = 30;
        ENTITY_MANAGER* const people = ENTITY_MANAGER::FindManager("NPCS"_name);
        for (LINKEDLIST<ENTITY>::PASS pass(people->GetEntities()); ENTITY* entity = pass.Next();) {
            auto& npc = static_cast<NPC&>(*entity);
            WAIT& wait = m_waits[npc.GetName()];
            const int32_t rounds = npc.GetArsenal().GetCurrentRounds(Arsenal::RIGHT);
            const VEC3 place = npc.GetPosition(), enemy = npc.brain.target.position;
            if (rounds != wait.rounds || VEC3_distanceSq(&place, &wait.place) > NEAR * NEAR)
                wait = {rounds, place, 0};
            const bool sees = npc.brain.vision.current & (npc.IsHostile() ? SEES_ENEMY : SEES_NPC);
            const bool fights = npc.brain.GetStateId() != AI_STATE_ID::PATROL && npc.critter == CRITTER::NONE;
            if (!sees || !npc.brain.target.IsSeen() || !fights)
                continue;
            if (++wait.seconds % LONGEST == 0)
                ADD_FAILURE() << npc.GetName() << " " << AI_STATE::GetStateName(npc.brain.GetStateId()) << " clip "
                              << npc.GetAnim()->base.GetCurrent() << " at " << place.x << " " << place.y << ", enemy at "
                              << enemy.x << " " << enemy.y << " for " << wait.seconds << " s";
        }
    }

    struct WAIT {
        int32_t rounds;
        VEC3 place;
        int seconds;
    };
    std::map<std::string, WAIT> m_waits;
};

TEST_P(ArmiesTest, NobodyStandsForEverWithoutAShot)
{
    const int frames = static_cast<int>(60 * 60 * GetNumber("MINUTES", 1));
    for (int frame = 0; frame < frames; ++frame) {
        if (frame % 60 == 0) {
            AddMissing();
            CheckShots();
        }
        MAIN_getPlayer()->health.SetHealth(100);
        StepFrame();
    }
    EXPECT_GT(CORPSE::GetCount(), 3 * frames / 1800);
}

constexpr BATTLE::PLACES COURSE = {
    "places/test", 1, "course", {"-6 -6 ", "-6 -20 ", "4 -12 ", "4 -20 ", "10 -12 ", "10 -16 ", "2 -30 ", "16 -6 "}};
INSTANTIATE_TEST_SUITE_P(Levels, ArmiesTest, testing::Values(COURSE, BATTLE::BATTLES[0], BATTLE::BATTLES[2]));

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

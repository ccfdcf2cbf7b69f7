/// People of four sides fight while new ones keep coming and scripts interfere. MINUTES=60 in the environment makes it an
/// hour, BATTLE=1 or 2 leads them from the wharf to another level, SEED=3 gives the fight another course.
#include "tests/support/people_test.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <map>

#include "animation/anim.h"
#include "base/ini/ini.h"
#include "base/maths/random.h"
#include "base/memory/pools.h"
#include "scripts/outcome.h"

namespace {

// How many people the fight is kept filled up to, and how many one-line scripts are prepared to
// interfere with them.
constexpr int PEOPLE = 30, SCRIPTS = 200;
constexpr struct {
    // A level and the places in it where people appear or are sent, as "x y " with a space at the
    // end. That space lets a height be appended directly, and AddMissing() finds the second number
    // from the first space.
    const char* level;
    std::initializer_list<const char*> places;
} BATTLES[] = {{"places/breakwater/m19", {"2 2 ", "-3 5 ", "6 28 ", "-9 27 ", "-13 9 ", "-1 27 ", "-9.5 14 "}},
               {"places/test", {"2 2 ", "5 6 ", "-5 8 ", "-4 16 ", "2 14 ", "-14 2 ", "-20 3 ", "-12 3 "}},
               {"places/docks/m02", {"-1 0 ", "0 -3 ", "0 -10 ", "0 -16 "}}};

const auto& getBattle()
{
    const char* const number = std::getenv("BATTLE");
    // Without BATTLE the first level is used. Numbers out of range go to the nearest entry, and
    // text that is no number counts as 0.
    return BATTLES[number ? std::clamp(std::atoi(number), 0, 2) : 0];
}

class BattleTest : public PeopleTest
{
protected:
    BattleTest() : PeopleTest(getBattle().level)
    {
        const char* const seed = std::getenv("SEED");
        // A fixed seed makes a run repeatable. It is set after the base class is constructed, so
        // random numbers drawn there do not alter the fight.
        RAND_seed(seed ? std::atoi(seed) : 7);
    }

    // The list must not be empty, as its size is the divisor. The words are literals, so the
    // pointer stays valid after the list is gone.
    static const char* Pick(std::initializer_list<const char*> words)
    {
        return words.begin()[RAND_getInt() % words.size()];
    }
    // The man may be missing at the moment, so scripts also meet names that nobody has.
    static std::string PickMan() { return "man" + std::to_string(RAND_getInt() % PEOPLE); }

    static void AddMissing()
    {
        // The names are fixed, man0 to man29, so a newcomer takes over the name of one who is gone
        // and the prepared scripts reach him too.
        for (int i = 0; i < PEOPLE; ++i) {
            const std::string name = "man" + std::to_string(i);
            if (ENTITY_MANAGER::FindManager("NPCS"_name)->FindEntityByHash(HASHNAME(name.c_str())))
                continue;  // who is being deleted still has his name
            const std::string place = Pick(getBattle().places);
            // From 0 to 2.99 in steps of a hundredth, drawn anew for x and y. The x takes only 0.4
            // of it: from "2 2 ", draws of 1.5 and 1.5 give 2.6 and 3.5. So newcomers seldom
            // appear on the same spot.
            const auto shift = [] { return static_cast<float>(RAND_getInt() % 300) / 100; };
            Make(name, "pos = " + std::to_string(std::atof(place.c_str()) + 0.4 * shift()) + " " +
                           std::to_string(std::atof(place.c_str() + place.find(' ')) + shift()) + " 0\nnavnodes = wharf\nsight = 25 120\nhearing = 15\n" +
                           "secs_per_bullet = 0.4\nbullets_per_burst = 3\nsecs_between_bursts = 1\nprefer_run = on\n" +
                           "always_on = on\nweapon = " + Pick({"mossberg", "sniper", "none"}) + "\ngrenades = 1\ngroup = " +
                           Pick({"one", "two", "three"}) + "\naffiliation = " + Pick({"enemy", "rival", "wild", "rogue"}) +
                           "\nstate = " + Pick({"state_attack", "state_gang boss", "state_gang", "state_defend", "state_mental"}));
        }
    }

    /// What scripts may say at any moment.
    static void WriteScripts()
    {
        // Written once before the fight. The lists are named by the numbers 1 to 200, the same
        // range from which the test later draws the one to run.
        for (int i = 0; i < SCRIPTS; ++i) {
            std::string line =
                "x npc " + PickMan() + " " +
                Pick({"state state_patrol round_a delay anim 1 navigate wharf", "state state_attack",
                      "state state_defend wharf stay", "state state_anim HIT_LEFT HIT_RIGHT", "state state_cower",
                      "state state_gang boss", "state state_mental", "state state_die", "state state_die onfire delete",
                      "state state_driver van nospline enter", "state state_attach van", "state state_cutscene", "damage 60",
                      "move ", "patrol 2", "patrol a3", "grenades 2 molotov", "lookat player",
                      "lookat npc man3", "lookat clear", "navnodes wharf", "navnodes none", "alignment rival",
                      "alignment player", "fov 10 360", "hearing 0", "accuracy 100", "collision off", "collision on",
                      "Immortal on", "Immortal off", "unspawn", "spawn", "delete"});
            // The place is drawn only here, after the command, and completes it to something like
            // "move 2 2 1".
            if (line.ends_with("move "))
                line += Pick(getBattle().places) + std::string("1");
            INIFILE_LINE_DATA data;
            data.Read(line.data(), line.data() + line.size());
            OUTCOME_LIST::FindOrCreate(HASHNAME(1 + i))->AddLine(&data);
        }
    }

    /// Everybody is in a room, and stands on its floor or falls to it.
    static void CheckPlaces()
    {
        ENTITY_MANAGER* const people = ENTITY_MANAGER::FindManager("NPCS"_name);
        for (LINKEDLIST<ENTITY>::PASS pass(people->GetEntities()); ENTITY* entity = pass.Next();) {
            const auto& npc = static_cast<const NPC&>(*entity);
            // Whoever is attached to something is placed by it, so the limits below do not apply.
            if (npc.brain.GetStateId() == AI_STATE_ID::ATTACH)
                continue;  // he may fly
            const VEC3 place = npc.GetPosition();
            // He needs a cell and a height between -0.5 and 4. Unless he is in a portal, a cell
            // must also be found around a point half a metre above his position, which keeps the
            // search off the floor itself.
            const bool isInside = npc.cell && place.z > -0.5f && place.z < 4 && (npc.portal || CELL::FindByPosition(place + VEC3{0, 0, 0.5f}));
            EXPECT_TRUE(isInside || npc.IsDying())
                << npc.GetName() << " " << AI_STATE::GetStateName(npc.brain.GetStateId()) << " " << place.x << " " << place.y
                << " " << place.z;
        }
        // Corpses that are already being deleted do not count towards the limit of 16.
        int32_t corpses = 0;
        for (LINKEDLIST<ENTITY>::PASS pass(ENTITY_MANAGER::FindManager("CORPSEs"_name)->GetEntities());
             const ENTITY* corpse = pass.Next();)
            corpses += !corpse->IsDying();
        EXPECT_LE(corpses, 16);
    }

    /// Once a second: who walks on the spot for long?
    void CheckProgress()
    {
        // The step is what the animation would move him by. At 60 frames a second, 0.012 is about
        // 0.7 metres a second, so shuffling on the spot is not taken for walking.
        constexpr float NEAR = 0.3f, WALKS = 0.012f;  // metres; in a frame
        constexpr int LONGEST = 30;
        ENTITY_MANAGER* const people = ENTITY_MANAGER::FindManager("NPCS"_name);
        for (LINKEDLIST<ENTITY>::PASS pass(people->GetEntities()); ENTITY* entity = pass.Next();) {
            const auto& npc = static_cast<const NPC&>(*entity);
            // A newcomer gets an entry with zero seconds at the origin. The entity's address
            // serves only as a key and is not followed.
            STAY& stay = m_stays[entity];
            const VEC3 place = npc.GetPosition(), step = npc.GetAnim() ? npc.GetAnim()->GetRootStep() : VEC3{};
            const bool isWalking = npc.IsActive() && !npc.isHeld && std::hypot(step.x, step.y) > WALKS;
            // The place is kept from when the count began, so slow progress adds up and resets it
            // after 0.3 metres. Standing still on purpose resets it too.
            if (!isWalking || std::hypot(place.x - stay.place.x, place.y - stay.place.y) > NEAR)
                stay = {place, 0};
            // The comparison is with == so that a long stay is counted once, at its thirtieth
            // check, and not again for each second after it.
            m_stuck += ++stay.seconds == LONGEST;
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
    // Stays that reached LONGEST. The test allows two, and one more for each full five minutes: 2
    // in the default half minute, 14 in an hour.
    int m_stuck = 0;
};

TEST_F(BattleTest, GoesOnAndOn)
{
    const char* const minutes = std::getenv("MINUTES");
    // Sixty frames a second: 1800 frames by default, 216000 for MINUTES=60.
    const int frames = static_cast<int>(60 * 60 * (minutes ? std::atof(minutes) : 0.5));
    int dead = 0;
    uint32_t usedAtFirst = 0;
    WriteScripts();
    // Stops at the first failure, which would otherwise be repeated frame after frame.
    for (int frame = 0; frame < frames && !HasFailure(); ++frame) {
        const int32_t before = ENTITY_MANAGER::FindManager("NPCS"_name)->GetEntities().GetCount();
        if (frame % 30 == 0)
            AddMissing();
        // Counts those whom AddMissing() has just added, including the first 30. More than PEOPLE
        // in the end therefore means that somebody had gone and was replaced.
        dead += ENTITY_MANAGER::FindManager("NPCS"_name)->GetEntities().GetCount() - before;
        if (frame % 7 == 0)
            OUTCOME::RunNamedList(HASHNAME(1 + RAND_getInt() % SCRIPTS));
        // The player's wounds are healed before each step, so that they do not add up and end the
        // fight.
        MAIN_getPlayer()->health.SetHealth(100);
        StepFrame();
        CheckPlaces();
        if (frame % 60 == 0)
            CheckProgress();
        // Measured after a minute, when the first fill is long past. Shorter runs, the default
        // among them, never get here; usedAtFirst stays 0 and the memory check is left out.
        if (frame == 60 * 60)
            usedAtFirst = GetUsedMemory();
    }
    EXPECT_GT(dead, PEOPLE);
    // A script may take somebody's collision away, and he ends behind a locked gate.
    EXPECT_LE(m_stuck, 2 + frames / (5 * 60 * 60));
    if (usedAtFirst) {
        EXPECT_LT(GetUsedMemory(), usedAtFirst * 1.1) << "memory grows";
    }
}

}  // namespace

// Friends who meet: a hand, a word, an answer. A fight ends it at once.
#include "tests/support/people_test.h"

#include <cstring>

#include "animation/anim.h"
#include "base/maths/random.h"
#include "furniture/furniture.h"
#include "world/iterate.h"

namespace {

class CompanyTest : public PeopleTest
{
protected:
    // Clears the level of its own people and puts the player far off at y=60, so that nobody but
    // those whom a test makes takes part. The fixed seed makes the random choices repeatable.
    CompanyTest() : PeopleTest("places/breakwater/m19")
    {
        RemovePeople();
        RAND_seed(1);
        MAIN_getPlayer()->SetPosition({0, 60, 1}, 0);
    }
    // Looks only at the base animation; a gesture laid over it, such as the greeting, does not
    // show here. Both ends of the range are included.
    static bool IsPlaying(const NPC& npc, int32_t first, int32_t last)
    {
        const int32_t clip = npc.GetAnim()->base.GetCurrent();
        return clip >= first && clip <= last;
    }
    // These are positions in the list of clips: if clips are added or removed before them, the
    // numbers here must follow.
    static bool Speaks(const NPC& npc) { return IsPlaying(npc, 476, 479); }
    static bool Listens(const NPC& npc) { return IsPlaying(npc, 480, 481); }
};

// Ends with a line break, so that a test can append further keys.
constexpr char WATCH[] = "always_on = on\nweapon = Beretta\nsettings = c_watch.ini\nlogic = d_watch.ini\nstate = state_anim "
                         "loop STAND_ARMED STAND_ARMED\n";

}  // namespace

TEST_F(CompanyTest, TwoWhoStandTogetherTalkInTurn)
{
    NPC& one = Make("one", std::string("pos = 2.6 12 0\nrot = 180\n") + WATCH);
    // He stands 1.8 metres away and is turned aside by 90 degrees, so the check of his heading
    // below proves that he turned. Heading 0 looks towards smaller y, where the first one stands.
    NPC& other = Make("other", std::string("pos = 2.6 13.8 0\nrot = 90\n") + WATCH);
    // The later steps mean nothing if no talk has begun, so the test ends here in that case.
    ASSERT_TRUE(StepUntil(5, [&] { return Speaks(one) && Listens(other); }));
    EXPECT_TRUE(StepUntil(5, [&] { return Listens(one) && Speaks(other); })) << "he answers";
    // The remainder makes headings just below a full turn small: 359 becomes -1 and passes.
    EXPECT_LT(std::fabs(std::remainder(other.GetHeading(), 360.0f)), 5) << "and looks at him";
    // Both must be in clip 34 at the same moment, so neither speaks nor listens any more.
    EXPECT_TRUE(StepUntil(15, [&] { return IsPlaying(one, 34, 34) && IsPlaying(other, 34, 34); })) << "and it has an end";
}

TEST_F(CompanyTest, AnEnemyEndsTheTalk)
{
    NPC& one = Make("one", std::string("pos = 2.6 12 0\nrot = 180\n") + WATCH);
    NPC& other = Make("other", std::string("pos = 2.6 13.8 0\nrot = 0\n") + WATCH);
    ASSERT_TRUE(StepUntil(5, [&] { return Speaks(one); }));
    // Brings the player from far away to 3.2 metres from one of them and 5 from the other.
    MAIN_getPlayer()->SetPosition({2.6f, 17, 1}, 0);
    EXPECT_TRUE(
        StepUntil(1.5f, [&] { return one.brain.GetStateId() == AI_STATE_ID::ATTACK && !Speaks(one) && !Listens(one); }));
    // The second need not attack yet, but he may not go on talking to somebody who fights.
    EXPECT_TRUE(StepUntil(0.5f, [&] { return !Speaks(other) && !Listens(other); }));
}

/// Who passes a friend lifts his hand, but not each time.
TEST_F(CompanyTest, WhoPassesGreets)
{
    // A long, narrow loop between y=6 and y=20. It passes the man at 5.4 12 twice in a round, at
    // 2.8 metres on the way out and about 2.1 on the way back.
    AddEntities(
        "[waypoint g1]\ngroup=pass\npos=2.6 6 0\norder=1\nlooped=on\n[waypoint g2]\ngroup=pass\npos=2.6 20 0\norder=2\n"
        "[waypoint g3]\ngroup=pass\npos=3.4 20 0\norder=3\n[waypoint g4]\ngroup=pass\npos=3.2 6 0\norder=4\n");
    NPC& walker = Make(
        "walker", "pos = 2.6 6 0\nalways_on = on\nweapon = Beretta\nsettings = c_watch.ini\nstate = state_patrol pass\n");
    Make("stands", std::string("pos = 5.4 12 0\nrot = 90\n") + WATCH);
    int32_t greetings = 0;
    bool isUp = false;
    StepUntil(150, [&] {
        // Counts the moment at which the gesture begins: exchange() returns the old value and
        // stores the new one, so false to true adds 1, while a hand that stays up adds nothing.
        greetings += !std::exchange(isUp, walker.GetAnim()->overlays[0].GetCurrent() == 482) && isUp;
        // Never satisfied on purpose, so that the full 150 seconds are played.
        return false;
    });
    EXPECT_GE(greetings, 1);
    EXPECT_LE(greetings, 4) << "of some twelve times";
}

/// What he carries is put away and comes out, and nothing is fired from a belt.
TEST_F(CompanyTest, GunsAreDrawnWhenSomethingIsUp)
{
    for (const char* weapon : {"Beretta", "mossberg"}) {
        // The weapon named last replaces the Beretta of WATCH.
        NPC& guard = Make(weapon, std::string("pos = 2.6 12 0\nrot = 180\n") + WATCH + "weapon = " + weapon + "\n");
        // Row 3 of the model's matrix is its position. The gun counts as held when that is within
        // 12 centimetres of the bone of the right hand.
        const auto isInHand = [&] {
            VEC3 hand;
            guard.GetBonePosition(ANIM_BONE_SKEL_RIGHT_HAND, &hand);
            const VEC3 way = MTX_getRow(guard.GetArsenal().GetHandModel(Arsenal::RIGHT)->GetMatrix(), 3) - hand;
            return VEC3_length(&way) < 0.12f;
        };
        Step(1);
        EXPECT_TRUE(guard.HasGunAway()) << weapon;
        MAIN_getPlayer()->SetPosition({2.6f, 17, 1}, 0);
        // Taken while the gun is still away and compared as soon as it is out: a shot fired before
        // that would show as a missing round.
        const int32_t rounds = guard.GetArsenal().GetCurrentRounds(Arsenal::RIGHT);
        EXPECT_TRUE(StepUntil(2, [&] { return !guard.HasGunAway(); })) << weapon;
        EXPECT_EQ(guard.GetArsenal().GetCurrentRounds(Arsenal::RIGHT), rounds) << weapon;
        // The gun's place is checked a frame after it counts as drawn.
        StepFrame();
        EXPECT_TRUE(isInHand()) << weapon;
        MAIN_getPlayer()->SetPosition({0, 60, 1}, 0);
        // With the player gone, the guard is put back to his animation directly, without waiting
        // for the fight to end by itself.
        guard.brain.ForceState(AI_STATE_ID::ANIM, nullptr);
        // The gun must still be out after 20 seconds and be put away within the 30 that follow.
        Step(20);
        EXPECT_FALSE(guard.HasGunAway()) << weapon << ": he still listens";
        EXPECT_TRUE(StepUntil(30, [&] { return guard.HasGunAway(); })) << weapon;
        // The next guard stands on the same spot and must find no friend there to talk to. The
        // reference to this one must not be used from here on.
        RemovePeople();
    }
}

/// Who carries something has both hands free for a fight: it lies there then.
TEST_F(CompanyTest, ALoadIsDropped)
{
    Step(0.5f);  // the level hides what its people will take up
    NPC& carrier = Make("carrier", std::string("pos = 2.6 12 0\nrot = 180\nitem = keg\n") + WATCH);
    // What he carries is the model of his left hand. The reference is taken before the fight, so
    // that the same object can be watched when it is hidden.
    const FURNITURE& load = *carrier.GetArsenal().GetHandModel(Arsenal::LEFT);
    Step(1);
    EXPECT_NEAR(load.GetPosition().z, 1.6f, 0.3f) << "on his shoulder";
    MAIN_getPlayer()->SetPosition({2.6f, 17, 1}, 0);
    // The load in his hand is only hidden; what lies on the floor afterwards is another piece,
    // looked for below.
    EXPECT_TRUE(StepUntil(2, [&] { return (load.flags & FURNITURE_HIDDEN) != 0; }));
    // Time for the piece to fall and come to rest.
    Step(3);
    CELLENTITY_ITERATE pieces(carrier.cell, 0);
    bool isThere = false;
    // Searches the cell where he now stands. The height tells a keg on the floor, within 10
    // centimetres of 0, from one at the height of his shoulder.
    while (const CELLENTITY* piece = pieces.Next())
        isThere |= !std::strcmp(piece->GetName(), "keg") && std::fabs(piece->GetPosition().z) < 0.1f;
    EXPECT_TRUE(isThere);
}

// The wharf as one plays it: whom its people notice, whom they call, and how one gets out.
#include "tests/support/people_test.h"

#include "base/maths/random.h"
#include "navigation/cover.h"
#include "scripts/objective.h"

namespace {

class WharfTest : public PeopleTest
{
protected:
    WharfTest() : PeopleTest("places/breakwater/m19") { RAND_seed(3); }

    static void Place(float x, float y) { MAIN_getPlayer()->SetPosition({x, y, 1}, 0); }
    static AI_STATE_ID GetState(const char* name) { return NPC::Find(HASHNAME(name))->brain.GetStateId(); }
};

}  // namespace

TEST_F(WharfTest, AWatchmanSeesWhatIsBeforeHim)
{
    const struct { const char* how; float x, y; bool isSeen; } cases[] = {
        {"12 m before him", 2.6f, 14, true},
        {"24 m before him", 2.6f, 26, true},
        {"further away than he sees", 2.6f, 29, false},
        {"beside him", 8, 2, false},
        {"close behind him", 2.6f, 0.8f, false},
        {"behind the stack", -2.6f, 16, false},
    };
    for (const auto& [how, x, y, isSeen] : cases) {
        RemovePeople();
        Place(-13, 20);
        Step(2);  // until the last one's shout is over
        NPC& man = Make("man", "pos = 2.6 2 0\nrot = 180\nweapon = Beretta\nnavnodes = wharf\nsettings = c_watch.ini\n"
                               "logic = d_watch.ini\nstate = state_anim loop STAND STAND");
        Step(2);
        Place(x, y);
        Step(0.3f);
        EXPECT_EQ(man.brain.GetStateId() == AI_STATE_ID::ATTACK, isSeen) << how;
    }
}

TEST_F(WharfTest, WatchmenCallEachOther)
{
    Place(-14, 7);
    ASSERT_TRUE(StepUntil(60, [] { return NPC::Find("watch_a"_name)->GetPosition().y < 9.5f; }));
    ASSERT_EQ(GetState("watch_b"), AI_STATE_ID::PATROL);
    Place(-3, 4);
    ASSERT_TRUE(StepUntil(8, [] { return GetState("watch_a") == AI_STATE_ID::ATTACK; }));
    Step(0.25f);
    EXPECT_EQ(GetState("watch_b"), AI_STATE_ID::ATTACK);
    EXPECT_EQ(GetState("tench"), AI_STATE_ID::ANIM) << "too far away, and talking";
    EXPECT_EQ(GetState("brill"), AI_STATE_ID::ANIM);
}

TEST_F(WharfTest, ShotsBringTwoMore)
{
    Place(-9, 1);
    OBJECTIVE::NoteEvent(OBJECTIVE::FIRED);
    Step(29);
    EXPECT_EQ(ENTITY_GROUP::FindByHash("MG00000001"_name, true)->GetMemberCount(), 0);
    Step(3);
    EXPECT_EQ(ENTITY_GROUP::FindByHash("MG00000001"_name, true)->GetMemberCount(), 2);
}

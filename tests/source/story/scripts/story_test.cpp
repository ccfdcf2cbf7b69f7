// The sample's small story: triggers, timers and objectives that its text files join.
#include "tests/support/people_test.h"
#include "world/portal.h"

namespace {

class StoryTest : public PeopleTest
{
protected:
    StoryTest() : PeopleTest("places/test/story") {}
    static bool IsOpen(const char* portal) { return PORTAL::FindByName(portal)->flags & PORTAL_OPEN; }
    static void GoTo(const VEC3& place) { MAIN_getPlayer()->SetPosition(place); }
};

TEST_F(StoryTest, GoesFromTheYardToTheStore)
{
    Step(1);
    EXPECT_TRUE(IsOpen("gate"));
    EXPECT_FALSE(IsOpen("passage"));
    GoTo({1.5f, 13.5f, 1});
    Step(3);
    EXPECT_FALSE(IsOpen("gate"));
    EXPECT_FALSE(IsOpen("passage"));
    Step(3);
    EXPECT_TRUE(IsOpen("passage"));
    EXPECT_FALSE(MAIN_isLevelExitRequested());
    GoTo({8.4f, 16, 1});
    Step(0.2f);
    EXPECT_TRUE(MAIN_isLevelExitRequested());
}

}  // namespace

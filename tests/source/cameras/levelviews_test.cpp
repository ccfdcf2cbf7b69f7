// At the walls and in the corners of the sample game, wherever he looks: no wall is between him and the eye.
#include <string>
#include <vector>

#include "animation/bones.h"
#include "collision/segmentcollider.h"
#include "navigation/node.h"
#include "tests/support/levelpart_test.h"

namespace {

using enum CONTROL_ACTION;

class LevelViewsTest : public LevelPartTest
{
protected:
    /// As near as he can stand.
    static VEC3 GoToWall(const VEC3& from, const VEC3& way)
    {
        constexpr float FAR = 12, RADIUS = 0.42f;
        SEGMENTCOLLIDER cast;
        const bool isHit = cast.CollideSegment({.start = from,
                                                .end = from + way * FAR,
                                                .cell = CELL::FindByPosition(from),
                                                .kinds = 1 << CELLENTITY_FURNITURE,
                                                .seenBy = SEEN_BY_ALL | SEEN_BY_CAMERAS});
        const VEC3 path = isHit ? cast.hitPoint - from : way * FAR;
        return from + way * std::max(VEC3_length(&path) - RADIUS, 0.0f);
    }
    static std::vector<VEC3> FindPlaces()
    {
        constexpr float APART = 3;
        std::vector<VEC3> places;
        const auto add = [&](const VEC3& place) {
            if (CELL::FindByPosition(place) && std::ranges::none_of(places, [&](const VEC3& other) {
                    return VEC3_distanceSq(&other, &place) < APART * APART;
                }))
                places.push_back(place);
        };
        for (LINKEDLIST<ENTITY>::PASS pass(ENTITY_MANAGER::FindManager("NAVNODE"_name)->GetEntities());
             const ENTITY* entity = pass.Next();)
            for (const VEC3& way : {VEC3{1, 0, 0}, VEC3{0, 1, 0}, VEC3{-1, 0, 0}, VEC3{0, -1, 0}}) {
                const VEC3 wall = GoToWall(static_cast<const NAVNODE*>(entity)->position + VEC3{0, 0, 1}, way);
                add(GoToWall(wall, {way.y, -way.x, 0}));
                add(wall);
            }
        return places;
    }
    static bool IsWallBetween()
    {
        const VEC3 head = GetPlayer().GetAnimation()->GetBoneWorldPosition(ANIM_BONE_SKEL_HEAD);
        return COLLIS_isWallBetween(head, CAMERAS::GetPlayerCamera()->GetPosition(), CELL::FindByPosition(head),
                                    SEEN_BY_ALL | SEEN_BY_CAMERAS);
    }
};

TEST_P(LevelViewsTest, TheEyeIsInHisRoom)
{
    const std::vector<VEC3> places = FindPlaces();
    EXPECT_GT(places.size(), 30u);
    int views = 0, hidden = 0;
    for (const VEC3& place : places)
        for (float heading = 0; heading < 360; heading += 45) {
            SCOPED_TRACE(std::to_string(place.x) + " " + std::to_string(place.y) + ", heading " + std::to_string(heading));
            GetPlayer().SetPosition(place, heading);
            CAMERAS::GetPlayerCamera()->SetOrbitFromHeading(heading);
            for (const float seconds : {1.0f, 0.7f}) {
                Step(seconds);
                EXPECT_TRUE(CELL::FindByPosition(CAMERAS::GetPlayerCamera()->GetPosition()));
                ++views;
                hidden += IsWallBetween();
                Tap(ZOOM);
            }
        }
    EXPECT_LT(hidden * 50, views) << "an edge right beside his head may pass between them";
}

/// Sideways and backwards, along walls and past their corners.
TEST_P(LevelViewsTest, NoWallComesBetweenAsHeRuns)
{
    constexpr size_t EACH = 4;
    RemoveAll("Triggers"_name);  // no film begins
    const std::vector<VEC3> places = FindPlaces();
    int frames = 0, hidden = 0;
    for (size_t i = 0; i < places.size(); i += EACH)
        for (float heading = 0; heading < 360; heading += 90)
            for (const CONTROL_ACTION way : {LEFT, RIGHT, BACKWARD}) {
                GetPlayer().SetPosition(places[i], heading);
                CAMERAS::GetPlayerCamera()->SetOrbitFromHeading(heading);
                Step(0.3f);
                Hold(way);
                for (float seconds = 0; seconds < 1; seconds += frameTime) {
                    StepFrame();
                    ++frames;
                    hidden += IsWallBetween();
                }
                Release(way);
            }
    EXPECT_LT(hidden * 200, frames) << hidden;
}

INSTANTIATE_TEST_SUITE_P(SampleGame, LevelViewsTest,
                         testing::Values(LEVEL_PART{"places/docks/m02", 3}, LEVEL_PART{"places/breakwater/m19", 2}));

}  // namespace

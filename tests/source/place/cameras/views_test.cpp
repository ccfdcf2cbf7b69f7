// At walls and in corners, wherever he looks: no wall is between him and the eye.
#include <string>
#include <vector>

#include "animation/bones.h"
#include "collision/segmentcollider.h"
#include "tests/support/player_test.h"

namespace {

using enum CONTROL_ACTION;

class ViewsTest : public PlayerTest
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
    /// From wall to wall.
    static std::vector<VEC3> FindPlaces()
    {
        constexpr float APART = 3;
        constexpr size_t ENOUGH = 60;
        std::vector<VEC3> places = {GetPlayer().GetPosition()};
        for (size_t i = 0; i < places.size() && places.size() < ENOUGH; ++i)
            for (const VEC3& way : {VEC3{1, 0, 0}, VEC3{0, 1, 0}, VEC3{-1, 0, 0}, VEC3{0, -1, 0}}) {
                const VEC3 place = GoToWall(places[i], way);
                if (CELL::FindByPosition(place) && std::ranges::none_of(places, [&](const VEC3& other) {
                        return VEC3_distanceSq(&other, &place) < APART * APART;
                    }))
                    places.push_back(place);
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

TEST_F(ViewsTest, TheEyeIsInHisRoom)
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
TEST_F(ViewsTest, NoWallComesBetweenAsHeRuns)
{
    constexpr size_t EACH = 4;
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

}  // namespace

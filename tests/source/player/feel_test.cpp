#include <cmath>

#include "collision/segmentcollider.h"
#include "tests/support/player_test.h"

namespace {

using enum CONTROL_ACTION;

/// How it feels in one's hands, at an even pace of pictures and at an uneven one.
class FeelTest : public PlayerTest
{
protected:
    FeelTest()
    {
        GetPlayer().SetPosition({5.5f, 1.5f, 1}, 180);
        CAMERAS::GetPlayerCamera()->SetOrbitFromHeading(180);
        Step(0.5f);
    }
    /// Metres a second over the last frame.
    float StepAndGetSpeed()
    {
        const VEC3 before = GetPlayer().GetPosition();
        StepFrame();
        const VEC3 way = GetPlayer().GetPosition() - before;
        return std::hypot(way.x, way.y) / frameTime;
    }
    /// A walk of so many seconds with frames of 1/60 to 1/20 s, or all alike.
    template<class FUNCTION>
    void For(float seconds, bool isEven, FUNCTION function)
    {
        constexpr float TIMES[] = {1 / 60.0f, 1 / 20.0f, 1 / 30.0f, 1 / 45.0f};
        for (int frame = 0; seconds > 0; ++frame) {
            frameTime = isEven ? TIMES[0] : TIMES[frame % 4];
            seconds -= frameTime;
            function(frame);
        }
    }
};

TEST_F(FeelTest, StartsRunsAndStops)
{
    for (const bool isEven : {true, false}) {
        const VEC3 start = GetPlayer().GetPosition();
        float pace = 0;
        Hold(FORWARD);
        StepFrame();
        EXPECT_GT(StepAndGetSpeed(), 0.05f) << "in the picture after the key";
        For(0.5f, isEven, [&](int) { pace = StepAndGetSpeed(); });
        float fastest = 0;
        For(0.7f, isEven, [&](int) { fastest = std::max(fastest, StepAndGetSpeed()); });
        EXPECT_GT(pace, fastest * 0.85f);
        EXPECT_GT(fastest, 3);
        Release(FORWARD);
        const VEC3 released = GetPlayer().GetPosition();
        For(0.35f, isEven, [&](int) { StepFrame(); });
        EXPECT_LT(StepAndGetSpeed(), 0.25f);
        const VEC3 way = GetPlayer().GetPosition() - released;
        EXPECT_LT(std::hypot(way.x, way.y), 1);
        GetPlayer().SetPosition(start, 180);
        Step(0.5f);
    }
}

/// By an angle that depends on the mouse alone.
TEST_F(FeelTest, TheViewFollowsTheMouse)
{
    for (const bool isEven : {true, false}) {
        float first = 0;
        For(0.3f, isEven, [&](int) {
            const float before = CAMERAS::GetPlayerCamera()->GetOrbit().azimuth;
            MoveMouse(20, 0);
            StepFrame();
            const float turn = std::remainder(CAMERAS::GetPlayerCamera()->GetOrbit().azimuth - before, 2 * MATH_PI);
            first = first != 0 ? first : turn;
            EXPECT_NEAR(turn, first, 1e-5f);
        });
        EXPECT_GT(first, 0) << "to the right";
    }
}

/// In corners, doors and with his back to a wall nothing solid is between the eye and what it looks at.
TEST_F(FeelTest, WallsNeverHideHim)
{
    constexpr VEC3 PLACES[] = {{8.4f, 0.6f, 1}, {-8.4f, 0.6f, 1}, {0, 11.5f, 1}, {0, 12.4f, 1}, {10, 16, 1}, {-6.4f, 20.4f, 1}};
    for (const VEC3& place : PLACES) {
        GetPlayer().SetPosition(place, 0);
        Step(0.5f);
        for (int frame = 0; frame < 240; ++frame) {
            MoveMouse(40, frame % 120 < 60 ? 8 : -8);
            StepFrame();
            const VEC3 eye = CAMERAS::GetPlayerCamera()->GetPosition(), looked = CAMERAS::GetPlayerCamera()->GetDestination();
            SEGMENTCOLLIDER cast;
            ASSERT_FALSE(cast.IntersectSegment({.start = looked, .end = eye, .cell = GetPlayer().cell, .seenBy = SEEN_BY_ALL | SEEN_BY_CAMERAS}))
                << place.x << " " << place.y << " frame " << frame << " eye " << eye.x << " " << eye.y << " " << eye.z;
        }
    }
}

TEST_F(FeelTest, ComesBackFromOutsideAllRooms)
{
    const VEC3 start = GetPlayer().GetPosition();
    GetPlayer().GetAnimation()->SetPosition(start + VEC3{0, 0, -50});
    Step(1);
    const VEC3 way = GetPlayer().GetPosition() - start;
    EXPECT_LT(VEC3_length(&way), 0.5f);
}

}  // namespace

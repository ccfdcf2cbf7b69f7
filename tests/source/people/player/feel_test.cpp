#include <cmath>

#include "cameras/viewport.h"
#include "collision/segmentcollider.h"
#include "furniture/furniture.h"
#include "loading/levelfiles.h"
#include "npcs/npc.h"
#include "render/models/models.h"
#include "tests/support/player_test.h"
#include "weapons/arsenal.h"
#include "world/portal.h"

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

/// In a straight run no step differs from the last, he stays where he is in the picture, and his feet don't slide.
TEST_F(FeelTest, HoldsAnEvenPace)
{
    constexpr int32_t FEET[] = {ANIM_BONE_SKEL_LEFT_FOOT, ANIM_BONE_SKEL_RIGHT_FOOT};
    for (const bool isWalking : {false, true}) {
        GetPlayer().SetPosition({-32, 4, 1}, 270);
        CAMERAS::GetPlayerCamera()->SetOrbitFromHeading(270);
        Step(0.5f);
        if (isWalking)
            Hold(WALK);
        Hold(FORWARD);
        Step(1.5f);
        const auto getFoot = [](int32_t foot) { return GetPlayer().GetAnimation()->GetBoneWorldPosition(foot); };
        float lowest = 9;
        for (int frame = 0; frame < 40; ++frame, StepFrame())
            lowest = std::min(lowest, getFoot(FEET[0]).z);
        const auto getPlaceInView = [] {
            const CAMERA& camera = *CAMERAS::GetPlayerCamera();
            const VEC3 way = GetPlayer().GetCameraTarget() - camera.GetPosition();
            return dot(way, MTX_getRow(camera.GetMatrix(), 0)) / dot(way, MTX_getRow(camera.GetMatrix(), 2));
        };
        float last = StepAndGetSpeed(), slides[2] = {};
        for (int frame = 0; frame < 60; ++frame) {
            const VEC3 before[] = {getFoot(FEET[0]), getFoot(FEET[1])};
            const float place = getPlaceInView(), speed = StepAndGetSpeed();
            EXPECT_NEAR(speed / last, 1, 0.03f);
            EXPECT_NEAR(getPlaceInView(), place, 0.002f) << "2 pixels of 1024";
            last = speed;
            for (const int side : {0, 1}) {
                const VEC3 foot = getFoot(FEET[side]), way = foot - before[side];
                const bool isPlanted = std::max(foot.z, before[side].z) < lowest + 0.006f;
                slides[side] = isPlanted ? slides[side] + std::hypot(way.x, way.y) : 0;
                EXPECT_LT(slides[side], 0.02f);
            }
        }
        Release(FORWARD);
        Release(WALK);
    }
}

TEST_F(FeelTest, TurnsRoundInAQuarterOfASecond)
{
    for (const bool isEven : {true, false}) {
        Hold(FORWARD);
        Step(0.7f);
        Release(FORWARD);
        const float before = GetPlayer().GetHeading();
        Hold(BACKWARD);
        For(isEven ? 0.25f : 0.3f, isEven, [&](int) { StepFrame(); });
        EXPECT_GT(ANGLE_difference(GetPlayer().GetHeading(), before), 150);
        Release(BACKWARD);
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

/// And rests when the mouse does, also while he takes aim.
TEST_F(FeelTest, TheViewDoesNotSwing)
{
    const auto getWay = [] { return MTX_getRow(CAMERAS::GetPlayerCamera()->GetMatrix(), 2); };
    Tap(ZOOM);
    Step(1);
    MoveMouse(45, 25);
    Step(0.1f);
    const VEC3 way = getWay();
    for (int frame = 0; frame < 5; ++frame) {
        StepFrame();
        EXPECT_GT(dot(way, getWay()), 0.99999f) << frame;
    }
}

/// Who takes aim, or lets go, and turns round meanwhile still looks ahead.
TEST_F(FeelTest, TurningRoundNeverTipsTheView)
{
    const auto getDepth = [] { return MTX_getRow(CAMERAS::GetPlayerCamera()->GetMatrix(), 2).z; };
    GetPlayer().GetArsenal()->AddWeapon("Beretta"_name, {.spare = 24, .rounds = AMMUNITION::FULL_CLIP});
    Tap(WEAPON_1);
    Step(1);
    const float before = getDepth();
    for (int i = 0; i < 2; ++i) {
        Tap(ZOOM);
        for (float left = 1.5f; left > 0; left -= frameTime) {
            MoveMouse(12, 0);
            StepFrame();
            ASSERT_NEAR(getDepth(), before, 0.12f) << (i ? "let go" : "took aim") << ", seconds left " << left;
        }
    }
}

/// With his back to a closed door he is seen from his own room.
TEST_F(FeelTest, NeverLooksThroughAClosedDoor)
{
    PORTAL& gate = *PORTAL::FindByName("gate");
    gate.CloseDoors(true);
    Step(3);
    ASSERT_FALSE(gate.IsPassable());
    const VEC3 away = gate.GetNormalFrom(gate.cells[0]);
    for (const float side : {-0.5f, 0.5f}) {
        const VEC3 place = gate.box.centre + away * side;
        GetPlayer().SetPosition({place.x, place.y, 1});
        CAMERAS::GetPlayerCamera()->SetOrbitFromHeading(ANGLE_headingFromVector(-away.x * side, -away.y * side));
        Step(1);
        EXPECT_GT(dot(CAMERAS::GetPlayerCamera()->GetPosition() - gate.box.centre, away * side), 0) << side;
    }
}

/// In corners, doors and with his back to a wall no wall is between the eye and what it looks at.
TEST_F(FeelTest, WallsNeverHideHim)
{
    constexpr VEC3 PLACES[] = {{8.4f, 0.6f, 1}, {-8.4f, 0.6f, 1}, {0, 11.5f, 1},
                               {0, 12.4f, 1},   {10, 16, 1},      {-6.4f, 20.4f, 1}};
    for (const VEC3& place : PLACES) {
        GetPlayer().SetPosition(place, 0);
        Step(0.5f);
        for (int frame = 0; frame < 240; ++frame) {
            MoveMouse(40, frame % 120 < 60 ? 8 : -8);
            StepFrame();
            const VEC3 eye = CAMERAS::GetPlayerCamera()->GetPosition(),
                       looked = CAMERAS::GetPlayerCamera()->GetDestination();
            SEGMENTCOLLIDER cast;
            ASSERT_FALSE(cast.CollideSegment(
                {.start = looked, .end = eye, .cell = GetPlayer().cell, .seenBy = SEEN_BY_ALL | SEEN_BY_CAMERAS}))
                << place.x << " " << place.y << " frame " << frame << " eye " << eye.x << " " << eye.y << " " << eye.z;
        }
    }
}

/// Also when his own camera hid him, as it does while it stands in him.
TEST_F(FeelTest, OtherCamerasSeeHimOnlyInTheirRooms)
{
    LEVELFILES::ProcessText("[camera yard]\nsource_mode = fixed\nsource_position = 0 1 2\n"
                            "dest_mode = fixed\ndest_position = 0 8 1\nenable = no\n"
                            "[camera hut]\nsource_mode = fixed\nsource_position = -30 15 2.2\n"
                            "dest_mode = fixed\ndest_position = -32 12 1\nenable = no\n");
    MODEL_CHAR& figure = GetPlayer().GetAnimation()->model;
    GetPlayer().SetPosition({0, 8, 1}, 0);
    for (const auto& [camera, isSeen] : {std::pair("yard"_name, true), {"hut"_name, false}}) {
        figure.SetVisible(false);
        VIEWPORT_find("player1"_name)->SetCamera(static_cast<CAMERA*>(CAMERAS::GetManager().FindEntityByHash(camera)));
        Step(0.1f);
        EXPECT_EQ(VQ_MODEL_isEnabled(figure.GetRenderModel()), isSeen);
    }
}

class PadFeelTest : public PlayerTest
{
protected:
    PadFeelTest() : PlayerTest("places/test", Device::PAD) {}
    /// Degrees to the right while the stick is pushed there.
    float Turn(float push, float seconds)
    {
        const auto getAzimuth = [] { return CAMERAS::GetPlayerCamera()->GetOrbit().azimuth; };
        PushStick(1, push, 0);
        float sum = 0;
        for (; seconds > 0; seconds -= frameTime) {
            const float before = getAzimuth();
            StepFrame();
            sum += std::remainder(getAzimuth() - before, 2 * MATH_PI);
        }
        PushStick(1, 0, 0);
        Step(1);
        return sum * (180 / MATH_PI);
    }
};

/// A stick at its end turns the view once round in 2 to 3 seconds; a light touch moves it by less than the crosshair's
/// width, and zoomed all is slower.
TEST_F(PadFeelTest, TurnsTheView)
{
    for (frameTime = 1 / 60.0f; frameTime < 0.05f; frameTime *= 2) {
        EXPECT_GT(Turn(1, 3), 360);
        EXPECT_LT(Turn(1, 2), 370);
        EXPECT_LT(Turn(0.2f, 0.1f), 2);
    }
    frameTime = 1 / 60.0f;
    const float wide = Turn(0.6f, 1);
    Tap(ZOOM);
    Step(0.5f);
    EXPECT_LT(Turn(0.6f, 1), wide * 0.8f);
    EXPECT_GT(Turn(0.25f, 1), 2) << "a light touch moves it";
}

/// Slowly, and as their sum.
TEST_F(PadFeelTest, BothSticksTurnTheScope)
{
    GetPlayer().GetArsenal()->AddWeapon("sniper"_name, {.rounds = AMMUNITION::FULL_CLIP});
    Tap(NEXT_WEAPON);
    Tap(NEXT_WEAPON);
    Step(0.5f);
    Tap(ZOOM);
    Step(1);
    ASSERT_TRUE(GetPlayer().IsScopeShown());
    const float one = Turn(1, 1);
    PushStick(0, 1, 0);
    const float both = Turn(1, 1);
    EXPECT_GT(one, 8);
    EXPECT_LT(one, 14);
    EXPECT_GT(both, one * 1.7f);
}

/// Each tenth of the way to its end turns the view faster, but never by a leap.
TEST_F(PadFeelTest, RisesEvenly)
{
    constexpr float TENTH = 0.125f;  // its middle and its end count for nothing
    for (const bool isAiming : {false, true}) {
        if (isAiming)
            Hold(ZOOM);
        Step(0.5f);
        float before = Turn(2 * TENTH, 0.2f);
        EXPECT_GT(before, 1) << "a light touch moves it";
        for (float push = 3 * TENTH; push <= 1; push += TENTH) {
            const float turned = Turn(push, 0.2f);
            EXPECT_GT(turned, before * 1.15f) << push;
            EXPECT_LT(turned, before * 1.65f) << push;
            before = turned;
        }
    }
}

/// The view rests as soon as the stick does, also while the eye still moves because he takes aim.
TEST_F(PadFeelTest, TheViewStopsWithTheStick)
{
    constexpr float UNTIL[] = {-1, 0, 0.15f, 0.3f, 1};  // since he took aim; -1: he does not
    const auto getWay = [] { return MTX_getRow(CAMERAS::GetPlayerCamera()->GetMatrix(), 2); };
    GetPlayer().SetPosition({2, 8.8f, 1}, 180);  // three steps before a wall
    for (const float seconds : UNTIL) {
        CAMERAS::GetPlayerCamera()->SetOrbitFromHeading(180);
        if (seconds >= 0)
            Tap(ZOOM);
        Step(std::max(seconds, 0.0f));
        PushStick(1, 0.7f, 0.2f);
        Step(0.25f);
        PushStick(1, 0, 0);
        StepFrame();
        const VEC3 way = getWay();
        for (int frame = 0; frame < 60; ++frame) {
            StepFrame();
            ASSERT_GT(dot(way, getWay()), 0.99998f) << seconds << ", frame " << frame;  // a third of a degree
        }
        if (seconds >= 0)
            Tap(ZOOM);
        Step(1.5f);
    }
}

/// The pad has a button for all that he does.
TEST_F(PadFeelTest, DoesWhatTheKeysDo)
{
    const Arsenal& arsenal = *GetPlayer().GetArsenal();
    const auto getRounds = [&] { return arsenal.GetCurrentRounds(Arsenal::RIGHT); };
    const int32_t rounds = getRounds();
    Tap(ATTACK);
    EXPECT_TRUE(StepUntil(0.3f, [&] { return getRounds() < rounds; }));
    Step(0.5f);
    Tap(RELOAD);
    EXPECT_TRUE(StepUntil(4, [&] { return getRounds() == rounds; }));
    Step(1);
    const int32_t blow = 160;
    Tap(PICKUP);
    EXPECT_TRUE(StepUntil(0.3f, [&] { return GetPlayer().GetAnimation()->IsPlayingAnim(blow); }));
    Step(1.5f);
    Tap(CROUCH);
    EXPECT_TRUE(GetPlayer().IsCrouched());
    Tap(CROUCH);
    Hold(THROW_ITEM);
    Step(0.4f);
    Release(THROW_ITEM);
    Step(1.5f);
    EXPECT_EQ(arsenal.GetMissileWeapon(Arsenal::THROWN_SLOT)->count, 2);
    Tap(HOLSTER_WEAPON);
    EXPECT_TRUE(GetPlayer().IsWeaponStowed());
    PushStick(0, 0, 1);
    Step(1);
    EXPECT_GT(VEC3_length(&GetPlayer().GetVelocity()), 4);
}

/// His room would never change again, and he would sink in the next doorway.
TEST_F(FeelTest, AScriptTakesHimOutOfADoorway)
{
    PLAYER& player = GetPlayer();
    player.SetPosition({0, 12, 1}, 0);
    StepFrame();
    ASSERT_TRUE(player.portal);
    player.SetPosition({14, 14.5f, 1}, 0);  // two rooms farther on
    StepFrame();
    EXPECT_FALSE(player.portal);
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

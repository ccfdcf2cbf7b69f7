#include "cameras/camera.h"

#include <cmath>

#include "base/input/input_local.h"
#include "cameras/viewport.h"
#include "developer/gameconsole.h"
#include "loading/levelfiles.h"
#include "navigation/spline.h"
#include "navigation/waypoint.h"
#include "tests/support/player_test.h"

namespace {

class CameraTest : public PlayerTest
{
protected:
    static CAMERA* Find(const char* name) { return static_cast<CAMERA*>(CAMERAS::GetManager().FindEntity(name)); }
};

/// Level builders go from one to the next, and at last the player has his view again.
TEST_F(CameraTest, GoesThroughItsSpecialViews)
{
    using enum CAMERA_CONTROL;
    Step(1);
    const CAMERA& camera = *CAMERAS::GetPlayerCamera();
    const VQ_Camera& view = *camera.GetRenderCamera();
    const VEC3 eye = camera.GetPosition();
    const float width = VQ_CAMERA_getFovX(&view);
    const auto pressSelect = [this] {
        INPUT_padSendChanges(0, {.buttons = PAD_SELECT});
        StepFrame();
        StepFrame();
    };
    pressSelect();
    EXPECT_EQ(camera.GetControl(), NORMAL) << "that is not for players";
    for (const CAMERA_CONTROL control : {FREE, DROPPED, DEATH, DEATH_TRACK, NORMAL}) {
        GAMECONSOLE_define("CAMERA_SWITCH", 1, true);
        pressSelect();
        EXPECT_EQ(camera.GetControl(), control);
        GAMECONSOLE_define("CAMERA_SWITCH", 0, true);  // or it would print its name each time
        Step(6);
    }
    const VEC3 way = camera.GetPosition() - eye;
    EXPECT_LT(VEC3_length(&way), 0.1f);
    EXPECT_EQ(VQ_CAMERA_getFovX(&view), width);
}

/// Nothing could be drawn with it.
TEST_F(CameraTest, RefusesANearClipOfNothing)
{
    Step(1);
    const VQ_Camera& view = *CAMERAS::GetPlayerRenderCamera();
    const float nearClip = view.nearClip;
    GAMECONSOLE_execute("camera global nearClip 0");
    Step(0.1f);
    EXPECT_EQ(view.nearClip, nearClip);
    GAMECONSOLE_execute("camera global nearClip 0.05");
}

/// Who stands still where the world's axes meet is seen there at once, too.
TEST_F(CameraTest, BeginsWhereHeStands)
{
    GetPlayer().SetPosition({0.5f, 1, 1});
    Step(3);
    CAMERA& camera = *CAMERAS::GetPlayerCamera();
    camera.Initialise(camera.GetSettings());
    StepFrame();
    const VEC3 way = camera.GetDestination() - GetPlayer().GetPosition();
    EXPECT_LT(VEC3_length(&way), 0.8f);
}

/// While he crouches it looks at the ground before him, and while he creeps or runs hardly less far than ever.
TEST_F(CameraTest, GoesDownWithHim)
{
    GetPlayer().SetPosition({2, 3, 1}, 180);
    CAMERAS::GetPlayerCamera()->SetOrbitFromHeading(180);
    Step(1);
    const CAMERA& camera = *CAMERAS::GetPlayerCamera();
    const float eye = camera.GetPosition().z, sight = camera.GetDestination().z;
    Hold(CONTROL_ACTION::FORWARD);
    Step(1);
    EXPECT_NEAR(camera.GetDestination().z - sight, -0.07f, 0.01f);
    Release(CONTROL_ACTION::FORWARD);
    Step(1);
    Hold(CONTROL_ACTION::CROUCH);
    Step(1.5f);
    EXPECT_NEAR(camera.GetPosition().z - eye, -0.1f, 0.02f);
    EXPECT_NEAR(camera.GetDestination().z - sight, -0.595f, 0.02f);
    Hold(CONTROL_ACTION::FORWARD);
    Step(1);
    EXPECT_NEAR(camera.GetPosition().z - eye, 0, 0.02f);
    EXPECT_NEAR(camera.GetDestination().z - sight, -0.2f, 0.02f);
}

/// Scripts and the console can kill him behind the menu, where no time passes.
TEST_F(CameraTest, LooksAtWhoDiesInAPause)
{
    Step(1);
    CAMERA& camera = *CAMERAS::GetPlayerCamera();
    const VEC3 eye = camera.GetPosition();
    camera.StartDeathCamera();
    camera.Update(0);
    const VEC3 way = camera.GetPosition() - eye;
    EXPECT_LT(VEC3_length(&way), 0.1f) << "it starts where it was";
}

/// Typed values hold for all cameras at once, and impossible ones for none.
TEST_F(CameraTest, TakesValuesFromTheConsole)
{
    const VQ_Camera& view = *CAMERAS::GetPlayerCamera()->GetRenderCamera();
    for (const char* line :
         {"camera global fov 90", "camera global fov 0", "camera", "camera ?", "camera #", "camera # nobody"})
        GAMECONSOLE_execute(line);
    EXPECT_NEAR(VQ_CAMERA_getFovX(&view), MATH_PI / 2, 0.001f);
    EXPECT_EQ(g_cameraGlobals.fov, 90) << "who aims widens the view from there";
    GAMECONSOLE_execute("camera global fov 65");
    EXPECT_NEAR(VQ_CAMERA_getFovX(&view), CAMERA_getFovRadians(), 0.001f);
}

/// It is told once, and looks where it looked before.
TEST_F(CameraTest, MayLookAtItsOwnPlace)
{
    LEVELFILES::ProcessText("[camera blind]\nsource_mode = fixed\nsource_position = 0 5 2\ndest_mode = fixed\n"
                            "dest_position = 0 5 2\nenable = no\n");
    auto* const camera = static_cast<CAMERA*>(CAMERAS::GetManager().FindEntity("blind"));
    VIEWPORT_find("player1"_name)->SetCamera(camera);
    expectAssert("looks at its own place");
    Step(0.1f);
    EXPECT_EQ(camera->GetPosition().z, 2);
    EXPECT_FALSE(std::isnan(camera->GetMatrix().m[2][2]));
}

/// A film may still show the place of what a script has taken away, or where a vehicle has gone.
TEST_F(CameraTest, LooksAfterWhatHides)
{
    for (const char* const type : {"Furniture", "CCar"}) {
        const std::string thing = type == std::string("CCar") ? "van" : "barrel6", name = "after_" + thing;
        LEVELFILES::ProcessText("[camera " + name + "]\nsource_mode = fixed\nsource_position = 0 5 2\ndest_mode = target_entity_ns\n"
                                "dest_type = " + type + "\ndest_object = " + thing + "\nenable = no\n");
        VIEWPORT_find("player1"_name)->SetCamera(Find(name.c_str()));
        Step(0.1f);
        const VEC3 seen = Find(name.c_str())->GetDestination();
        GAMECONSOLE_execute(("outcome furniture " + thing + " unspawn").c_str());
        Step(0.1f);
        const VEC3 way = Find(name.c_str())->GetDestination() - seen;
        EXPECT_LT(VEC3_length(&way), 0.1f) << thing;
    }
}

/// The last waypoint of a flight often says nothing, nor does it have to.
TEST_F(CameraTest, FliesAtThePaceOfItsWaypoints)
{
    const struct { const char *first, *last; float x; } cases[] = {
        {"velocity = 2", "", 0},
        {"", "velocity = 2", 0},
        {"velocity = 2", "velocity = 2", 0},
        {"velocity = 0", "velocity = 20", 6},
    };
    for (const auto& [first, last, x] : cases) {
        LEVELFILES::ProcessText(std::string("[waypoint f1]\ngroup = flight\norder = 1\npos = -6 2 2\n") + first +
                                "\n[waypoint f2]\ngroup = flight\norder = 2\npos = 6 2 2\n" + last +
                                "\n[camera flies]\nsource_mode = spline_path\nsource_spline = flight\nenable = no\n");
        WAYPOINT_SPLINE::RebuildAll();
        CAMERA& camera = *Find("flies");
        VIEWPORT_find("player1")->SetCamera(&camera);
        Step(3);
        EXPECT_NEAR(camera.GetPosition().x, x, 0.3f) << first << last;
        for (ENTITY* const one : {static_cast<ENTITY*>(WAYPOINT::Find("f1")), static_cast<ENTITY*>(WAYPOINT::Find("f2")),
                                  static_cast<ENTITY*>(&camera)})
            one->Destroy();
    }
}

TEST_F(CameraTest, AMarksmansViewBeginsAtItsTarget)
{
    LEVELFILES::ProcessText("[camera marksman]\nsource_mode = fixed\nsource_position = 0 1 4\ndest_mode = target_entity\n"
                            "dest_type = PLAYERS\ndest_object = player1\nis_sniper_cam = yes\nenable = no\n");
    const auto isSeen = [](const VEC3& place) {
        const VEC3 way = place - Find("marksman")->GetPosition();
        return dot(MTX_getRow(Find("marksman")->GetMatrix(), 2), way) / VEC3_length(&way) > 0.98f;
    };
    for (const VEC3& place : {VEC3{-7, 8, 1}, VEC3{7, 8, 1}}) {
        GetPlayer().SetPosition(place);
        VIEWPORT_find("player1")->SetCamera(Find("marksman"));
        StepFrame();
        EXPECT_TRUE(isSeen(place)) << place.x;
        GetPlayer().SetPosition({place.x, 14, 1});
        StepFrame();
        EXPECT_TRUE(isSeen({place.x, 14, 1})) << "a script has moved him";
        GetPlayer().SetPosition(place);
        VIEWPORT_find("player1")->SetCamera(CAMERAS::GetPlayerCamera());
        StepFrame();
    }
}

TEST_F(CameraTest, SaysWhatItMisses)
{
    LEVELFILES::ProcessText("[camera late]\nenable = no\nsource_mode = fixed\n[camera unmade]\nsource_mode = fixed\n"
                            "[camera lost]\nsource_mode = spline_path\nsource_spline = nosuch\nenable = no\n"
                            "[camera far]\nsource_mode = fixed\nsource_position = 500 0 0\nenable = no\n"
                            "[camera leaving]\nsource_mode = fixed\nsource_position = 0 1 1\nsource_offset = 0 0 3\n"
                            "roll = 20\nenable = no\n");
    VIEWPORT_find("player1"_name)->SetCamera(static_cast<CAMERA*>(CAMERAS::GetManager().FindEntity("lost")));
    expectAssert("looks at its own place");  // both points are where the world begins
    Step(0.1f);
    VIEWPORT_find("player1"_name)->SetCamera(static_cast<CAMERA*>(CAMERAS::GetManager().FindEntity("far")));
    Step(0.1f);
    auto* const leaving = static_cast<CAMERA*>(CAMERAS::GetManager().FindEntity("leaving"));
    VIEWPORT_find("player1"_name)->SetCamera(leaving);
    Step(0.1f);
    leaving->LookFromTo({500, 0, 0}, {0, 0, 1});
    Step(0.1f);
    for (const char* const slip : {"too late", "unmade is not made", "lost: what it follows is not there",
                                   "far stands outside all rooms", "leaving stands outside all rooms",
                                   "does nothing in its mode", "it has no effect"})
        EXPECT_THAT(log(), testing::HasSubstr(slip));
}

/// However strong its springs are, it comes to its place and stays there.
TEST_F(CameraTest, AbsurdSpringsHold)
{
    const CameraPositionMode::SPRING springs[] = {{1e9f, 1e9f}, {130, 0}, {-5, 1}, {6, 1}};
    for (const auto& spring : springs) {
        CameraPositionMode point;
        point.SetKind(CAMERA_FIXED | CAMERA_NO_OFFSET | CAMERA_ORBIT);
        point.SetOrbit({0, 1, 0}, {0, 0, 1}, 0, 0);
        point.SetSprings(spring, spring);
        point.Update(MTX{}, 1, 1 / 60.0f);
        point.SetFixed({5, 0, 0});
        for (int frame = 0; frame < 300; ++frame) {
            point.Update(MTX{}, 1, 1 / 60.0f);
            ASSERT_TRUE(point.GetPoint().x >= 0 && point.GetPoint().x < 5.01f) << spring.stiffness << ", frame " << frame;
        }
    }
}

/// A level's cameras are made by their line "enable", and shakes leave the picture as it was.
TEST_F(CameraTest, LevelsHaveTheirOwn)
{
    CAMERA_READER reader;
    INIFILE(writeFile("cameras.ini",
                      "[CAMERA roof]\nsource_mode = fixed\nsource_position = 4, 2, 6\ndest_mode = target_entity\n"
                      "dest_type = PLAYERS\ndest_object = player1\nviewport = player1\nenable = yes\n"
                      "[CAMERA adjust_camera roof]\nsource_position = 9, 9, 9\nenable = yes\n"
                      "[CAMERA]\nenable = yes\n[CAMERA unfinished]\nsource_mode = fixed\n"))
        .Process(reader);
    StepFrame();
    CAMERA* const roof = Find("roof");
    ASSERT_TRUE(roof);
    EXPECT_THAT(log(), testing::HasSubstr("Camera roof stands still"));
    EXPECT_EQ(roof->GetPosition().z, 6);
    const VEC3 way = roof->GetDestination() - GetPlayer().GetPosition();
    EXPECT_LT(VEC3_length(&way), 0.3f);
    EXPECT_FALSE(Find("adjust_camera") || Find("unfinished"));

    const VQ_Viewport& picture = *roof->GetRenderCamera()->viewport;
    roof->Shake(3, 0.2f);
    StepFrame();
    EXPECT_NE(picture.width, 1);
    const float x = picture.x;
    roof->Update(0);
    EXPECT_EQ(picture.x, x) << "it stands still in a pause";
    Step(0.3f);
    EXPECT_EQ(picture.width, 1);
    EXPECT_EQ(picture.x, 0);
}

}  // namespace

// Every cover of the sample game: those that its people use, and the walls beside its doors.
#include <string>
#include <vector>

#include "collision/segmentcollider.h"
#include "furniture/furniture.h"
#include "navigation/cover.h"
#include "navigation/node.h"
#include "tests/support/levelpart_test.h"
#include "world/portal.h"

namespace {

using enum CONTROL_ACTION;

struct PLACE { std::string name; VEC3 position; float heading; };

class LevelCoversTest : public LevelPartTest
{
protected:
    LevelCoversTest()
    {
        for (PORTAL& portal : PORTAL::GetAll()) {
            portal.settings.closeTime = 1e6f;
            portal.Open(portal.cells[0], true, 1);
        }
        Step(2);
    }

    static std::vector<PLACE> FindPlaces()
    {
        std::vector<PLACE> places;
        for (LINKEDLIST<ENTITY>::PASS pass(ENTITY_MANAGER::FindManager("NAVNODE"_name)->GetEntities());
             const ENTITY* entity = pass.Next();)
            if (const auto& node = static_cast<const NAVNODE&>(*entity); node.cover && !node.cover->standing)
                places.push_back({node.GetName(), node.position + VEC3{0, 0, 1}, node.cover->angle});
        for (const PORTAL& portal : PORTAL::GetAll())
            if (portal.doorCount)
                AddSidesOf(portal, places);
        return places;
    }
    /// Left and right of it, in both rooms.
    static void AddSidesOf(const PORTAL& portal, std::vector<PLACE>& places)
    {
        constexpr float ASIDE = 0.7f, BEFORE = 0.9f;
        const CELL_BOX& box = portal.box;
        for (const float heading : {0.0f, 90.0f, 180.0f, 270.0f})
            for (const float side : {-1.0f, 1.0f}) {
                const VEC3 into = ANGLE_getFacing(heading), along = {into.y, -into.x, 0};
                const float width = std::abs(dot(box.extents, along));
                if (width > std::abs(dot(box.extents, into)))
                    places.push_back({portal.name, VEC3{box.centre.x, box.centre.y, box.minimum.z + 1} - into * BEFORE +
                                                       along * (side * (width + ASIDE)), heading});
            }
    }

    static bool IsFree(const VEC3& from, const VEC3& to)
    {
        return COLLIS_isClear(from, from + (to - from) * 0.98f, CELL::FindByPosition(from), SEEN_BY_ALL | SEEN_BY_BULLETS);
    }
    void AimAtTheEnd(const PLACE& place, CONTROL_ACTION way);
    bool TakesIt(const PLACE& place, float away, float aside);
};

/// What the crosshair shows lies behind the end of the wall, and nothing stands between it and his muzzle. Where the wall
/// does not end he steps away from it, so that his gun is in front of it.
void LevelCoversTest::AimAtTheEnd(const PLACE& place, CONTROL_ACTION way)
{
    constexpr float NEAR = 2, AT_EDGE = 1, LEANS = 0.3f;
    GetPlayer().SetPosition(place.position, place.heading);
    CAMERAS::GetPlayerCamera()->SetPlayerOrbit({.azimuth = place.heading + 180, .polar = 10, .isAbsolute = true}, frameTime);
    Step(0.5f);
    Tap(COVER);
    Step(2);
    if (!GetPlayer().IsBehindCover())
        return;
    Hold(way);
    Step(3.5f);
    Release(way);
    Step(0.3f);
    const VEC3 home = GetPlayer().GetPosition();
    Tap(ZOOM);
    Step(0.8f);
    VEC3 target;
    TARGET_getAimPoint(&target, 0, 0);
    const VEC3 muzzle = GetPlayer().GetArsenal()->GetHandModel(Arsenal::RIGHT)->GetFirePoint(),
               hips = GetPlayer().GetPosition();
    VEC3 path = target - muzzle;
    const float reach = VEC3_normalise(&path, &path);
    EXPECT_TRUE(IsFree({hips.x, hips.y, muzzle.z}, muzzle)) << "his arm is in the wall";
    EXPECT_TRUE(IsFree(muzzle, muzzle + path * std::min(reach, NEAR))) << "he hits the edge";
    const VEC3 into = ANGLE_getFacing(GetPlayer().GetHeading()), along = {into.y, -into.x, 0};
    if (std::abs(dot(hips - home, along)) > LEANS) {
        EXPECT_GT(reach, AT_EDGE) << "he aims at the wall";
    }
    Tap(ZOOM);
    Step(0.5f);
    Tap(COVER);
    Step(0.3f);
}

TEST_P(LevelCoversTest, HeShootsPastTheirEnds)
{
    const std::vector<PLACE> places = FindPlaces();
    EXPECT_GT(places.size(), 5u);
    for (const PLACE& place : places)
        for (const CONTROL_ACTION way : {LEFT, RIGHT}) {
            SCOPED_TRACE(place.name + " at " + std::to_string(place.position.x) + " " + std::to_string(place.position.y) +
                         ", heading " + std::to_string(place.heading) + (way == LEFT ? ", left end" : ", right end"));
            AimAtTheEnd(place, way);
        }
}

/// He runs there, and looks there or aside. True, too, where he cannot run.
bool LevelCoversTest::TakesIt(const PLACE& place, float away, float aside)
{
    constexpr float ROOM = 0.5f, BESIDE = 1.4f, CORNER = 20;
    const VEC3 into = ANGLE_getFacing(place.heading), along = {into.y, -into.x, 0}, start = place.position - into * away;
    if (!IsFree(place.position, start - into * ROOM) || !IsFree(start - along * ROOM, start + along * ROOM))
        return true;
    GetPlayer().SetPosition(start, place.heading);
    CAMERAS::GetPlayerCamera()->SetPlayerOrbit({.azimuth = place.heading + aside + 180, .polar = 10, .isAbsolute = true},
                                               frameTime);
    Step(0.2f);
    const CONTROL_ACTION sideways = aside > 0 ? LEFT : RIGHT;
    Hold(FORWARD);
    if (aside != 0)
        Hold(sideways);
    Step(0.1f);
    Tap(COVER);
    Release(FORWARD);
    Release(sideways);
    Step(2);
    const VEC3 off = GetPlayer().GetPosition() - place.position;
    const bool isThere = GetPlayer().IsBehindCover() && std::abs(dot(off, along)) < BESIDE &&
                         ANGLE_difference(GetPlayer().GetHeading(), place.heading + 180) < CORNER;
    GetPlayer().LeaveCover();
    Step(0.2f);
    return isThere;
}

TEST_P(LevelCoversTest, HeTakesTheOneThatHeRunsAt)
{
    constexpr float MOST = 0.96f;
    int32_t tries = 0, right = 0;
    std::string others;
    for (const PLACE& place : FindPlaces())
        for (const float away : {0.5f, 1.5f})
            for (const float aside : {0.0f, 45.0f, -45.0f})
                if (++tries; TakesIt(place, away, aside))
                    ++right;
                else
                    others += " " + place.name;
    EXPECT_GT(right, MOST * static_cast<float>(tries)) << others;
}

INSTANTIATE_TEST_SUITE_P(SampleGame, LevelCoversTest,
                         testing::Values(LEVEL_PART{"places/docks/m02", 3}, LEVEL_PART{"places/breakwater/m19", 2}));

/// At the crate with a lantern on it, in a corner of the passage. Who it hides him from is behind the door.
class LanternTest : public PlayerTest
{
protected:
    LanternTest() : PlayerTest("places/docks/m02", Device::PAD, 3)
    {
        GAMECONSOLE_define("DONT_TRIP_TRIGGERS", 1, true);
        ENTITY_MANAGER::FindAnyEntity("man1")->Destroy();  // he smokes in the passage
        Step(2);
    }
};

TEST_F(LanternTest, StaysLowBehindItsCrate)
{
    constexpr float LOW = 1.2f, NORTH_SIDE = -17.35f;
    for (const float x : {1.2f, 1.6f, 1.95f})
        for (const float heading : {270.0f, 290.0f, 315.0f, 0.0f}) {
            SCOPED_TRACE("from " + std::to_string(x) + ", heading " + std::to_string(heading));
            GetPlayer().SetPosition({x, -17.2f, 1}, heading);
            CAMERAS::GetPlayerCamera()->SetOrbitFromHeading(heading);
            Step(0.5f);
            Tap(COVER);
            Step(2.5f);
            EXPECT_TRUE(GetPlayer().IsBehindCover());
            EXPECT_NEAR(GetPlayer().GetPosition().y, NORTH_SIDE, 0.1f);
            EXPECT_LT(ANGLE_difference(GetPlayer().GetHeading(), 180), 5) << "his back is at the crate";
            EXPECT_LT(GetPlayer().GetAnimation()->GetBoneWorldPosition(ANIM_BONE_SKEL_HEAD).z, LOW);
            GetPlayer().LeaveCover();
            Step(0.2f);
        }
}

}  // namespace

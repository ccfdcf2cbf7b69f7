// At the walls and in the corners of the sample game, wherever he looks: he is in the picture, and the crosshair is free.
#include <string>
#include <vector>

#include "animation/bones.h"
#include "cameras/obstruction.h"
#include "collision/segmentcollider.h"
#include "navigation/node.h"
#include "render/models/models.h"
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
    void ExpectGoodView()
    {
        constexpr float HEAD = 0.15f, BESIDE_EYE = 0.8f, CLEAR = 0.5f, WIDTH = 0.637f, HEIGHT = 0.478f;
        const MTX& view = CAMERAS::GetPlayerCamera()->GetMatrix();
        const auto find = [&](int32_t bone) {
            const VEC3 way = GetPlayer().GetAnimation()->GetBoneWorldPosition(bone) - MTX_getRow(view, 3);
            return VEC3{-dot(way, MTX_getRow(view, 0)), dot(way, MTX_getRow(view, 1)), dot(way, MTX_getRow(view, 2))};
        };
        const bool isHidden = GetPlayer().GetAnimation()->model.flags & MODEL_HIDDEN;
        const auto isSeen = [](const VEC3& place, float size) {
            return place.z > 0 && std::abs(place.x) - size < place.z * WIDTH && std::abs(place.y) - size < place.z * HEIGHT;
        };
        const VEC3 head = find(ANIM_BONE_SKEL_HEAD);
        EXPECT_TRUE(CELL::FindByPosition(MTX_getRow(view, 3))) << "the eye is outside";
        ++m_views;
        m_hidden += isHidden;
        if (isHidden)
            return;
        const float transparency = GetPlayer().GetAnimation()->model.GetRenderModel()->transparency;
        m_covered += std::hypot(head.x, head.y) < HEAD && transparency < CLEAR;
        EXPECT_TRUE(isSeen(head, HEAD) || isSeen(find(ANIM_BONE_SKEL_RIGHT_HAND), 0) || VEC3_length(&head) < BESIDE_EYE)
            << "he is not in the picture: " << head.x << " " << head.y << " " << head.z;
    }

    int m_views = 0, m_hidden = 0, m_covered = 0;
};

TEST_P(LevelViewsTest, HeIsInThePicture)
{
    const std::vector<VEC3> places = FindPlaces();
    EXPECT_GT(places.size(), 30u);
    for (const VEC3& place : places)
        for (float heading = 0; heading < 360; heading += 45) {
            SCOPED_TRACE(std::to_string(place.x) + " " + std::to_string(place.y) + ", heading " + std::to_string(heading));
            GetPlayer().SetPosition(place, heading);
            CAMERAS::GetPlayerCamera()->SetOrbitFromHeading(heading);
            Step(1);
            ExpectGoodView();
            Tap(ZOOM);
            Step(0.7f);
            ExpectGoodView();
            Tap(ZOOM);
        }
    EXPECT_LT(m_hidden * 50, m_views) << "he is hidden only where there is no room at all";
    EXPECT_LT(m_covered * 200, m_views) << "his head covers the crosshair";
}

/// A wall at his right shoulder does not take half of the picture.
TEST_P(LevelViewsTest, LeavesTheWallAsHeAims)
{
    const auto getRoom = [](const VEC3& from, const VEC3& way) { return CAMERA_getRoom(from, from + way, false); };
    int tried = 0;
    for (const VEC3& place : FindPlaces())
        for (float heading = 0; heading < 360; heading += 90) {
            const VEC3 ahead = ANGLE_getFacing(heading), left = {-ahead.y, ahead.x, 0}, head = place + VEC3{0, 0, 0.6f};
            if (getRoom(head, -left) > 0.6f || getRoom(head, left * 2) < 1.9f || getRoom(head, -ahead * 3) < 2.9f ||
                getRoom(head, ahead * 2) < 1.9f)
                continue;
            GetPlayer().SetPosition(place, heading);
            CAMERAS::GetPlayerCamera()->SetOrbitFromHeading(heading);
            Step(0.5f);
            Tap(ZOOM);
            Step(0.7f);
            EXPECT_GT(getRoom(CAMERAS::GetPlayerCamera()->GetPosition(), -left), 0.6f)
                << place.x << " " << place.y << ", heading " << heading;
            Tap(ZOOM);
            ++tried;
        }
    EXPECT_GT(tried, 5);
}

/// Sideways and backwards, along walls and past their corners.
TEST_P(LevelViewsTest, NoWallComesBetweenAsHeRuns)
{
    constexpr size_t EACH = 4;
    constexpr float CLOSE = 0.75f;
    RemoveAll("Triggers"_name);  // no film begins
    const std::vector<VEC3> places = FindPlaces();
    const CAMERA& camera = *CAMERAS::GetPlayerCamera();
    int frames = 0, hidden = 0, close = 0;
    for (size_t i = 0; i < places.size(); i += EACH)
        for (float heading = 0; heading < 360; heading += 90)
            for (const CONTROL_ACTION way : {LEFT, RIGHT, BACKWARD}) {
                GetPlayer().SetPosition(places[i], heading);
                CAMERAS::GetPlayerCamera()->SetOrbitFromHeading(heading);
                Step(0.3f);
                Hold(way);
                for (float seconds = 0; seconds < 1; seconds += frameTime) {
                    StepFrame();
                    const VEC3 head = GetPlayer().GetAnimation()->GetBoneWorldPosition(ANIM_BONE_SKEL_HEAD),
                               path = head - camera.GetPosition();
                    ++frames;
                    hidden += COLLIS_isWallBetween(head, camera.GetPosition(), CELL::FindByPosition(head), SEEN_BY_ALL | SEEN_BY_CAMERAS);
                    close += VEC3_length(&path) + camera.GetStepBack() < CLOSE;
                }
                Release(way);
            }
    EXPECT_LT(hidden * 800, frames) << hidden;
    EXPECT_LT(close * 50, frames) << close << " times his head fills the picture";
}

INSTANTIATE_TEST_SUITE_P(SampleGame, LevelViewsTest,
                         testing::Values(LEVEL_PART{"places/docks/m02", 3}, LEVEL_PART{"places/breakwater/m19", 2}));

}  // namespace

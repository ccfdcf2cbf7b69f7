/*
 * Checks the camera's arithmetic without drawing: projection, frustum, visibility tests, screen
 * positions, visibility IDs and the tie between a camera and its viewport. The fixture sets a 640
 * by 480 mode and a turned, shifted camera, and Place() converts points from the camera's axes to
 * the world. Most expected numbers follow from its field of view of 90 degrees, near clip at 1 and
 * far clip at 101. Tests that change settings call the update functions themselves before they
 * look at the results.
 */
#include "render/cameras/cameras.h"

#include "base/debug/debug.h"
#include "base/startup/videomode.h"
#include "render/drawing/drawing.h"
#include "render/surfaces/surfaces.h"
#include "tests/support/platform_test.h"

using testing::ExitedWithCode;
using testing::HasSubstr;

class CamerasTest : public PlatformTest
{
protected:
    CamerasTest()
    {
        const VIDMODE mode = {.width = 640, .height = 480, .bpp = 32, .flags = VIDMODE_WINDOWED};
        VIDMODE_setCurrent(&mode);
        // A quarter turn across gives a horizontal scale of 1 / tan(45 degrees) = 1, so at depth d
        // the view reaches d to each side.
        VQ_CAMERA_init(&m_camera, MATH_PI / 2, 0, 1, 101, false);
        MTX_fromEuler(&m_camera.matrix, 0.3f, -1.1f, 2.0f);
        m_camera.matrix.m[3][0] = 4, m_camera.matrix.m[3][1] = -5, m_camera.matrix.m[3][2] = 6;
    }
    ~CamerasTest() override { VQ_CAMERA_destroy(&m_camera); }

    void SetViewport(uint32_t type, float x, float y, float width, float height)
    {
        // The old tie is undone first, as the viewport is about to be initialised anew.
        VQ_CAMERA_detachViewport(&m_camera);
        VQ_VIEWPORT_init(&m_viewport, type, x, y, width, height);
        VQ_CAMERA_setViewport(&m_camera, &m_viewport);
    }
    /// A point in the camera's own axes.
    VEC3 Place(float right, float up, float forward) const
    {
        VEC3 point = {right, up, forward};
        // Source and target are the same vector, so the transformation must cope with working in
        // place.
        VQ_transformPoint(&m_camera.matrix, &point, &point);
        return point;
    }
    bool IsInFrustum(float right, float up, float forward) const
    {
        const VEC3 point = Place(right, up, forward);
        return VQ_FRUSTUM_outcode(&m_camera, &point) == 0;
    }

    VQ_Camera m_camera{};
    VQ_Viewport m_viewport{};
};

TEST_F(CamerasTest, ShowsTheViewportsPartOfTheView)
{
    constexpr auto FULL = VQ_VIEWPORT_TYPE_FULL, SURFACE = VQ_VIEWPORT_TYPE_SURFACE;
    VQ_SURFACE wide = {.desc = {.width = 200, .height = 100}};
    // FULL fits the whole view into the viewport, so half the width halves the vertical scale to
    // 2/3. SURFACE cuts a part out of the view, so half the width doubles the horizontal scale. A
    // viewport over the edge is clipped: from x = -0.25 three quarters remain, which gives a scale
    // of 4/3, and their centre at 0.25 gives an offset of -0.25 * 4/3 = -1/3.
    const struct {
        const char* what;
        VQ_SURFACE* surface;
        uint32_t type;
        float x, y, width, height;
        float xScale, yScale, xOffset, yOffset;
    } cases[] = {
        {"the whole screen", nullptr, FULL, 0, 0, 1, 1, 1, 4 / 3.0f, 0, 0},
        {"half the screen's width", nullptr, FULL, 0.5f, 0, 0.5f, 1, 1, 2 / 3.0f, 0, 0},
        {"beyond the left edge", nullptr, FULL, -0.25f, 0, 1, 1, 4 / 3.0f, 4 / 3.0f, -1 / 3.0f, 0},
        {"beyond the lower edge", nullptr, FULL, 0, 0.5f, 1, 1, 1, 8 / 3.0f, 0, -1},
        {"the right half of the view", nullptr, SURFACE, 0.5f, 0, 0.5f, 1, 2, 4 / 3.0f, -1, 0},
        {"the lower half of the view", nullptr, SURFACE, 0, 0.5f, 1, 0.5f, 1, 8 / 3.0f, 0, 1},
        {"a surface", &wide, FULL, 0, 0, 1, 1, 1, 2, 0, 0},
        {"the left half of a surface", &wide, SURFACE, 0, 0, 0.5f, 1, 2, 2, 1, 0},
    };
    for (const auto& row : cases) {
        m_camera.surface = row.surface;
        SetViewport(row.type, row.x, row.y, row.width, row.height);
        const auto& m = VQ_CAMERA_getProjectionMatrix(&m_camera)->m;
        EXPECT_NEAR(m[0][0], row.xScale, 1e-5f) << row.what;
        EXPECT_NEAR(m[1][1], row.yScale, 1e-5f) << row.what;
        EXPECT_NEAR(m[2][0], row.xOffset, 1e-5f) << row.what;
        EXPECT_NEAR(m[2][1], row.yOffset, 1e-5f) << row.what;
    }
}

TEST_F(CamerasTest, BroadScreensShowMoreAtTheSidesAndNarrowOnesAboveAndBelow)
{
    // The dividing line is 4:3. At 16:9 the vertical scale stays 4/3 and the horizontal one drops
    // to 4/3 / (16/9) = 0.75; at 5:4 the horizontal scale stays 1 and the vertical one drops to
    // 1.25.
    const struct { int32_t width, height; float xScale, yScale; } cases[] = {
        {1920, 1080, 0.75f, 4 / 3.0f}, {1280, 1024, 1, 1.25f}, {1024, 768, 1, 4 / 3.0f},
    };
    for (const auto& [width, height, xScale, yScale] : cases) {
        const VIDMODE mode = {.width = width, .height = height, .bpp = 32, .flags = VIDMODE_WINDOWED};
        VIDMODE_setCurrent(&mode);
        SetViewport(VQ_VIEWPORT_TYPE_FULL, 0, 0, 1, 1);
        const auto& m = VQ_CAMERA_getProjectionMatrix(&m_camera)->m;
        EXPECT_NEAR(m[0][0], xScale, 1e-5f) << width;
        EXPECT_NEAR(m[1][1], yScale, 1e-5f) << width;
    }
}

// The frustum must hold exactly what the projection puts on the target, also when a part of the view is cut off.
TEST_F(CamerasTest, FrustumHoldsWhatIsDrawn)
{
    // Hangs over the left and lower edges, so the visible part of the view runs from -0.5 to 1
    // across and from 0 to 0.75 upwards, per unit of depth.
    SetViewport(VQ_VIEWPORT_TYPE_FULL, -0.25f, 0.5f, 1, 1);
    VQ_CAMERA_update(&m_camera);
    VQ_CAMERA_updateView(&m_camera);
    MTX toScreen;
    MTX_mul(&m_camera.view, &m_camera.projection, &toScreen);

    int visible = 0, hidden = 0;
    // The depths lie behind the camera, before the near clip, between the clips and beyond the far
    // clip. The odd start of -1.53 keeps the points off the side planes, where rounding could
    // decide the outcome.
    for (const float forward : {-5.0f, 0.5f, 2.0f, 50.0f, 100.0f, 102.0f})
        for (float right = -1.53f; right < 1.6f; right += 0.1f)
            for (float up = -1.53f; up < 1.6f; up += 0.1f) {
                const VEC3 point = Place(right * forward, up * forward, forward);
                VEC3 shown;
                VQ_transformPoint(&toScreen, &point, &shown);
                // The transformed point is not divided by its depth, so it is compared with
                // forward instead of 1. A negative forward is never drawn.
                const bool isDrawn =
                    std::abs(shown.x) < forward && std::abs(shown.y) < forward && shown.z > 0 && shown.z < forward;
                EXPECT_EQ(VQ_FRUSTUM_outcode(&m_camera, &point) == 0, isDrawn) << right << ' ' << up << ' ' << forward;
                ++(isDrawn ? visible : hidden);
            }
    // Both outcomes must occur often, or the comparison in the loop would prove little.
    EXPECT_GT(visible, 100);
    EXPECT_GT(hidden, 100);
}

TEST_F(CamerasTest, HidesBoxesThatOnePlaneShutsOut)
{
    VQ_CAMERA_update(&m_camera);
    // A box counts as hidden when one plane has all of it outside. The third box starts at 12 to
    // the right, while the view reaches only 10 at its farthest depth. The last box has every
    // corner outside the view, yet it surrounds the camera and must be visible.
    const struct {
        const char* what;
        VEC3 low, high;
        bool visible;
    } cases[] = {
        {"across the near plane", {-0.1f, -0.1f, -5}, {0.1f, 0.1f, 5}, true},
        {"behind the camera", {-1, -1, -9}, {1, 1, -1}, false},
        {"beside the view", {12, -1, 9}, {14, 1, 10}, false},
        {"past a corner, but not past one plane", {-30, 5, 5}, {0.5f, 30, 30}, true},
        {"around the camera", {-500, -500, -500}, {500, 500, 500}, true},
    };
    for (const auto& [what, low, high, visible] : cases) {
        VEC3 corners[8];
        // The three bits of i choose low or high for each axis: i = 5 takes low.x, high.y and
        // low.z.
        for (int i = 0; i < 8; ++i)
            corners[i] = Place(i & 1 ? low.x : high.x, i & 2 ? low.y : high.y, i & 4 ? low.z : high.z);
        EXPECT_EQ(VQ_FRUSTUM_testBox(&m_camera, corners), visible) << what;
    }

    VQ_Camera other = m_camera;
    VQ_CAMERA_computeCorners(&other);
    EXPECT_TRUE(VQ_CAMERA_testCamera(&other, &m_camera));
    // Moved back by 110, the other camera's range of 1 to 101 becomes -109 to -9, wholly behind
    // this camera.
    const VEC3 behind = Place(0, 0, -110);
    other.matrix.m[3][0] = behind.x, other.matrix.m[3][1] = behind.y, other.matrix.m[3][2] = behind.z;
    // The corners derive from the matrix and must be computed again after it changes.
    VQ_CAMERA_computeCorners(&other);
    EXPECT_FALSE(VQ_CAMERA_testCamera(&other, &m_camera));
}

// Lights that project a map lend their projection to a camera. It is upside down.
TEST_F(CamerasTest, SeesTheBoxOfAnOrthographicLight)
{
    m_camera.mode = VQ_CAMERA_ORTHO | VQ_CAMERA_HALF_WINDOW;
    // Scales of 1/8 and 1/4 reach 8 and 4 units from the middle. VQ_CAMERA_HALF_WINDOW halves that
    // to 4 and 2, which is why 3.9 is inside and 4.1 outside.
    m_camera.projection = {{{1 / 8.0f, 0, 0, 0}, {0, -1 / 4.0f, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}};
    // With the dirty flag set, the update could replace the projection that was just written by
    // hand.
    m_camera.flags &= ~VQ_CAMERA_DIRTY;
    VQ_CAMERA_update(&m_camera);
    const struct {
        VEC3 point;
        bool inside;
    } cases[] = {{{3.9f, 1.9f, 1.1f}, true}, {{-3.9f, -1.9f, 100}, true}, {{4.1f, 0, 50}, false},
                 {{-4.1f, 0, 50}, false},    {{0, 2.1f, 50}, false},      {{0, -2.1f, 50}, false},
                 {{0, 0, 0.9f}, false},      {{0, 0, 102}, false}};
    for (const auto& [point, inside] : cases)
        EXPECT_EQ(IsInFrustum(point.x, point.y, point.z), inside) << point.x << ' ' << point.y << ' ' << point.z;
}

TEST_F(CamerasTest, FindsPointsOnTheScreen)
{
    VQ_CAMERA_update(&m_camera);
    VQ_CAMERA_updateView(&m_camera);
    const VEC3 point = Place(25, 12, 50);
    VEC3 shown;
    VQ_CAMERA_worldToScreen(&m_camera, &point, &shown);
    EXPECT_NEAR(shown.x, -0.5f, 0.01f) << "the world's right is on the left";
    // 12 / 50 times the vertical scale of 4/3 is 0.32.
    EXPECT_NEAR(shown.y, 0.32f, 0.01f);
    EXPECT_NEAR(shown.z, 50, 1);
}

TEST_F(CamerasTest, DrawsNothingOutsideTheTarget)
{
    // The viewport begins to the right of the target, so nothing of it is left after clipping.
    SetViewport(VQ_VIEWPORT_TYPE_FULL, 1.5f, 0, 1, 1);
    VQ_CAMERA_updateProjection(&m_camera);
    EXPECT_TRUE(m_camera.flags & VQ_CAMERA_EMPTY);
    // This element carries the depth into w; it is 1 in a usable perspective projection.
    EXPECT_EQ(m_camera.projection.m[2][3], 0);

    m_viewport.x = 0;
    VQ_CAMERA_updateProjection(&m_camera);
    EXPECT_FALSE(m_camera.flags & VQ_CAMERA_EMPTY);
    EXPECT_EQ(m_camera.projection.m[2][3], 1);
}

TEST_F(CamerasTest, KeepsItsProjectionWhenThereIsNoneForItsSettings)
{
    const float scale = VQ_CAMERA_getProjectionMatrix(&m_camera)->m[0][0];
    clearLog();
    // Near and far clip coincide, for which no projection exists. The camera must go on with its
    // last good one.
    VQ_CAMERA_setNearClip(&m_camera, m_camera.farClip);
    for (int frame = 0; frame < 3; ++frame)
        EXPECT_EQ(VQ_CAMERA_getProjectionMatrix(&m_camera)->m[0][0], scale);
    // Restored first, so that only the zero field of view is wrong in the next request.
    VQ_CAMERA_setNearClip(&m_camera, 1);
    VQ_CAMERA_setFovX(&m_camera, 0);
    EXPECT_EQ(VQ_CAMERA_getProjectionMatrix(&m_camera)->m[0][0], scale);
    const std::string lines = log();
    // Four requests under two bad settings may write only one line to the log.
    EXPECT_EQ(std::ranges::count(lines, '\n'), 1) << lines;

    // A good setting must take effect again: 1 / tan(30 degrees) is about 1.73, more than the 1
    // from before.
    VQ_CAMERA_setFovX(&m_camera, MATH_PI / 3);
    EXPECT_GT(VQ_CAMERA_getProjectionMatrix(&m_camera)->m[0][0], scale);
}

TEST_F(CamerasTest, GivesSixteenCamerasBitsOfTheirOwn)
{
    VQ_CAMERA_resetVisibilityIds();
    VQ_Camera cameras[VQ_CAMERA_VISIBILITY_IDS]{};
    uint64_t taken = 0;
    for (VQ_Camera& camera : cameras) {
        VQ_CAMERA_init(&camera, 1, 0, 1, 2, true);
        // The bits that keepMask leaves out belong to this camera, and no earlier camera may have
        // taken them.
        EXPECT_EQ(taken & ~camera.keepMask, 0u);
        EXPECT_EQ(camera.visibleMask | camera.crossingMask | camera.spareMask | camera.extraPlaneMask,
                  ~camera.keepMask);
        taken |= ~camera.keepMask;
    }
    // Runs in a child process, so the failed request changes nothing for the lines below.
    EXPECT_EXIT(VQ_CAMERA_allocVisibilityId(&m_camera), ExitedWithCode(DEBUG_EXIT_CODE),
                "Out of camera visibility IDs");

    const int32_t freed = cameras[7].visibilityId;
    VQ_CAMERA_destroy(&cameras[7]);
    EXPECT_EQ(VQ_CAMERA_allocVisibilityId(&m_camera), freed);
    VQ_CAMERA_resetVisibilityIds();
    // After the reset this ID is no longer allocated, so the fixture's destructor must not find it
    // in the camera.
    m_camera.visibilityId = VQ_VISIBILITY_ID_VOID;
    expectAssert("isn't allocated");
    VQ_CAMERA_freeVisibilityId(freed);
}

TEST_F(CamerasTest, LendsAViewportToOneCamera)
{
    SetViewport(VQ_VIEWPORT_TYPE_FULL, 0, 0, 1, 1);
    EXPECT_EQ(VQ_VIEWPORT_getCamera(&m_viewport), &m_camera);
    VQ_Camera second{};
    VQ_CAMERA_init(&second, 1, 0, 1, 2, false);
    EXPECT_EXIT(VQ_CAMERA_setViewport(&second, &m_viewport), ExitedWithCode(DEBUG_EXIT_CODE),
                "No more cameras can be attached");

    expectAssert("Camera is not setup to use this viewport!");
    VQ_VIEWPORT_detachCamera(&m_viewport, &second);
    // The fixture destroys the same camera once more at the end, so a destroyed camera must bear a
    // second call.
    VQ_CAMERA_destroy(&m_camera);
    EXPECT_EQ(m_viewport.getRef(), 0);
    EXPECT_EQ(VQ_VIEWPORT_getCamera(&m_viewport), nullptr);
}

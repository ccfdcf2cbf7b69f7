/*
 * Checks the plotter of debug lines: how its budgets are kept, which batch a line goes to, and
 * where shapes appear. Two tests queue lines and compare the sizes of the batches drawn, the
 * others read pixels. Lines plotted within a budget stay over frames until VQ_PLOT_resetFrame,
 * while those of the current frame go with VQ_IMMEDIATE_newFrame. Colour and depth flag outlive a
 * test, so the fixture's destructor puts them back.
 */
#include "render/debugdraw/plot.h"

#include "base/debug/debug.h"
#include "render/cameras/cameras.h"
#include "render/models/models.h"
#include "tests/tech/render/debugdraw/debugdraw_test.h"

namespace {

class PlotTest : public DebugDrawTest
{
protected:
    PlotTest()
    {
        m_camera = VQ_CAMERA_init(vqResources.cameras.New<VQ_Camera>(), 1.5f, 0, 1, 100, false);
        m_camera->matrix = {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, -10, 1}}};
    }
    ~PlotTest() override
    {
        VQ_PLOT_close();
        VQ_PLOT_setColour(1, 1, 1);
        VQ_PLOT_depthTestOff();
        VQ_CAMERA_destroy(m_camera);
        vqResources.cameras.freeResource(m_camera);
    }

    /// The lines of each batch: on the screen, without depth test, with it, then those of this frame.
    COUNTS CountLines()
    {
        // A batch without lines does not appear in the list, so the first number is not always
        // that of the screen.
        return ListDrawn([this] { VQ_IMMEDIATE_render(nullptr, m_camera, true, true); });
    }

    VQ_Camera* m_camera;
};

}  // namespace

TEST_F(PlotTest, ACallIsDrawnWholeOrNotAtAll)
{
    const VEC2 a = {0, 0}, b = {1, 1};
    // Nothing is open yet, so this line must not turn up in the counts.
    VQ_PLOT_line2D(a, b);
    // The budgets are for the screen, with depth test and without it. A sphere of 12 segments
    // takes 288 lines: too many for 288, but just right for 289.
    VQ_PLOT_open(8, 289, 288);
    const auto addSphere = [] { VQ_PLOT_sphereNumSegments({}, 12, 1); };
    addSphere();
    EXPECT_EQ(CountLines(), COUNTS{}) << "one line less than the budget is the most";
    VQ_PLOT_depthTestOn();
    addSphere();
    VQ_PLOT_rect2D(a, b);
    // Eight lines would fill the budget of 8, where seven are the most. The second rectangle is
    // left out whole, and of the four lines below three still fit: 4 + 3 = 7.
    VQ_PLOT_rect2D(a, b);
    EXPECT_EQ(CountLines(), (COUNTS{4, 288}));
    VQ_PLOT_line2D(a, b);
    VQ_PLOT_line2D(a, b);
    VQ_PLOT_line2D(a, b);
    VQ_PLOT_line2D(a, b);
    VQ_IMMEDIATE_newFrame();
    EXPECT_EQ(CountLines(), (COUNTS{7, 288})) << "they stay";
    VQ_PLOT_resetFrame();
    EXPECT_EQ(CountLines(), COUNTS{});
    VQ_PLOT_rect2D(a, b);
    EXPECT_EQ(CountLines(), (COUNTS{4}));
    VQ_PLOT_sphereNumSegments({}, 0xFFFFFFFF, 1);
    expectAssert("Num segments has to be more than zero");
    VQ_PLOT_sphereNumSegments({}, 0, 1);
}

TEST_F(PlotTest, LinesGoWhereTheDepthFlagSays)
{
    VQ_PLOT_open(0, 1000, 1000);
    const VEC3 a = {}, b = {1, 1, 1};
    // One line, three axes and twelve edges of a box make 16. The screen's budget is 0, so the 2D
    // line is dropped.
    VQ_PLOT_line3D(a, {}, b, {});
    VQ_PLOT_axes(VQ_IDENTITY, 1);
    VQ_PLOT_box(a, b, VQ_IDENTITY);
    VQ_PLOT_line2D({}, {});
    EXPECT_EQ(CountLines(), (COUNTS{16}));
    VQ_PLOT_sphereColoured({a, 1}, 1, 0, 0, 1);
    // Joins the sphere's 288 lines as number 289, although no call here switched the depth test
    // on.
    VQ_PLOT_line3D(a, {}, b, {});
    EXPECT_EQ(CountLines(), (COUNTS{16, 289})) << "spheres turn the depth test on";
    // These three belong to the current frame and make a batch each, with 1, 3 and 12 lines.
    VQ_PLOT_line(a, b);
    VQ_PLOT_cross(a, 1);
    VQ_PLOT_aabb(a, b);
    EXPECT_EQ(CountLines(), (COUNTS{16, 289, 1, 3, 12}));
    VQ_IMMEDIATE_newFrame();
    EXPECT_EQ(CountLines(), (COUNTS{16, 289}));
}

TEST_F(PlotTest, ShapesHaveTheirPlaces)
{
    VQ_PLOT_open(10, 0, 20);
    // Drops the lines of both kinds and clears the screen, so that each picture shows a single
    // plot.
    const auto draw = [this](auto plot) {
        VQ_PLOT_resetFrame();
        VQ_IMMEDIATE_newFrame();
        ClearFrame();
        plot();
        VQ_IMMEDIATE_render(nullptr, m_camera, true, true);
        return ReadFrame();
    };
    VQ_PLOT_setColour(0, 1, 0);
    const MTX moved = {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {1, 1, 1, 1}}};
    const std::vector<uint32_t> box = draw([] { VQ_PLOT_aabb({-2, 3, -1}, {4, -1, 2}); });
    // Corners may come in any order. Moved by 1 along each axis, these span (-2, -1, -1) to (4, 3,
    // 2), the same as the corners above.
    EXPECT_EQ(draw([&] { VQ_PLOT_box({3, -2, -2}, {-3, 2, 1}, moved); }), box);
    EXPECT_GT(std::ranges::count(box, GREEN), 50);

    // The screen runs from -1 to 1, so at a width of 64 the left edge falls at (1 - 0.51) / 2 * 64
    // = 15.68, on column WIDTH / 4. Only the outline is green, not the middle.
    const std::vector<uint32_t> rectangle = draw([] { VQ_PLOT_rect2D({0.51f, 0.51f}, {-0.51f, -0.51f}); });
    const auto isGreen = [&](int x, int y) { return rectangle[y * WIDTH + x] == GREEN; };
    EXPECT_TRUE(isGreen(WIDTH / 2, HEIGHT / 4) && isGreen(WIDTH / 4, HEIGHT / 2));
    EXPECT_FALSE(isGreen(WIDTH / 2, HEIGHT / 2) || isGreen(WIDTH / 2, 2));
}

TEST_F(PlotTest, ThePlatformDrawsRectangles)
{
    // The platform's units are a screen of 640 x 480, so this covers a quarter of each side and
    // starts at the centre.
    RENDSYS_drawRect(320, 240, 160, 120, 0xFF0000FF);
    const std::vector<uint32_t> pixels = ReadScreen();
    EXPECT_EQ(std::ranges::count(pixels, RED), WIDTH / 4 * HEIGHT / 4);
    EXPECT_EQ(pixels[(HEIGHT / 2 + 1) * WIDTH + WIDTH / 2 + 1], RED);
}

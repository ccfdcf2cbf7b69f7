/*
 * Draws a grey rectangle on a black screen with bloom switched on, reads the frame back and checks
 * the glow around and upon it. The fixture attaches its own viewport to the camera, so a test can
 * move the rectangle by changing m_rectangle before it calls Draw(). Bloom colour and permission
 * are set through global functions, so each test sets what it needs first.
 */
#include "render/bloom/bloom.h"

#include "tests/support/world_test.h"

namespace {

/// On a black screen lies a rectangle in one colour.
class BloomTest : public WorldTest
{
protected:
    BloomTest()
    {
        VQ_VIEWPORT_init(&m_rectangle, VQ_VIEWPORT_TYPE_FULL, 0, 0, 1, 1);
        VQ_CAMERA_setViewport(m_camera, &m_rectangle);
        m_camera->flags |= VQ_CAMERA_CLEAR_COLOUR;
        VQ_FSBLOOM_enable(true);
    }
    // The switch is global and would otherwise stay on for later tests.
    ~BloomTest() override { VQ_FSBLOOM_enable(false); }

    std::vector<uint32_t> Draw(float grey)
    {
        VQ_CAMERA_setColourParams(m_camera, grey, grey, grey, 1);
        VQ_CONTEXT_renderAll();
        std::vector<uint32_t> pixels = ReadFrame();
        // Drops the top byte, so that the tests compare colour alone.
        for (uint32_t& pixel : pixels)
            pixel &= 0xFFFFFF;
        return pixels;
    }

    VQ_Viewport m_rectangle{};
};

}  // namespace

TEST_F(BloomTest, ABrightSpotSpreadsAlikeToAllSides)
{
    VQ_FSBLOOM_setColour(1, 1, 1);
    // The square runs from 7/16 to 9/16 of the screen both ways, so it is centred and its glow
    // must be symmetrical.
    m_rectangle.x = m_rectangle.y = 0.4375f;
    m_rectangle.width = m_rectangle.height = 0.125f;
    // Returning to the first size checks that bloom follows the window both when it changes and
    // when it changes back.
    const struct { int width, height; } modes[] = {{WIDTH, HEIGHT}, {160, 96}, {WIDTH, HEIGHT}};
    for (const auto& [width, height] : modes) {
        ResizeWindow(width, height);
        for (int frame = 0; frame < 4; ++frame)
            VQ_CONTEXT_renderAll();  // The device waits until the window has settled.
        const std::vector<uint32_t> pixels = Draw(1);
        ASSERT_EQ(pixels.size(), static_cast<size_t>(width * height));
        const auto getBlue = [&](int x, int y) { return static_cast<int>(pixels[y * width + x] & 0xFF); };
        for (int y = 0; y < height; ++y) {
            for (int x = 0; x < width; ++x) {
                ASSERT_NEAR(getBlue(x, y), getBlue(width - 1 - x, y), 2) << x << ", " << y;
                ASSERT_NEAR(getBlue(x, y), getBlue(x, height - 1 - y), 2) << x << ", " << y;
            }
        }
        // Three pixels outside the square: at a width of 160 its left edge is at 70, so besideX is
        // 67.
        const int besideX = width * 7 / 16 - 3, besideY = height * 7 / 16 - 3;
        EXPECT_GT(getBlue(besideX, height / 2), 30);
        EXPECT_GT(getBlue(width / 2, besideY), 30);
        EXPECT_LT(getBlue(besideX - 4, height / 2), getBlue(besideX, height / 2));
        EXPECT_EQ(getBlue(0, 0), 0);
    }
}

TEST_F(BloomTest, AddsItsColourOrTakesItAway)
{
    constexpr float GREY = 0.4f;
    // Grey 0.4 is 0x66, or 102. Colour 0.5 adds 51 and gives 0x99, while 2 gives no more than 1
    // does. In the third row one part is negative, and all three are taken away by their size: 102
    // - 51, 102 - 20 and 102 - 25.
    const struct { float r, g, b; uint32_t pixel; } cases[] = {
        {1,     1,    1,     0xCBCBCB},
        {2,     0.5f, 0,     0xCB9966},
        {-0.5f, 0.2f, 0.25f, 0x33524D},
        {0,     0,    0,     0x666666},
    };
    for (const auto& [r, g, b, pixel] : cases) {
        VQ_FSBLOOM_setColour(r, g, b);
        const uint32_t drawn = Draw(GREY)[HEIGHT / 2 * WIDTH + WIDTH / 2];
        for (int shift = 0; shift < 24; shift += 8)
            EXPECT_NEAR(drawn >> shift & 0xFF, pixel >> shift & 0xFF, 1) << r << ", " << g << ", " << b;
    }
}

TEST_F(BloomTest, LeavesTheFrameAlone)
{
    VQ_FSBLOOM_setColour(1, 1, 1);
    EXPECT_THAT(Draw(0), testing::Each(0u)) << "a dark one";
    VQ_setBloomAllowed(false);
    EXPECT_THAT(Draw(0.4f), testing::Each(0x666666u)) << "where it is not allowed";
    // Must be allowed again here, as the fixture does not restore it and the last check is to
    // depend on the switch alone.
    VQ_setBloomAllowed(true);
    VQ_FSBLOOM_enable(false);
    EXPECT_THAT(Draw(0.4f), testing::Each(0x666666u)) << "switched off";
}

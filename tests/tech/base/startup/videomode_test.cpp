/*
 * Checks the current video mode and the table of renderer functions that it works with.
 * VIDMODE_change passes the mode to the registered renderer, which may alter it, and then keeps
 * the result for the getters. Both modules follow the order config, open, close, and the last case
 * goes through the calls that break it.
 */
#include "base/startup/videomode.h"

#include "base/startup/rendersystem.h"
#include "tests/support/platform_test.h"

using testing::HasSubstr;

namespace {

class VideoModeTest : public PlatformTest
{
protected:
    ~VideoModeTest() override
    {
        // A registered renderer would stay active and block the next registration, so the table is
        // set up anew after each test.
        RENDSYS_close();
        RENDSYS_config();
        RENDSYS_open();
    }
};

/// As the render library does: full screen unless the player wants a window.
intptr_t accept(void* mode)
{
    // Changes the caller's mode in place; the getters must later show this flag.
    static_cast<VIDMODE*>(mode)->flags |= VIDMODE_FULLSCREEN;
    return 5;
}

TEST_F(VideoModeTest, KeepsTheModeThatTheRendererMadeOfIt)
{
    VIDMODE mode = {.width = 800, .height = 600, .bpp = 32, .flags = 4};
    // Without a renderer the result is 0, but the mode is taken over all the same.
    EXPECT_EQ(VIDMODE_change(&mode), 0) << "nobody to ask";
    EXPECT_EQ(VIDMODE_getWidth(), 800);

    // The third slot is the one that VIDMODE_change calls; its 5 comes back as the result below.
    const RENDSYS_HOOK hooks[RENDSYS_SLOTS] = {nullptr, nullptr, accept};
    EXPECT_TRUE(RENDSYS_register("Painter", hooks));
    mode.width = 70000;
    EXPECT_EQ(VIDMODE_change(&mode), 5);
    EXPECT_EQ(VIDMODE_getFlags(), 4 | VIDMODE_FULLSCREEN);
    // The width is kept in 16 bits, so 70000 wraps round to 4464.
    EXPECT_EQ(VIDMODE_getWidth(), 70000 - 65536);
    EXPECT_EQ(VIDMODE_getBWidth(), VIDMODE_getFWidth());

    // An empty slot gives a log line and the result 0 instead of a jump to null.
    EXPECT_EQ(RENDSYS_call(RENDSYS_TEXT, nullptr), 0);
    EXPECT_THAT(log(), HasSubstr("RENDERSYS_call: Tried to call a NULL function\n"));
    expectAssert("A renderer is already active");
    EXPECT_FALSE(RENDSYS_register("Second", hooks));
}

TEST_F(VideoModeTest, RestoresAWholeState)
{
    VIDMODE_STATE state;
    // Read first, so that the fields which the test leaves alone are written back unchanged.
    VIDMODE_getState(&state);
    state.rate = 59.9f;
    state.backFormat = 16;
    VIDMODE_setState(&state);
    EXPECT_EQ(VIDMODE_getRate(), 59.9f);
    EXPECT_EQ(VIDMODE_getBColorFormat(), 16u);
}

TEST_F(VideoModeTest, ReportsCallsOutOfOrder)
{
    expectAssert("VIDMODE_config() called when module already configured\n");
    VIDMODE_config();
    expectAssert("VIDMODE_open() called when module already opened (must call VIDMODE_close() first)\n");
    VIDMODE_open();
    // Closing drops the configuration too, which is why the open further down is refused until
    // VIDMODE_config has run again.
    VIDMODE_close();
    EXPECT_FALSE(VIDMODE_isWindowed());
    expectAssert("VIDMODE_getWidth() called when module hasn't been opened\n");
    EXPECT_EQ(VIDMODE_getWidth(), 0);
    expectAssert("VIDMODE_open() called when module not configured (must call VIDMODE_config())\n");
    VIDMODE_open();
    VIDMODE_config();
    VIDMODE_open();
    // A fresh open brings back the defaults, whatever earlier cases had set.
    EXPECT_EQ(VIDMODE_getFlags(), 4u);
    EXPECT_EQ(VIDMODE_getHeight(), 480);
}

}  // namespace

/*
 * Runs the opened library as a whole: its clocks, its closing and reopening, its video modes, and
 * its opening with frame buffers that differ. The tests share the global vq and the log. They
 * build on a fixture that has already opened the library, so the first finds a frame counter of 0
 * and the second a log with the opening messages.
 */
#include "tests/support/render_test.h"

#include "base/debug/versions.h"
#include "base/messages/messages.h"
#include "base/startup/rendersystem.h"

using testing::HasSubstr;

namespace {

using LibraryTest = RenderTest;

}  // namespace

TEST_F(LibraryTest, ClocksRunWithTheFrames)
{
    EXPECT_EQ(vq.frameCounter, 0u);
    EXPECT_GT(vq.clocks[VQ_TIMER_TYPE_CONSTANT].milliseconds, 0u);
    MSG_send("SYSMSG_FRAMESYNC");
    MSG_send("SYSMSG_FRAMESYNC");
    EXPECT_EQ(vq.frameCounter, 2u);
    for (const VQ_CLOCK& clock : vq.clocks) {
        EXPECT_EQ(clock.seconds, clock.milliseconds / 1000);
        EXPECT_NEAR(clock.fraction, clock.milliseconds % 1000 / 1000.0, 1e-6);
    }
    // A type number without a clock of its own, such as 77, gets the running clock.
    EXPECT_EQ(&VQ_getClock(77), &vq.clocks[VQ_TIMER_TYPE_RUNNING]);
}

TEST_F(LibraryTest, OpensAgainAfterItsClose)
{
    EXPECT_THAT(log(), HasSubstr("release version 2.1.3.2 - 23rd July 2004"));
    EXPECT_THAT(log(), HasSubstr(" : VQ_Texture\n"));
    EXPECT_TRUE(VQLIB_close());
    EXPECT_FALSE(vq.opened);
    clearLog();
    // Closing twice succeeds, and the second time logs nothing.
    EXPECT_TRUE(VQLIB_close());
    EXPECT_EQ(log(), "");
    ASSERT_TRUE(VQLIB_open());
    EXPECT_EQ(ReadFrame().size(), size_t{WIDTH * HEIGHT});
}

TEST_F(LibraryTest, TakesEveryVideoMode)
{
    for (const uint32_t flags : {0u, VIDMODE_WINDOWED}) {
        VIDMODE mode = {.width = WIDTH, .height = HEIGHT, .bpp = 32, .flags = flags | VIDMODE_FULLSCREEN};
        EXPECT_EQ(RENDSYS_call(RENDSYS_VIDEO_MODE, &mode), 1);
        // The mode is written back: with both flags set, only the windowed one is left.
        EXPECT_EQ(mode.flags, flags ? flags : VIDMODE_FULLSCREEN);
    }
}

TEST_F(LibraryTest, ReportsBuffersThatDoNotMatch)
{
    VQLIB_close();
    VIDMODE_STATE state;
    VIDMODE_getState(&state);
    state.frontFormat = 16;
    // One row more makes the heights differ. Both mismatches are reported, yet the library opens.
    state.frontHeight++;
    VIDMODE_setState(&state);
    expectAssert("buffer heights have to match!");
    expectAssert("color formats have to match!");
    ASSERT_TRUE(VQLIB_open());
    EXPECT_EQ(g_device.depthFormat, D3DFMT_D16);
}

#include "scenery/feedback.h"

#include "tests/support/game_test.h"

namespace {

class FeedbackTest : public GameTest
{
protected:
    FeedbackTest() { FEEDBACK_open(); }
    ~FeedbackTest() override { FEEDBACK_close(); }

    /// How many flashes the next frame shows.
    int Update(float seconds)
    {
        VQ_IMMEDIATE_newFrame();
        FEEDBACK_update(seconds);
        D3DTEST_startRecording(g_device.d3d);
        GAMECONTEXT_render();
        const auto& calls = D3DTEST_getCalls(g_device.d3d);
        return static_cast<int>(std::ranges::count(calls, "DrawPrimitive", &D3D_CALL::name));
    }
};

TEST_F(FeedbackTest, OlderOnesWaitForTheEndOfTheNewest)
{
    const FEEDBACK_HANDLE pain = FEEDBACK::Alloc({.intensity = 1, .fadeIn = 0, .hold = 1, .fadeOut = 1});
    const FEEDBACK_HANDLE flash = FEEDBACK::Alloc({.intensity = 0, .fadeIn = 0, .hold = 1, .fadeOut = 0});
    EXPECT_EQ(Update(0.5f), 0);  // the newest one, which nobody sees
    EXPECT_EQ(Update(0.6f), 1);
    FEEDBACK::Free(flash);  // it is over
    EXPECT_EQ(Update(0.6f), 1);
    FEEDBACK::Free(pain);
    EXPECT_EQ(Update(0), 0);
}

TEST_F(FeedbackTest, AFifthOneTakesThePlaceOfTheOldest)
{
    const FEEDBACK_HANDLE oldest = FEEDBACK::Alloc({.intensity = 1, .fadeIn = 0, .hold = 9, .fadeOut = 0});
    for (int i = 0; i < 4; ++i)
        FEEDBACK::Alloc({.intensity = 0, .fadeIn = 0, .hold = 1, .fadeOut = 0});
    FEEDBACK::Free(oldest);
    EXPECT_EQ(Update(10), 0);
    EXPECT_EQ(Update(10), 0);
}

TEST_F(FeedbackTest, ShowsTheWorldWithoutWhatLiesOverIt)
{
    const auto fill = [](GAMECONTEXT context, uint32_t colour) {
        GAMECONTEXT_select(context);
        VQ_RS_reset();
        VQ_RS_zTestOff();
        VQ_IMMEDIATE_beginTemporary(VQ_IMMEDIATE_TRIANGLE_STRIP, true, 4, 0, nullptr, 0, 0, nullptr, false);
        for (const auto& [x, y] : {std::pair(-1.0f, -1.0f), {-1.0f, 1.0f}, {1.0f, -1.0f}, {1.0f, 1.0f}}) {
            VQ_IMMEDIATE_positionXY(x, y);
            VQ_IMMEDIATE_colourPacked(colour);
        }
        VQ_IMMEDIATE_end();
    };
    FEEDBACK::Alloc({.intensity = 0.5f, .fadeIn = 0, .hold = 9, .fadeOut = 0});
    for (const bool hasHud : {true, true, false}) {
        VQ_IMMEDIATE_newFrame();
        fill(GAMECONTEXT_WORLD, GREEN);
        FEEDBACK_update(0.1f);
        if (hasHud)
            fill(GAMECONTEXT_INTERFACE, RED);
        GAMECONTEXT_render();
    }
    EXPECT_EQ(ReadFrame()[WIDTH] & RED & ~BLACK, 0u);
}

}  // namespace

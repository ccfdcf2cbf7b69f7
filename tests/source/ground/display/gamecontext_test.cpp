#include "fullscreen/fades.h"
#include "render/cameras/cameras.h"
#include "render/lights/lights.h"
#include "tests/support/game_test.h"

namespace {

class GameContextTest : public GameTest
{
protected:
    /// Fills the left or the right half of the screen in the selected context.
    void DrawHalf(float left, uint32_t colour)
    {
        VQ_RS_reset();
        VQ_RS_zTestOff();
        VQ_IMMEDIATE_beginTemporary(VQ_IMMEDIATE_TRIANGLE_STRIP, true, 4, 0, nullptr, 0, 0, nullptr, false);
        for (const float x : {left, left + 1}) {
            for (const float y : {-1.0f, 1.0f}) {
                VQ_IMMEDIATE_positionXY(x, y);
                VQ_IMMEDIATE_colourPacked(colour);
            }
        }
        VQ_IMMEDIATE_end();
    }
    uint32_t Left() { return ReadFrame()[0]; }
    uint32_t Right() { return ReadFrame()[WIDTH - 1]; }
};

TEST_F(GameContextTest, DrawTheWorldAndThenTheInterfaceOverIt)
{
    EXPECT_EQ(GAMECONTEXT_getCurrent(), GAMECONTEXT_INTERFACE);
    DrawHalf(0, BLUE);
    DrawHalf(-1, GREEN);
    GAMECONTEXT_select(GAMECONTEXT_WORLD);
    DrawHalf(0, RED);
    GAMECONTEXT_render();
    EXPECT_EQ(GAMECONTEXT_getCurrent(), GAMECONTEXT_WORLD);
    EXPECT_EQ(Left(), GREEN);
    EXPECT_EQ(Right(), BLUE);

    GAMECONTEXT_disable(GAMECONTEXT_INTERFACE);
    GAMECONTEXT_render();
    EXPECT_EQ(Right(), RED);

    // Screen fades lie over everything.
    GAMECONTEXT_enable(GAMECONTEXT_INTERFACE);
    VQ_IMMEDIATE_newFrame();
    GAMECONTEXT_select(GAMECONTEXT_WORLD);
    DrawHalf(0, BLUE);
    MAIN_screenFadeIn(FADE_LETTERBOX, 0, 1);
    GAMECONTEXT_render();
    EXPECT_EQ(Right(), BLACK);
    EXPECT_EQ(ReadFrame()[WIDTH * (HEIGHT / 2) - 1], BLUE);

    // A second open does nothing.
    GAMECONTEXT_open();
    EXPECT_EQ(GAMECONTEXT_getId(GAMECONTEXT_WORLD), VQ_CONTEXT_getCurrentId());

    VQ_Camera camera{};
    camera.flags = 7;
    GAMECONTEXT_addCameraMask(3, &camera);
    EXPECT_EQ(camera.flags, 4u);
    for (const GAMECONTEXT context : {GAMECONTEXT_WORLD, GAMECONTEXT_INTERFACE})
        EXPECT_TRUE(GAMECONTEXT_get(context)->isCameraAdded(&camera));
    GAMECONTEXT_removeCameraMask(2, &camera);
    EXPECT_FALSE(GAMECONTEXT_get(GAMECONTEXT_INTERFACE)->isCameraAdded(&camera));
    GAMECONTEXT_removeCameraMask(1, &camera);

    // Levels give back all lights of their cells, also those that were never used.
    VQ_LIGHT light{};
    GAMECONTEXT_removeLight(GAMECONTEXT_WORLD, &light);
}

}  // namespace

#include "fullscreen/fades.h"

#include "tests/support/render_test.h"

namespace {

using FadeTest = RenderTest;

TEST_F(FadeTest, GoUpAndStayOrDownAndEnd)
{
    const struct { void (*start)(int32_t, int32_t, float); int32_t delay; float seconds; float amounts[5]; } cases[] = {
        {MAIN_screenFadeOut, 0, 1, {0, 0.5f, 1, 1, 1}},
        {MAIN_screenFadeIn,  0, 1, {1, 0.5f, 0, 0, 0}},
        {MAIN_screenFadeOut, 2, 1, {0, 0, 0, 0.5f, 1}},
        {MAIN_screenFadeOut, 0, 0, {1, 1, 1, 1, 1}},
        {MAIN_screenFadeIn,  0, -1, {0, 0, 0, 0, 0}},
    };
    for (const auto& [start, delay, seconds, amounts] : cases) {
        start(FADE_HUD, delay, seconds);
        for (const float amount : amounts) {
            EXPECT_FLOAT_EQ(MAIN_getScreenFade(FADE_HUD), amount) << delay << " " << seconds;
            MAIN_updateScreenFades(0.5f);
        }
        MAIN_clearScreenFade(FADE_HUD);
        EXPECT_EQ(MAIN_getScreenFade(FADE_HUD), 0);
    }
}

}  // namespace

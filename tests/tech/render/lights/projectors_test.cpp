#include "render/lights/lights.h"

#include "tests/support/render_test.h"

using ProjectorLightTest = PlatformTest;

TEST_F(ProjectorLightTest, ProjectionsFollowTheirScales)
{
    VQ_LIGHT light = {.nearDistance = 1, .farDistance = 5};
    VQ_LIGHT_setDefaults(&light);
    VQ_LIGHT_setProjectorScales(&light, 2, 1);
    VQ_LIGHT_setOrthoProjector(&light, 8, 4);
    EXPECT_FLOAT_EQ(light.staticProjection.m[0][0], 0.125f);
    EXPECT_FLOAT_EQ(light.dynamicProjection.m[0][0], 0.25f);
    EXPECT_FLOAT_EQ(light.dynamicProjection.m[1][1], -0.5f);
    VQ_LIGHT_setPerspectiveProjector(&light, MATH_PI / 2, 1);
    EXPECT_FLOAT_EQ(light.staticProjection.m[0][0], -0.5f);
    EXPECT_FLOAT_EQ(light.staticProjection.m[1][1], 0.5f);
}

TEST_F(ProjectorLightTest, WithoutExtentTheyAreSwitchedOff)
{
    constexpr void (*CASES[])(VQ_LIGHT*) = {
        [](VQ_LIGHT* light) { VQ_LIGHT_setPerspectiveProjector(light, 0, 1); },
        [](VQ_LIGHT* light) { VQ_LIGHT_setPerspectiveProjector(light, 1, 0); },
        [](VQ_LIGHT* light) { VQ_LIGHT_setOrthoProjector(light, 0, 1); },
        [](VQ_LIGHT* light) {
            light->farDistance = light->nearDistance;
            VQ_LIGHT_setPerspectiveProjector(light, 1, 1);
        },
    };
    for (const auto setProjection : CASES) {
        VQ_LIGHT light = {.projectorFlags = VQ_LIGHT_PROJECTS, .nearDistance = 1, .farDistance = 5};
        setProjection(&light);
        EXPECT_FALSE(light.projectorFlags & VQ_LIGHT_PROJECTS);
        EXPECT_EQ(light.staticProjection.m[0][0], 0);
        EXPECT_THAT(log(), testing::HasSubstr("no extent"));
        clearLog();
    }
}

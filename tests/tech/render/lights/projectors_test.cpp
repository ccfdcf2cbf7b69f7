/*
 * Checks the static and dynamic projection matrices that a projector light gets from its extent,
 * and the map it gets when a model file names a material for it. The scales are set before the
 * projection, and each new projection replaces the one before. A projection without extent
 * switches the projector off.
 */
#include "render/lights/lights.h"

#include "base/containers/hashname.h"
#include "render/surfaces/surfaces.h"
#include "tests/support/model_test.h"

using ProjectorLightTest = PlatformTest;
using ProjectorMapTest = ModelTest;

TEST_F(ProjectorLightTest, ProjectionsFollowTheirScales)
{
    VQ_LIGHT light = {.nearDistance = 1, .farDistance = 5};
    VQ_LIGHT_setDefaults(&light);
    VQ_LIGHT_setProjectorScales(&light, 2, 1);
    VQ_LIGHT_setOrthoProjector(&light, 8, 4);
    // A width of 8 gives 1/8 in the static matrix and twice that, 2/8, in the dynamic one. The
    // height of 4 gives 2/4 there, with its sign turned.
    EXPECT_FLOAT_EQ(light.staticProjection.m[0][0], 0.125f);
    EXPECT_FLOAT_EQ(light.dynamicProjection.m[0][0], 0.25f);
    EXPECT_FLOAT_EQ(light.dynamicProjection.m[1][1], -0.5f);
    VQ_LIGHT_setPerspectiveProjector(&light, MATH_PI / 2, 1);
    // The cotangent of half the right angle is 1, and half of that is 0.5. Unlike the orthographic
    // projection, this one has a negative x.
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
            // Near and far planes at the same distance leave no depth, which counts as no extent
            // too.
            light->farDistance = light->nearDistance;
            VQ_LIGHT_setPerspectiveProjector(light, 1, 1);
        },
    };
    for (const auto setProjection : CASES) {
        // The flag is set beforehand, so that its clearing shows.
        VQ_LIGHT light = {.projectorFlags = VQ_LIGHT_PROJECTS, .nearDistance = 1, .farDistance = 5};
        setProjection(&light);
        EXPECT_FALSE(light.projectorFlags & VQ_LIGHT_PROJECTS);
        EXPECT_EQ(light.staticProjection.m[0][0], 0);
        EXPECT_THAT(log(), testing::HasSubstr("no extent"));
        clearLog();
    }
}

TEST_F(ProjectorMapTest, ShowsASurfaceForItsMaterial)
{
    BUILD_MODEL model = makeSampleModel();
    model.lights = {{.name = "slide",
                     .isProjector = 1,
                     .type = VQD_LIGHT_SPOT,
                     .angle = 1,
                     .farDistance = 10,
                     .texture = -1,
                     .attenuationTexture = 0,
                     .material = "paint",
                     .mapWidth = 8,
                     .mapHeight = 4,
                     .aspect = 1}};
    Load("projector", model, VQ_LOAD_SCENE);
    VQ_LIGHT* light = VQ_DB_findLight(HASHNAME("slide"));
    ASSERT_TRUE(light && light->map && light->mapSurface);
    // The light draws its material into mapSurface, and the map has to read from that same
    // surface.
    EXPECT_EQ(light->map->surface, light->mapSurface);
    EXPECT_EQ(light->map->width, 8u);
    EXPECT_EQ(light->map->height, 4u);
    VQ_LIGHT_releaseProjectorMaps(light);
    VQ_DB_deleteLight(light);  // releases what is left
}

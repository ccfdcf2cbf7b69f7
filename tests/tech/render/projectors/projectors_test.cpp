#include "render/projectors/projectors.h"

#include "tests/support/wall_test.h"

using ProjectorTest = WallTest;

TEST_F(ProjectorTest, OnlySomeLightsReachTheWall)
{
    VQ_LIGHT light = {};
    VQ_LIGHT_init(&light);
    light.flags |= VQ_LIGHT_IN_USE;
    light.projectorFlags |= VQ_LIGHT_PROJECTS;
    light.nearDistance = 1;
    light.farDistance = 50;
    std::ranges::fill(light.diffuse, 1.0f);
    light.map = LoadTexture("map", 1, 1, {RED});
    light.link.world = {{{-1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, -1, 0}, {0, 0, 0, 1}}};  // as the camera
    VQ_LIGHT_setPerspectiveProjector(&light, 1, 1);
    VQ_CONTEXT_addLight(m_context, &light);
    constexpr uint32_t LIT = 0xFFFF8080;
    EXPECT_EQ(DrawPixel(), LIT);

    const VQ_LIGHT good = light;
    constexpr struct {
        const char* what;
        void (*change)(VQ_LIGHT* light);
    } CASES[] = {
        {"is off", [](VQ_LIGHT* light) { light->flags &= ~VQ_LIGHT_ENABLED; }},
        {"is not in use", [](VQ_LIGHT* light) { light->flags &= ~VQ_LIGHT_IN_USE; }},
        {"is no projector", [](VQ_LIGHT* light) { light->projectorFlags &= ~VQ_LIGHT_PROJECTS; }},
        {"is for dynamic objects", [](VQ_LIGHT* light) { light->projectorFlags &= ~VQ_LIGHT_ON_SCENES; }},
        {"ends before the wall", [](VQ_LIGHT* light) { light->farDistance = 10; }},
        {"looks away", [](VQ_LIGHT* light) { light->link.world.m[0][0] = light->link.world.m[2][2] = 1; }},
    };
    for (const auto& [what, change] : CASES) {
        change(&light);
        EXPECT_EQ(DrawPixel(), GREY) << "a light that " << what;
        light = good;
    }
    EXPECT_EQ(DrawPixel(), LIT);
    VQ_CONTEXT_removeLight(m_context, &light);
    EXPECT_EQ(DrawPixel(), GREY);
    VQ_DB_deleteTexture(light.map);
}

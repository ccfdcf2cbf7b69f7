/*
 * Checks which projecting lights change the colour of a wall, and how much of the screen a light
 * may touch when a mesh stands in it. The lights begin as makeProjector's. The first two tests add
 * theirs to the context by address, so later changes to the variable show in the next drawn pixel,
 * and take it out before its map is deleted. The last one draws no light and asks for the reach
 * directly.
 */
#include "render/projectors/projectors.h"

#include "render/state/state_local.h"
#include "tests/support/wall_test.h"

using ProjectorTest = WallTest;

/// It looks as the camera does.
static VQ_LIGHT makeProjector()
{
    VQ_LIGHT light = {};
    VQ_LIGHT_init(&light);
    light.flags |= VQ_LIGHT_IN_USE;
    light.projectorFlags |= VQ_LIGHT_PROJECTS;
    light.nearDistance = 1;
    light.farDistance = 50;
    std::ranges::fill(light.diffuse, 1.0f);
    // Half a turn about y: the x and z axes are reversed. The case "looks away" below sets both
    // back to 1 and so undoes the turn.
    light.link.world = {{{-1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, -1, 0}, {0, 0, 0, 1}}};
    return light;
}

TEST_F(ProjectorTest, OnlySomeLightsReachTheWall)
{
    VQ_LIGHT light = makeProjector();
    light.map = LoadTexture("map", 1, 1, {RED});
    VQ_LIGHT_setPerspectiveProjector(&light, 1, 1);
    VQ_CONTEXT_addLight(m_context, &light);
    // Red is at its maximum while green and blue stay at 0x80, since a red map has nothing to give
    // to those two.
    constexpr uint32_t LIT = 0xFFFF8080;
    EXPECT_EQ(DrawPixel(), LIT);

    // Copied after the light was added, so that restoring it also keeps anything that adding wrote
    // into the light.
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
    // Each case spoils one property of a light that works, then restores it, so no case can be
    // grey because of the one before.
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

TEST_F(ProjectorTest, SomeMapsEndAtTheirEdge)
{
    VQ_LIGHT shadow = makeProjector();
    shadow.map = LoadTexture("map", 1, 1, {WHITE});
    // Without this flag the white map turns the wall black instead of brightening it.
    shadow.projectorFlags &= ~VQ_LIGHT_ADDITIVE;
    VQ_LIGHT_setPerspectiveProjector(&shadow, 0.1f, 1);
    shadow.link.world.m[3][0] = 4;  // the pixel is not in its view
    VQ_CONTEXT_addLight(m_context, &shadow);
    constexpr uint32_t DARK = 0xFF000000;
    EXPECT_EQ(DrawPixel(), DARK);
    // The pixel is dark so far because the map goes on beyond its edge. With a border it ends
    // there, and the wall keeps its own colour.
    shadow.projectorFlags |= VQ_LIGHT_BORDER;
    EXPECT_EQ(DrawPixel(), GREY);
    VQ_LIGHT_setProjectorScales(&shadow, 1, 2);
    EXPECT_EQ(DrawPixel(), DARK) << "where the map repeats";
    VQ_CONTEXT_removeLight(m_context, &shadow);
    VQ_DB_deleteTexture(shadow.map);
}

/// Bones may move a person anywhere in the light, and the viewer beside him turns his head.
TEST_F(ProjectorTest, WhoStandsInALightIsLitWholly)
{
    DrawPixel();
    // Depth becomes (z - 0.1) / z, which is 0 at z = 0.1 and nears 1 without a far end. The scales
    // of 1 open the view to 90 degrees.
    VQ_RS_setTransform(D3DTS_PROJECTION, {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 1}, {0, 0, -0.1f, 0}}});
    VQ_LIGHT light = makeProjector();
    light.nearDistance = 0.1f;
    light.farDistance = 9;
    VQ_LIGHT_setPerspectiveProjector(&light, 2.18f, 1);
    constexpr VEC3 LAMP = {-2.4f, 30.2f, 3.6f}, DIRECTION = {0.1f, -0.35f, -1};
    MTX_lookAlong(&light.link.world, LAMP, -DIRECTION);
    VQ_OBJECT object = {};
    VQ_PBATCH person = {};
    person.m_parentObject = &object;
    person.hasExtraStream = 2;
    const VQ_LIGHT* const lights[] = {&light};
    for (float angle = 0; angle < 6; angle += 0.05f) {
        MTX view;
        // The eye is about 1.8 from the lamp, moved by up to 1 in x and in y, which keeps it
        // within the light's range of 0.1 to 9. The different factors of angle let place and
        // direction vary out of step.
        const VEC3 eye = LAMP + DIRECTION * 1.7f + VEC3{std::sin(angle * 3), std::cos(angle * 7), 0};
        MTX_lookAlong(&view, eye, {std::sin(angle), std::cos(angle), std::sin(angle * 5) / 2});
        MTX_invertOrtho(&view, &view);
        VQ_RS_setTransform(D3DTS_VIEW, view);
        light.projectorFlags ^= VQ_LIGHT_BORDER;  // a map with an end, and one without
        const RECT reach = VQ_PROJECTOR_findReach(lights, person);
        EXPECT_THAT((std::array{reach.left, reach.top, reach.right, reach.bottom}),
                    testing::ElementsAre(0, 0, WIDTH, HEIGHT))
            << angle;
    }
}

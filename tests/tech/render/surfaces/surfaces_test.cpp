/*
 * Checks how surface sizes are worked out from the screen, and how a surface and the texture made
 * from it depend on each other.
 */
#include "tests/support/render_test.h"

#include "render/cameras/cameras.h"
#include "render/drawing/drawing.h"
#include "render/surfaces/surfaces.h"
#include "render/textures/textures.h"

namespace {

using SurfaceTest = RenderTest;

VQ_SURFACEDESC describe(int16_t width, int16_t height, uint32_t flags = 9)
{
    return {flags, 0, width, height, D3DFMT_A8R8G8B8, D3DFMT_D24S8};
}

}  // namespace

TEST_F(SurfaceTest, SizesThatFollowTheScreen)
{
    const D3DPRESENT_PARAMETERS before = g_device.parameters;
    // Negative sizes are fractions of the screen: -1 is all of it, -2 a half, -3 a quarter and -4
    // an eighth. With powers of two only, the result is rounded down, so 600 / 8 = 75 becomes 64.
    // Sizes given outright stay as they are, even 800, and so does 0.
    const struct { UINT screenWidth, screenHeight; bool powersOfTwo; int16_t width, height, gotWidth, gotHeight; } cases[] = {
        {640, 480, false, -2,  -2,  320, 240},
        {640, 480, true,  -2,  -2,  256, 128},
        {800, 600, true,  -1,  -1,  512, 512},
        {800, 600, true,  800, -4,  800, 64},
        {800, 600, false, 0,   -3,  0,   150},
    };
    for (const auto& row : cases) {
        g_device.parameters.BackBufferWidth = row.screenWidth;
        g_device.parameters.BackBufferHeight = row.screenHeight;
        g_device.powersOfTwoOnly = row.powersOfTwo;
        VQ_SURFACEDESC desc = describe(row.width, row.height);
        VQ_SURFACE_resolveSize(&desc);
        EXPECT_EQ(desc.width, row.gotWidth);
        EXPECT_EQ(desc.height, row.gotHeight);
    }
    g_device.powersOfTwoOnly = false;
    // The device outlives the test, so its parameters are put back.
    g_device.parameters = before;
}

TEST_F(SurfaceTest, WhatASurfaceHas)
{
    VQ_SURFACEDESC onlyDepth = describe(8, 8, VQ_SURFACEDESC_HAS_DEPTH), empty = describe(0, 0);
    VQ_SURFACE* surface = VQ_SURFACE_create(&onlyDepth);
    EXPECT_FALSE(surface->colour);
    EXPECT_TRUE(surface->depth);
    VQ_SURFACE_delete(surface);

    surface = VQ_SURFACE_create(&empty);
    EXPECT_EQ(D3DTEST_readSurface(surface->colour).size(), 4u);
    VQ_Texture* texture = VQ_TEXTURE_createFromSurface(surface, nullptr);
    expectAssert("Surface is already in use by another texture!");
    EXPECT_EQ(VQ_TEXTURE_createFromSurface(surface, nullptr), nullptr);
    expectAssert("Cannot delete surface that is still attached to a texture!");
    VQ_SURFACE_delete(surface);
    // The deletion is reported but carried out, and it detaches the surface. The texture can then
    // be deleted without touching it.
    EXPECT_EQ(texture->surface, nullptr);
    VQ_TEXTURE_delete(texture);
}

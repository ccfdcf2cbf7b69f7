/*
 * Checks the lights of the fixed functions by the colour of one pixel, inside a triangle that
 * covers the whole picture. The fixture switches lighting on and makes the material white, so that
 * the result shows the colours of the lights themselves. A test sets lights and states and then
 * draws with a normal of its choice. Lights and states stay on the device between draws, so each
 * check builds on the steps before it.
 */
#include "device_test.h"

// The order of the members must match the vertex format that Draw sets: position, normal, diffuse
// colour.
struct LIT_VERTEX {
    D3DVECTOR place, normal;
    D3DCOLOR colour;
};

class LightTest : public DeviceTest
{
protected:
    void SetUp() override
    {
        DeviceTest::SetUp();
        device->SetRenderState(D3DRS_LIGHTING, TRUE);
        // Otherwise the colours of the vertices would be used, and the black that Draw passes by
        // default would swallow the light.
        device->SetRenderState(D3DRS_DIFFUSEMATERIALSOURCE, D3DMCS_MATERIAL);
        device->SetRenderState(D3DRS_SPECULARMATERIALSOURCE, D3DMCS_MATERIAL);
        SetMaterial();
    }

    void SetMaterial(float power = 0)
    {
        const D3DCOLORVALUE white = {1, 1, 1, 1};
        const D3DMATERIAL9 material = {.Diffuse = white, .Ambient = white, .Specular = white, .Power = power};
        device->SetMaterial(&material);
    }

    void SetLight(DWORD index, const D3DLIGHT9& light)
    {
        device->SetLight(index, &light);
        device->LightEnable(index, TRUE);
    }

    /// The middle of a square in the plane z = 0.5 whose normals are given.
    D3DCOLOR Draw(const D3DVECTOR& normal, D3DCOLOR colour = BLACK)
    {
        const LIT_VERTEX corners[] = {
            {{-1, 3, 0.5f}, normal, colour}, {{3, -1, 0.5f}, normal, colour}, {{-1, -1, 0.5f}, normal, colour}};
        device->SetFVF(D3DFVF_XYZ | D3DFVF_NORMAL | D3DFVF_DIFFUSE);
        device->DrawPrimitiveUP(D3DPT_TRIANGLELIST, 1, corners, sizeof *corners);
        return ReadBackBuffer().at(8, 8);
    }
};

constexpr D3DVECTOR TO_CAMERA = {0, 0, -1};

TEST_F(LightTest, TheSumOfAllLights)
{
    const D3DLIGHT9 sun = {.Type = D3DLIGHT_DIRECTIONAL, .Diffuse = {0.5f, 0, 0, 1}, .Direction = {0, 0, 1}};
    const D3DLIGHT9 aslant = {.Type = D3DLIGHT_DIRECTIONAL, .Diffuse = {0, 1, 0, 1}, .Direction = {0.8f, 0, 0.6f}};
    device->SetRenderState(D3DRS_AMBIENT, 0xFF000040);
    EXPECT_TRUE(isNear(Draw(TO_CAMERA), 0xFF000040, 1)) << "ambient alone";
    SetLight(3, sun);
    SetLight(0, aslant);
    // Red is 0.5, or 0x80. The slanting light meets the normal with a cosine of 0.6, and 0.6 * 255
    // = 153 is 0x99. Blue is the ambient light.
    EXPECT_TRUE(isNear(Draw(TO_CAMERA), 0xFF809940, 1));
    EXPECT_TRUE(isNear(Draw({0, 0, 1}), 0xFF000040, 1)) << "turned away";
    device->SetRenderState(D3DRS_EMISSIVEMATERIALSOURCE, D3DMCS_COLOR1);
    // The vertex colour is added channel by channel: 0x80 + 0x10, 0x99 + 0x20 and 0x40 + 0x30.
    EXPECT_TRUE(isNear(Draw(TO_CAMERA, 0x00102030), 0xFF90B970, 1)) << "baked vertex colours are added";
    device->LightEnable(3, FALSE);
    EXPECT_TRUE(isNear(Draw(TO_CAMERA), 0xFF009940, 1));
}

/// The camera stands elsewhere, so that places must move into its space.
TEST_F(LightTest, PointLightsFadeAndShine)
{
    // The view moves everything by 1 along z and the projection scales z by 0.1, so the plane at
    // 0.5 gets the depth 0.15 and stays visible.
    const D3DMATRIX view = {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 1, 1}}};
    const D3DMATRIX projection = {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 0.1f, 0}, {0, 0, 0, 1}}};
    device->SetTransform(D3DTS_VIEW, &view);
    device->SetTransform(D3DTS_PROJECTION, &projection);
    D3DLIGHT9 lamp = {.Type = D3DLIGHT_POINT,
                      .Diffuse = {1, 0, 0, 1},
                      .Position = {0.06f, -0.06f, -1.5f},  // Before the pixel that is looked at, 2 away.
                      .Range = 100,
                      .Attenuation0 = 1,
                      .Attenuation1 = 0.5f,
                      .Attenuation2 = 0.5f};
    SetLight(0, lamp);
    // Light is computed at the corners, so these lie far enough apart to see the fall of the angle: compare with them.
    lamp.Attenuation1 = lamp.Attenuation2 = 0;
    // The device still has the lamp as it was set above, with the fading: at a distance of 2 the
    // divisor is 1 + 0.5 * 2 + 0.5 * 4 = 4. The changed values count from the next SetLight on.
    const D3DCOLOR faded = Draw(TO_CAMERA);
    SetLight(0, lamp);
    const D3DCOLOR full = Draw(TO_CAMERA);
    EXPECT_GT(faded & 0xFF0000, 0u);
    EXPECT_GT(full & 0xFF0000, 2 * (faded & 0xFF0000));
    lamp.Range = 1;
    SetLight(0, lamp);
    EXPECT_EQ(Draw(TO_CAMERA), BLACK) << "out of range";

    // This light has no diffuse part, so nothing is seen until the specular colour is switched on.
    const D3DLIGHT9 flash = {.Type = D3DLIGHT_DIRECTIONAL, .Specular = {0, 0, 1, 1}, .Direction = {0, 0, 1}};
    SetLight(0, flash);
    SetMaterial(4);
    EXPECT_EQ(Draw(TO_CAMERA), BLACK);
    device->SetRenderState(D3DRS_SPECULARENABLE, TRUE);
    EXPECT_GT(Draw(TO_CAMERA) & 0xFF, 0x20u);
}

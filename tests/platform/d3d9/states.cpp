// What each state does to the colour of a pixel.
#include "device_test.h"

#include <functional>

using STATES = std::vector<std::pair<D3DRENDERSTATETYPE, DWORD>>;

// Sets the states in the order given; a refused one is reported with its number and the rest are
// still set. Nothing is put back, so a state holds until the same test changes it, and some tests
// below count on that.
static void apply(IDirect3DDevice9* device, const STATES& states)
{
    for (const auto& [state, value] : states)
        EXPECT_EQ(device->SetRenderState(state, value), D3D_OK) << state;
}

TEST_F(DeviceTest, Blending)
{
    // Results follow the blend formula channel by channel, with bytes as fractions of 255 and sums
    // held between 0 and 255. ONE and ONE give red 0xC0 + 0x60 = 0x120, held at 0xFF. REVSUBTRACT
    // takes the source from the destination, so only green stays above zero: 0x80 - 0x40 = 0x40.
    // With SRCALPHA red is 192 * 128/255 + 96 * 127/255, about 144 or 0x90. As 0x80 is nearly a
    // half, swapping the two factors gives the same bytes within the tolerance.
    const struct { D3DBLENDOP operation; D3DBLEND source, destination; D3DCOLOR result; } cases[] = {
        // Draws 0x80C04020 over 0x40608010.
        {D3DBLENDOP_ADD, D3DBLEND_ONE, D3DBLEND_ZERO, 0x80C04020},
        {D3DBLENDOP_ADD, D3DBLEND_ONE, D3DBLEND_ONE, 0xC0FFC030},
        {D3DBLENDOP_REVSUBTRACT, D3DBLEND_ONE, D3DBLEND_ONE, 0x00004000},
        {D3DBLENDOP_ADD, D3DBLEND_SRCALPHA, D3DBLEND_INVSRCALPHA, 0x60906018},
        {D3DBLENDOP_ADD, D3DBLEND_INVSRCALPHA, D3DBLEND_SRCALPHA, 0x60906018},
        {D3DBLENDOP_ADD, D3DBLEND_DESTCOLOR, D3DBLEND_ZERO, 0x20482002},
        {D3DBLENDOP_ADD, D3DBLEND_DESTALPHA, D3DBLEND_ONE, 0x60909018},
        {D3DBLENDOP_ADD, D3DBLEND_SRCCOLOR, D3DBLEND_INVSRCCOLOR, 0x60A87012},
    };
    for (const auto& [operation, source, destination, result] : cases) {
        // Blending reads what the target holds, so the destination colour must be laid again after
        // the previous case has drawn over it.
        device->Clear(0, nullptr, D3DCLEAR_TARGET, 0x40608010, 1, 0);
        apply(device, {{D3DRS_ALPHABLENDENABLE, TRUE},
                       {D3DRS_BLENDOP, operation},
                       {D3DRS_SRCBLEND, source},
                       {D3DRS_DESTBLEND, destination}});
        EXPECT_TRUE(isNear(DrawColour(0x80C04020), result, 1)) << operation << source << destination;
    }
}

TEST_F(DeviceTest, TestsAndMasks)
{
    // The order matters, because each case names only the states it changes. The second keeps the
    // test and the reference 100 (0x64) of the first, so alpha 0x63 fails by one. The third turns
    // the test off for the rest; otherwise alpha 0x11 of the mask case would be rejected. Mask 9
    // is red (1) plus alpha (8), so green and blue keep the zeros of the cleared target.
    const struct { const char* what; STATES states; D3DCOLOR drawn, result; } cases[] = {
        {"alpha at the reference", {{D3DRS_ALPHATESTENABLE, TRUE}, {D3DRS_ALPHAREF, 100}}, 0x64FFFFFF, 0x64FFFFFF},
        {"alpha below it", {}, 0x63FFFFFF, BLACK},
        {"without the test all passes", {{D3DRS_ALPHATESTENABLE, FALSE}}, 0x01FFFFFF, 0x01FFFFFF},
        {"only red and alpha are written", {{D3DRS_COLORWRITEENABLE, 9}}, 0x11223344, 0x11220000},
        {"nothing is written", {{D3DRS_COLORWRITEENABLE, 0}}, WHITE, BLACK},
    };
    apply(device, {{D3DRS_ALPHAFUNC, D3DCMP_GREATEREQUAL}});
    for (const auto& [what, states, drawn, result] : cases) {
        device->Clear(0, nullptr, D3DCLEAR_TARGET, BLACK, 1, 0);  // Masks do not hold a clear back.
        apply(device, states);
        EXPECT_EQ(DrawColour(drawn), result) << what;
    }
}

TEST_F(DeviceTest, Depth)
{
    // The steps share one depth buffer, which holds 0.5 from the first draw on: green at 0.6
    // fails, green at 0.5 passes and stores the same value again.
    apply(device, {{D3DRS_ZENABLE, TRUE}});
    DrawSolid(-1, -1, 1, 1, RED, 0.5f);
    DrawSolid(-1, -1, 1, 1, GREEN, 0.6f);
    EXPECT_EQ(ReadBackBuffer().at(8, 8), RED) << "what lies behind is hidden";
    DrawSolid(-1, -1, 1, 1, GREEN, 0.5f);
    EXPECT_EQ(ReadBackBuffer().at(8, 8), GREEN) << "the same depth passes";
    // With writing off the test itself goes on. Blue at 0.2 passes but leaves 0.5 stored, so red
    // at 0.3 passes as well; had blue stored 0.2, red would be hidden.
    apply(device, {{D3DRS_ZWRITEENABLE, FALSE}});
    DrawSolid(-1, -1, 1, 1, BLUE, 0.2f);
    DrawSolid(-1, -1, 1, 1, RED, 0.3f);
    EXPECT_EQ(ReadBackBuffer().at(8, 8), RED) << "blue left no depth";
    DrawSolid(-1, -1, 1, 1, GREEN, 1.01f);
    // This depth would pass a comparison with the stored 0.5, so only clipping at the near plane
    // keeps the green away.
    DrawSolid(-1, -1, 1, 1, GREEN, -0.01f);
    EXPECT_EQ(ReadBackBuffer().at(8, 8), RED) << "nothing is drawn beyond the far and before the near plane";
    DrawRectangle(0, 0, SIDE, SIDE, BLUE, 0.4f);
    EXPECT_EQ(ReadBackBuffer().at(8, 8), BLUE) << "pixels bring their depth";

    // The getter hands out a counted reference. It keeps the surface alive while the device has
    // none bound, and is given back at the end of the test.
    IDirect3DSurface9* depth = nullptr;
    ASSERT_EQ(device->GetDepthStencilSurface(&depth), D3D_OK);
    device->SetDepthStencilSurface(nullptr);
    // Against the stored 0.5 a depth of 0.9 would fail, so green shows that no comparison takes
    // place.
    DrawSolid(-1, -1, 1, 1, GREEN, 0.9f);
    EXPECT_EQ(ReadBackBuffer().at(8, 8), GREEN) << "without a depth buffer there is no test";
    EXPECT_EQ(device->Clear(0, nullptr, D3DCLEAR_ZBUFFER, 0, 1, 0), D3DERR_INVALIDCALL);
    device->SetDepthStencilSurface(depth);
    // Red is hidden again, since the buffer came back with its 0.5: neither the draw nor the
    // refused clear in between changed it.
    DrawSolid(-1, -1, 1, 1, RED, 0.9f);
    EXPECT_EQ(ReadBackBuffer().at(8, 8), GREEN);
    depth->Release();
}

TEST_F(DeviceTest, CullingAndWireframe)
{
    // Top left, top right, bottom left: clockwise on the screen, covering the upper left half.
    // D3DCULL names the winding that is dropped, so CCW keeps this triangle and CW removes it.
    const SOLID_VERTEX clockwise[] = {{-1, 1, 0.5f, RED}, {1, 1, 0.5f, RED}, {-1, -1, 0.5f, RED}};
    const struct {
        D3DCULL mode;
        bool isSeen;
    } cases[] = {{D3DCULL_NONE, true}, {D3DCULL_CCW, true}, {D3DCULL_CW, false}};
    device->SetFVF(SOLID_FVF);
    for (const auto& [mode, isSeen] : cases) {
        device->Clear(0, nullptr, D3DCLEAR_TARGET, BLACK, 1, 0);
        apply(device, {{D3DRS_CULLMODE, mode}});
        device->DrawPrimitiveUP(D3DPT_TRIANGLELIST, 1, clockwise, sizeof *clockwise);
        EXPECT_EQ(ReadBackBuffer().at(4, 4), isSeen ? RED : BLACK) << mode;
    }
    device->Clear(0, nullptr, D3DCLEAR_TARGET, BLACK, 1, 0);
    // Culling has to be switched off first, because the last case left it dropping clockwise
    // triangles. In wireframe the inside at (4, 4) stays black, while (0, 8) lies on the left edge
    // and is drawn.
    apply(device, {{D3DRS_CULLMODE, D3DCULL_NONE}, {D3DRS_FILLMODE, D3DFILL_WIREFRAME}});
    device->DrawPrimitiveUP(D3DPT_TRIANGLELIST, 1, clockwise, sizeof *clockwise);
    EXPECT_EQ(ReadBackBuffer().at(4, 4), BLACK);
    EXPECT_EQ(ReadBackBuffer().at(0, 8), RED);
}

/// Fog from 10 to 20: by distance in a perspective, by depth otherwise.
TEST_F(DeviceTest, Fog)
{
    // Render states are DWORDs, so a float is handed over as its bit pattern; a plain conversion
    // would change the value the device reads.
    const auto bits = [](float value) { return std::bit_cast<DWORD>(value); };
    apply(device, {{D3DRS_FOGENABLE, TRUE},
                   {D3DRS_FOGTABLEMODE, D3DFOG_LINEAR},
                   {D3DRS_FOGCOLOR, BLUE},
                   {D3DRS_FOGSTART, bits(10)},
                   {D3DRS_FOGEND, bits(20)}});
    // With row vectors this gives w = z and a depth of (z - 1) / z, so w carries the distance. The
    // fog factor is (20 - distance) / 10, held between 0 and 1: at 12.5 it is 0.75, which leaves
    // red 0xBF and lets in blue 0x40. Alpha stays 0x80 throughout.
    const D3DMATRIX perspective = {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 1}, {0, 0, -1, 0}}};
    device->SetTransform(D3DTS_PROJECTION, &perspective);
    const struct {
        float distance;
        D3DCOLOR result;
    } cases[] = {{5, 0x80FF0000}, {12.5f, 0x80BF0040}, {30, 0x800000FF}};
    for (const auto& [distance, result] : cases) {
        // The corners reach 40 because x and y are divided by the distance: at 30 they still land
        // at 1.33, outside the picture, so the middle pixel is covered in every case.
        DrawSolid(-40, -40, 40, 40, 0x80FF0000, distance);
        EXPECT_TRUE(isNear(ReadBackBuffer().at(8, 8), result, 1)) << distance;
    }
    device->SetTransform(D3DTS_PROJECTION, &IDENTITY);
    // Under the identity w is the same everywhere and the depth itself counts: (1 - 0.25) / 1 =
    // 0.75, the same mixture as at distance 12.5.
    apply(device, {{D3DRS_FOGSTART, bits(0)}, {D3DRS_FOGEND, bits(1)}});
    DrawSolid(-1, -1, 1, 1, RED, 0.25f);
    EXPECT_TRUE(isNear(ReadBackBuffer().at(8, 8), 0xFFBF0040, 1));
    // The range is now zero wide, so the formula would divide by zero; full fog is expected for a
    // depth beyond it.
    apply(device, {{D3DRS_FOGEND, bits(0)}});
    DrawSolid(-1, -1, 1, 1, RED, 0.25f);
    EXPECT_EQ(ReadBackBuffer().at(8, 8), BLUE) << "start and end are the same";
}

// ---- Texture stages -------------------------------------------------------------------------------------------------

TEST_F(DeviceTest, StageOperations)
{
    constexpr D3DCOLOR TEXEL = 0x80C04020, VERTEX = 0x40608010;
    // The texel is the first argument, the vertex colour the second. SUBTRACT gives green 0x40 -
    // 0x80, held at 0. MULTIPLYADD adds the product of these two to the third argument: red 96 +
    // 192 * 96/255 = 168, or 0xA8. On stage 0 D3DTA_CURRENT means the vertex colour, as no stage
    // comes before it.
    const struct { D3DTEXTUREOP operation; D3DCOLOR result; } cases[] = {
        {D3DTOP_SELECTARG1, TEXEL},
        {D3DTOP_SELECTARG2, VERTEX},
        {D3DTOP_MODULATE, 0x20482002},
        {D3DTOP_MODULATE2X, 0x40904004},
        {D3DTOP_ADD, 0xC0FFC030},
        {D3DTOP_SUBTRACT, 0x40600010},
        {D3DTOP_BLENDTEXTUREALPHA, 0x60906018},
        {D3DTOP_MULTIPLYADD, 0x60A8A012},  // The vertex colour stands for the third argument, too.
    };
    IDirect3DTexture9* texture = MakeTexture(1, 1, {TEXEL});
    device->SetTexture(0, texture);
    for (const auto& [operation, result] : cases) {
        SetStage(0, operation, D3DTA_TEXTURE, D3DTA_DIFFUSE, D3DTA_CURRENT);
        EXPECT_TRUE(isNear(DrawColour(VERTEX), result, 1)) << operation;
    }
    EXPECT_EQ(device->SetTextureStageState(0, D3DTSS_COLOROP, 22), D3DERR_INVALIDCALL) << "bump mapping";
    texture->Release();
}

TEST_F(DeviceTest, StageArguments)
{
    IDirect3DTexture9* texture = MakeTexture(1, 1, {0x80402010});
    device->SetTexture(0, texture);
    device->SetTexture(1, texture);
    apply(device, {{D3DRS_TEXTUREFACTOR, 0x11223344}});
    // Each case changes the stages the previous one left, so the order must be kept. For the
    // result put aside, stage 0 writes the texel to TEMP and CURRENT remains the vertex colour:
    // red 0x40 + 0x50 = 0x90, alpha 0x80 + 0x80 held at 0xFF. The next case must first send the
    // result back to CURRENT.
    const struct { const char* what; std::function<void()> set; D3DCOLOR result; } cases[] = {
        {"the factor", [&] { SetStage(0, D3DTOP_SELECTARG1, D3DTA_TFACTOR, D3DTA_CURRENT); }, 0x11223344},
        {"alpha in every channel", [&] { SetStage(0, D3DTOP_SELECTARG1, D3DTA_TEXTURE | D3DTA_ALPHAREPLICATE, 0); },
         0x80808080},
        {"a second stage goes on with the first",
         [&] {
             SetStage(0, D3DTOP_SELECTARG1, D3DTA_TEXTURE, D3DTA_CURRENT);
             SetStage(1, D3DTOP_ADD, D3DTA_TEXTURE, D3DTA_CURRENT);
         },
         0xFF804020},
        {"a result put aside",
         [&] {
             device->SetTextureStageState(0, D3DTSS_RESULTARG, D3DTA_TEMP);
             SetStage(1, D3DTOP_ADD, D3DTA_TEMP, D3DTA_CURRENT);
         },
         0xFF90A0B0},
        {"alpha on its own",
         [&] {
             device->SetTextureStageState(0, D3DTSS_RESULTARG, D3DTA_CURRENT);
             SetStage(0, D3DTOP_SELECTARG1, D3DTA_TEXTURE, D3DTA_CURRENT);
             SetStage(1, D3DTOP_SELECTARG1, D3DTA_TFACTOR, D3DTA_CURRENT);
             // With its alpha operation disabled, stage 1 takes its colour from the factor but
             // passes on alpha 0x80 from stage 0. The last case leaves this stage set, so the
             // plain vertex colour there shows that stage 1 no longer runs.
             device->SetTextureStageState(1, D3DTSS_ALPHAOP, D3DTOP_DISABLE);
         },
         0x80223344},
        {"a disabled stage ends them all", [&] { device->SetTextureStageState(0, D3DTSS_COLOROP, D3DTOP_DISABLE); },
         0x805080A0},
    };
    for (const auto& [what, set, result] : cases) {
        set();
        EXPECT_TRUE(isNear(DrawColour(0x805080A0), result, 1)) << what;
    }
    texture->Release();
}

/// Text, plain rectangles and copies of the frame draw with "select texture" on every stage.
TEST_F(DeviceTest, StagesWithoutTexturePassTheColourOn)
{
    for (DWORD stage = 0; stage < 4; ++stage)
        SetStage(stage, D3DTOP_SELECTARG1, D3DTA_TEXTURE, D3DTA_CURRENT);
    EXPECT_EQ(DrawColour(0x12345678), 0x12345678u);
    IDirect3DTexture9* texture = MakeTexture(1, 1, {0x80402010});
    device->SetTexture(0, texture);
    EXPECT_EQ(DrawColour(0x12345678), 0x80402010u) << "stages 1 to 3 have none";
    device->SetTexture(0, nullptr);
    // This operation names no texture among its arguments but mixes by the texture's alpha, so
    // without one the colour 0x345678 passes through. Alpha selects the factor instead and gives
    // 0xFF.
    SetStage(1, D3DTOP_BLENDTEXTUREALPHA, D3DTA_TFACTOR, D3DTA_CURRENT);
    device->SetTextureStageState(1, D3DTSS_ALPHAOP, D3DTOP_SELECTARG1);
    EXPECT_EQ(DrawColour(0x12345678), 0xFF345678u) << "the colour needs the texture, the alpha does not";
    texture->Release();
}

TEST_F(DeviceTest, SpecularIsAddedBehindTheStages)
{
    // The fields must stand in the order the vertex format prescribes: position, diffuse,
    // specular.
    struct VERTEX {
        float x, y, z, rhw;
        D3DCOLOR diffuse, specular;
    };
    // Specular is added per channel: 0x40 + 0x10, 0x20 and 0x30 give 0x50, 0x60 and 0x70, while
    // alpha stays 0xFF.
    const VERTEX corners[] = {{0, 0, 1, 1, 0xFF404040, 0x00102030},
                              {40, 0, 1, 1, 0xFF404040, 0x00102030},
                              {0, 40, 1, 1, 0xFF404040, 0x00102030}};
    device->SetFVF(D3DFVF_XYZRHW | D3DFVF_DIFFUSE | D3DFVF_SPECULAR);
    for (const BOOL isOn : {FALSE, TRUE}) {
        apply(device, {{D3DRS_SPECULARENABLE, DWORD(isOn)}});
        device->DrawPrimitiveUP(D3DPT_TRIANGLELIST, 1, corners, sizeof *corners);
        EXPECT_EQ(ReadBackBuffer().at(8, 8), isOn ? 0xFF506070 : 0xFF404040);
    }
}

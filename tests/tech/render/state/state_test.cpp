/*
 * Compares the state that the renderer has on record, in vq.rs and g_draw, with the calls that a
 * recording device receives. Functions that begin with VQ_RS_ only note a request in the record,
 * while those with _D3D_VQ_RENDER_ go on to the device and leave out what it already has. After
 * requests the two can differ, and a reset brings them together again. Other tests read back the
 * pixels to check viewports and the drawn border.
 */
#include "tests/support/render_test.h"

#include "render/cameras/cameras.h"
#include "render/state/devicestate.h"
#include "render/surfaces/surfaces.h"
#include "render/textures/textures.h"

namespace {

// Starts each test from the default state with an empty list of calls.
class StateTest : public RenderTest
{
protected:
    StateTest()
    {
        // The reset comes before the recording, so that its own calls are not counted in a test.
        _D3D_VQ_RENDER_resetState();
        D3DTEST_startRecording(g_device.d3d);
    }

    /// The calls since the last time that it was asked.
    std::vector<D3D_CALL> TakeCalls()
    {
        // The list is copied before the recording starts over, since that begins a new one.
        std::vector<D3D_CALL> calls = D3DTEST_getCalls(g_device.d3d);
        D3DTEST_startRecording(g_device.d3d);
        return calls;
    }
};

D3D_CALL stageCall(uint32_t stage, uint32_t state, uintptr_t value)
{
    return {"SetTextureStageState", stage, state, value};
}

D3D_CALL stateCall(uint32_t state, uintptr_t value)
{
    // Render states belong to no stage, so the stage is 0 in the record of the call.
    return {"SetRenderState", 0, state, value};
}

}  // namespace

TEST_F(StateTest, WhatTheDeviceHasIsNotSetAgain)
{
    VQ_RS_reset();
    VQ_RS_setBlendMode(VQ_BLEND_ALPHA);
    VQ_RS_setTexAddressU(1, VQ_ADDRESS_MIRROR);
    VQ_RS_setCullMode(VQ_CULL_CW);
    // A copy is needed, because the reset below overwrites vq.rs.
    const VQ_RENDER_STATE wanted = vq.rs;
    EXPECT_TRUE(TakeCalls().empty()) << "requests do not reach the device";

    _D3D_VQ_RENDER_resetState();
    // Drops the calls of the reset, so that the next list holds only what applying the state
    // sends.
    TakeCalls();
    _D3D_VQ_RENDER_applyState(&wanted);
    const std::vector<D3D_CALL> calls = TakeCalls();
    EXPECT_THAT(calls, testing::Contains(stateCall(D3DRS_SRCBLEND, D3DBLEND_SRCALPHA)));
    EXPECT_THAT(calls, testing::Contains(stateCall(D3DRS_CULLMODE, D3DCULL_CW)));
    EXPECT_THAT(calls, testing::Contains(D3D_CALL{"SetSamplerState", 1, D3DSAMP_ADDRESSU, D3DTADDRESS_MIRROR}));
    _D3D_VQ_RENDER_applyState(&wanted);
    EXPECT_LE(TakeCalls().size(), 2u) << "fog and specular light alone are always set";
}

/// What is made next may get the address of what was deleted.
TEST_F(StateTest, WhatIsDeletedIsNoLongerBound)
{
    VQ_Texture* const texture = VQ_TEXTURE_createTarget({.width = 8, .height = 8, .colourFormat = D3DFMT_A8R8G8B8}, "");
    // The one texture is bound in two ways, at a stage and through its surface as the target.
    // Deleting it has to clear both entries, or a later texture at the same address would seem to
    // be bound already.
    _D3D_VQ_RENDER_setTexture(1, texture);
    _D3D_VQ_RENDER_setRenderTarget(texture->surface);
    VQ_TEXTURE_deleteTarget(texture);
    EXPECT_EQ(vq.rs.tex[1].texture, nullptr);
    EXPECT_EQ(vq.rs.renderTarget, nullptr);
}

/// After any requests, a reset makes record and device agree again.
TEST_F(StateTest, ResettingReachesTheDeviceWhateverWasRequested)
{
    _D3D_VQ_RENDER_setBlendMode(VQ_BLEND_ADD);
    _D3D_VQ_RENDER_setColourWriteRed(false);
    _D3D_VQ_RENDER_wireframeOn();
    VQ_RS_reset();
    EXPECT_FALSE(vq.rs.flags & VQ_RS_WRITE_RED) << "requests leave the colour writes alone";
    TakeCalls();
    _D3D_VQ_RENDER_resetState();
    const std::vector<D3D_CALL> calls = TakeCalls();
    // Requests change the record without the device. A reset that skipped whatever the record
    // already shows could leave the device blending.
    EXPECT_THAT(calls, testing::Contains(stateCall(D3DRS_ALPHABLENDENABLE, FALSE)));
    EXPECT_THAT(calls, testing::Contains(stateCall(D3DRS_COLORWRITEENABLE, 0xF)));
    EXPECT_EQ(std::ranges::count(calls, uint32_t{D3DRS_FILLMODE}, &D3D_CALL::state), 0) << "wireframe outlives it";
    EXPECT_EQ(g_draw.streamsInUse, VQ_RS_NUM_STREAMS);
    // By default a stage reads the channel of its own number.
    EXPECT_EQ(vq.rs.tex[2].uvChannel, 2);
    // The reset leaves wireframe on, so it has to be switched off here.
    _D3D_VQ_RENDER_wireframeOff();
}

TEST_F(StateTest, FogFollowsTheCameraAtEveryBlendMode)
{
    VQ_Camera camera = {};
    camera.mode = VQ_CAMERA_FOG;
    // 0.5 * 255 = 127.5 is cut to 127, which is the 7F in the expected colour.
    VQ_CAMERA_setFogColour(&camera, 0.5f, 0, 1, 1);
    g_draw.camera = &camera;
    _D3D_VQ_RENDER_setFog(true);
    // Fog must leave the picture behind unchanged where a surface fades out: black adds nothing,
    // and white multiplies by one. Alpha stands twice, so that one case repeats the mode before it
    // and sends 6 calls, four fewer than a change of mode.
    const struct { uint32_t mode, colour; } cases[] = {
        {VQ_BLEND_ALPHA, 0xFF7F00FF}, {VQ_BLEND_ALPHA, 0xFF7F00FF}, {VQ_BLEND_ADD, BLACK}, {VQ_BLEND_MULTIPLY, WHITE}};
    uint32_t before = VQ_BLEND_OFF;
    for (const auto& [mode, colour] : cases) {
        _D3D_VQ_RENDER_setBlendMode(mode);
        const std::vector<D3D_CALL> calls = TakeCalls();
        EXPECT_EQ(calls.size(), mode == before ? 6u : 10u) << "for the same mode fog alone";
        EXPECT_THAT(calls, testing::Contains(stateCall(D3DRS_FOGCOLOR, colour)));
        before = mode;
    }
    // The camera is a local variable and must not stay in g_draw. Without a camera the next change
    // of blend mode also turns the fog off.
    g_draw.camera = nullptr;
    _D3D_VQ_RENDER_setBlendMode(VQ_BLEND_OFF);
    EXPECT_THAT(TakeCalls(), testing::Contains(stateCall(D3DRS_FOGENABLE, FALSE)));
}

TEST_F(StateTest, TextureCoordinatesAreReadOrGenerated)
{
    _D3D_VQ_RENDER_setTexUVGen(1, VQ_RS_TEX_UVGEN_SPHERE_MAP, nullptr);
    EXPECT_THAT(TakeCalls(), testing::Contains(stageCall(1, D3DTSS_TEXCOORDINDEX, D3DTSS_TCI_CAMERASPACENORMAL)));
    // Channel and generator share one device state, D3DTSS_TEXCOORDINDEX. Sending the 3 now would
    // end the generation, so it is kept in the record and sent once the generator is off.
    _D3D_VQ_RENDER_setTexUVChannel(1, 3);
    EXPECT_TRUE(TakeCalls().empty()) << "the channel waits while coordinates are generated";
    _D3D_VQ_RENDER_setTexUVGen(1, VQ_RS_TEX_UVGEN_REFLECTION, nullptr);
    EXPECT_EQ(vq.rs.tex[1].transformFlags, D3DTTFF_COUNT2) << "as it was";
    _D3D_VQ_RENDER_setTexUVGen(1, VQ_RS_TEX_UVGEN_NONE, nullptr);
    EXPECT_THAT(TakeCalls(), testing::Contains(stageCall(1, D3DTSS_TEXCOORDINDEX, 3)));

    expectAssert("Unrecognized uvgen mode");
    _D3D_VQ_RENDER_setTexUVGen(1, 5, nullptr);
    expectAssert("Encountered NULL texture while using the VQ_RS_TEX_UVGEN_SCREEN_POSITION tcGen mode!");
    _D3D_VQ_RENDER_setTexUVGen(2, VQ_RS_TEX_UVGEN_SCREEN_POSITION, nullptr);
    // The list was last emptied before the two wrong requests, so neither of them has reached the
    // device.
    EXPECT_TRUE(TakeCalls().empty());
}

TEST_F(StateTest, WrongNumbersAreReportedAndDoNothing)
{
    // The lambdas capture nothing and so turn into plain function pointers. Stages and channels
    // end at 3, which other tests here use, and 4 is the first number refused.
    const struct { const char* message; void (*call)(); } cases[] = {
        {"Invalid tex stage ID", [] { VQ_RS_setTexBlend(4, 1); }},
        {"Invalid uvChannel ID", [] { VQ_RS_setTexUVChannel(1, 4); }},
        {"NULL view matrix!", [] { VQ_RS_setViewMatrix(nullptr); }},
        {"Invalid tex stage ID", [] { _D3D_VQ_RENDER_setColourOp(4, D3DTOP_ADD); }},
        {"Unrecognized culling mode!", [] { _D3D_VQ_RENDER_setCullMode(3); }},
        {"Unrecognised tex blend mode", [] { _D3D_VQ_RENDER_setTexBlend(0, 17); }},
        {"Unrecognised uv address mdoe", [] { _D3D_VQ_RENDER_setTexAddressV(0, 4); }},
        {"Trying to set swappable/special texture directly!",
         [] { _D3D_VQ_RENDER_setTexture(0, reinterpret_cast<VQ_Texture*>(5)); }},
        {"Stream ID out of range!", [] { _D3D_VQ_RENDER_setStreamSource(8, nullptr, 4); }},
    };
    for (const auto& [message, call] : cases) {
        expectAssert(message);
        call();
    }
    EXPECT_TRUE(TakeCalls().empty());
}

TEST_F(StateTest, ViewportsAreCutToTheirTarget)
{
    // The last four numbers are the first and last column and row, both included, on a target of
    // 64 x 48. In the first case x runs from 0.25 * 64 = 16 over 32 columns to 47. In the second
    // it would run from -16 to 15, and the cut leaves 0 to 15.
    const struct { float x, y, width, height; std::vector<int> filled; } cases[] = {
        {0.25f, 0.5f, 0.5f, 0.25f, {16, 24, 47, 35}},
        {-0.25f, -0.5f, 0.5f, 1, {0, 0, 15, 23}},
        {0.75f, 0.75f, 1, 1, {48, 36, 63, 47}},
    };
    VQ_Viewport viewport;
    for (const auto& [x, y, width, height, filled] : cases) {
        VQ_VIEWPORT_init(&viewport, VQ_VIEWPORT_TYPE_FULL, x, y, width, height);
        // Without a camera the whole target is set, so the black reaches every pixel before the
        // viewport limits the white.
        VQ_RENDER_beginCamera(nullptr);
        VQ_RENDER_clear(0, 0, 0, 1, 1, 0);
        EXPECT_TRUE(_D3D_VQ_RENDER_setTarget(nullptr, &viewport, nullptr));
        VQ_RENDER_clear(1, 1, 1, 1, 1, 0);
        const std::vector<uint32_t> pixels = ReadFrame();
        for (int i = 0; i < WIDTH * HEIGHT; ++i) {
            const int column = i % WIDTH, row = i / WIDTH;
            const bool isInside = column >= filled[0] && row >= filled[1] && column <= filled[2] && row <= filled[3];
            ASSERT_EQ(pixels[i], isInside ? WHITE : BLACK) << column << ", " << row;
        }
    }
    const MTX earlier = {};
    // At x = 1 the viewport begins where the target ends, and at x = -1 it ends where the target
    // begins.
    for (const float x : {1.0f, -1.0f}) {
        VQ_VIEWPORT_init(&viewport, VQ_VIEWPORT_TYPE_FULL, x, 0, 1, 1);
        VQ_Camera camera = {};
        // Sets a projection other than the identity, so that one left over from before would be
        // noticed below.
        _D3D_VQ_RENDER_setProjectionMatrix(&earlier);
        EXPECT_FALSE(_D3D_VQ_RENDER_setTarget(nullptr, &viewport, &camera)) << "nothing to be seen";
        EXPECT_EQ(camera.flags, VQ_CAMERA_EMPTY);
        EXPECT_EQ(g_draw.projection, &VQ_IDENTITY) << "as for the whole target";
    }
}

/// Without border addressing, a frame of one pixel keeps the colour at a map's edge from running on.
TEST_F(StateTest, ABorderIsDrawnWhereTheDeviceHasNone)
{
    VQ_RENDER_clear(1, 1, 1, 1, 1, 1);
    _D3D_VQ_RENDER_drawBorderSquare(16);
    EXPECT_EQ(std::ranges::count(ReadFrame(), BLACK), 0);
    g_device.hasBorderAddressing = false;
    _D3D_VQ_RENDER_drawBorderSquare(16);
    const std::vector<uint32_t> pixels = ReadFrame();
    // A square of 16 has 16 + 16 + 14 + 14 = 60 pixels at its edge, with the corners counted once.
    EXPECT_EQ(std::ranges::count(pixels, BLACK), 4 * 15);
    EXPECT_EQ(pixels[15 * WIDTH + 15], BLACK);
    TakeCalls();
    _D3D_VQ_RENDER_setTexAddressU(3, VQ_ADDRESS_BORDER);
    // Where borders are missing, clamping takes their place. It repeats the outermost texels,
    // which the drawn frame has made black.
    EXPECT_EQ(TakeCalls(), (std::vector{D3D_CALL{"SetSamplerState", 3, D3DSAMP_ADDRESSU, D3DTADDRESS_CLAMP}}));
}

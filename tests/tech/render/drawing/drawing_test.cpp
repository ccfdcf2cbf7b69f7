/*
 * Draws textures and screen-filling squares through the renderer and compares the pixels read back
 * with the colours put in. The fixture opens a frame and clears it to black before a test body
 * starts. Tests with a picture keep its texels in m_texels, which then doubles as the expected
 * frame. Tests of materials bind a square to a sample material first, as binding decides which
 * passes fit, and then set up and draw its passes. The last test draws nothing and checks the
 * edges measured for glyphs.
 */
#include "tests/support/render_test.h"
#include "tests/support/sample_batch.h"
#include "tests/tech/render/shaders/shaders_test.h"

#include "render/cameras/cameras.h"
#include "render/modifiers/modifiers.h"
#include "render/state/devicestate.h"
#include "render/surfaces/surfaces.h"

namespace {

class DrawingTest : public RenderTest
{
protected:
    // Tests that expect a refused pass to draw nothing rely on the black left here.
    DrawingTest()
    {
        VQ_RENDER_beginFrame();
        _D3D_VQ_RENDER_resetState();
        VQ_RENDER_clear(0, 0, 0, 1, 1, 1);
    }

    /// Fills the target with a texture, texel by texel.
    static void DrawTexture(VQ_Texture* texture)
    {
        // Direct3D 9 puts pixel centres on whole coordinates, so the quad is moved half a pixel up
        // and left. Pixel 0 then samples u = 0.5 / WIDTH, the centre of texel 0. Without the shift
        // the samples would fall on the edges between texels and the exact comparisons could fail.
        constexpr float RIGHT = WIDTH - 0.5f, BOTTOM = HEIGHT - 0.5f;
        constexpr float QUAD[][6] = {{-0.5f, -0.5f, 1, 1, 0, 0},
                                     {RIGHT, -0.5f, 1, 1, 1, 0},
                                     {-0.5f, BOTTOM, 1, 1, 0, 1},
                                     {RIGHT, BOTTOM, 1, 1, 1, 1}};
        // The reset comes before the other calls, so that it cannot undo the texture, blend and
        // vertex format they set.
        _D3D_VQ_RENDER_resetState();
        _D3D_VQ_RENDER_setTexture(0, texture);
        _D3D_VQ_RENDER_setTexBlend(0, VQ_TEX_BLEND_REPLACE);
        // The format must match the six floats of a corner: x, y, z, rhw, u, v. Such vertices are
        // already in screen space, so no world, view or projection matrix moves them.
        _D3D_VQ_RENDER_setFVF(D3DFVF_XYZRHW | D3DFVF_TEX1);
        g_device.d3d->DrawPrimitiveUP(D3DPT_TRIANGLESTRIP, 2, QUAD, sizeof QUAD[0]);
    }

    /// A texture of the screen's size, with another colour in every texel.
    VQ_Texture* MakePicture()
    {
        // The factor is odd, so the low 24 bits repeat only after 2^24 texels. Texel 0 becomes
        // 0x001357 and texel 1 0x378D48, each with the alpha of BLACK on top. Texels are appended,
        // so a second call in one test would leave m_texels longer than the frame.
        for (uint32_t i = 0; i < WIDTH * HEIGHT; ++i)
            m_texels.push_back(BLACK | (i * 0x3779F1u + 0x1357u));
        return LoadTexture(FONT, WIDTH, HEIGHT, m_texels);
    }

    static constexpr char FONT[] = "arial";  ///< Other textures lose colours when they are loaded.
    std::vector<uint32_t> m_texels;
};

/// A square that fills the screen at a depth.
VQ_PBATCH makeSquare(float depth, D3DCOLOR colour)
{
    // The corners are top left, top right, bottom left, bottom right, with v growing downwards.
    // Both triangles, 0 1 2 and 2 1 3, run clockwise; turning only one of them round would let
    // culling remove half of the square.
    return makeSampleBatch({.vertices = {{{-1, 1, depth}, colour, 0, 0},
                                         {{1, 1, depth}, colour, 1, 0},
                                         {{-1, -1, depth}, colour, 0, 1},
                                         {{1, -1, depth}, colour, 1, 1}},
                            .indices = {0, 1, 2, 2, 1, 3}});
}

}  // namespace

TEST_F(DrawingTest, TheScreenShowsWhatWasDrawn)
{
    VQ_Texture* picture = MakePicture();
    DrawTexture(picture);
    // Wireframe stays on during the present, so the window must come out filled whatever fill mode
    // the caller has left.
    _D3D_VQ_RENDER_wireframeOn();
    VQ_RENDER_present();
    _D3D_VQ_RENDER_wireframeOff();
    std::vector<uint32_t> shown = D3DTEST_readWindow(g_device.d3d, WIDTH, HEIGHT);
    for (uint32_t& pixel : shown)
        pixel |= BLACK;  // A window has no alpha.
    EXPECT_EQ(shown, m_texels);

    // The frame before stays in the front buffer.
    VQ_RENDER_beginFrame();
    VQ_RENDER_beginCamera(nullptr);
    // The clear removes the picture from the target, so a match below can only come from the front
    // buffer.
    VQ_RENDER_clear(0, 0, 0, 1, 1, 1);
    DrawTexture(g_frame.frontBuffer);
    EXPECT_EQ(ReadFrame(), m_texels);
    VQ_DB_deleteTexture(picture);
}

TEST_F(DrawingTest, AGrabbedFrameDrawnBackIsTheSameFrame)
{
    VQ_SURFACEDESC desc = {
        VQ_SURFACEDESC_HAS_COLOR | VQ_SURFACEDESC_IS_RENDER_TARGET, 0, -1, -1, D3DFMT_A8R8G8B8, D3DFMT_D24S8};
    VQ_SURFACE* surface = VQ_SURFACE_create(&desc);
    VQ_Texture *grabbed = VQ_TEXTURE_createFromSurface(surface, "grabbed"), *picture = MakePicture();
    VQ_Viewport whole;
    VQ_VIEWPORT_init(&whole, VQ_VIEWPORT_TYPE_FULL, 0, 0, 1, 1);
    // No viewport and one that spans 0 to 1 both ways must grab the same thing, the whole screen.
    for (const VQ_Viewport* viewport : std::initializer_list<const VQ_Viewport*>{nullptr, &whole}) {
        DrawTexture(picture);
        VQ_SURFACE_grabFrame(surface, viewport);
        VQ_RENDER_beginCamera(nullptr);
        // Without this clear the comparison would pass even if the grabbed texture drew nothing.
        VQ_RENDER_clear(0, 0, 0, 1, 1, 1);
        DrawTexture(grabbed);
        EXPECT_EQ(ReadFrame(), m_texels);
    }
    // The texture was made from the surface, so it goes first.
    VQ_TEXTURE_delete(grabbed);
    VQ_SURFACE_delete(surface);
    VQ_DB_deleteTexture(picture);
}

TEST_F(DrawingTest, WithoutACopyPassTheFrontBufferBlinks)
{
    g_device.copyPass = false;
    // Frames 3 and 4 lie on either side of a colour change, and frame 8 has the first colour
    // again. The counter is set before the frame begins, so that the whole frame sees the new
    // number.
    for (const auto& [frame, colour] : {std::pair{3u, 0xFF7F7FFFu}, {4u, 0xFFFFFF7Fu}, {8u, 0xFF7F7FFFu}}) {
        vq.frameCounter = frame;
        VQ_RENDER_beginFrame();
        DrawTexture(g_frame.frontBuffer);
        EXPECT_EQ(ReadFrame()[0], colour) << frame;
        VQ_RENDER_present();
    }
}

/// The second pass lies on the first, so it must not hide what is drawn later just before it.
TEST_F(DrawingTest, OnlyTheFirstPassWritesDepths)
{
    // A smaller depth is nearer. The three colours tell which square was the last to pass the
    // depth test.
    VQ_PBATCH behind = makeSquare(0.5f, RED), between = makeSquare(0.4f, GREEN), before = makeSquare(0.3f, BLUE);
    SAMPLE_MATERIAL material(2);
    for (VQ_PBATCH* batch : {&behind, &between, &before})
        material.Bind(batch);
    const auto draw = [&](VQ_PBATCH* batch, uint32_t pass) {
        VQ_RENDER_setupMaterialPass(&material.material, pass);
        VQ_RENDER_drawPBatchPass(batch, pass);
        return ReadFrame()[0];
    };
    EXPECT_EQ(draw(&between, 0), GREEN);
    EXPECT_EQ(draw(&behind, 1), GREEN) << "every pass is tested";
    EXPECT_EQ(draw(&before, 1), BLUE);
    // The stored depth is still 0.4 from the first draw, and an equal depth passes. Had the blue
    // square stored its 0.3, the green one at 0.4 would fail here and the pixel would stay blue.
    EXPECT_EQ(draw(&between, 0), GREEN) << "the pass before it left no depth";
    // The material has passes 0 and 1. The lambda hands pass 2 to both the setup and the draw, and
    // two asserts are expected.
    expectAssert("vq.render.curPass >= material->render.n_passes", 2);
    draw(&before, 2);
    for (VQ_PBATCH* batch : {&behind, &between, &before})
        VQ_PBATCH_releaseBuffers(batch);
}

TEST_F(DrawingTest, MaterialsTakeTexturesOfTheDrawnModel)
{
    VQ_Texture* texture = VQ_DB_getTexture("$(VQ)/default");
    const VQ_MODEL model = {.localTextureCount = 2, .m_localTextures = {{0, vq.whiteTexture}, {0, texture}}};
    VQ_PBATCH batch = makeSquare(0.5f, WHITE);
    SAMPLE_MATERIAL material;
    material.passes[0].flags = VQ_RPASS_UNLIT;
    material.Bind(&batch);
    // The model has slots 0 and 1. Slot 2 is the first one past its count, 1 << 28 is far past it,
    // and the last case has no model at all; these three must fall back to white.
    const struct { const VQ_MODEL* model; uintptr_t slot; D3DCOLOR colour; } cases[] = {
        {&model, 1, RED}, {&model, 0, WHITE}, {&model, 2, WHITE}, {&model, 1u << 28, WHITE}, {nullptr, 1, WHITE}};
    for (const auto& [drawnModel, slot, colour] : cases) {
        // The field holds either a texture's address, as in TexturesLieOnTheScreen, or a slot
        // number shifted up by two bits with the lowest bit set. Slot 1 becomes 5 and slot 2
        // becomes 9, values that no address aligned to four bytes can have.
        material.passes[0].stages[0].texture = slot * 4 + 1;
        _D3D_VQ_RENDER_setTextureSwapTable(drawnModel);
        VQ_RENDER_setupMaterialPass(&material.material, 0);
        VQ_RENDER_drawPBatch(&batch, 0);
        EXPECT_EQ(ReadFrame()[0], colour) << slot;
    }
    // The model is a local of this test, so the renderer must not keep pointing to it.
    _D3D_VQ_RENDER_setTextureSwapTable(nullptr);
    VQ_PBATCH_releaseBuffers(&batch);
    VQ_DB_deleteTexture(texture);
}

TEST_F(DrawingTest, SomeUnlitMaterialsBringAPixelShader)
{
    // The shader ignores textures and vertex colours and returns opaque green, so a green pixel
    // proves that it ran.
    writeFile("projrcvr/projrcvr2_receive0_alpha_pc.pso", assemble("ps_1_1\ndef c0, 0, 1, 0, 1\nmov r0, c0"));
    VQ_DB_setPixelShaderPath("$(VQ)");
    VQ_PBATCH batch = makeSquare(0.5f, RED);
    SAMPLE_MATERIAL material;
    material.Bind(&batch);
    material.passes[0].flags = VQ_RPASS_UNLIT;
    material.passes[0].stageCount = 2;
    // The case in the middle shows that the shader is taken off again for a material without one:
    // the square's own red returns. The last case shows that it can be put back.
    for (const auto& [selector, colour] : {std::pair{4, GREEN}, {VQ_TEX_BLEND_OFF, RED}, {4, GREEN}}) {
        material.passes[0].stages[1].blend = selector;
        VQ_RENDER_setupMaterialPass(&material.material, 0);
        VQ_RENDER_drawPBatch(&batch, 0);
        EXPECT_EQ(ReadFrame()[0], colour) << selector;
    }
    VQ_PBATCH_releaseBuffers(&batch);
}

/// Seen through a camera, each pixel of the square shows the texel of its place on the screen.
TEST_F(DrawingTest, TexturesLieOnTheScreen)
{
    VQ_Texture* picture = MakePicture();
    VQ_Camera* camera = VQ_CAMERA_init(vqResources.cameras.New<VQ_Camera>(), 1, 0, 1, 100, false);
    VQ_PBATCH batch = makeSquare(0, WHITE);
    SAMPLE_MATERIAL material;
    material.passes[0].stages[0].texture = reinterpret_cast<uintptr_t>(picture);
    material.passes[0].stages[0].uvGen = VQ_RS_TEX_UVGEN_SCREEN_POSITION;
    material.Bind(&batch);
    // The square reaches from -90 to 90 at distance 10, far past the edges of the screen. Its own
    // texture coordinates would show only a small part of the picture, so a full match needs
    // coordinates made from the screen position.
    constexpr MTX PLACE = {{{90, 0, 0, 0}, {0, 90, 0, 0}, {0, 0, 1, 0}, {0, 0, 10, 1}}};
    ASSERT_TRUE(VQ_RENDER_beginCamera(camera));
    _D3D_VQ_RENDER_setWorldMatrix(&PLACE);
    VQ_RENDER_setupMaterialPass(&material.material, 0);
    VQ_RENDER_drawPBatchPass(&batch, 0);
    EXPECT_EQ(ReadFrame(), m_texels);

    // An offset moves the bound projection alone.
    const auto getDepthScale = [] {
        D3DMATRIX projection;
        g_device.d3d->GetTransform(D3DTS_PROJECTION, &projection);
        return projection.m[2][2];
    };
    VQ_RENDER_setProjectionDepthOffset(2);
    // With the near plane at 1, a far plane at 100 gives 100 / 99 and one at 110 gives 110 / 109.
    // The two differ by about 0.0009, well above the tolerance.
    EXPECT_NEAR(getDepthScale(), 110.0f / 109, 1e-5f);
    EXPECT_FLOAT_EQ(VQ_CAMERA_getProjectionMatrix(camera)->m[2][2], 100.0f / 99);
    VQ_PBATCH_releaseBuffers(&batch);
    VQ_CAMERA_destroy(camera);
    vqResources.cameras.freeResource(camera);
    VQ_DB_deleteTexture(picture);
}

TEST_F(DrawingTest, PassesThatDoNotFitTheirBatchAreNotDrawn)
{
    constexpr uint32_t MISSING = 1;
    VQ_PBATCH batch = makeSquare(0.5f, RED);
    SAMPLE_MATERIAL material(2);
    // The name has to be there before Bind, which writes it to the log.
    std::snprintf(material.material.name, sizeof material.material.name, "brick");
    // Pass 0 asks for a stream that the square does not have, while pass 1 keeps its defaults.
    // Only pass 0 may be dropped.
    material.passes[0].streamNumbers = &MISSING;
    material.Bind(&batch);
    EXPECT_THAT(log(), testing::HasSubstr("'brick'"));
    VQ_RENDER_drawPBatch(&batch, 0);
    EXPECT_EQ(ReadFrame()[0], BLACK);
    VQ_RENDER_drawPBatch(&batch, 1);
    EXPECT_EQ(ReadFrame()[0], RED);

    // A vertex has no room for four weights and bones. The modifier is not even asked.
    batch.hasExtraStream = 4;
    batch.containers[1] = VQ_MODIFIER_find(VQ_MOD_SKIN);
    material.Bind(&batch);
    // One bit for each pass: 3 is binary 11, so both are refused now.
    EXPECT_EQ(batch.badPasses, 3u);
    // Recording starts after Bind, so the empty list speaks for the draw call alone.
    D3DTEST_startRecording(g_device.d3d);
    VQ_RENDER_drawPBatchPass(&batch, 1);
    EXPECT_TRUE(D3DTEST_getCalls(g_device.d3d).empty());
    VQ_PBATCH_releaseBuffers(&batch);
}

/// Cells of 4 x 4 texels, of which the last row and column divide the glyphs.
TEST_F(DrawingTest, GlyphsAreMeasured)
{
    constexpr uint32_t SIDE = 40;
    std::vector<uint32_t> texels(SIDE * SIDE);
    // An alpha of 1 out of 255 is the faintest there is, and it must still count as part of a
    // glyph.
    const auto setAlpha = [&](uint32_t x, uint32_t y) { texels[y * SIDE + x] = 0x01000000; };
    setAlpha(2, 1);  // the first cell: x 1 to 3
    setAlpha(3, 3);
    setAlpha(4, 28);  // the last line of the last row of glyphs
    VQ_GLYPH_GRID glyphs = {.texture = LoadTexture(FONT, SIDE, SIDE, texels), .perRow = 10, .perColumn = 10};
    VQ_RENDER_measureGlyphs(&glyphs);
    // Edges are in texels here; the grid stores them as fractions of the texture's width, hence
    // the factor SIDE below. Glyph 1 has no texel set, and its left edge, 6, ends up beyond its
    // right edge, 5.
    const struct { int glyph; float left, right; } cases[] = {{0, 1, 4}, {1, 6, 5}, {91, 3, 5}};
    for (const auto& [glyph, left, right] : cases) {
        EXPECT_FLOAT_EQ(glyphs.left[glyph] * SIDE, left) << glyph;
        EXPECT_FLOAT_EQ(glyphs.right[glyph] * SIDE, right) << glyph;
    }

    // Cells outside the texture count as full.
    glyphs.perRow = 4;
    VQ_RENDER_measureGlyphs(&glyphs);
    EXPECT_FLOAT_EQ(glyphs.left[93] * SIDE, 3);
    EXPECT_FLOAT_EQ(glyphs.right[93] * SIDE, 7);

    // The texture may be too small for any.
    glyphs.perRow = glyphs.perColumn = SIDE;
    // Forty cells on forty texels leave one texel for each, and the dividing line takes that one.
    VQ_RENDER_measureGlyphs(&glyphs);
    EXPECT_EQ(glyphs.right[0], 0);
    VQ_DB_deleteTexture(glyphs.texture);

    // So do those of a texture that cannot be read: the default one, when there is no font.
    glyphs = {.texture = LoadTexture("blocks", SIDE, SIDE, texels), .perRow = 10, .perColumn = 10};
    VQ_RENDER_measureGlyphs(&glyphs);
    EXPECT_FLOAT_EQ(glyphs.left[0] * SIDE, 0);
    // Assigning the grid anew zeroed its edges, so the 4 must come from this measurement.
    EXPECT_FLOAT_EQ(glyphs.right[0] * SIDE, 4);
    VQ_DB_deleteTexture(glyphs.texture);
}

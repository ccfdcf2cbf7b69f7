/*
 * Renders an interface context and checks what ends up on top of what. The fixture ties a context
 * to an orthographic camera, and tests hang models, immediate batches, a frame grab or movie
 * frames on it. VQ_CONTEXT_renderAll then draws everything together, and DrawPixel reads one pixel
 * of the result. Movie frames and immediate batches serve a single render, so tests add them again
 * before the next one.
 */
#include "render/interface/interface.h"

#include "base/debug/debug.h"
#include "render/cameras/cameras.h"
#include "render/immediate/immediate.h"
#include "render/materials/materials.h"
#include "render/state/devicestate.h"
#include "render/surfaces/surfaces.h"
#include "tests/support/contexts.h"
#include "tests/support/model_test.h"

namespace {

/// The camera shows a screen of 2 x 2 with its origin in the middle.
class InterfaceContextTest : public ModelTest
{
protected:
    static constexpr VQ_SURFACEDESC SMALL_TARGET = {.flags = VQ_SURFACEDESC_HAS_COLOR | VQ_SURFACEDESC_IS_RENDER_TARGET,
                                                    .width = 4,
                                                    .height = 4,
                                                    .colourFormat = D3DFMT_A8R8G8B8};

    InterfaceContextTest()
    {
        // The second pool is left empty, so there is no room for debug batches here.
        VQ_IMMEDIATE_open({.handles = 10, .temporaryBytes = 2000, .persistentBytes = 0}, {}, 10);
        m_context = VQ_CONTEXT_find(openInterfaceContext());
        m_camera = VQ_CAMERA_init(vqResources.cameras.New<VQ_Camera>(), 1, 0, 0, 10, true);
        // The context clears through its own settings, which the tests choose; the camera must not
        // clear on top of that.
        m_camera->flags &= ~(VQ_CAMERA_CLEAR_COLOUR | VQ_CAMERA_CLEAR_DEPTH);
        m_camera->mode |= VQ_CAMERA_ORTHO;
        VQ_CAMERA_setOrthoSize(m_camera, 1, 1);
        VQ_CONTEXT_addCamera(m_context, m_camera);
    }
    // The contexts are closed first, because the context still holds the camera.
    ~InterfaceContextTest() override
    {
        VQ_CONTEXT_closeAll();
        VQ_CAMERA_destroy(m_camera);
        vqResources.cameras.freeResource(m_camera);
        VQ_IMMEDIATE_close();
    }

    /// A triangle around the middle. Its colour comes from the instance, not from the file.
    VQ_MODEL* AddModel(uint32_t colour, int32_t priority)
    {
        // The colour is part of the file, object and material names, so models of different
        // colours do not share a material and each keeps its own priority.
        const std::string name = "model" + std::to_string(colour);
        const BUILD_MODEL model = {.localTextures = {"colour"},
                                   .materials = {makeMaterial(name, VQD_LOCAL_TEXTURE)},
                                   .objectFlags = VQD_OBJECTS_NAMED | VQD_OBJECTS_DYNAMIC,
                                   .objects = {{.name = name, .batches = {makeTriangle(name)}}}};
        const std::string file = Write(name, BUILD_modelFile(model));
        VQ_DB::loadVQD(file.c_str(), VQ_LOAD_MODEL);
        VQ_MODEL* instance = VQ_DB_createModelInstance(file.c_str());
        MTX_translation(&instance->link.local, 0, 0, 5);
        // Carries the new local position on to the link's world matrix, which the translation
        // alone does not touch.
        VQ_MTXLINK_updateHierarchy(&instance->link);
        instance->objects[0]->batches[0].material->priority = priority;
        VQ_MODEL_enable(instance);
        VQ_Texture* texture = LoadTexture(name, 1, 1, {colour});
        VQ_MODEL_setLocalTexture(instance, 0, texture);
        // The model must hold the texture by itself from here on, as the test gives its own hold
        // back before anything is drawn.
        VQ_DB_deleteTexture(texture);
        VQ_CONTEXT_addModel(m_context, instance);
        return instance;
    }
    // Ends the immediate frame after rendering, so batches added before a call are not there in
    // the next. The alpha is forced to full, so only the colour is compared.
    uint32_t DrawPixel(int x = WIDTH / 2)
    {
        VQ_CONTEXT_renderAll();
        VQ_IMMEDIATE_newFrame();
        return ReadFrame()[HEIGHT / 2 * WIDTH + x] | BLACK;
    }

    VQ_CONTEXT* m_context;
    VQ_Camera* m_camera;
};

}  // namespace

TEST_F(InterfaceContextTest, DrawsByPriorityAndTheScreenLast)
{
    VQ_CONTEXT_setClearTarget(1);
    VQ_CONTEXT_setClearDepth(1);
    // Green is added last but has the lower priority, so red is drawn over it.
    VQ_MODEL *red = AddModel(RED, 5), *green = AddModel(GREEN, 3);
    EXPECT_EQ(DrawPixel(), RED);
    // Priority 4 falls between the two models: over green, under red.
    AddImmediate(false, 4, BLUE);
    EXPECT_EQ(DrawPixel(), RED);
    AddImmediate(false, 6, BLUE);
    EXPECT_EQ(DrawPixel(), BLUE);
    AddImmediate(false, 6, BLUE);
    // A batch on the screen covers the world's batch of priority 6 although its own priority is 0.
    AddImmediate(true, 0, GREEN);
    EXPECT_EQ(DrawPixel(), GREEN);
    for (VQ_MODEL* model : {red, green}) {
        // The context must let go of a model before the model is deleted.
        VQ_CONTEXT_removeModel(m_context, model);
        VQ_DB_deleteModel(model);
    }
}

TEST_F(InterfaceContextTest, CopiesTheFrameThatIsBelowIt)
{
    VQ_SURFACEDESC description = SMALL_TARGET;
    VQ_SURFACE* copy = VQ_SURFACE_create(&description);
    VQ_CONTEXT_setClearTarget(1);
    VQ_CONTEXT_setClearColour(0, 0, 1, 1);
    DrawPixel();
    DrawPixel();  // The two frame buffers are blue now.
    VQ_CONTEXT_setClearColour(1, 0, 0, 1);
    VQ_CONTEXT_PAVISUI_grabFrame(m_context, copy, nullptr);
    for (int frame = 0; frame < 3; ++frame)
        DrawPixel();
    // Blue is the frame from before the request. Red would mean that the grab came after the clear
    // or was repeated in a later frame.
    EXPECT_EQ(D3DTEST_readSurface(copy->colour)[0] | BLACK, BLUE) << "once, before anything is drawn";
    VQ_SURFACE_delete(copy);
}

TEST_F(InterfaceContextTest, ShowsMovieFramesOnce)
{
    VQ_SURFACEDESC description = SMALL_TARGET;
    VQ_SURFACE* surfaces[2];
    VQ_Texture* textures[2];
    for (int i = 0; i < 2; ++i) {
        surfaces[i] = VQ_SURFACE_create(&description);
        textures[i] = VQ_TEXTURE_createFromSurface(surfaces[i], nullptr);
        // Surface 0 becomes green and surface 1 red.
        _D3D_VQ_RENDER_setRenderTarget(surfaces[i]);
        VQ_RENDER_clear(i ? 1 : 0, i ? 0 : 1, 0, 1, 1, 0);
    }
    const auto add = [&](int source, int x) {
        // The update is a local that ends with the lambda, so the hint must take over its values
        // before it returns.
        VQ_CONTEXT_PAVISUI_BINKUPDATE update = {nullptr, x, 0, WIDTH / 2, HEIGHT, surfaces[source]};
        VQ_CONTEXT_hint(VQ_CONTEXT_PAVISUI_ADD_BINKUPDATE, reinterpret_cast<uintptr_t>(&update));
    };
    add(0, WIDTH / 4);
    add(1, WIDTH / 2);  // drawn before the first
    // The first update covers the middle half of the screen and the second the right half. They
    // overlap at the middle pixel, where the first one added wins.
    EXPECT_EQ(DrawPixel(), GREEN);
    EXPECT_EQ(ReadFrame()[WIDTH - 1], RED);
    add(0, WIDTH / 2);
    VQ_CONTEXT_hint(VQ_CONTEXT_PAVISUI_CLEAR_BINKUPDATES, 0);
    EXPECT_NE(DrawPixel(WIDTH - 1), GREEN);

    // The loop adds one update more than the limit. Two asserts are expected, and the frame must
    // still be drawn.
    expectAssert("numbinkupdates < BINK_MAXUPDATES", 2);
    for (uint32_t i = 0; i <= BINK_MAXUPDATES; ++i)
        add(0, WIDTH / 2);
    EXPECT_EQ(DrawPixel(WIDTH - 1), GREEN);
    // An unknown hint ends the program, so GoogleTest runs it in a child process and this one goes
    // on to clean up.
    EXPECT_EXIT(VQ_CONTEXT_hint(7, 0), testing::ExitedWithCode(DEBUG_EXIT_CODE), "Unrecognized hint detected");
    for (int i = 0; i < 2; ++i) {
        VQ_TEXTURE_delete(textures[i]);
        VQ_SURFACE_delete(surfaces[i]);
    }
}

/*
 * Checks the life of rendering contexts: creation, callbacks, drawing order, what is added and
 * removed, and the supply of list links. The fixture opens the context chain, creates two contexts
 * and lets callbacks write their names into m_calls, which the tests compare with the expected
 * order. Many functions act on the current context, so what was selected last decides which
 * context a call changes. One test adds things from a loading thread, where they wait until the
 * main thread merges them.
 */
#include "render/contexts/contexts.h"

#include "base/messages/messages.h"
#include "base/threads/threads.h"
#include "render/lights/lights.h"
#include "render/scenes/scenes.h"
#include "render/state/devicestate.h"
#include "tests/support/render_test.h"

using Calls = std::vector<std::string>;

class ContextsTest : public RenderTest
{
protected:
    ContextsTest()
    {
        s_calls = &m_calls;
        VQ_CONTEXT_openChain();
        m_world = VQ_CONTEXT_find(VQ_CONTEXT_create("World"));
        m_interface = VQ_CONTEXT_find(VQ_CONTEXT_create("UI+HUD"));
    }
    // Members still exist while this body runs, so shutdown callbacks can write to m_calls.
    ~ContextsTest() override { VQ_CONTEXT_closeAll(); }

    // Callbacks are plain functions without an object, so the step is a template argument, giving
    // each step a function of its own, and the list is reached through a static pointer.
    template<char STEP>
    static void Record(VQ_CONTEXT* context)
    {
        EXPECT_EQ(VQ_CONTEXT_getCurrent(), context);
        s_calls->push_back(std::string(context->name) + ' ' + STEP);
    }
    static uint32_t RecordTime(const MSG_HANDLE* message, int32_t type)
    {
        s_calls->push_back(std::string(message->name) + (type == 0 ? " begins" : " ends"));
        return 0;
    }
    static void RecordRemoval(VQ_SM*, VQ_CONTEXT* context, VQ_OBJECT*) { Record<'r'>(context); }

    static inline Calls* s_calls;
    Calls m_calls;
    VQ_CONTEXT *m_world, *m_interface;
};

TEST_F(ContextsTest, DrawsThemInTheOrderOfTheirCreation)
{
    for (const char* name : {"World", "UI+HUD"}) {
        // The messages bear the names of the contexts, and VQ_CONTEXT_renderAll() is expected to
        // send them before and after each one. "New" below has none registered and so leaves no
        // such lines.
        MSG_register(MSG_IMMEDIATE, name, nullptr, {MSG_KIND::Int});
        MSG_addHandler(RecordTime, name);
        VQ_CONTEXT_selectByName(name);
        VQ_CONTEXT_setInitFunc(Record<'i'>);
        VQ_CONTEXT_setPreprocessFunc(Record<'1'>);
        VQ_CONTEXT_setPostprocessFunc(Record<'3'>);
        VQ_CONTEXT_setShutdownFunc(Record<'x'>);
    }
    // The loop ends with "UI+HUD" selected, so only that context gets a render function.
    VQ_CONTEXT_setRenderFunc(Record<'2'>);
    VQ_CONTEXT_initAll();
    VQ_CONTEXT_initAll();
    EXPECT_EQ(m_calls, (Calls{"World i", "UI+HUD i"})) << "only once";

    m_calls.clear();
    VQ_CONTEXT_renderAll();
    EXPECT_EQ(m_calls, (Calls{"World begins", "World 1", "World 3", "World ends", "UI+HUD begins", "UI+HUD 1",
                              "UI+HUD 2", "UI+HUD 3", "UI+HUD ends"}));
    EXPECT_EQ(VQ_CONTEXT_getCurrent(), m_interface);

    m_calls.clear();
    // Disabled, the context still has its two messages sent by VQ_CONTEXT_renderAll() but runs no
    // callback. VQ_CONTEXT_renderById() sends no messages, and for this context does nothing.
    VQ_CONTEXT_disableCurrent();
    VQ_CONTEXT_renderAll();
    VQ_CONTEXT_renderById(m_interface->id);
    VQ_CONTEXT_renderById(m_world->id);
    EXPECT_EQ(m_calls, (Calls{"World begins", "World 1", "World 3", "World ends", "UI+HUD begins", "UI+HUD ends",
                              "World 1", "World 3"}));

    m_calls.clear();
    VQ_CONTEXT_delete();
    VQ_CONTEXT_select(VQ_CONTEXT_create("New"));
    VQ_CONTEXT_setRenderFunc(Record<'2'>);
    VQ_CONTEXT_renderAll();
    EXPECT_EQ(m_calls, (Calls{"UI+HUD x", "World begins", "World 1", "World 3", "World ends", "New 2"}));
    // The handlers would otherwise outlive the test and write through s_calls.
    for (const char* name : {"World", "UI+HUD"})
        MSG_removeHandlerFn(RecordTime, name);
}

TEST_F(ContextsTest, ShowsAFrameWhenTheNextBegins)
{
    VQ_CONTEXT_setCurrent(m_world);
    VQ_CONTEXT_setClearTarget(1);
    VQ_CONTEXT_setRenderFunc([](VQ_CONTEXT*) {
        _D3D_VQ_RENDER_resetState();
        _D3D_VQ_RENDER_beginScene();
        VQ_CONTEXT_clear();
        _D3D_VQ_RENDER_endScene();
    });
    const auto shown = [] { return D3DTEST_readWindow(g_device.d3d, WIDTH, HEIGHT)[0]; };

    VQ_CONTEXT_setClearColour(1, 0, 0, 1);
    VQ_CONTEXT_renderAll();
    // The red frame is drawn but not yet in the window; it appears as the green one begins, and
    // VQ_CONTEXT_flip() brings up the green one without another frame.
    EXPECT_NE(shown(), RED);
    VQ_CONTEXT_setClearColour(0, 1, 0, 1);
    VQ_CONTEXT_renderAll();
    EXPECT_EQ(shown(), RED);
    VQ_CONTEXT_flip();
    EXPECT_EQ(shown(), GREEN);
}

TEST_F(ContextsTest, LoadingThreadsAddBesideTheDrawing)
{
    // Static, because the thread function must be a lambda without captures, and statics can be
    // used without capturing them.
    static VQ_OBJECT object;
    static VQ_LIGHT light;
    static VQ_SM sceneManager;
    static VQ_Camera* const camera = vq.defaultCamera;
    static EVENT* done = EVENT_alloc();
    expectAssert("Cannot add camera on loading thread");
    expectAssert("Cannot be called on loading thread");
    THREAD_createDefault(
        [](void*) -> uint32_t {
            // ID 0 is "World", the first context the fixture created.
            VQ_CONTEXT* world = VQ_CONTEXT_find(0);
            VQ_CONTEXT_markLoading(0);
            VQ_CONTEXT_addObject(world, &object);
            VQ_CONTEXT_addLight(world, &light);
            VQ_CONTEXT_addSceneManager(world, &sceneManager);
            VQ_CONTEXT_addCamera(world, camera);
            VQ_CONTEXT_mergePending(world);
            // The loading thread sees its own addition at once, though the main thread does not
            // until it merges.
            EXPECT_TRUE(world->isObjectAdded(&object));
            EVENT_set(done);
            return 0;
        },
        "loader");
    // The main thread may look at the lists only after the loader has finished adding.
    EVENT_wait(done);
    EVENT_free(done);

    const auto isAdded = [&] {
        return std::array{m_world->isObjectAdded(&object), m_world->isLightAdded(&light),
                          m_world->isSceneManagerAdded(&sceneManager)};
    };
    EXPECT_EQ(isAdded(), (std::array{false, false, false}));
    VQ_CONTEXT_mergePending(m_world);
    EXPECT_EQ(isAdded(), (std::array{true, true, true}));
    // A camera is refused outright on a loading thread and does not wait for the merge.
    EXPECT_FALSE(m_world->isCameraAdded(camera));
    EXPECT_EQ(m_world->pendingObjects.count, 0u);
}

TEST_F(ContextsTest, TellsSceneManagersOfRemovedObjects)
{
    VQ_SM active = {.flags = VQ_SM_ACTIVE, .objectRemoved = RecordRemoval};
    VQ_SM idle = {.flags = 0, .objectRemoved = RecordRemoval};
    VQ_MODEL model{};
    // The second object is copied from the first, so both have the same parent model.
    VQ_OBJECT first = {.parentModel = &model}, second = first, *objects[] = {&first, &second};
    model.objectCount = 2;
    model.objects = objects;

    // Record() expects the context to be the current one.
    VQ_CONTEXT_setCurrent(m_world);
    VQ_CONTEXT_addSceneManager(m_world, &active);
    VQ_CONTEXT_addSceneManager(m_world, &idle);
    VQ_CONTEXT_addModel(m_world, &model);
    EXPECT_TRUE(VQ_CONTEXT_isModelAdded(m_world, &model));
    VQ_CONTEXT_removeModel(m_world, &model);
    EXPECT_FALSE(VQ_CONTEXT_isModelAdded(m_world, &model));
    // Two objects, each told to the active manager only; the idle one adds nothing.
    EXPECT_EQ(m_calls.size(), 2u);

    expectAssert("Couldnt find object in context list while trying to remove");
    VQ_CONTEXT_removeObject(m_world, &first);
    VQ_CONTEXT_addObject(m_world, &first);
    expectAssert("Trying to add duplicate object");
    VQ_CONTEXT_addObject(m_world, &first);
    VQ_CONTEXT_delete();
    // Only the deletion adds a call, for the one object left. Neither the failed removal nor the
    // refused duplicate may be told to a manager.
    EXPECT_EQ(m_calls.size(), 3u);
}

TEST_F(ContextsTest, RefusesToSetUpWhatIsNotThere)
{
    // An unknown ID leaves no context selected, so each of the next three calls complains.
    EXPECT_EQ(VQ_CONTEXT_select(77), nullptr);
    expectAssert("Context not selected yet", 3);
    VQ_CONTEXT_enableCurrent();
    VQ_CONTEXT_setClearDepth(1);
    VQ_CONTEXT_addLight(VQ_CONTEXT_getCurrent(), nullptr);

    // The name is found whatever its case.
    EXPECT_EQ(VQ_CONTEXT_selectByName("ui+hud"), m_interface);
    expectAssert("Passing null function");
    VQ_CONTEXT_setRenderFunc(nullptr);
    expectAssert("Colour element G out of range!");
    VQ_CONTEXT_setClearColour(0.5f, 1.5f, 0, 1);
    expectAssert("Context has no hint handler");
    EXPECT_EQ(VQ_CONTEXT_hint(1, 2), 0u);
}

TEST_F(ContextsTest, NeverHandsOutMoreLinksThanThereAre)
{
    VQ_CONTEXT_ELEMENT_LINK* list = nullptr;
    VQ_CONTEXT_ELEMENT_LINK* const first = VQ_CONTEXT_pushLink(&list, this);
    // The loop brings the number of links to 8190. The next is the last one, at first + 8190, and
    // after that the result is null and the list keeps its head. Setting list in each link lets
    // the check further down show that a link is cleared before it is handed out again.
    for (int i = 1; i < 8190; ++i)
        VQ_CONTEXT_pushLink(&list, this)->list = first;
    expectAssert("Out of free context list elements!");
    EXPECT_EQ(VQ_CONTEXT_pushLink(&list, this), first + 8190);
    EXPECT_EQ(VQ_CONTEXT_pushLink(&list, this), nullptr);
    EXPECT_EQ(list, first + 8190);

    VQ_CONTEXT_emptyLinks();
    EXPECT_TRUE(_VQ_CONTEXT_ELEMENT_LINK_isEmpty());
    EXPECT_EQ(VQ_CONTEXT_pushLink(&list, this), first);
    EXPECT_EQ(VQ_CONTEXT_pushLink(&list, this)->list, nullptr);
    // The links are shared by all lists, so they are given back before the next test.
    VQ_CONTEXT_emptyLinks();
}

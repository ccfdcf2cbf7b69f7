/// Render contexts: named passes of the frame, each with its cameras, lights, scene managers, objects and callbacks.
/// Life cycle: VQ_CONTEXT_openChain; create, select and set up the contexts; VQ_CONTEXT_initAll; then each frame
/// VQ_CONTEXT_renderAll; VQ_CONTEXT_closeAll. A frame is shown at the start of the next one. Main thread, but for
/// the loading thread of a context, whose lights, scene managers and objects wait in sets of their own.
#pragma once
#include <atomic>
#include <cstdint>

#include "base/containers/set.h"

struct THREAD;
struct VQ_Camera;
struct VQ_CONTEXT;
struct VQ_LIGHT;
struct VQ_MODEL;
struct VQ_OBJECT;
struct VQ_SM;

/// One node of the lists that contexts and scene managers build for a frame.
struct VQ_CONTEXT_ELEMENT_LINK {
    void* item;
    VQ_CONTEXT_ELEMENT_LINK* list;  ///< What belongs to the item: to a camera its objects, to an object its batches.
    VQ_CONTEXT_ELEMENT_LINK* next;
};

using VQ_CONTEXT_CALLBACK = void (*)(VQ_CONTEXT* context);
using VQ_CONTEXT_HINT = uintptr_t (*)(VQ_CONTEXT* context, uintptr_t a, uintptr_t b);

enum VQ_CONTEXT_FLAG : uint32_t {
    VQ_CONTEXT_ENABLED = 1,
    VQ_CONTEXT_INITIALISED = 2,
    VQ_CONTEXT_CLEAR_TARGET = 4,
    VQ_CONTEXT_CLEAR_DEPTH = 8,
};

struct VQ_CONTEXT {
    VQ_CONTEXT* next;  ///< The first member: contexts are a chain.
    uint32_t id;
    const char* name;  ///< The caller's text.
    uint32_t flags;
    std::atomic<THREAD*> loadingThread;  ///< What it adds waits in the pending sets.
    void* userData;                      ///< For the callbacks.
    SET cameras, lights, update_sceneManagers, objects;
    SET pendingLights, pendingSceneManagers, pendingObjects;
    VQ_CONTEXT_ELEMENT_LINK* cameraList;  ///< Of this frame; built by the callbacks.
    VQ_CONTEXT_CALLBACK Init, Preprocess, Render, Postprocess, Shutdown;
    VQ_CONTEXT_HINT Hint;
    float clearColour[4];

    bool isSceneManagerAdded(const VQ_SM* sceneManager) const;
    bool isLightAdded(const VQ_LIGHT* light) const;
    bool isObjectAdded(const VQ_OBJECT* object) const;
    bool isCameraAdded(const VQ_Camera* camera) const;
};

constexpr uint32_t VQ_CONTEXT_NO_ID = 0xFFFFFFFF;

void VQ_CONTEXT_openChain();
void VQ_CONTEXT_closeAll();

uint32_t VQ_CONTEXT_create(const char* name);  ///< Returns the id; selects nothing.
VQ_CONTEXT* VQ_CONTEXT_find(uint32_t id);
VQ_CONTEXT* VQ_CONTEXT_findByName(const char* name);  ///< In any case.
VQ_CONTEXT* VQ_CONTEXT_select(uint32_t id);  ///< Makes it current, or none when there is no such context.
VQ_CONTEXT* VQ_CONTEXT_selectByName(const char* name);
VQ_CONTEXT* VQ_CONTEXT_getCurrent();
void VQ_CONTEXT_setCurrent(VQ_CONTEXT* context);
uint32_t VQ_CONTEXT_getCurrentId();  ///< VQ_CONTEXT_NO_ID without one.

/// Makes a context current for a block of code.
class VQ_CONTEXT_SCOPE
{
public:
    explicit VQ_CONTEXT_SCOPE(uint32_t id) { VQ_CONTEXT_select(id); }
    ~VQ_CONTEXT_SCOPE() { VQ_CONTEXT_setCurrent(m_former); }
    VQ_CONTEXT_SCOPE(const VQ_CONTEXT_SCOPE&) = delete;
    VQ_CONTEXT_SCOPE& operator=(const VQ_CONTEXT_SCOPE&) = delete;

private:
    VQ_CONTEXT* const m_former = VQ_CONTEXT_getCurrent();
};

// ---- Of the current context ----
void VQ_CONTEXT_setInitFunc(VQ_CONTEXT_CALLBACK function);
void VQ_CONTEXT_setPreprocessFunc(VQ_CONTEXT_CALLBACK function);
void VQ_CONTEXT_setRenderFunc(VQ_CONTEXT_CALLBACK function);
void VQ_CONTEXT_setPostprocessFunc(VQ_CONTEXT_CALLBACK function);
void VQ_CONTEXT_setShutdownFunc(VQ_CONTEXT_CALLBACK function);
void VQ_CONTEXT_setHintFunc(VQ_CONTEXT_HINT function);
void VQ_CONTEXT_enableCurrent();
void VQ_CONTEXT_disableCurrent();
bool VQ_CONTEXT_isEnabled();
void VQ_CONTEXT_setClearTarget(uint32_t on);
void VQ_CONTEXT_setClearDepth(uint32_t on);
void VQ_CONTEXT_setClearColour(float r, float g, float b, float a);
void VQ_CONTEXT_clear();  ///< Render callbacks call it first.
uintptr_t VQ_CONTEXT_hint(uintptr_t a, uintptr_t b);
void VQ_CONTEXT_initAll();  ///< Runs the Init of every context that has not had it.
void VQ_CONTEXT_delete();

// ---- Elements ----
void VQ_CONTEXT_addSceneManager(VQ_CONTEXT* context, VQ_SM* sceneManager);
void VQ_CONTEXT_addLight(VQ_CONTEXT* context, VQ_LIGHT* light);
void VQ_CONTEXT_addObject(VQ_CONTEXT* context, VQ_OBJECT* object);
void VQ_CONTEXT_addModel(VQ_CONTEXT* context, VQ_MODEL* model);  ///< All its objects.
void VQ_CONTEXT_addCamera(VQ_CONTEXT* context, VQ_Camera* camera);
void VQ_CONTEXT_removeSceneManager(VQ_CONTEXT* context, VQ_SM* sceneManager);
void VQ_CONTEXT_removeLight(VQ_CONTEXT* context, VQ_LIGHT* light);
void VQ_CONTEXT_removeObject(VQ_CONTEXT* context, VQ_OBJECT* object);
void VQ_CONTEXT_removeModel(VQ_CONTEXT* context, VQ_MODEL* model);
void VQ_CONTEXT_removeCamera(VQ_CONTEXT* context, VQ_Camera* camera);
bool VQ_CONTEXT_isModelAdded(const VQ_CONTEXT* context, const VQ_MODEL* model);

void VQ_CONTEXT_markLoading(uint32_t id);           ///< The calling thread loads into this context from now on.
void VQ_CONTEXT_mergePending(VQ_CONTEXT* context);  ///< Main thread, while nothing is being loaded.

// ---- Every frame ----
void VQ_CONTEXT_renderAll();
void VQ_CONTEXT_flip();                   ///< Only shows the last frame and begins a new one.
void VQ_CONTEXT_renderById(uint32_t id);  ///< One context's callbacks, for loading screens.
void VQ_CONTEXT_emptyHook();              ///< Called by the loading loop after each loading screen.

// ---- The links of this frame ----
/// Puts an item at the head of a list. Null when all links are used up: nothing more can be listed in this frame.
VQ_CONTEXT_ELEMENT_LINK* VQ_CONTEXT_pushLink(VQ_CONTEXT_ELEMENT_LINK** list, void* item);
void VQ_CONTEXT_takeBackLinks(VQ_CONTEXT_ELEMENT_LINK* first);  ///< And all that were taken after it.
void VQ_CONTEXT_emptyLinks();
bool _VQ_CONTEXT_ELEMENT_LINK_isEmpty();

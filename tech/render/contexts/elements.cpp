/*
 * Adds, removes and finds the elements of a context. Four constant descriptions of the kinds let
 * one add and one remove serve scene managers, lights, objects and cameras. The thread marked by
 * VQ_CONTEXT_markLoading works on the pending sets and all others on the main ones, which keeps
 * the two apart without a lock. VQ_CONTEXT_mergePending later moves what is pending into the main
 * sets. Until then, a search from one side does not see what the other has added.
 */
#include "base/debug/debug.h"
#include "base/threads/threads.h"
#include "render/contexts/contexts.h"
#include "render/models/models.h"
#include "render/scenes/scenes.h"

namespace {

/// A kind of thing that a context holds. What its loading thread adds waits in a set of its own.
struct ELEMENT_KIND {
    // Texts for the assertion messages; they have no effect on which set is used.
    const char *name, *expression;
    const char *isAbsent, *isPresent;  ///< Expressions as well.
    SET VQ_CONTEXT::*added;
    SET VQ_CONTEXT::*pending;  ///< Null: not for the loading thread.
};
// clang-format off
constexpr ELEMENT_KIND
    SCENE_MANAGERS = {"scene manager", "sm", "isSceneManagerAdded(sm) == FALSE", "isSceneManagerAdded(sm) == TRUE",
                      &VQ_CONTEXT::update_sceneManagers, &VQ_CONTEXT::pendingSceneManagers},
    LIGHTS = {"light", "light", "isLightAdded(light) == FALSE", "isLightAdded(light) == TRUE",
              &VQ_CONTEXT::lights, &VQ_CONTEXT::pendingLights},
    OBJECTS = {"object", "object", "isObjectAdded(object) == FALSE", "isObjectAdded(object) == TRUE",
               &VQ_CONTEXT::objects, &VQ_CONTEXT::pendingObjects},
    CAMERAS = {"camera", "camera", "isCameraAdded(camera) == FALSE", "isCameraAdded(camera) == TRUE",
               &VQ_CONTEXT::cameras, nullptr};
// clang-format on

bool isLoading(const VQ_CONTEXT* context)
{
    // Read once, so that both tests below see the same value even if another thread changes it in
    // between.
    const THREAD* thread = context->loadingThread;
    return thread && thread == THREAD_getCurrent();
}

/// The set that belongs to the calling thread.
SET* getSet(VQ_CONTEXT* context, const ELEMENT_KIND& kind)
{
    // Cameras have no pending set, so for them the choice falls on the main one whatever the
    // thread.
    return &(context->*(kind.pending && isLoading(context) ? kind.pending : kind.added));
}

const SET* getSet(const VQ_CONTEXT* context, const ELEMENT_KIND& kind)
{
    return getSet(const_cast<VQ_CONTEXT*>(context), kind);
}

/// False, after an assertion, when this thread may not do that.
bool mayChange(const char* verb, const VQ_CONTEXT* context, const ELEMENT_KIND& kind, const void* item)
{
    // The order matters: the context is known not to be null before isLoading reads it.
    return DEBUG_require(context, "gpCurrentContext", "Context not selected yet") &&
           DEBUG_require(item, kind.expression, "Trying to %s NULL %s", verb, kind.name) &&
           DEBUG_require(kind.pending || !isLoading(context), "!isLoading()", "Cannot %s %s on loading thread", verb,
                         kind.name);
}

void add(VQ_CONTEXT* context, const ELEMENT_KIND& kind, void* item)
{
    if (!mayChange("add", context, kind, item))
        return;
    SET* set = getSet(context, kind);
    // Looks for duplicates only in the calling thread's own set; the other one may be in use by
    // another thread.
    if (DEBUG_require(!SET_contains(set, item), kind.isAbsent, "Trying to add duplicate %s", kind.name))
        SET_add(set, item);
}

// True only if the item was found and taken out, which tells VQ_CONTEXT_removeObject whether there
// is anything to announce.
bool remove(VQ_CONTEXT* context, const ELEMENT_KIND& kind, void* item)
{
    if (!mayChange("remove", context, kind, item))
        return false;
    SET* set = getSet(context, kind);
    if (!DEBUG_require(SET_contains(set, item), kind.isPresent,
                       "Couldnt find %s in context list while trying to remove", kind.name))
        return false;
    // Takes the item first and the set second, the other way round from SET_add.
    SET_remove(item, set);
    return true;
}

// Takes the head until the set is empty. No lock is held, so the loading thread must not be adding
// meanwhile.
void movePending(VQ_CONTEXT* context, const ELEMENT_KIND& kind)
{
    SET* pending = &(context->*kind.pending);
    while (pending->head) {
        // Fetched before the removal, which takes the node out of the set.
        void* item = SET_getPointer(pending->head);
        SET_remove(item, pending);
        SET_add(&(context->*kind.added), item);
    }
}

}  // namespace

void VQ_CONTEXT_addSceneManager(VQ_CONTEXT* context, VQ_SM* sceneManager)
{
    add(context, SCENE_MANAGERS, sceneManager);
}

void VQ_CONTEXT_addLight(VQ_CONTEXT* context, VQ_LIGHT* light)
{
    add(context, LIGHTS, light);
}

void VQ_CONTEXT_addObject(VQ_CONTEXT* context, VQ_OBJECT* object)
{
    add(context, OBJECTS, object);
}

void VQ_CONTEXT_addCamera(VQ_CONTEXT* context, VQ_Camera* camera)
{
    add(context, CAMERAS, camera);
}

// A refused object, such as a duplicate, is reported and skipped; the rest of the model is still
// added.
void VQ_CONTEXT_addModel(VQ_CONTEXT* context, VQ_MODEL* model)
{
    if (!DEBUG_require(model, "model", "Trying to add NULL model"))
        return;
    for (VQ_OBJECT* object : model->getObjects())
        VQ_CONTEXT_addObject(context, object);
}

void VQ_CONTEXT_removeSceneManager(VQ_CONTEXT* context, VQ_SM* sceneManager)
{
    remove(context, SCENE_MANAGERS, sceneManager);
}

void VQ_CONTEXT_removeLight(VQ_CONTEXT* context, VQ_LIGHT* light)
{
    remove(context, LIGHTS, light);
}

// Scene managers are told after the object has left the set, and only if it was there. Those told
// are the ones in the calling thread's set that are active and have a handler.
void VQ_CONTEXT_removeObject(VQ_CONTEXT* context, VQ_OBJECT* object)
{
    if (!remove(context, OBJECTS, object))
        return;
    const SET* sceneManagers = getSet(context, SCENE_MANAGERS);
    for (const SET_NODE* node = sceneManagers->head; node; node = LIST_getNext(sceneManagers, node)) {
        auto* sm = static_cast<VQ_SM*>(SET_getPointer(node));
        // The handler must not take its own scene manager out of this set, because the loop goes
        // on from the same node.
        if (sm->flags & VQ_SM_ACTIVE && sm->objectRemoved)
            sm->objectRemoved(sm, context, object);
    }
}

void VQ_CONTEXT_removeCamera(VQ_CONTEXT* context, VQ_Camera* camera)
{
    remove(context, CAMERAS, camera);
}

void VQ_CONTEXT_removeModel(VQ_CONTEXT* context, VQ_MODEL* model)
{
    if (!DEBUG_require(model, "model", "Trying to remove NULL model"))
        return;
    for (VQ_OBJECT* object : model->getObjects())
        VQ_CONTEXT_removeObject(context, object);
}

bool VQ_CONTEXT::isSceneManagerAdded(const VQ_SM* sceneManager) const
{
    return SET_contains(getSet(this, SCENE_MANAGERS), sceneManager);
}

bool VQ_CONTEXT::isLightAdded(const VQ_LIGHT* light) const
{
    return SET_contains(getSet(this, LIGHTS), light);
}

bool VQ_CONTEXT::isObjectAdded(const VQ_OBJECT* object) const
{
    return SET_contains(getSet(this, OBJECTS), object);
}

bool VQ_CONTEXT::isCameraAdded(const VQ_Camera* camera) const
{
    DEBUG_require(!isLoading(this), "!isLoading()", "Cannot locate camera in loading thread");
    return SET_contains(getSet(this, CAMERAS), camera);
}

// One object of the model is enough: with 1 of 5 added the answer is true. A model without objects
// is never found.
bool VQ_CONTEXT_isModelAdded(const VQ_CONTEXT* context, const VQ_MODEL* model)
{
    const SET* objects = getSet(context, OBJECTS);
    for (const SET_NODE* node = objects->head; node; node = LIST_getNext(objects, node))
        if (static_cast<VQ_OBJECT*>(SET_getPointer(node))->parentModel == model)
            return true;
    return false;
}

// An unknown id is ignored. A context has one loading thread at a time, so a later call replaces
// the earlier one.
void VQ_CONTEXT_markLoading(uint32_t id)
{
    if (VQ_CONTEXT* context = VQ_CONTEXT_find(id))
        context->loadingThread = THREAD_getCurrent();
}

// The context must not be null. The loading mark stays, so whatever that thread adds afterwards is
// pending again.
void VQ_CONTEXT_mergePending(VQ_CONTEXT* context)
{
    if (!DEBUG_require(!isLoading(context), "!isLoading()", "Cannot be called on loading thread\n"))
        return;
    // Cameras are left out, as their kind has no pending set to move from.
    for (const ELEMENT_KIND* kind : {&OBJECTS, &LIGHTS, &SCENE_MANAGERS})
        movePending(context, *kind);
}

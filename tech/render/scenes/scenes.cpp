/*
 * Builds, for each camera of a context, the tree of objects and batches that its managers see. The
 * cameras are listed first and then handled one by one: a camera is updated, the spaces hidden by
 * the shown octrees are gathered, and only then do the managers search. Marking of visibility is
 * switched on for every manager that is run, and the managers' end is handled here too.
 */
#include "render/scenes/scenes.h"

#include "base/debug/debug.h"
#include "base/memory/memory.h"
#include "render/cameras/cameras.h"
#include "render/scenes/scenes_local.h"

// On the early return the mask keeps its default of all ones: IsOn is false, and Set and Add leave
// every word as it was.
VISIBILITY_MARKER::VISIBILITY_MARKER(const VQ_SM* manager, const VQ_Camera* camera)
{
    if (!(manager->flags & VQ_SM_UPDATE_VISIBILITY) ||
        !DEBUG_require(camera->visibilityId != VQ_VISIBILITY_ID_VOID, "camera->_visibilityID != VQ_VISIBILITY_ID_VOID",
                       "[VQ] Camera passed in scene management needs a valid visibility ID"))
        return;
    m_othersBits = camera->keepMask;
    m_shift = camera->visibilityId;
}

void VQ_SM_destroy(VQ_SM* manager)
{
    VQ_SM_OCTREE_unload(manager);
    MEM_free(manager);
}

namespace {

// The next node is read after the action, so an action must not take its manager out of the set.
template<class ACTION>
void forEachShown(const VQ_CONTEXT& context, ACTION action)
{
    const SET& managers = context.update_sceneManagers;
    for (const SET_NODE* node = managers.head; node; node = LIST_getNext(&managers, node)) {
        auto* manager = static_cast<VQ_SM*>(SET_getPointer(node));
        if (manager->flags & VQ_SM_ENABLED && manager->flags & VQ_SM_ACTIVE)
            action(manager);
    }
}

// Gathers from all shown octrees before any is searched, as a wall of one scene can hide objects
// of another. An octree with a filter is left out: it lists only some batches, so its walls may
// not be drawn.
void findHiddenSpaces(const VQ_CONTEXT& context, VQ_Camera* camera)
{
    camera->hidden = {};
    forEachShown(context, [&](const VQ_SM* manager) {
        if (manager->octree && !manager->materialFilter)
            camera->hidden.Add(manager->octree->occluders, *camera);
    });
}

void process(VQ_CONTEXT* context, VQ_CONTEXT_ELEMENT_LINK* cameraLink)
{
    forEachShown(*context, [&](VQ_SM* manager) {
        manager->flags |= VQ_SM_UPDATE_VISIBILITY;
        manager->process(manager, context, cameraLink);
    });
}

}  // namespace

void VQ_SM_processAll(VQ_CONTEXT* context)
{
    DEBUG_require(!context->cameraList, "context->cameraList == NULL");
    DEBUG_require(_VQ_CONTEXT_ELEMENT_LINK_isEmpty(), "_VQ_CONTEXT_ELEMENT_LINK_isEmpty() == TRUE",
                  "Error in context element links");
    context->cameraList = nullptr;
    for (const SET_NODE* node = context->cameras.head; node; node = LIST_getNext(&context->cameras, node))
        VQ_CONTEXT_pushLink(&context->cameraList, SET_getPointer(node));
    for (auto* link = context->cameraList; link; link = link->next) {
        auto* camera = static_cast<VQ_Camera*>(link->item);
        if (camera->visibilityId == VQ_VISIBILITY_ID_VOID)
            continue;  // it shows only immediate batches
        VQ_CAMERA_update(camera);
        if (!(camera->mode & VQ_CAMERA_ORTHO))
            findHiddenSpaces(*context, camera);
        process(context, link);
    }
}

void VQ_SM_destroyAll(VQ_CONTEXT* context)
{
    SET* managers = &context->update_sceneManagers;
    while (managers->head) {
        auto* manager = static_cast<VQ_SM*>(SET_getPointer(managers->head));
        // Taken out first, so that the set never holds a freed manager.
        SET_remove(manager, managers);
        VQ_SM_destroy(manager);
    }
}

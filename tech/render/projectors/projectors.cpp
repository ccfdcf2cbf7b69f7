#include "render/projectors/projectors.h"

#include "base/debug/debug.h"
#include "render/cameras/cameras.h"
#include "render/contexts/contexts.h"
#include "render/lights/lights.h"
#include "render/modifiers/modifiers.h"
#include "render/scenes/scenes.h"

namespace {

/// Sees what the light's map covers. Lights look against their third axis.
VQ_Camera makeView(const VQ_LIGHT& light)
{
    VQ_Camera view = {};
    view.visibilityId = VQ_VISIBILITY_ID_VOID;
    view.nearClip = light.nearDistance;
    view.farClip = light.farDistance;
    view.mode = VQ_CAMERA_HALF_WINDOW;
    if (light.kind == VQ_LIGHT_ORTHO_PROJECTOR)
        view.mode |= VQ_CAMERA_ORTHO;
    view.projection = light.projection;
    view.matrix = light.link.world;
    for (float& value : view.matrix.m[2])
        value = -value;
    VQ_FRUSTUM_build(&view.matrix, &view, &view.projection, &view.frustum);
    return view;
}

template<class ACTION>
void forEachCamera(const VQ_CONTEXT* context, ACTION action)
{
    for (const auto* link = context->cameraList; link; link = link->next) {
        auto* camera = static_cast<VQ_Camera*>(link->item);
        if (camera->visibilityId != VQ_VISIBILITY_ID_VOID)
            action(camera);
    }
}

/// The bits of all cameras in the visibility of objects and batches.
uint64_t getSeenBits(const VQ_CONTEXT* context)
{
    uint64_t bits = 0;
    forEachCamera(context, [&](const VQ_Camera* camera) { bits |= camera->visibleMask | camera->crossingMask; });
    return bits;
}

bool isInView(const VQ_CONTEXT* context, const VQ_Camera& view)
{
    bool found = false;
    forEachCamera(context, [&](VQ_Camera* camera) {
        VQ_CAMERA_computeCorners(camera);
        found |= VQ_CAMERA_testCamera(camera, &view);
    });
    return found;
}

void linkSeen(const VQ_CONTEXT_ELEMENT_LINK* objects, const VQ_LIGHT* light, uint64_t seenBits)
{
    for (; objects; objects = objects->next) {
        if (!(static_cast<const VQ_OBJECT*>(objects->item)->visibility & seenBits))
            continue;
        for (const auto* link = objects->list; link; link = link->next) {
            auto* batch = static_cast<VQ_PBATCH*>(link->item);
            if (batch->visibility & seenBits)
                VQ_MOD_PROJRCVR_addProjector(batch, light);
        }
    }
}

bool isWanted(const VQ_SM& manager, const VQ_LIGHT& light)
{
    const uint32_t kind = manager.kind == VQ_SM_KIND_OCTREE ? VQ_LIGHT_ON_SCENES : VQ_LIGHT_ON_OBJECTS;
    return manager.flags & VQ_SM_ENABLED && manager.flags & VQ_SM_ACTIVE && light.projectorFlags & kind;
}

}  // namespace

bool VQ_PROJECTOR_isInView(const VQ_CONTEXT* context, const VQ_LIGHT* light)
{
    return isInView(context, makeView(*light));
}

void VQ_PROJECTOR_link(VQ_CONTEXT* context, const VQ_LIGHT* light)
{
    VQ_Camera view = makeView(*light);
    const uint64_t seenBits = getSeenBits(context);
    const SET& managers = context->update_sceneManagers;
    for (const SET_NODE* node = managers.head; node; node = LIST_getNext(&managers, node)) {
        auto* manager = static_cast<VQ_SM*>(SET_getPointer(node));
        if (!DEBUG_require(manager, "sm", "NULL scene manager attached to context!") || !isWanted(*manager, *light))
            continue;
        VQ_CONTEXT_ELEMENT_LINK* viewLink = nullptr;
        if (!VQ_CONTEXT_pushLink(&viewLink, &view))
            return;
        manager->flags &= ~VQ_SM_UPDATE_VISIBILITY;  // what the cameras see stays noted
        manager->process(manager, context, viewLink);
        linkSeen(viewLink->list, light, seenBits);
        VQ_CONTEXT_takeBackLinks(viewLink);
    }
}

void VQ_PROJMAP_process(VQ_CONTEXT* context)
{
    constexpr uint32_t WANTED = VQ_LIGHT_ENABLED | VQ_LIGHT_IN_USE;
    VQ_MOD_PROJRCVR_forgetProjectors();
    for (const SET_NODE* node = context->lights.head; node; node = LIST_getNext(&context->lights, node)) {
        const auto* light = static_cast<const VQ_LIGHT*>(SET_getPointer(node));
        if (light->projectorFlags & VQ_LIGHT_PROJECTS && (light->flags & WANTED) == WANTED &&
            (light->mapMaterial || VQ_PROJECTOR_isInView(context, light)))
            VQ_PROJECTOR_link(context, light);
    }
}

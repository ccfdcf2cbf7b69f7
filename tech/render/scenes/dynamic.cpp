/*
 * Culls the moving objects of a context for one camera, one after another, by their bounding
 * spheres. VQ_SM_TFC_process notes the result on object, model and batches if the marker is on,
 * and hangs what is seen under the camera's link, with the batches below their object. The walk
 * ends early when the links run out.
 */
#include <algorithm>
#include <cmath>
#include <span>

#include "base/debug/debug.h"
#include "render/cameras/distances.h"
#include "render/drawing/drawing.h"
#include "render/memory/memory.h"
#include "render/scenes/scenes_local.h"

namespace {

VQ_OBJECT* getObject(const SET_NODE* node)
{
    return static_cast<VQ_OBJECT*>(SET_getPointer(node));
}

/// The longest axis of a matrix.
float getScale(const MTX& matrix)
{
    // The squares are compared, so one root is enough. Rows of length 1, 1 and 2 give 2: a sphere
    // of radius 3 grows to 6 and still holds an object that is stretched along one axis.
    const VEC3 x = MTX_getRow(matrix, 0), y = MTX_getRow(matrix, 1), z = MTX_getRow(matrix, 2);
    return std::sqrt(std::max({dot(x, x), dot(y, y), dot(z, z)}));
}

/// A model's visibility is that of all its objects.
void forgetModels(const SET& objects, const VISIBILITY_MARKER& marker)
{
    // Must be finished for all objects before the first mark: objects may share a model, and
    // clearing it in between would wipe what an earlier object has added.
    for (const SET_NODE* node = objects.head; node; node = LIST_getNext(&objects, node)) {
        VQ_MODEL* model = getObject(node)->parentModel;
        marker.Set(model->visibility, 0);
        model->lightsCamera = nullptr;
    }
}

// Also called with 0 for what is not seen, so that old bits go away. Batches do not get
// VQ_SEEN_IN_FOG.
void mark(VQ_OBJECT* object, uint32_t seen, const VISIBILITY_MARKER& marker)
{
    marker.Set(object->visibility, seen);
    marker.Add(object->parentModel->visibility, seen);
    for (VQ_PBATCH& batch : std::span(object->batches, object->batchCount))
        marker.Set(batch.visibility, seen & (VQ_SEEN | VQ_SEEN_CROSSING));
}

/// False when there are no more links.
bool list(VQ_OBJECT* object, VQ_CONTEXT_ELEMENT_LINK* cameraLink)
{
    VQ_CONTEXT_ELEMENT_LINK* link = VQ_CONTEXT_pushLink(&cameraLink->list, object);
    if (!link)
        return false;
    for (VQ_PBATCH& batch : std::span(object->batches, object->batchCount))
        if (batch.material && !VQ_CONTEXT_pushLink(&link->list, &batch))
            return false;
    return true;
}

bool isHidden(const VQ_OBJECT& object, const VQ_Camera& camera)
{
    // Saves working out the sphere when the camera has no hidden spaces.
    if (!camera.hidden.count)
        return false;
    const auto [centre, radius] = VQ_SM_TFC_worldSphere(&object);
    return camera.hidden.Hide(centre, radius);
}

void VQ_SM_TFC_process(VQ_SM* manager, VQ_CONTEXT* context, VQ_CONTEXT_ELEMENT_LINK* cameraLink)
{
    const auto* camera = static_cast<const VQ_Camera*>(cameraLink->item);
    const SET& objects = context->objects;
    const VISIBILITY_MARKER marker(manager, camera);
    if (marker.IsOn())
        forgetModels(objects, marker);
    for (const SET_NODE* node = objects.head; node; node = LIST_getNext(&objects, node)) {
        VQ_OBJECT* object = getObject(node);
        if (!DEBUG_require(object->flags & VQ_OBJECT_FLAG_IS_DYNAMIC, "object->flags & VQ_OBJECT_FLAG_IS_DYNAMIC",
                           "Attempting to add a static object") ||
            !(object->parentModel->flags & VQ_MODEL_ENABLED))
            continue;
        const uint32_t seen = isHidden(*object, *camera) ? 0 : VQ_SM_TFC_testObject(object, camera);
        if (marker.IsOn())
            mark(object, seen, marker);
        if (seen && !list(object, cameraLink))
            return;
    }
}

}  // namespace

VQ_SM* VQ_SM_TFC_create()
{
    auto* manager = VQ_MEM_new<VQ_SM>();
    // Active at once, unlike an octree's manager, which VQ_SM_OCTREE_load makes active when the
    // file has been read.
    if (manager)
        *manager = {.kind = VQ_SM_KIND_TFC, .flags = VQ_SM_ENABLED | VQ_SM_ACTIVE, .process = VQ_SM_TFC_process};
    return manager;
}

/// Flattened, it keeps the sphere in registers.
[[gnu::flatten]] uint32_t VQ_SM_TFC_testObject(const VQ_OBJECT* object, const VQ_Camera* camera)
{
    const VQ_SPHERE sphere = VQ_SM_TFC_worldSphere(object);
    const VQ_VISIBLE visible = VQ_CAMERA_testSphere(&sphere.centre, camera, sphere.radius);
    if (visible == VQ_OUTSIDE)
        return 0;
    // VQ_SEEN is in every result but 0, so callers may simply test for nonzero.
    uint32_t seen = VQ_SEEN;
    if (visible == VQ_CROSSING)
        seen |= VQ_SEEN_CROSSING;
    if (VQ_CAMERA_testExtraPlane(camera, &sphere.centre, sphere.radius))
        seen |= VQ_SEEN_IN_FOG;
    return seen;
}

VQ_SPHERE VQ_SM_TFC_worldSphere(const VQ_OBJECT* object)
{
    DEBUG_require(object->flags & VQ_OBJECT_FLAG_IS_DYNAMIC, "object->flags & VQ_OBJECT_FLAG_IS_DYNAMIC");
    const MTX& world = object->link.world;
    VEC3 centre;
    VQ_transformPoint(&world, &object->sphere.centre, &centre);
    return {centre, object->sphere.radius * getScale(world)};
}

/*
 * Makes, changes and destroys models, and works out spheres around their objects. An instance
 * starts as a copy of its reference model, then takes its own references to the local textures and
 * gets its own objects, while the bones stay shared. The reference counts its instances and has to
 * outlive them. VQ_MODEL_destroy undoes all this, for half-made instances too. Changes of colour
 * and lights set VQ_MODEL_LIGHT_CHANGED.
 */
#include "render/models/models.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <utility>

#include "base/debug/debug.h"
#include "render/cameras/cameras.h"
#include "render/lights/lights.h"
#include "render/memory/memory.h"
#include "render/models/objects.h"
#include "render/scenes/scenes.h"
#include "render/shadows/shadows.h"
#include "render/textures/textures.h"
#include "skeletons/skeleton.h"

namespace {

constexpr uint32_t DESTROYED_MODEL = 0x1EE71EE7;

bool isModel(const VQ_MODEL* model)
{
    return DEBUG_require(model->magic == VQ_MODEL_MAGIC_ID, "model->magic == VQ_MODEL_MAGIC_ID",
                         "[VQ] Encountered an invalid VQ_MODEL structure!");
}

std::span<VQ_LOCAL_TEXTURE> localTexturesOf(VQ_MODEL* model)
{
    return std::span(model->m_localTextures).first(model->localTextureCount);
}

void freeSkeleton(VQ_MODEL* model)
{
    if (model->skeleton)
        anm_System::Instance()->FreeSkeleton(model->skeleton);
    model->skeleton = nullptr;
}

/// False without memory; what was made by then is the model's.
bool makeObjects(VQ_MODEL* model, const VQ_MODEL& reference)
{
    // Overwrites the pointer copied from the reference, and the count restarts at 0. Otherwise an
    // instance that fails halfway would take the reference's own objects down with it.
    model->objects = VQ_MEM_new<VQ_OBJECT*>(std::max(reference.objectCount, 1u));
    model->objectCount = 0;
    for (VQ_OBJECT* source : reference.getObjects()) {
        VQ_OBJECT* object = model->objects ? VQ_OBJECT_createInstance(model, source) : nullptr;
        if (!object)
            return false;
        // The count grows only once an object exists. If the third of five fails, it stands at 2
        // and VQ_MODEL_destroy takes down just those two.
        model->objects[model->objectCount++] = object;
        if (object->flags & VQ_OBJECT_FLAG_IS_DYNAMIC)
            VQ_MTXLINK_setParent(&object->link, &model->link);
    }
    return true;
}

}  // namespace

// ---- Making and destroying ------------------------------------------------------------------------------------------

VQ_MODEL* VQ_MODEL_create(uint32_t nameHash)
{
    auto* model = VQ_MEM_new<VQ_MODEL>();
    if (!DEBUG_require(model, "model!=NULL"))
        return nullptr;
    model->magic = VQ_MODEL_MAGIC_ID;
    model->nameHash = nameHash;
    model->flags = VQ_MODEL_ENABLED | VQ_MODEL_IS_REFERENCE;
    VQ_MTXLINK_init(&model->link);
    return model;
}

VQ_MODEL* VQ_MODEL_createInstance(VQ_MODEL* reference)
{
    if (!DEBUG_require(reference->flags & VQ_MODEL_IS_REFERENCE, "refModel->isReference",
                       "Trying to create an instance from a non-reference model!"))
        return nullptr;
    auto* model = VQ_MEM_new<VQ_MODEL>();
    if (!model)
        return nullptr;
    *model = *reference;
    // Without the enabled flag an instance starts disabled, and its lighting counts as changed
    // from the start. Other flags, such as VQ_MODEL_KEEP, are inherited.
    model->flags = (reference->flags & ~(VQ_MODEL_IS_REFERENCE | VQ_MODEL_ENABLED)) | VQ_MODEL_LIGHT_CHANGED;
    model->parent = reference;
    // The copied pointer is the reference's skeleton, which destroying the instance would free.
    model->skeleton = nullptr;
    // Counted before makeObjects can fail, since VQ_MODEL_destroy drops this reference and those
    // of the textures however far the making got.
    reference->references.Add();
    VQ_MTXLINK_init(&model->link);
    for (const VQ_LOCAL_TEXTURE& local : localTexturesOf(model))
        VQ_TEXTURE_addReference(local.texture);

    if (makeObjects(model, *reference))
        return model;
    VQ_MODEL_destroy(model);
    return nullptr;
}

void VQ_MODEL_destroy(VQ_MODEL* model)
{
    if (!isModel(model))
        return;
    if (model->parent)
        VQ_SHADOWMAP_forgetModel(model);
    for (VQ_BaseLight* light : model->lights)
        if (light)
            VQ_MODEL_removeLight(model, light);
    freeSkeleton(model);
    // What else hangs on the model, such as an effect, stays where it is.
    VQ_MTXLINK_cleanup(&model->link);
    for (VQ_OBJECT* object : model->getObjects()) {
        // VQ_OBJECT_destroy leaves the link alone, so it is cleaned up while the object still
        // exists.
        VQ_MTXLINK_cleanup(&object->link);
        VQ_OBJECT_destroy(object);
    }
    if (model->objects)
        MEM_free(model->objects);
    for (const VQ_LOCAL_TEXTURE& local : localTexturesOf(model))
        VQ_TEXTURE_release(local.texture);
    if (model->parent)
        model->parent->references.Drop();
    else if (model->bones)
        MEM_free(const_cast<MTX*>(model->bones));
    model->magic = DESTROYED_MODEL;
    MEM_free(model);
}

bool VQ_REFERENCES::Drop()
{
    uint32_t count = m_count;
    // A failed exchange loads the present count into the local one, and the loop tries again. At 0
    // it stops without subtracting, so the count cannot wrap. The result is the count before the
    // drop: going from 1 to 0 still gives true.
    while (count && !m_count.compare_exchange_weak(count, count - 1)) {
    }
    return count;
}

// ---- State ----------------------------------------------------------------------------------------------------------

void VQ_MODEL_enable(VQ_MODEL* model)
{
    model->flags |= VQ_MODEL_ENABLED;
}

void VQ_MODEL_disable(VQ_MODEL* model)
{
    model->flags &= ~VQ_MODEL_ENABLED;
}

bool VQ_MODEL_isEnabled(const VQ_MODEL* model)
{
    return model->flags & VQ_MODEL_ENABLED;
}

VQ_MTXLINK* VQ_MODEL_getMtxLink(VQ_MODEL* model)
{
    return DEBUG_require(model, "model", "NULL model") ? &model->link : nullptr;
}

void VQ_MODEL_setColour(VQ_MODEL* model, float r, float g, float b, float a)
{
    const float colour[] = {r, g, b, a};
    // All four are checked before one is stored, so a bad channel leaves the old colour whole. NaN
    // fails both comparisons.
    for (size_t i = 0; i < std::size(colour); ++i)
        if (!DEBUG_expect(colour[i] >= 0 && colour[i] <= 1, "colour >= 0.0f && colour <= 1.0f",
                          "[VQ] Colour element %c out of range!", "RGBA"[i]))
            return;
    std::ranges::copy(colour, model->colour);
    model->flags |= VQ_MODEL_LIGHT_CHANGED;
}

void VQ_MODEL_addLight(VQ_MODEL* model, VQ_BaseLight* light)
{
    const std::span lights(model->lights);
    if (!isModel(model) || std::ranges::find(lights, light) != lights.end())
        return;
    // Searches from the back: in an empty model the first light goes to place 3, the next to place
    // 2.
    const auto free = std::find(lights.rbegin(), lights.rend(), nullptr);
    if (!DEBUG_expect(free != lights.rend(), "slot", "[VQ] Failed to find free light slot"))
        return;
    *free = light;
    model->lightCount++;
    model->flags |= VQ_MODEL_LIGHT_CHANGED;
}

void VQ_MODEL_removeLight(VQ_MODEL* model, VQ_BaseLight* light)
{
    const auto place = std::ranges::find(model->lights, light);
    // Null would match an empty place, and lightCount would fall though no light had gone.
    if (!light || place == std::end(model->lights))
        return;
    *place = nullptr;
    model->lightCount--;
    model->flags |= VQ_MODEL_LIGHT_CHANGED;
}

void VQ_MODEL_setLocalTexture(VQ_MODEL* model, int32_t slot, VQ_Texture* texture)
{
    if (!DEBUG_expect(slot >= 0, "slot >= 0", "[VQ] Encountered negative local texture index!") ||
        !DEBUG_expect(static_cast<uint32_t>(slot) < model->localTextureCount, "slot < localTextureCount",
                      "[VQ] Local texture index is to big for this model!"))
        return;
    // The new texture is referenced before the old one is released, so setting the same texture
    // again does not let its count touch zero in between.
    VQ_TEXTURE_addReference(texture);
    VQ_TEXTURE_release(std::exchange(model->m_localTextures[slot].texture, texture));
}

int32_t VQ_MODEL_findLocalTexture(const VQ_MODEL* model, uint32_t nameHash)
{
    for (uint32_t slot = 0; slot < model->localTextureCount; ++slot)
        if (model->m_localTextures[slot].nameHash == nameHash)
            return static_cast<int32_t>(slot);
    return -1;
}

// Dotting the locked direction with the rows of the view matrix undoes the view's rotation: (0, 0,
// 1) becomes the camera's forward axis in the world. Each call starts from lockedDirection, so
// turns do not add up. The result is stored in the light, for all models that share it.
void VQ_MODEL_updateLightDirections(const VQ_Camera* camera, VQ_MODEL* model)
{
    for (VQ_BaseLight* base : model->lights) {
        if (!base || base->typeId != VQ_ID_DIRECTIONAL_LIGHT)
            continue;
        auto* light = static_cast<VQ_DirectionalLight*>(base);
        const auto& [x, y, z] = light->lockedDirection;
        const auto& view = camera->view.m;
        if (light->flags & VQ_LIGHT_LOCKED)
            light->direction = {x * view[0][0] + y * view[0][1] + z * view[0][2],
                                x * view[1][0] + y * view[1][1] + z * view[1][2],
                                x * view[2][0] + y * view[2][1] + z * view[2][2]};
    }
}

void VQ_MODEL_setContextVector(VQ_MODEL* model, float x, float y, float z)
{
    if (DEBUG_require(model, "model", "NULL model"))
        model->contextVector = {x, y, z};
}

// ---- Skeletons ------------------------------------------------------------------------------------------------------

void VQ_MODEL_initSkeleton(VQ_MODEL* model, uint32_t options)
{
    freeSkeleton(model);
    // One matrix for each object, then one for each bone. With 3 objects and 20 bones there are
    // 23, and bone 5 sits at place 8.
    model->skeleton = anm_System::Instance()->CreateSkeleton(model->boneCount + model->objectCount, options);
    DEBUG_require(model->skeleton, "model->skeleton", "Model skeleton was not initialized!");
}

void VQ_MODEL_setObjectsFromSkeleton(VQ_MODEL* model)
{
    for (uint32_t i = 0; model->skeleton && i < model->objectCount; ++i)
        model->skeleton->GetBoneMatrix(static_cast<int32_t>(i), &model->objects[i]->link.local);
}

// ---- Bounds ---------------------------------------------------------------------------------------------------------

VQ_SPHERE VQ_MODEL_computeBoundingSphere(const VQ_MODEL* model)
{
    const auto objects = model->getObjects();
    // The first object speaks for all, since VQ_OBJECT_read gives every object of a file the same
    // kind. Without dynamic objects the radius is 0.
    if (objects.empty() || !(objects[0]->flags & VQ_OBJECT_FLAG_IS_DYNAMIC))
        return {};
    VQ_SPHERE sphere = VQ_SM_TFC_worldSphere(objects[0]);
    for (const VQ_OBJECT* object : objects.subspan(1))
        sphere = VQ_mergeSpheres(sphere, VQ_SM_TFC_worldSphere(object));
    return sphere;
}

VQ_SPHERE VQ_mergeSpheres(const VQ_SPHERE& a, const VQ_SPHERE& b)
{
    const VEC3 way = b.centre - a.centre;
    const float difference = b.radius - a.radius, distance = std::sqrt(dot(way, way));
    // One sphere holds the other, and the larger is the answer. Equal centres end here too, so the
    // division below does not meet a distance of 0.
    if (std::abs(difference) >= distance)
        return difference >= 0 ? b : a;
    // Spans both far ends. Radius 1 at x = 0 and radius 3 at x = 10 reach from -1 to 13: the
    // factor is (2 + 10) / 20 = 0.6, so the centre is at 6, and the radius is (1 + 3 + 10) / 2 =
    // 7.
    return {a.centre + way * ((difference + distance) / (2 * distance)), (a.radius + b.radius + distance) / 2};
}

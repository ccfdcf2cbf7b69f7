/*
 * Draws a context: for each camera the visible batches, gathered into buckets by material, with
 * the sky and the immediate drawings in between. drawCamera splits the buckets where the sky
 * belongs, and drawBucket goes through a material's passes for all its batches. A VIEW carries the
 * camera, the matrix for models that face it and the depth offset last set. Once all cameras are
 * done, the batches' modifier data is cleared, and bloom and the remaining immediate drawings
 * follow.
 */
#include <algorithm>
#include <cstring>

#include "base/debug/debug.h"
#include "render/bloom/bloom.h"
#include "render/cameras/cameras.h"
#include "render/drawing/drawing.h"
#include "render/immediate/immediate.h"
#include "render/materials/materials.h"
#include "render/models/models.h"
#include "render/standard/standard_local.h"
#include "render/state/devicestate.h"

namespace {

/// One camera while its buckets are drawn.
struct VIEW {
    VQ_Camera* camera;
    MTX facing;            ///< Turns models towards the camera.
    uint32_t depthOffset;  ///< Of the projection.
};

VIEW makeView(VQ_Camera* camera)
{
    // The depth offset starts at 0, so a first pass 0 sets nothing; this takes for granted that
    // the camera's projection begins without an offset.
    VIEW view = {.camera = camera};
    MTX rotation;
    MTX_fromEuler(&rotation, MATH_PI / 2, 0, MATH_PI);
    MTX_mul(&rotation, &camera->matrix, &view.facing);
    return view;
}

/// Each pass of a material lies a little in front of the one before.
void setDepthOffset(VIEW& view, uint32_t pass)
{
    // Neighbouring buckets often need the same offset, and the projection is then left alone.
    if (view.depthOffset != pass)
        VQ_RENDER_setProjectionDepthOffset(pass);
    view.depthOffset = pass;
}

void drawSky(const VQ_CONTEXT_STD_USER_DATA& data, VIEW& view)
{
    VQ_Camera* const camera = view.camera;
    if (!data.skyModel || !(camera->flags & VQ_CAMERA_SKY))
        return;
    // The buckets before the sky may have left the offset of a later pass.
    setDepthOffset(view, 0);
    const VEC3 &follow = data.skyFollow, &offset = data.skyOffset, &scale = data.skyScale;
    // A follow of 1 moves the sky along with the camera, 0 leaves it in place. With the camera at
    // x = 50, a follow of 0.1 and an offset of 3, the sky stands at x = 8.
    const auto& [x, y, z, w] = camera->matrix.m[3];
    VQ_MTXLINK* mtxLink = &data.skyModel->link;
    mtxLink->local = {{{scale.x, 0, 0, 0},
                       {0, scale.y, 0, 0},
                       {0, 0, scale.z, 0},
                       {x * follow.x + offset.x, y * follow.y + offset.y, z * follow.z + offset.z, 1}}};
    VQ_MTXLINK_updateHierarchy(mtxLink);
    VQ_MODEL_draw(data.skyModel, camera);
}

/// Lights of a model may be fixed to the camera.
void showLights(VQ_MODEL* model, const VQ_Camera* camera)
{
    // The directions are kept per model for one camera, so they are worked out again when another
    // camera draws it.
    if (model->lightsCamera == camera)
        return;
    VQ_MODEL_updateLightDirections(camera, model);
    model->lightsCamera = camera;
    model->flags |= VQ_MODEL_LIGHT_CHANGED;
}

void setPlace(VQ_OBJECT* object, const MTX& facing)
{
    // The vertices of such objects are drawn as they are, without a matrix of their own.
    if (!(object->flags & VQ_OBJECT_FLAG_IS_DYNAMIC)) {
        _D3D_VQ_RENDER_setWorldMatrix(&VQ_IDENTITY);
        return;
    }
    // Copies the three rows of axes and leaves the fourth, the position. This writes into the
    // object itself, so a turn or scale it had in those rows is lost.
    if (object->parentModel->flags & VQ_MODEL_FACES_CAMERA)
        std::memcpy(object->link.world.m, facing.m, 3 * sizeof facing.m[0]);  // its position stays
    _D3D_VQ_RENDER_setWorldMatrix(&object->link.world);
}

void drawBucket(const VQ_BUCKET& bucket, VIEW& view)
{
    VQ_MATERIAL* material = bucket.material;
    // Otherwise stages that the last material used, and this one does not, would stay on.
    for (uint32_t stage = 0; stage < VQ_RS_NUM_TEX_STAGES; ++stage)
        _D3D_VQ_RENDER_setTexBlend(stage, VQ_TEX_BLEND_OFF);
    for (uint32_t pass = 0; pass < material->n_passes; ++pass) {
        if (material->passes[pass]->flags & VQ_RPASS_OFF)
            continue;
        setDepthOffset(view, pass);
        // The pass is set up once, from the first batch, for the whole bucket; so a bucket must
        // not be empty, and its batches must share the material.
        VQ_RENDER_beginPass(bucket.items.front().batch, pass);
        for (const auto& [batch, number, depth] : bucket.items) {
            showLights(batch->m_parentObject->parentModel, view.camera);
            setPlace(batch->m_parentObject, view.facing);
            VQ_RENDER_drawPBatchPass(batch, pass);
        }
    }
}

void drawBuckets(std::span<const VQ_BUCKET> buckets, VIEW& view)
{
    for (const VQ_BUCKET& bucket : buckets) {
        // Lets immediate drawings of lower priority come before the bucket, so that they mix with
        // the models in order.
        VQ_IMMEDIATE_renderSorted(VQ_MATERIAL_PRIORITY_DRAWFIRST, bucket.material->priority);
        drawBucket(bucket, view);
    }
}

/// A solid sky comes after these: they cover most of it, and pixels that nobody sees take time.
size_t countBeforeSky(const VQ_MODEL* sky, std::span<const VQ_BUCKET> buckets)
{
    const auto isSolid = [](const VQ_OBJECT* object) {
        const std::span batches(object->batches, object->batchCount);
        return std::ranges::all_of(batches, VQ_MATERIAL_isSolid, &VQ_PBATCH::material);
    };
    // Without a sky, or with one that is not solid throughout, nothing goes before it: the buckets
    // must then be drawn over it.
    if (!sky || !std::ranges::all_of(sky->getObjects(), isSolid))
        return 0;
    const auto isLater = [](const VQ_BUCKET& bucket) {
        return !VQ_MATERIAL_isSolid(bucket.material) || VQ_IMMEDIATE_hasBefore(bucket.material->priority);
    };
    // Stops at the first bucket that has to wait, as the order must hold: of solid, solid,
    // transparent, solid, the first two go before the sky. If none has to wait, all do.
    return std::ranges::find_if(buckets, isLater) - buckets.begin();
}

void drawCamera(const VQ_CONTEXT* context, const VQ_CONTEXT_ELEMENT_LINK* cameraLink)
{
    VQ_CONTEXT_STD_USER_DATA* data = VQ_CONTEXT_STD_getData(context);
    auto* camera = static_cast<VQ_Camera*>(cameraLink->item);
    if (!VQ_RENDER_beginCamera(camera))
        return;
    DEBUG_require(camera->visibilityId != VQ_VISIBILITY_ID_VOID, "camera->_visibilityID != VQ_VISIBILITY_ID_VOID");
    VIEW view = makeView(camera);
    // Sorted before the buckets are split, since countBeforeSky asks for immediate drawings that
    // come earlier.
    VQ_IMMEDIATE_sort(context, camera);
    const std::span<const VQ_BUCKET> buckets = data->buckets.Gather(cameraLink, true);
    const size_t beforeSky = countBeforeSky(data->skyModel, buckets);
    drawBuckets(buckets.first(beforeSky), view);
    drawSky(*data, view);
    drawBuckets(buckets.subspan(beforeSky), view);
    // Covers the whole range of priorities, for immediate drawings that no bucket's priority
    // reached.
    VQ_IMMEDIATE_renderSorted(VQ_MATERIAL_PRIORITY_DRAWFIRST, VQ_MATERIAL_PRIORITY_DRAWLAST);
    VQ_IMMEDIATE_checkRendered();
}

/// It belongs to this frame.
void forgetModifierData(const VQ_CONTEXT* context)
{
    for (const auto* camera = context->cameraList; camera; camera = camera->next)
        for (const auto* object = camera->list; object; object = object->next)
            for (const auto* batch = object->list; batch; batch = batch->next)
                std::ranges::fill(static_cast<VQ_PBATCH*>(batch->item)->modifierData, nullptr);
}

}  // namespace

void VQ_CONTEXT_STD_render(VQ_CONTEXT* context)
{
    _D3D_VQ_RENDER_resetState();
    _D3D_VQ_RENDER_beginScene();
    VQ_CONTEXT_clear();
    for (const auto* cameraLink = context->cameraList; cameraLink; cameraLink = cameraLink->next)
        drawCamera(context, cameraLink);
    // Not before the last camera is done, as one batch may be in the lists of several.
    forgetModifierData(context);
    // Back from the last camera's target; its view and world matrices must not act on what
    // follows.
    if (_D3D_VQ_RENDER_setTarget(nullptr, nullptr, nullptr)) {
        _D3D_VQ_RENDER_forceWorldMatrix(&VQ_IDENTITY);
        _D3D_VQ_RENDER_forceViewMatrix(&VQ_IDENTITY);
    }
    VQ_FSBLOOM_render();
    VQ_IMMEDIATE_render(context, nullptr, true, false);
    _D3D_VQ_RENDER_endScene();
}

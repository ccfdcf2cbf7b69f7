/*
 * Draws one pass in a fixed order: a requested grab of the frame, the queued movie rectangles,
 * each linked camera's buckets interleaved with immediate batches, and last the batches that have
 * no camera. The requests wait in a heap record behind `userData`, so VQ_CONTEXT_PAVISUI_init must
 * come before a render, a hint or a grab. Hints and grabs just change that record, and the next
 * render uses them up. Postprocess drops the camera links, so cameras have to be linked again for
 * each frame.
 */
#include "render/interface/interface.h"

#include <utility>

#include "base/debug/debug.h"
#include "render/buckets/buckets.h"
#include "render/debugdraw/text.h"
#include "render/device/device.h"
#include "render/drawing/drawing.h"
#include "render/immediate/immediate.h"
#include "render/materials/materials.h"
#include "render/models/models.h"
#include "render/scenes/scenes.h"
#include "render/state/devicestate.h"
#include "render/surfaces/surfaces.h"

namespace {

struct VQ_CONTEXT_PAVISUI_USER_DATA {
    VQ_SURFACE* grabSurface = nullptr;  ///< Null: nobody wants the frame.
    // Borrowed, like the surface: both must stay alive until the next render.
    const VQ_Viewport* grabViewport = nullptr;
    // Also the index of the next free entry in `updates`.
    uint32_t numbinkupdates = 0;
    VQ_CONTEXT_PAVISUI_BINKUPDATE updates[BINK_MAXUPDATES];
    VQ_BUCKETS buckets{
        {20'000, "gContextStdMemPointer < VQ_CONTEXT_PAVISUI_MAX_MEM_SIZE", "Out of pavisor UI context memory!"}};
};

VQ_CONTEXT_PAVISUI_USER_DATA* getData(const VQ_CONTEXT* context)
{
    return static_cast<VQ_CONTEXT_PAVISUI_USER_DATA*>(context->userData);
}

// The corners are already in pixels of the target, so neither a camera nor a matrix takes part.
void VQ_CONTEXT_PAVISUI_drawBinkUpdate(const VQ_CONTEXT_PAVISUI_BINKUPDATE& update)
{
    _D3D_VQ_RENDER_resetState();
    _D3D_VQ_RENDER_setRenderTarget(update.target);
    _D3D_VQ_RENDER_zTestOff();
    _D3D_VQ_RENDER_zWriteOff();
    _D3D_VQ_RENDER_setTexture(0, update.source->texture);
    // Without clamping, filtering at an edge could blend in texels from the opposite side.
    _D3D_VQ_RENDER_setTexAddressU(0, VQ_ADDRESS_CLAMP);
    _D3D_VQ_RENDER_setTexAddressV(0, VQ_ADDRESS_CLAMP);
    _D3D_VQ_RENDER_setTexBlend(0, VQ_TEX_BLEND_REPLACE);
    _D3D_VQ_RENDER_setVertexShader(nullptr);
    _D3D_VQ_RENDER_setFVF(D3DFVF_XYZRHW | D3DFVF_TEX1);

    const auto left = static_cast<float>(update.x), top = static_cast<float>(update.y);
    const float right = left + static_cast<float>(update.width), bottom = top + static_cast<float>(update.height);
    // In strip order: the two triangles share the diagonal from left top to right bottom. With rhw
    // 1 there is no perspective. For x 10 and width 100 the corners lie at 10 and 110.
    const struct { float x, y, z, rhw, u, v; } corners[] = {
        {left,  bottom, 0.1f, 1, 0, 1},
        {left,  top,    0.1f, 1, 0, 0},
        {right, bottom, 0.1f, 1, 1, 1},
        {right, top,    0.1f, 1, 1, 0},
    };
    g_device.d3d->DrawPrimitiveUP(D3DPT_TRIANGLESTRIP, 2, corners, sizeof corners[0]);
    _D3D_VQ_RENDER_setRenderTarget(nullptr);
}

void grabFrame(VQ_CONTEXT_PAVISUI_USER_DATA* data)
{
    // The request is cleared as it is taken, so later frames do not copy again.
    if (VQ_SURFACE* surface = std::exchange(data->grabSurface, nullptr))
        VQ_SURFACE_grabFrame(surface, data->grabViewport);
}

void drawBinkUpdates(VQ_CONTEXT_PAVISUI_USER_DATA* data)
{
    if (!data->numbinkupdates)
        return;
    _D3D_VQ_RENDER_beginScene();
    // The count drops before it is used as an index: 3 entries are drawn as 2, 1, 0, and the queue
    // is left empty.
    while (data->numbinkupdates)
        VQ_CONTEXT_PAVISUI_drawBinkUpdate(data->updates[--data->numbinkupdates]);
    _D3D_VQ_RENDER_endScene();
}

void drawBucket(const VQ_BUCKET& bucket)
{
    VQ_MATERIAL* material = bucket.material;
    for (uint32_t pass = 0; pass < material->n_passes; ++pass) {
        if (material->passes[pass]->flags & VQ_RPASS_OFF)
            continue;
        // The state of the pass is set once, from the first batch, and serves the whole bucket.
        // The bucket must therefore not be empty.
        VQ_RENDER_beginPass(bucket.items.front().batch, pass);
        for (const VQ_BUCKET_ITEM& item : bucket.items) {
            const VQ_OBJECT* object = item.batch->m_parentObject;
            const bool isPlaced = object->flags & VQ_OBJECT_FLAG_IS_DYNAMIC;
            // Batches of objects that are not dynamic are drawn with the identity, so their
            // vertices must already be in world space.
            _D3D_VQ_RENDER_setWorldMatrix(isPlaced ? &object->link.world : &VQ_IDENTITY);
            VQ_RENDER_drawPBatchPass(item.batch, pass);
        }
    }
}

void drawCamera(const VQ_CONTEXT* context, const VQ_CONTEXT_ELEMENT_LINK* cameraLink)
{
    auto* camera = static_cast<VQ_Camera*>(cameraLink->item);
    if (!VQ_RENDER_beginCamera(camera))
        return;
    VQ_IMMEDIATE_sort(context, camera);
    for (const VQ_BUCKET& bucket : getData(context)->buckets.Gather(cameraLink, false)) {
        // Immediate batches of lower priority go before the bucket, which keeps both kinds in one
        // order.
        VQ_IMMEDIATE_renderSorted(VQ_MATERIAL_PRIORITY_DRAWFIRST, bucket.material->priority);
        drawBucket(bucket);
    }
    // What lies beyond the last bucket, or everything if the camera has no buckets.
    VQ_IMMEDIATE_renderSorted(VQ_MATERIAL_PRIORITY_DRAWFIRST, VQ_MATERIAL_PRIORITY_DRAWLAST);
    VQ_IMMEDIATE_checkRendered();
}

}  // namespace

void VQ_CONTEXT_PAVISUI_init(VQ_CONTEXT* context)
{
    context->userData = new VQ_CONTEXT_PAVISUI_USER_DATA;
    VQ_SM* tfcManager = VQ_SM_TFC_create();
    if (DEBUG_require(tfcManager, "tfcManager != NULL"))
        VQ_CONTEXT_addSceneManager(context, tfcManager);
}

void VQ_CONTEXT_PAVISUI_preprocess(VQ_CONTEXT* context)
{
    VQ_SM_processAll(context);
    VQ_TEXT_render();
}

void VQ_CONTEXT_PAVISUI_render(VQ_CONTEXT* context)
{
    grabFrame(getData(context));
    drawBinkUpdates(getData(context));
    // The movies leave depth testing off and their own texture state behind.
    _D3D_VQ_RENDER_resetState();
    _D3D_VQ_RENDER_beginScene();
    VQ_CONTEXT_clear();
    for (const auto* cameraLink = context->cameraList; cameraLink; cameraLink = cameraLink->next)
        drawCamera(context, cameraLink);
    _D3D_VQ_RENDER_setTarget(nullptr, nullptr, nullptr);
    VQ_IMMEDIATE_render(context, nullptr, true, false);
    _D3D_VQ_RENDER_endScene();
}

void VQ_CONTEXT_PAVISUI_postprocess(VQ_CONTEXT* context)
{
    VQ_CONTEXT_emptyLinks();
    // Otherwise the next render would walk the old list.
    context->cameraList = nullptr;
}

void VQ_CONTEXT_PAVISUI_shutdown(VQ_CONTEXT* context)
{
    // The managers go while the context still has its data.
    VQ_SM_destroyAll(context);
    delete getData(context);
    context->userData = nullptr;
}

uintptr_t VQ_CONTEXT_PAVISUI_hint(VQ_CONTEXT* context, uintptr_t hint, uintptr_t record)
{
    VQ_CONTEXT_PAVISUI_USER_DATA* data = getData(context);
    switch (hint) {
    case VQ_CONTEXT_PAVISUI_ADD_BINKUPDATE:
        // The record is copied, so the caller may reuse it. With 8 entries stored, another one is
        // dropped.
        if (data->numbinkupdates < BINK_MAXUPDATES)
            data->updates[data->numbinkupdates++] = *reinterpret_cast<VQ_CONTEXT_PAVISUI_BINKUPDATE*>(record);
        DEBUG_require(data->numbinkupdates < BINK_MAXUPDATES,
                      "((VQ_CONTEXT_PAVISUI_USER_DATA*)context->userData)->numbinkupdates < BINK_MAXUPDATES");
        return 0;
    case VQ_CONTEXT_PAVISUI_CLEAR_BINKUPDATES:
        data->numbinkupdates = 0;
        return 0;
    }
    DEBUG_abortPrintf("Unrecognized hint detected in pavisUI context");
}

// A second request before the next render replaces the first, and a null surface cancels it.
void VQ_CONTEXT_PAVISUI_grabFrame(VQ_CONTEXT* context, VQ_SURFACE* surface, const VQ_Viewport* viewport)
{
    VQ_CONTEXT_PAVISUI_USER_DATA* data = getData(context);
    data->grabSurface = surface;
    data->grabViewport = viewport;
}

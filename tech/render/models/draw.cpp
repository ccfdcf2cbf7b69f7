// A model that is drawn at once, and not through a scene manager: skies, and models of the interface.
#include "render/cameras/cameras.h"
#include "render/drawing/drawing.h"
#include "render/materials/materials.h"
#include "render/models/models.h"
#include "render/scenes/scenes.h"
#include "render/state/devicestate.h"

namespace {

// Draws the passes in order; the batch must have a material.
void drawBatch(VQ_PBATCH* batch)
{
    VQ_MATERIAL* material = batch->material;
    for (uint32_t pass = 0; pass < material->n_passes; ++pass) {
        if (material->passes[pass]->flags & VQ_RPASS_OFF)
            continue;
        VQ_RENDER_beginPass(batch, pass);
        VQ_RENDER_drawPBatchPass(batch, pass);
    }
}

}  // namespace

// Reads each object's world matrix as it stands, so the links must be updated before.
void VQ_MODEL_draw(VQ_MODEL* model, VQ_Camera* camera)
{
    VQ_MODEL_updateLightDirections(camera, model);
    const bool isMarked = camera->visibilityId != VQ_VISIBILITY_ID_VOID;
    // Keeps the marks in keepMask and drops the others before new ones are added.
    if (isMarked)
        model->visibility &= camera->keepMask;
    for (VQ_OBJECT* object : model->getObjects()) {
        const uint32_t seen = VQ_SM_TFC_testObject(object, camera);
        if (!seen)
            continue;
        // Widened before the shift so that high bits survive: seen 3 with visibilityId 40 sets
        // bits 40 and 41. The void id is never used as a shift.
        const uint64_t marks = isMarked ? uint64_t{seen} << camera->visibilityId : 0;
        model->visibility |= marks;
        // Set once per object, since its batches share the matrix.
        _D3D_VQ_RENDER_forceWorldMatrix(&object->link.world);
        for (VQ_PBATCH& batch : std::span(object->batches, object->batchCount)) {
            batch.visibility |= marks;
            drawBatch(&batch);
        }
    }
}

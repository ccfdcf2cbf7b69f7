/*
 * The standard context's callbacks from its making to its end, and the choice of its sky. Init
 * creates the user data that the other functions read; each frame is prepared by preprocess and
 * cleared by postprocess; shutdown gives back sky, scenes, managers and data.
 */
#include "render/standard/standard.h"

#include "base/debug/debug.h"
#include "render/debugdraw/text.h"
#include "render/models/models.h"
#include "render/projectors/projectors.h"
#include "render/scenes/scenes.h"
#include "render/shadows/shadows.h"
#include "render/standard/standard_local.h"

void VQ_CONTEXT_STD_init(VQ_CONTEXT* context)
{
    context->userData = new VQ_CONTEXT_STD_USER_DATA;
    VQ_SM* tfcManager = VQ_SM_TFC_create();
    if (DEBUG_require(tfcManager, "pUserData->tfcManager != NULL"))
        VQ_CONTEXT_addSceneManager(context, tfcManager);
}

void VQ_CONTEXT_STD_preprocess(VQ_CONTEXT* context)
{
    // The order counts: shadows must come after VQ_PROJMAP_process.
    VQ_SM_processAll(context);
    VQ_PROJMAP_process(context);
    VQ_SHADOWMAP_process(context);
    VQ_TEXT_render();
}

void VQ_CONTEXT_STD_postprocess(VQ_CONTEXT* context)
{
    VQ_CONTEXT_emptyLinks();
    // The list is made of the links just emptied, so it must not outlive them.
    context->cameraList = nullptr;
}

void VQ_CONTEXT_STD_shutdown(VQ_CONTEXT* context)
{
    // Drops the reference to the sky while the user data still exists.
    VQ_CONTEXT_STD_setSkyModel(context, nullptr, {}, {}, {});
    for (VQ_CONTEXT_STD_SCENE& scene : VQ_CONTEXT_STD_getData(context)->scenes)
        if (scene.model)
            VQ_CONTEXT_STD_unloadScene(context, &scene);
    VQ_SM_destroyAll(context);
    delete VQ_CONTEXT_STD_getData(context);
    context->userData = nullptr;
}

uintptr_t VQ_CONTEXT_STD_hint(VQ_CONTEXT*, uintptr_t, uintptr_t)
{
    return 0;
}

void VQ_CONTEXT_STD_setSkyModel(VQ_CONTEXT* context, VQ_MODEL* model, const VEC3& follow, const VEC3& offset,
                                const VEC3& scale)
{
    VQ_CONTEXT_STD_USER_DATA* data = VQ_CONTEXT_STD_getData(context);
    if (data->skyModel)
        data->skyModel->references.Drop();
    data->skyModel = model;
    // Follow, offset and scale keep their old values, which nobody reads without a sky.
    if (!model)
        return;
    model->references.Add();
    data->skyFollow = follow;
    data->skyOffset = offset;
    data->skyScale = scale;
}

/// The render library's context for interfaces: not built yet. Until then the cameras draw immediate batches only.
#pragma once
#include "render/cameras/cameras.h"
#include "render/contexts/contexts.h"
#include "render/debugdraw/text.h"
#include "render/immediate/immediate.h"
#include "render/state/devicestate.h"

inline void VQ_CONTEXT_PAVISUI_init(VQ_CONTEXT*) {}
inline void VQ_CONTEXT_PAVISUI_preprocess(VQ_CONTEXT*) { VQ_TEXT_render(); }
inline void VQ_CONTEXT_PAVISUI_render(VQ_CONTEXT* context)
{
    _D3D_VQ_RENDER_beginScene();
    SET_NODE* node = nullptr;
    // A null node starts the walk and a null result ends it. Without cameras only the last draw
    // below takes place.
    while ((node = LIST_getNext(&context->cameras, node))) {
        auto* camera = static_cast<VQ_Camera*>(SET_getPointer(node));
        VQ_CAMERA_update(camera);
        // Sorting takes the camera, so it is done anew for each one, after its update and before
        // its batches are drawn from the first priority to the last.
        VQ_IMMEDIATE_sort(context, camera);
        VQ_IMMEDIATE_renderSorted(VQ_MATERIAL_PRIORITY_DRAWFIRST, VQ_MATERIAL_PRIORITY_DRAWLAST);
    }
    VQ_IMMEDIATE_render(context, nullptr, true, false);
    _D3D_VQ_RENDER_endScene();
}
inline void VQ_CONTEXT_PAVISUI_postprocess(VQ_CONTEXT*) {}
inline void VQ_CONTEXT_PAVISUI_shutdown(VQ_CONTEXT*) {}
inline uintptr_t VQ_CONTEXT_PAVISUI_hint(VQ_CONTEXT*, uintptr_t, uintptr_t) { return 0; }

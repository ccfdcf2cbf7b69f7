/// The standard render context draws the world: scenes, each a model with its octree, the dynamic objects that were
/// added to the context, a sky behind them, and immediate batches between their materials. Life cycle: install the
/// callbacks with the setters of contexts.h; VQ_CONTEXT_initAll runs the first one. Main thread; a loading thread that
/// was marked in the context may load and unload scenes.
#pragma once
#include "base/maths/maths.h"
#include "render/contexts/contexts.h"

void VQ_CONTEXT_STD_init(VQ_CONTEXT* context);
void VQ_CONTEXT_STD_preprocess(VQ_CONTEXT* context);
void VQ_CONTEXT_STD_render(VQ_CONTEXT* context);
void VQ_CONTEXT_STD_postprocess(VQ_CONTEXT* context);
void VQ_CONTEXT_STD_shutdown(VQ_CONTEXT* context);
uintptr_t VQ_CONTEXT_STD_hint(VQ_CONTEXT* context, uintptr_t a, uintptr_t b);  ///< Does nothing.

struct VQ_CONTEXT_STD_SCENE {
    VQ_MODEL* model;  ///< Null: the slot is free.
    VQ_SM* m_manager;
};
/// Reads NAME.vqd and the octree NAME.smd. Null when there is no such model. A scene is not drawn until it is enabled.
VQ_CONTEXT_STD_SCENE* VQ_CONTEXT_STD_loadScene(VQ_CONTEXT* context, const char* name);
void VQ_CONTEXT_STD_unloadScene(VQ_CONTEXT* context, VQ_CONTEXT_STD_SCENE* scene);
bool VQ_CONTEXT_STD_enableScene(VQ_CONTEXT_STD_SCENE* scene);   ///< False when it was enabled already.
bool VQ_CONTEXT_STD_disableScene(VQ_CONTEXT_STD_SCENE* scene);  ///< False when it was disabled already.

/// The sky stands at the camera's place x follow + offset. Null: no sky.
void VQ_CONTEXT_STD_setSkyModel(VQ_CONTEXT* context, VQ_MODEL* model, const VEC3& follow, const VEC3& offset,
                                const VEC3& scale);

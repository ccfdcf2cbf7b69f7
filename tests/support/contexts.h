/// Contexts like the game's, each alone in its chain, for tests and benchmarks.
#pragma once
#include "render/interface/interface.h"
#include "render/standard/standard.h"

/// Selects it, and returns its id.
inline uint32_t openInterfaceContext()
{
    VQ_CONTEXT_openChain();
    const uint32_t id = VQ_CONTEXT_create("Interface");
    VQ_CONTEXT_select(id);
    VQ_CONTEXT_setInitFunc(VQ_CONTEXT_PAVISUI_init);
    VQ_CONTEXT_setPreprocessFunc(VQ_CONTEXT_PAVISUI_preprocess);
    VQ_CONTEXT_setRenderFunc(VQ_CONTEXT_PAVISUI_render);
    VQ_CONTEXT_setPostprocessFunc(VQ_CONTEXT_PAVISUI_postprocess);
    VQ_CONTEXT_setShutdownFunc(VQ_CONTEXT_PAVISUI_shutdown);
    VQ_CONTEXT_setHintFunc(VQ_CONTEXT_PAVISUI_hint);
    VQ_CONTEXT_initAll();
    return id;
}

inline VQ_CONTEXT* openWorldContext()
{
    VQ_CONTEXT_openChain();
    VQ_CONTEXT* context = VQ_CONTEXT_select(VQ_CONTEXT_create("World"));
    VQ_CONTEXT_setInitFunc(VQ_CONTEXT_STD_init);
    VQ_CONTEXT_setPreprocessFunc(VQ_CONTEXT_STD_preprocess);
    VQ_CONTEXT_setRenderFunc(VQ_CONTEXT_STD_render);
    VQ_CONTEXT_setPostprocessFunc(VQ_CONTEXT_STD_postprocess);
    VQ_CONTEXT_setShutdownFunc(VQ_CONTEXT_STD_shutdown);
    VQ_CONTEXT_initAll();
    return context;
}

/// The pavisUI context draws what lies over the world: menus, the HUD, text and movies. Of each camera that was added
/// to it, the immediate batches and the models that it sees, in the order of their priorities; then the batches of the
/// screen. Life cycle: install the callbacks with the setters of contexts.h; VQ_CONTEXT_initAll runs the first one.
/// Main thread.
#pragma once
#include "render/contexts/contexts.h"

struct VQ_SURFACE;
struct VQ_Viewport;

void VQ_CONTEXT_PAVISUI_init(VQ_CONTEXT* context);
void VQ_CONTEXT_PAVISUI_preprocess(VQ_CONTEXT* context);
void VQ_CONTEXT_PAVISUI_render(VQ_CONTEXT* context);
void VQ_CONTEXT_PAVISUI_postprocess(VQ_CONTEXT* context);
void VQ_CONTEXT_PAVISUI_shutdown(VQ_CONTEXT* context);
uintptr_t VQ_CONTEXT_PAVISUI_hint(VQ_CONTEXT* context, uintptr_t hint, uintptr_t record);

/// What VQ_CONTEXT_hint takes.
enum VQ_CONTEXT_PAVISUI_HINT : uintptr_t {
    VQ_CONTEXT_PAVISUI_ADD_BINKUPDATE = 5,     ///< With a record as below; the next frame begins with it.
    VQ_CONTEXT_PAVISUI_CLEAR_BINKUPDATES = 6,  ///< Their surfaces will be gone.
};

/// A movie's frame, drawn without a camera.
struct VQ_CONTEXT_PAVISUI_BINKUPDATE {
    VQ_SURFACE* target;           ///< Null: the frame.
    int32_t x, y, width, height;  ///< Pixels of the target.
    VQ_SURFACE* source;           ///< With a texture.
};
constexpr uint32_t BINK_MAXUPDATES = 8;

/// The next frame is copied into the surface, once, as it is before this context draws on it.
void VQ_CONTEXT_PAVISUI_grabFrame(VQ_CONTEXT* context, VQ_SURFACE* surface, const VQ_Viewport* viewport);

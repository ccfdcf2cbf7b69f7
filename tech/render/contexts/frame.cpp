/*
 * Drives the frame: the former one is finished and shown, a new one is begun, and the contexts are
 * drawn in chain order through their callbacks. Each context is current while its callbacks run,
 * and the caller's choice is restored at the end.
 */
#include "base/debug/debug.h"
#include "base/debug/messageprofiler.h"
#include "base/messages/messages.h"
#include "base/threads/threads.h"
#include "render/contexts/contexts_local.h"
#include "render/device/device.h"
#include "render/drawing/drawing.h"
#include "render/library/library.h"
#include "render/shadows/shadows.h"

namespace {

void draw(VQ_CONTEXT* context)
{
    if (!(context->flags & VQ_CONTEXT_ENABLED))
        return;
    g_contexts.current = context;
    for (const VQ_CONTEXT_CALLBACK callback : {context->Preprocess, context->Render, context->Postprocess})
        if (callback)
            callback(context);
}

/// Whoever wants to time a context attaches DEBUG_profileHandler to the message of its name.
void sendTime(const VQ_CONTEXT* context, DEBUG_PROFILE_TYPE type)
{
    // The stamp is set before the message goes out, so that a handler finds the time of this
    // event.
    DEBUG_setProfileStamp(TIMER_getMicroseconds());
    MSG_send(context->name, type);
}

}  // namespace

void VQ_CONTEXT_renderAll()
{
    VQ_CONTEXT* const previous = g_contexts.current;
    VQ_CONTEXT_flip();
    for (VQ_CONTEXT* context = g_contexts.first; context; context = context->next) {
        // Both messages are sent for a disabled context too, although draw returns at once for it.
        sendTime(context, PROFILE_START);
        draw(context);
        sendTime(context, PROFILE_STOP);
    }
    g_contexts.current = previous;
}

void VQ_CONTEXT_flip()
{
    VQ_SHADOWMAP_finishFrame();
    // Skipped if the frame has been presented already, so that it is not shown twice.
    if (!vq.framePresented)
        VQ_RENDER_present();
    vq.framePresented = false;
    VQ_DEVICE_checkLost();
    VQ_RENDER_beginFrame();
}

// Begins no frame and sends no times; a disabled context is not drawn here either.
void VQ_CONTEXT_renderById(uint32_t id)
{
    VQ_CONTEXT* const previous = g_contexts.current;
    VQ_CONTEXT* context = VQ_CONTEXT_find(id);
    if (DEBUG_require(context, "context"))
        draw(context);
    g_contexts.current = previous;
}

void VQ_CONTEXT_emptyHook() {}

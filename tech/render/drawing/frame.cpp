// The frame's buffers, from its begin to the screen.

#include "base/debug/debug.h"
#include "base/files/files.h"
#include "base/memory/memory.h"
#include "base/startup/videomode.h"
#include "render/device/device.h"
#include "render/drawing/drawing.h"
#include "render/library/library.h"
#include "render/shaders/shaders.h"
#include "render/state/devicestate.h"
#include "render/surfaces/surfaces.h"
#include "render/textures/textures.h"

constinit VQ_FRAME g_frame{};

namespace {

/// It lives as long as the device, without a reference of ours.
IDirect3DSurface9* getBackBuffer()
{
    // GetBackBuffer adds a reference, which is given back at once, so callers must not release the
    // result. It is null when the call fails.
    IDirect3DSurface9* colour = nullptr;
    if (DEBUG_require(SUCCEEDED(g_device.d3d->GetBackBuffer(0, 0, D3DBACKBUFFER_TYPE_MONO, &colour)), "hRes==D3D_OK",
                      "Failed to get D3D back colour buffer!"))
        colour->Release();
    return colour;
}

VQ_Texture* createBuffer(const char* name)
{
    VQ_Texture* buffer = VQ_TEXTURE_createTarget({.flags = VQ_SURFACEDESC_KEEP_WORD,
                                                  .word = VIDMODE_getBpp(),
                                                  .width = VQ_SURFACE_SCREEN,
                                                  .height = VQ_SURFACE_SCREEN,
                                                  .colourFormat = g_device.backBufferFormat,
                                                  .depthFormat = g_device.depthFormat},
                                                 name);
    // A new target has undefined contents, and VQ_RENDER_clear works on the target that is set.
    // The buffer stays set afterwards.
    _D3D_VQ_RENDER_setTarget(buffer->surface, nullptr, nullptr);
    VQ_RENDER_clear(0, 0, 0, 0, 1, 0);
    return buffer;
}

/// "backBuffer" always shows the frame that is being drawn, and "frontBuffer" the one before.
void VQ_RENDER_swapFrameBuffers()
{
    // Without the copy pass, frames go straight to the device's back buffer, and no texture holds
    // the previous one.
    if (!g_device.copyPass) {
        _D3D_VQ_RENDER_setTarget(g_frame.previousSurface, nullptr, nullptr);
        VQ_RENDER_clearToPlaceholder();
        return;
    }
    // The two surfaces stay where they are and trade only their colours. If A has just been drawn
    // and B is older, A moves to previousSurface and B is drawn over next.
    std::swap(g_frame.surface->colour, g_frame.previousSurface->colour);
    std::swap(g_frame.surface->colourTexture, g_frame.previousSurface->colourTexture);
    // Materials may hold on to these two textures, so the objects stay the same and only the
    // Direct3D texture inside them changes.
    g_frame.backBuffer->d3d = g_frame.surface->colourTexture;
    g_frame.frontBuffer->d3d = g_frame.previousSurface->colourTexture;
}

void VQ_RENDER_copyToBackBuffer()
{
    DEBUG_require(SUCCEEDED(g_device.d3d->StretchRect(g_frame.surface->colour, nullptr, getBackBuffer(), nullptr,
                                                      D3DTEXF_NONE)),
                  "hRes==D3D_OK", "Failed to copy the frame!");
}

}  // namespace

void VQ_RENDER_createFrameBuffers()
{
    // Both buffers are made together, so one stands for both.
    if (g_frame.frontBuffer)
        return;
    g_frame.frontBuffer = createBuffer("frontBuffer");
    g_frame.backBuffer = createBuffer("backBuffer");
}

void VQ_RENDER_initFrameBuffers()
{
    VQ_RENDER_createFrameBuffers();
    // The surfaces must be known before the null target is set below, because null then means the
    // first of them.
    g_frame.surface = g_frame.backBuffer->surface;
    g_frame.previousSurface = g_frame.frontBuffer->surface;
    _D3D_VQ_RENDER_setTarget(nullptr, nullptr, nullptr);
}

void VQ_RENDER_releaseFrameBuffers()
{
    VQ_TEXTURE_deleteTarget(g_frame.frontBuffer);
    VQ_TEXTURE_deleteTarget(g_frame.backBuffer);
    if (g_frame.receiverShader)
        VQ_DB_deletePixelShader(g_frame.receiverShader);
    // With everything null again, the buffers and the shader are created anew when they are next
    // needed.
    g_frame = {};
}

IDirect3DSurface9* VQ_RENDER_getFrameColour()
{
    // Until VQ_RENDER_initFrameBuffers has run there is no surface, and the device's back buffer
    // takes its place.
    return g_device.copyPass && g_frame.surface ? g_frame.surface->colour : getBackBuffer();
}

void VQ_RENDER_beginFrame()
{
    VQ_RENDER_swapFrameBuffers();
    // This has to follow the swap, which has just changed the colour that null stands for or left
    // another target set.
    _D3D_VQ_RENDER_setTarget(nullptr, nullptr, nullptr);
}

void VQ_RENDER_present()
{
    if (g_device.copyPass)
        VQ_RENDER_copyToBackBuffer();
    // A texture that stayed bound could be the one the next frame draws into, and Direct3D 9
    // leaves reading and writing the same texture undefined.
    for (uint32_t stage = 0; stage < VQ_RS_NUM_TEX_STAGES; ++stage)
        _D3D_VQ_RENDER_setTexture(stage, nullptr);
    _D3D_VQ_RENDER_setIndices(nullptr);
    _D3D_VQ_RENDER_setTarget(nullptr, nullptr, nullptr);
    // A device that is lost here is noticed by VQ_DEVICE_checkLost, which asks the device itself.
    g_device.d3d->Present(nullptr, nullptr, nullptr, nullptr);
}

void VQ_RENDER_clearToPlaceholder()
{
    // Bit 2 of the counter changes every four frames: 0 to 3 are blue, 4 to 7 yellow.
    const bool isYellow = vq.frameCounter & 4;
    VQ_RENDER_clear(isYellow ? 1.0f : 0.5f, isYellow ? 1.0f : 0.5f, isYellow ? 0.5f : 1.0f, 1.0f, 1, 0);
}

// ---- First draws ----------------------------------------------------------------------------------------------------

void VQ_RENDER_loadDrawList(const char* file)
{
    // A list that can't be loaded is no error; only the message tells of it.
    uint32_t size = 0;
    const MEM_PTR<char> text(static_cast<char*>(FILE_loadEx(file, MEM_TOPDOWN | FILEFLAG_IGNOREASSERTS, &size, 1)));
    if (text)
        D3DDRAWS_setList(g_device.d3d, text.get());
    else
        DEBUG_printf("%s is missing or empty: the picture will stop now and then\n", file);
}

bool VQ_RENDER_makeNextDraw()
{
    return D3DDRAWS_makeNext(g_device.d3d);
}

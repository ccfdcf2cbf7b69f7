/*
 * Creates, lists, rebuilds and deletes off-screen surfaces, and copies the frame into them. A
 * surface is a lasting record around Direct3D objects that can be released and made again, so
 * pointers to the record survive a device reset while the objects do not. Sizes given as negative
 * codes are resolved against the back buffer, and the code is kept so that a rebuild can resolve
 * it anew. Around a reset, releaseObjects has to run before recreate. The device's list of
 * surfaces is changed under its mutex.
 */
#include "render/surfaces/surfaces.h"

#include <algorithm>
#include <bit>

#include "base/debug/debug.h"
#include "base/threads/threads.h"
#include "render/cameras/cameras.h"
#include "render/device/device.h"
#include "render/drawing/drawing.h"
#include "render/library/library.h"
#include "render/memory/memory.h"
#include "render/state/devicestate.h"
#include "render/textures/textures.h"

namespace {

// A code of -1 shifts by 0, -2 by 1, and so on: on a screen 1080 high, -2 gives 540, or 512 where
// only powers of two are allowed. Sizes of 0 or more pass through unrounded.
int16_t resolveSide(int16_t side, uint32_t screenSide)
{
    if (side >= 0)
        return side;
    const uint32_t resolved = screenSide >> (-side - 1);
    return static_cast<int16_t>(g_device.powersOfTwoOnly ? std::bit_floor(resolved) : resolved);
}

/// An empty surface still gets a texture.
int16_t textureSide(int16_t side)
{
    return side ? side : 2;
}

// Picks the expression text by the error, so that the assertion names the cause. It does not stop
// the caller, which has to test the pointer itself.
void checkTexture(HRESULT result, const char* message)
{
    const char* expression = result == D3DERR_INVALIDCALL        ? "hRes!=D3DERR_INVALIDCALL"
                             : result == D3DERR_OUTOFVIDEOMEMORY ? "hRes!=D3DERR_OUTOFVIDEOMEMORY"
                             : result == E_OUTOFMEMORY           ? "hRes!=E_OUTOFMEMORY"
                                                                 : "hRes==D3D_OK";
    DEBUG_require(result == D3D_OK, expression, "%s", message);
}

void createColour(VQ_SURFACE* surface)
{
    const VQ_SURFACEDESC& desc = surface->desc;
    const DWORD usage = (desc.flags & VQ_SURFACEDESC_IS_RENDER_TARGET ? D3DUSAGE_RENDERTARGET : 0) |
                        (desc.flags & VQ_SURFACEDESC_IS_DYNAMIC ? D3DUSAGE_DYNAMIC : 0);
    // Direct3D accepts render targets and dynamic textures in the default pool only, so a
    // descriptor must not combine the managed flag with either of those.
    const D3DPOOL pool = desc.flags & VQ_SURFACEDESC_IS_MANAGED ? D3DPOOL_MANAGED : D3DPOOL_DEFAULT;
    checkTexture(g_device.d3d->CreateTexture(textureSide(desc.width), textureSide(desc.height), surface->levels, usage,
                                             desc.colourFormat, pool, &surface->colourTexture, nullptr),
                 "Failed to create D3D render surface texture!");
    // GetSurfaceLevel adds a reference, so the level is released separately from its texture.
    if (surface->colourTexture)
        checkTexture(surface->colourTexture->GetSurfaceLevel(0, &surface->colour),
                     "Failed to get D3D render surface from texture!");
}

void createDepth(VQ_SURFACE* surface)
{
    const VQ_SURFACEDESC& desc = surface->desc;
    checkTexture(g_device.d3d->CreateTexture(textureSide(desc.width), textureSide(desc.height), 1,
                                             D3DUSAGE_DEPTHSTENCIL, desc.depthFormat, D3DPOOL_DEFAULT,
                                             &surface->depthTexture, nullptr),
                 "Failed to create D3D depth stencil surface texture!");
    if (surface->depthTexture)
        checkTexture(surface->depthTexture->GetSurfaceLevel(0, &surface->depth),
                     "Failed to get D3D depth stencil surface from texture!");
}

// Overwrites the object pointers without releasing them, so they must be null on entry. A failed
// creation leaves the surface without that buffer.
void createObjects(VQ_SURFACE* surface)
{
    if (surface->desc.flags & VQ_SURFACEDESC_HAS_COLOR)
        createColour(surface);
    if (surface->desc.flags & VQ_SURFACEDESC_HAS_DEPTH)
        createDepth(surface);
}

template<class T>
void release(T*& object)
{
    if (object)
        object->Release();
    object = nullptr;
}

}  // namespace

VQ_SURFACE* VQ_SURFACE_create(VQ_SURFACEDESC* desc)
{
    return VQ_SURFACE_createLevels(desc, 1);
}

// Returns null only when there is no memory for the record. If Direct3D refuses a texture, the
// surface is still listed and returned, without that buffer.
VQ_SURFACE* VQ_SURFACE_createLevels(VQ_SURFACEDESC* desc, uint32_t levels)
{
    auto* surface = VQ_MEM_new<VQ_SURFACE>();
    if (!surface)
        return nullptr;
    surface->levels = levels;
    // Must be read before resolveSize overwrites the codes: -2 is kept as -2, while a fixed 256
    // gives 0.
    surface->widthCode = std::min<int16_t>(desc->width, 0);
    surface->heightCode = std::min<int16_t>(desc->height, 0);
    VQ_SURFACE_resolveSize(desc);
    surface->desc = *desc;
    if (!(desc->flags & VQ_SURFACEDESC_KEEP_WORD))
        surface->desc.word = 0;
    // The caller learns the size of the actual texture. The record was copied earlier, so an empty
    // surface keeps 0 there while the descriptor now says 2.
    desc->width = textureSide(desc->width);
    desc->height = textureSide(desc->height);
    createObjects(surface);

    const MUTEX_LOCK lock(g_device.surfacesMutex);
    surface->next = g_device.surfaces;
    g_device.surfaces = surface;
    return surface;
}

void VQ_SURFACE_resolveSize(VQ_SURFACEDESC* desc)
{
    desc->width = resolveSide(desc->width, g_device.parameters.BackBufferWidth);
    desc->height = resolveSide(desc->height, g_device.parameters.BackBufferHeight);
}

void VQ_SURFACE_delete(VQ_SURFACE* surface)
{
    // An attached texture is reported and then detached, so deletion goes on either way.
    if (!DEBUG_require(!surface->texture, "surface->texture==NULL",
                       "Cannot delete surface that is still attached to a texture!"))
        VQ_SURFACE_detachTexture(surface);
    // Comes before the release, so that the drawing state no longer names the surface when its
    // buffers go.
    _D3D_VQ_RENDER_forgetSurface(surface);
    VQ_SURFACE_releaseObjects(surface);

    const MUTEX_LOCK lock(g_device.surfacesMutex);
    // Walks the links rather than the records, so the head of the list needs no special case. A
    // surface that is not in the list is still freed.
    VQ_SURFACE** place = &g_device.surfaces;
    while (*place && *place != surface)
        place = &(*place)->next;
    if (*place)
        *place = surface->next;
    MEM_free(surface);
}

// Direct3D refuses to reset a device while default-pool objects exist. Each pointer is nulled
// after its release, so a second call finds nothing to do.
void VQ_SURFACE_releaseObjects(VQ_SURFACE* surface)
{
    // The attached texture borrows the pointer without a reference of its own, so it must lose it
    // along with the surface.
    if (surface->texture)
        surface->texture->d3d = nullptr;
    release(surface->colour);
    release(surface->colourTexture);
    release(surface->depth);
    release(surface->depthTexture);
}

void VQ_SURFACE_recreate(VQ_SURFACE* surface)
{
    VQ_SURFACEDESC& desc = surface->desc;
    // Puts the code back in place of the old texel size, so that it is resolved against the new
    // screen: -2 gave 640 at a width of 1280 and gives 960 at 1920. Fixed sides keep their size.
    if (surface->widthCode)
        desc.width = surface->widthCode;
    if (surface->heightCode)
        desc.height = surface->heightCode;
    VQ_SURFACE_resolveSize(&desc);
    // One side that follows the screen is enough for the colour format to follow the back buffer
    // as well.
    if (surface->widthCode || surface->heightCode)
        desc.colourFormat = g_device.backBufferFormat;
    createObjects(surface);
    // The texture record stays the same, so its users see the new object and size without
    // attaching again.
    if (VQ_Texture* texture = surface->texture) {
        texture->d3d = surface->colourTexture;
        texture->width = desc.width;
        texture->height = desc.height;
    }
}

// ---- Frame grab -----------------------------------------------------------------------------------------------------

namespace {

struct AREA { float left, top, right, bottom; };

/// The part of the frame that a viewport shows, as fractions. False when there is none.
bool clipArea(const VQ_Viewport* viewport, AREA* area)
{
    *area = {0, 0, 1, 1};
    // Cuts the viewport to the frame: x = -0.25 with a width of 0.5 leaves 0 to 0.25.
    if (viewport)
        *area = {std::max(viewport->x, 0.0f), std::max(viewport->y, 0.0f),
                 std::min(viewport->x + viewport->width, 1.0f), std::min(viewport->y + viewport->height, 1.0f)};
    return area->left < area->right && area->top < area->bottom;
}

void copyFrame(VQ_SURFACE* surface, const AREA& area)
{
    // Pixel centres lie on whole numbers, those of texels half a texel further.
    const float du = 0.5f / static_cast<float>(g_device.parameters.BackBufferWidth);
    const float dv = 0.5f / static_cast<float>(g_device.parameters.BackBufferHeight);
    const float width = surface->desc.width, height = surface->desc.height;
    // Positions are in pixels of the surface, coordinates in fractions of the frame, so the area
    // is stretched over the whole surface whatever its proportions. The corners are in strip
    // order, giving two triangles.
    const struct { float x, y, z, rhw, u, v; } quad[] = {
        {0,     0,      1, 1, area.left + du,  area.top + dv},
        {width, 0,      1, 1, area.right + du, area.top + dv},
        {0,     height, 1, 1, area.left + du,  area.bottom + dv},
        {width, height, 1, 1, area.right + du, area.bottom + dv},
    };
    // Has to come first, as it binds the frame and clears the textures, which would undo the
    // settings below. The earlier state is not restored afterwards.
    _D3D_VQ_RENDER_resetState();
    _D3D_VQ_RENDER_zTestOff();
    _D3D_VQ_RENDER_zWriteOff();
    _D3D_VQ_RENDER_setRenderTarget(surface);
    _D3D_VQ_RENDER_setTexture(0, g_frame.backBuffer);
    _D3D_VQ_RENDER_setTexAddressU(0, VQ_ADDRESS_CLAMP);
    _D3D_VQ_RENDER_setTexAddressV(0, VQ_ADDRESS_CLAMP);
    _D3D_VQ_RENDER_setTexBlend(0, VQ_TEX_BLEND_REPLACE);
    _D3D_VQ_RENDER_setTexBlend(1, VQ_TEX_BLEND_REPLACE);
    _D3D_VQ_RENDER_setVertexShader(nullptr);
    _D3D_VQ_RENDER_setFVF(D3DFVF_XYZRHW | D3DFVF_TEX1);
    g_device.d3d->DrawPrimitiveUP(D3DPT_TRIANGLESTRIP, 2, quad, sizeof *quad);
}

}  // namespace

void VQ_SURFACE_grabFrame(VQ_SURFACE* surface, const VQ_Viewport* viewport)
{
    // The checks stop at the first failure, so a null surface is reported without being read.
    const bool isTarget =
        DEBUG_require(surface, "surface!=NULL", "[VQ] Passed NULL surface pointer!") &&
        DEBUG_require(surface->desc.flags & VQ_SURFACEDESC_HAS_COLOR, "surface->desc.flags & VQ_SURFACEDESC_HAS_COLOR",
                      "[VQ] Surface must have a colour buffer!") &&
        DEBUG_require(surface->desc.flags & VQ_SURFACEDESC_IS_RENDER_TARGET,
                      "surface->desc.flags & VQ_SURFACEDESC_IS_RENDER_TARGET", "[VQ] Surface must be a render target!");
    if (!isTarget)
        return;
    // Opens a scene of its own. Direct3D scenes do not nest, so this must be called outside one.
    _D3D_VQ_RENDER_beginScene();
    AREA area;
    // Where the frame cannot be copied, the surface gets a placeholder instead. With an empty area
    // nothing is drawn and the surface keeps its contents.
    if (!g_device.screenSurfaces || !g_device.copyPass) {
        _D3D_VQ_RENDER_setRenderTarget(surface);
        VQ_RENDER_clearToPlaceholder();
    } else if (clipArea(viewport, &area)) {
        copyFrame(surface, area);
    }
    _D3D_VQ_RENDER_endScene();
}

// Where the device draws to, and from which point of view.
#include <algorithm>

#include <d3dx9.h>

#include "base/debug/debug.h"
#include "render/cameras/cameras.h"
#include "render/database/database.h"
#include "render/drawing/drawing.h"
#include "render/models/models.h"
#include "render/state/state_local.h"
#include "render/surfaces/surfaces.h"

// ---- Matrices -------------------------------------------------------------------------------------------------------

namespace {

// The mirror keeps the address and not a copy, so the matrix has to outlive its use as the current
// one. A null matrix is reported and leaves both the mirror and the device as they were.
void forceMatrix(const MTX*& mirror, D3DTRANSFORMSTATETYPE type, const MTX* matrix, const char* message)
{
    if (!DEBUG_require(matrix, "m", "%s", message))
        return;
    mirror = matrix;
    VQ_RS_setTransform(type, *matrix);
}

}  // namespace

void _D3D_VQ_RENDER_forceWorldMatrix(const MTX* matrix)
{
    forceMatrix(g_draw.world, D3DTS_WORLD, matrix, "NULL world matrix!");
}

void _D3D_VQ_RENDER_forceViewMatrix(const MTX* matrix)
{
    forceMatrix(g_draw.view, D3DTS_VIEW, matrix, "NULL view matrix!");
}

void _D3D_VQ_RENDER_forceProjectionMatrix(const MTX* matrix)
{
    forceMatrix(g_draw.projection, D3DTS_PROJECTION, matrix, "NULL projection matrix!");
}

// The three set functions compare addresses, not contents. A matrix that was changed in place
// looks current to them and is not sent again; the force functions are there for that case.
void _D3D_VQ_RENDER_setWorldMatrix(const MTX* matrix)
{
    if (matrix != g_draw.world)
        _D3D_VQ_RENDER_forceWorldMatrix(matrix);
}

void _D3D_VQ_RENDER_setViewMatrix(const MTX* matrix)
{
    if (matrix != g_draw.view)
        _D3D_VQ_RENDER_forceViewMatrix(matrix);
}

void _D3D_VQ_RENDER_setProjectionMatrix(const MTX* matrix)
{
    if (matrix != g_draw.projection)
        _D3D_VQ_RENDER_forceProjectionMatrix(matrix);
}

// Reads the matrices back from the device instead of following the mirrors' pointers, so the
// result matches what was last sent, even if the memory behind a mirror has changed since.
MTX _D3D_VQ_RENDER_getCombinedMatrix()
{
    D3DXMATRIX combined, view, projection;
    g_device.d3d->GetTransform(D3DTS_WORLD, &combined);
    g_device.d3d->GetTransform(D3DTS_VIEW, &view);
    g_device.d3d->GetTransform(D3DTS_PROJECTION, &projection);
    // Direct3D multiplies row vectors from the left, hence the order world, view, projection.
    D3DXMatrixMultiply(&combined, &combined, &view);
    D3DXMatrixMultiply(&combined, &combined, &projection);
    // After this, each row of the result holds one column of the product.
    D3DXMatrixTranspose(&combined, &combined);
    return std::bit_cast<MTX>(combined);
}

// ---- Targets and viewports ------------------------------------------------------------------------------------------

namespace {

struct TARGET {
    IDirect3DSurface9 *colour, *depth;
    int32_t width, height;
};

// A null surface stands for the frame itself, with the size of the back buffer. A surface made
// with a side of 0 reports 0 here, although its texture is larger, so a viewport on it comes out
// empty.
TARGET describeTarget(const VQ_SURFACE* surface)
{
    if (surface)
        return {surface->colour, surface->depth, surface->desc.width, surface->desc.height};
    const D3DPRESENT_PARAMETERS& picture = g_device.parameters;
    return {VQ_RENDER_getFrameColour(), g_device.depthSurface, static_cast<int32_t>(picture.BackBufferWidth),
            static_cast<int32_t>(picture.BackBufferHeight)};
}

void bindTarget(const TARGET& target)
{
    // After a failed reset the surfaces have no buffers, and the device ignores what is drawn.
    if (!VQ_DB_getRecordMode())
        return;
    // The depth buffer is not tried when the colour target was refused. A null depth surface is
    // valid and leaves the target without a depth buffer.
    const bool bound = SUCCEEDED(g_device.d3d->SetRenderTarget(0, target.colour)) &&
                       SUCCEEDED(g_device.d3d->SetDepthStencilSurface(target.depth));
    DEBUG_require(bound, "hRes==D3D_OK", "D3D failed to initialise render target!");
}

/// A stretch of pixels, without what lies outside the target.
void clip(int32_t& start, int32_t& length, int32_t targetLength)
{
    // With a target of 640, a start of -160 and a length of 320 become 0 and 160. A stretch wholly
    // outside ends with a length of 0 or less, which the caller has to test.
    if (start < 0) {
        length += start;
        start = 0;
    }
    length = std::min(length, targetLength - start);
}

/// False when nothing of the viewport lies on the target.
bool bindViewport(const VQ_Viewport& viewport, const TARGET& target)
{
    // Viewports are fractions of the target. The cast drops the remainder: half of 1279 pixels is
    // 639.
    const auto toPixels = [](int32_t length, float fraction) {
        return static_cast<int32_t>(static_cast<float>(length) * fraction);
    };
    int32_t x = toPixels(target.width, viewport.x), width = toPixels(target.width, viewport.width);
    int32_t y = toPixels(target.height, viewport.y), height = toPixels(target.height, viewport.height);
    clip(x, width, target.width);
    clip(y, height, target.height);
    if (width <= 0 || height <= 0)
        return false;
    const D3DVIEWPORT9 pixels = {static_cast<DWORD>(x),      static_cast<DWORD>(y), static_cast<DWORD>(width),
                                 static_cast<DWORD>(height), viewport.minZ,         viewport.maxZ};
    DEBUG_require(SUCCEEDED(g_device.d3d->SetViewport(&pixels)), "hRes==D3D_OK", "D3D failed to initialise viewport!");
    return true;
}

}  // namespace

// The target is bound before the viewport because SetRenderTarget resets the device's viewport to
// the whole target. That is also why a null viewport needs no call of its own. Target, viewport
// and camera are replaced together, so passing a null camera drops the earlier one.
bool _D3D_VQ_RENDER_setTarget(VQ_SURFACE* surface, VQ_Viewport* viewport, VQ_Camera* camera)
{
    vq.rs.renderTarget = surface;
    vq.rs.viewport = viewport;
    g_draw.camera = camera;
    const TARGET target = describeTarget(surface);
    bindTarget(target);
    if (viewport && !bindViewport(*viewport, target)) {
        if (camera)
            camera->flags |= VQ_CAMERA_EMPTY;
        // Falls back to the whole surface without a camera, so that the mirrors do not name a
        // viewport the device never got. With a null viewport this branch cannot be entered again,
        // so the recursion is one level deep.
        _D3D_VQ_RENDER_setTarget(surface, nullptr, nullptr);
        return false;
    }
    // A camera keeps its matrix in one place and may have changed it there.
    _D3D_VQ_RENDER_forceProjectionMatrix(camera ? VQ_CAMERA_getProjectionMatrix(camera) : &VQ_IDENTITY);
    return true;
}

// A new viewport drops the camera and sets the projection to identity. One with the same address
// is ignored, even if its numbers have changed.
void _D3D_VQ_RENDER_setViewport(VQ_Viewport* viewport)
{
    if (viewport != vq.rs.viewport)
        _D3D_VQ_RENDER_setTarget(vq.rs.renderTarget, viewport, nullptr);
}

void _D3D_VQ_RENDER_setRenderTarget(VQ_SURFACE* surface)
{
    if (surface != vq.rs.renderTarget)
        _D3D_VQ_RENDER_setTarget(surface, nullptr, nullptr);
}

void _D3D_VQ_RENDER_beginScene()
{
    g_device.d3d->BeginScene();
}

void _D3D_VQ_RENDER_endScene()
{
    g_device.d3d->EndScene();
}

// A model without local textures counts as none, so a non-null swapModel has at least one.
void _D3D_VQ_RENDER_setTextureSwapTable(const VQ_MODEL* model)
{
    g_draw.swapModel = model && model->localTextureCount ? model : nullptr;
}

void _D3D_VQ_RENDER_drawBorderSquare(float size)
{
    if (g_device.hasBorderAddressing)
        return;
    // All targets that need a border have the size of the first.
    static const float s_last = size - 1;
    const float s = s_last;
    // Nine points, once round the edge and then back the other way. They lie on the outermost
    // pixels: for a size of 256, s is 255.
    const struct { float x, y, z, rhw; } path[] = {
        {0, 0, 1, 1}, {s, 0, 1, 1}, {s, s, 1, 1}, {0, s, 1, 1}, {0, 0, 1, 1},
        {0, s, 1, 1}, {s, s, 1, 1}, {s, 0, 1, 1}, {0, 0, 1, 1},
    };
    _D3D_VQ_RENDER_setTexAddressU(0, VQ_ADDRESS_CLAMP);
    _D3D_VQ_RENDER_setTexAddressV(0, VQ_ADDRESS_CLAMP);
    _D3D_VQ_RENDER_setTexMinFilter(0, VQ_MIN_POINT);
    _D3D_VQ_RENDER_setTexMagFilter(0, VQ_MAG_POINT);
    _D3D_VQ_RENDER_setVertexShader(nullptr);
    // XYZRHW positions are already in pixels, so the current matrices have no effect on the line.
    _D3D_VQ_RENDER_setFVF(D3DFVF_XYZRHW);
    VQ_RENDER_setFlatColour(0, 0, 0);
    // A strip of n points has n - 1 lines, here 8.
    const HRESULT result = g_device.d3d->DrawPrimitiveUP(D3DPT_LINESTRIP, std::size(path) - 1, path, sizeof *path);
    DEBUG_require(SUCCEEDED(result), "hRes==D3D_OK");
}

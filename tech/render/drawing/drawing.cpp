/*
 * Points the device at what a camera sees, clears it, and draws a few fixed shapes that bring
 * their own vertices. State goes through the _D3D_VQ_RENDER_ setters, while clears and draws go
 * straight to the Direct3D 9 device. A clear acts on the target that is set at that moment, so
 * VQ_RENDER_beginCamera sets the target first, then clears, then sets the matrices. The shapes
 * leave their state behind: whoever draws next has to set its own.
 */
#include "render/drawing/drawing.h"

#include "base/debug/debug.h"
#include "render/cameras/cameras.h"
#include "render/device/device.h"
#include "render/library/library.h"
#include "render/state/devicestate.h"
#include "render/surfaces/surfaces.h"
#include "render/textures/textures.h"

// Only the value 1 asks for a clear. Direct3D refuses the whole call, colour included, when it
// names a depth buffer that isn't there, so the depth flags depend on the target and on the
// format. Depths become 1, the far end, and stencils 0.
void VQ_RENDER_clear(float r, float g, float b, float a, uint32_t colour, uint32_t depth)
{
    const VQ_SURFACE* target = vq.rs.renderTarget;
    DWORD flags = colour == 1 ? D3DCLEAR_TARGET : 0;
    // A target without depths still gets its colour.
    if (depth == 1 && (!target || target->depth))
        flags |= g_device.depthFormat == D3DFMT_D24S8 ? D3DCLEAR_ZBUFFER | D3DCLEAR_STENCIL
                 : g_device.depthFormat == D3DFMT_D16 ? D3DCLEAR_ZBUFFER
                                                      : 0;
    // Direct3D wants at least one flag, so a clear of nothing makes no call.
    if (flags)
        DEBUG_require(SUCCEEDED(g_device.d3d->Clear(0, nullptr, flags, VQ_packColour(r, g, b, a), 1.0f, 0)),
                      "hRes==D3D_OK", "Failed to clear viewport!");
}

// ---- Cameras --------------------------------------------------------------------------------------------------------

bool VQ_RENDER_beginCamera(VQ_Camera* camera)
{
    if (!g_device.direct3d || !g_device.d3d)
        return false;
    // Without a camera nothing is cleared, and both matrices are the identity.
    if (!camera) {
        _D3D_VQ_RENDER_setTarget(nullptr, nullptr, nullptr);
        _D3D_VQ_RENDER_setWorldMatrix(&VQ_IDENTITY);
        _D3D_VQ_RENDER_setViewMatrix(&VQ_IDENTITY);
        return true;
    }
    if (!_D3D_VQ_RENDER_setTarget(camera->surface, camera->viewport, camera))
        return false;
    const float* colour = camera->clearColour;
    VQ_RENDER_clear(colour[0], colour[1], colour[2], 0, (camera->flags & VQ_CAMERA_CLEAR_COLOUR) != 0,
                    (camera->flags & VQ_CAMERA_CLEAR_DEPTH) != 0);
    _D3D_VQ_RENDER_setWorldMatrix(&VQ_IDENTITY);
    VQ_CAMERA_updateView(camera);
    _D3D_VQ_RENDER_forceViewMatrix(&camera->view);
    return true;
}

// Moves both clip planes away from the eye, for the matrix only. In the usual perspective
// projection this makes depths a little smaller, so what is drawn next wins against surfaces in
// the same place. With 2 steps the far plane moves by 10 and the near one by 0.00008; 0 steps
// bring the camera's plain projection back.
void VQ_RENDER_setProjectionDepthOffset(uint32_t steps)
{
    // The second one counts close to the eye, where a rounded corner of a long wall is off by more than the first.
    constexpr float STEP = 5.0f, NEAR_STEP = 0.00004f;
    VQ_Camera* camera = g_draw.camera;
    if (!camera)
        return;
    const float farClip = camera->farClip, nearClip = camera->nearClip, count = static_cast<float>(steps);
    VQ_CAMERA_setFarClip(camera, farClip + count * STEP);
    VQ_CAMERA_setNearClip(camera, nearClip + count * NEAR_STEP);
    _D3D_VQ_RENDER_forceProjectionMatrix(VQ_CAMERA_getProjectionMatrix(camera));
    // The matrix has been handed over by now, so the camera gets its own planes back.
    VQ_CAMERA_setFarClip(camera, farClip);
    VQ_CAMERA_setNearClip(camera, nearClip);
}

// ---- Fixed shapes ---------------------------------------------------------------------------------------------------

void VQ_RENDER_setFlatColour(float r, float g, float b)
{
    // The colour travels in the texture factor, which stage 0 passes on unchanged as both colour
    // and alpha. These are fixed-function states: they count only while no pixel shader is set.
    _D3D_VQ_RENDER_setTextureFactor(VQ_packColour(r, g, b, 1));
    for (uint32_t stage = 0; stage < VQ_RS_NUM_TEX_STAGES; ++stage) {
        _D3D_VQ_RENDER_setTexture(stage, nullptr);
        if (stage > 0)
            _D3D_VQ_RENDER_setTexBlend(stage, VQ_TEX_BLEND_OFF);
    }
    _D3D_VQ_RENDER_setColourArg1(0, D3DTA_TFACTOR);
    _D3D_VQ_RENDER_setColourOp(0, D3DTOP_SELECTARG1);
    _D3D_VQ_RENDER_setAlphaArg1(0, D3DTA_TFACTOR);
    _D3D_VQ_RENDER_setAlphaOp(0, D3DTOP_SELECTARG1);
    _D3D_VQ_RENDER_setBlendMode(VQ_BLEND_OFF);
}

void VQ_RENDER_drawFrameQuad(D3DCOLOR colour)
{
    // Pixel centres lie on whole numbers, those of texels half a texel further.
    const float right = static_cast<float>(g_device.parameters.BackBufferWidth) - 0.5f;
    const float bottom = static_cast<float>(g_device.parameters.BackBufferHeight) - 0.5f;
    // The fields must keep the order and size that the vertex format below declares. For a width
    // of 1280 the quad runs from -0.5 to 1279.5, so the centre of pixel 0 reads u = 0.5 / 1280,
    // the centre of texel 0.
    const struct { float x, y, z, rhw; D3DCOLOR colour; float u, v; } quad[] = {
        {-0.5f, -0.5f,  1, 1, colour, 0, 0},
        {right, -0.5f,  1, 1, colour, 1, 0},
        {-0.5f, bottom, 1, 1, colour, 0, 1},
        {right, bottom, 1, 1, colour, 1, 1},
    };
    _D3D_VQ_RENDER_setFVF(D3DFVF_XYZRHW | D3DFVF_DIFFUSE | D3DFVF_TEX1);
    g_device.d3d->DrawPrimitiveUP(D3DPT_TRIANGLESTRIP, 2, quad, sizeof *quad);
}

// How the stages' reads are combined is not set here; the caller has to choose that beforehand.
// The target stays set afterwards.
void VQ_RENDER_drawFourTaps(VQ_SURFACE* target, VQ_Texture* source, const VQ_FOUR_TAP_VERTEX (&corners)[4])
{
    _D3D_VQ_RENDER_setRenderTarget(target);
    for (uint32_t stage = 0; stage < VQ_RS_NUM_TEX_STAGES; ++stage) {
        _D3D_VQ_RENDER_setTexture(stage, source);
        _D3D_VQ_RENDER_setTexAddressU(stage, VQ_ADDRESS_CLAMP);
        _D3D_VQ_RENDER_setTexAddressV(stage, VQ_ADDRESS_CLAMP);
        _D3D_VQ_RENDER_setTexMinFilter(stage, VQ_MIN_LINEAR_MIPS);
        _D3D_VQ_RENDER_setTexMagFilter(stage, VQ_MAG_LINEAR);
        _D3D_VQ_RENDER_setTexUVGen(stage, VQ_RS_TEX_UVGEN_NONE, nullptr);
        _D3D_VQ_RENDER_setTexUVChannel(stage, static_cast<uint8_t>(stage));
    }
    _D3D_VQ_RENDER_setBlendMode(VQ_BLEND_OFF);
    _D3D_VQ_RENDER_setVertexShader(nullptr);
    _D3D_VQ_RENDER_setFVF(D3DFVF_XYZRHW | D3DFVF_TEX4);
    const HRESULT result = g_device.d3d->DrawPrimitiveUP(D3DPT_TRIANGLESTRIP, 2, corners, sizeof *corners);
    DEBUG_require(SUCCEEDED(result), "hRes==D3D_OK");
}

void VQ_RENDER_drawFourTapQuad(VQ_SURFACE* target, VQ_Texture* source)
{
    static const auto s_width = static_cast<float>(source->width), s_height = static_cast<float>(source->height);
    const float du = 1 / s_width, dv = 1 / s_height;
    VQ_FOUR_TAP_VERTEX corners[4];
    for (int i = 0; i < 4; ++i) {
        const auto right = static_cast<float>(i % 2), bottom = static_cast<float>(i / 2);
        // Here the coordinates are shifted by half a texel instead of the corners. With a width of
        // 256, pixel x reads around u = x / 256 + 1 / 512, the centre of texel x, and the taps lie
        // one texel to the left, right, below and above. At the border, clamping repeats the edge
        // texel.
        const float u = right + du / 2, v = bottom + dv / 2;
        corners[i] = {right * s_width, bottom * s_height, 1, 1, {{u - du, v}, {u + du, v}, {u, v + dv}, {u, v - dv}}};
    }
    VQ_RENDER_drawFourTaps(target, source, corners);
}

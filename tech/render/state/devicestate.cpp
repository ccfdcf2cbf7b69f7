// The device's render states and the sources of its geometry.
#include "render/state/devicestate.h"

#include <algorithm>
#include <bit>

#include "base/debug/debug.h"
#include "render/cameras/cameras.h"
#include "render/shaders/shaders.h"
#include "render/state/state_local.h"

// Initialised at compile time, so it is usable before the constructor of any global runs. The
// matrices point at the shared identity and do not start as null; members that are not named here
// start as zero or null.
constinit VQ_DRAW_STATE g_draw = {.world = &VQ_IDENTITY, .view = &VQ_IDENTITY, .projection = &VQ_IDENTITY};

namespace {

void setRenderState(D3DRENDERSTATETYPE state, DWORD value)
{
    g_device.d3d->SetRenderState(state, value);
}

/// True when the flag has changed.
bool updateFlag(uint32_t flag, bool on)
{
    // The whole flag word is compared and stored. With flags 1, switching on VQ_RS_ZWRITE (2)
    // gives 3 and counts as a change; switching it on again leaves 3, and the caller skips the
    // device.
    return VQ_RS_update(vq.rs.flags, on ? vq.rs.flags | flag : vq.rs.flags & ~flag);
}

}  // namespace

// ---- Flags ----------------------------------------------------------------------------------------------------------

void _D3D_VQ_RENDER_setZTest(bool on)
{
    if (!updateFlag(VQ_RS_ZTEST, on))
        return;
    setRenderState(D3DRS_ZENABLE, on);
    // The comparison matters only while the test is on, so it is sent just then. LESSEQUAL lets a
    // later pass over the same geometry through at equal depth.
    if (on)
        setRenderState(D3DRS_ZFUNC, D3DCMP_LESSEQUAL);
}

void _D3D_VQ_RENDER_setZWrite(bool on)
{
    if (updateFlag(VQ_RS_ZWRITE, on))
        setRenderState(D3DRS_ZWRITEENABLE, on);
}

void _D3D_VQ_RENDER_setAlphaTest(bool on)
{
    if (!updateFlag(VQ_RS_ALPHATEST, on))
        return;
    setRenderState(D3DRS_ALPHATESTENABLE, on);
    // GREATEREQUAL keeps a pixel whose alpha equals the reference, so with reference 0 the test
    // rejects nothing.
    if (on)
        setRenderState(D3DRS_ALPHAFUNC, D3DCMP_GREATEREQUAL);
}

void _D3D_VQ_RENDER_setLighting(bool on)
{
    if (updateFlag(VQ_RS_LIGHTING, on))
        setRenderState(D3DRS_LIGHTING, on);
}

void _D3D_VQ_RENDER_setWireframe(bool on)
{
    if (updateFlag(VQ_RS_WIREFRAME, on))
        setRenderState(D3DRS_FILLMODE, on ? D3DFILL_WIREFRAME : D3DFILL_SOLID);
}

void _D3D_VQ_RENDER_setFog(bool on)
{
    // Only the flag is recorded. The device's fog depends on the blend mode and the camera too, so
    // _D3D_VQ_RENDER_setBlendMode reads this flag and sets it.
    updateFlag(VQ_RS_FOG, on);
}

namespace {

// The device holds the four channels in a single state, so one changed flag sends the whole mask
// again.
void setColourWrite(uint32_t flag, bool on)
{
    if (updateFlag(flag, on))
        _D3D_VQ_RENDER_applyColourWrite();
}

}  // namespace

void _D3D_VQ_RENDER_setColourWriteRed(bool on)
{
    setColourWrite(VQ_RS_WRITE_RED, on);
}

void _D3D_VQ_RENDER_setColourWriteGreen(bool on)
{
    setColourWrite(VQ_RS_WRITE_GREEN, on);
}

void _D3D_VQ_RENDER_setColourWriteBlue(bool on)
{
    setColourWrite(VQ_RS_WRITE_BLUE, on);
}

void _D3D_VQ_RENDER_setColourWriteAlpha(bool on)
{
    setColourWrite(VQ_RS_WRITE_ALPHA, on);
}

void _D3D_VQ_RENDER_applyColourWrite()
{
    // The device counts the channels in the same order.
    static_assert(VQ_RS_WRITE_ALPHA == VQ_RS_WRITE_RED * D3DCOLORWRITEENABLE_ALPHA);
    // The division moves the red flag down to bit 0 and drops the three flags below it; the mask
    // drops fog and those above. Flags 0x5B (depth test and write, red, green, alpha) give 0x5B /
    // 8 = 0xB, which is the device's red 1 + green 2 + alpha 8.
    setRenderState(D3DRS_COLORWRITEENABLE, vq.rs.flags / VQ_RS_WRITE_RED & 0xF);
}

// ---- Values ---------------------------------------------------------------------------------------------------------

void _D3D_VQ_RENDER_setAlphaRef(uint8_t reference)
{
    if (VQ_RS_update(vq.rs.alphaRef, reference))
        setRenderState(D3DRS_ALPHAREF, reference);
}

void _D3D_VQ_RENDER_setTextureFactor(D3DCOLOR colour)
{
    if (VQ_RS_update(g_draw.textureFactor, colour))
        setRenderState(D3DRS_TEXTUREFACTOR, colour);
}

void _D3D_VQ_RENDER_setDepthBias(int32_t step)
{
    // The step lives only in the mirror: whatever its value, a change sends 0 for both biases.
    if (!VQ_RS_update(g_draw.depthBias, step))
        return;
    setRenderState(D3DRS_DEPTHBIAS, 0);
    setRenderState(D3DRS_SLOPESCALEDEPTHBIAS, 0);
}

void _D3D_VQ_RENDER_setCullMode(uint32_t mode)
{
    // Indexed by VQ_CULL, so the order must follow that enum. A mode of 3 or more is reported and
    // does not reach the array.
    constexpr D3DCULL MODES[] = {D3DCULL_NONE, D3DCULL_CCW, D3DCULL_CW};
    if (VQ_RS_update(vq.rs.cullMode, mode) && DEBUG_expect(mode < std::size(MODES), "mode", "Unrecognized culling mode!"))
        setRenderState(D3DRS_CULLMODE, MODES[mode]);
}

// ---- Blending and fog -----------------------------------------------------------------------------------------------

namespace {

/// What a pixel far away turns into, so that it leaves the picture behind it as fog would.
enum class FogColour { Camera, White, Black, Unknown };

// One way to join a new pixel with the picture: new x source factor + picture x destination
// factor. REVSUBTRACT takes the first product from the second instead.
struct BLEND_MODE {
    uint32_t mode;
    D3DBLENDOP operation;
    D3DBLEND source, destination;
    FogColour fog;
};
// The fog colour has to suit the factors. When multiplying, white leaves a picture of 0.5 at 0.5 x
// 1 = 0.5; when adding, black leaves it at 0.5 + 0. Modes that replace the picture or cover it by
// alpha can take the camera's real fog colour.
constexpr BLEND_MODE BLEND_MODES[] = {
    {VQ_BLEND_OFF,         D3DBLENDOP_ADD,         D3DBLEND_ONE,         D3DBLEND_ZERO,        FogColour::Camera},
    {VQ_BLEND_MULTIPLY,    D3DBLENDOP_ADD,         D3DBLEND_DESTCOLOR,   D3DBLEND_ZERO,        FogColour::White},
    {VQ_BLEND_ADD,         D3DBLENDOP_ADD,         D3DBLEND_ONE,         D3DBLEND_ONE,         FogColour::Black},
    {VQ_BLEND_SUBTRACT,    D3DBLENDOP_REVSUBTRACT, D3DBLEND_ONE,         D3DBLEND_ONE,         FogColour::Black},
    {VQ_BLEND_ALPHA,       D3DBLENDOP_ADD,         D3DBLEND_SRCALPHA,    D3DBLEND_INVSRCALPHA, FogColour::Camera},
    {9,                    D3DBLENDOP_ADD,         D3DBLEND_INVSRCALPHA, D3DBLEND_SRCALPHA,    FogColour::Unknown},
    {VQ_BLEND_MULTIPLYADD, D3DBLENDOP_ADD,         D3DBLEND_DESTCOLOR,   D3DBLEND_ONE,         FogColour::Black},
    {VQ_BLEND_SATURATION,  D3DBLENDOP_ADD,         D3DBLEND_SRCALPHA,    D3DBLEND_ONE,         FogColour::Black},
    {12,                   D3DBLENDOP_ADD,         D3DBLEND_SRCCOLOR,    D3DBLEND_INVSRCCOLOR, FogColour::Black},
    {13,                   D3DBLENDOP_ADD,         D3DBLEND_SRCCOLOR,    D3DBLEND_INVSRCALPHA, FogColour::Black},
    {VQ_BLEND_ADD_MASKED,  D3DBLENDOP_ADD,         D3DBLEND_DESTALPHA,   D3DBLEND_ONE,         FogColour::Black},
    {15,                   D3DBLENDOP_ADD,         D3DBLEND_SRCALPHA,    D3DBLEND_ZERO,        FogColour::White},
    {VQ_BLEND_SUB_MASKED,  D3DBLENDOP_REVSUBTRACT, D3DBLEND_DESTALPHA,   D3DBLEND_ONE,         FogColour::Black},
};

/// Stops the program when there is no such mode: files were checked before.
const BLEND_MODE& findBlendMode(uint32_t mode)
{
    // The mode numbers have gaps, for example from 2 to 5, so they cannot serve as an index and
    // the rows are searched.
    const auto* row = std::ranges::find(BLEND_MODES, mode, &BLEND_MODE::mode);
    if (row == std::end(BLEND_MODES))
        DEBUG_abortPrintf("[VQ] Unrecognized blend mode!");
    return *row;
}

void applyBlending(const BLEND_MODE& mode)
{
    setRenderState(D3DRS_ALPHABLENDENABLE, mode.mode != VQ_BLEND_OFF);
    // With blending off the device ignores the operation and the factors, so they may keep old
    // values: the next mode that blends sends all three again.
    if (mode.mode == VQ_BLEND_OFF)
        return;
    setRenderState(D3DRS_BLENDOP, mode.operation);
    setRenderState(D3DRS_SRCBLEND, mode.source);
    setRenderState(D3DRS_DESTBLEND, mode.destination);
}

// Gives the colour as ARGB. A camera's fog of (1, 0.5, 0, 1) becomes 0xFFFF7F00, because 127.5 is
// cut to 127. The camera is read only when the row asks for its colour.
D3DCOLOR getFogColour(FogColour colour, const VQ_Camera& camera)
{
    switch (colour) {
    case FogColour::White:
        return 0xFFFFFFFF;
    case FogColour::Black:
        return 0xFF000000;
    case FogColour::Unknown:
        DEBUG_abortPrintf("[VQ] The fog colour modifier has not been implemented for this blend mode!");
    case FogColour::Camera:
        break;
    }
    const float* fog = camera.fogColour;
    return VQ_packColour(fog[0], fog[1], fog[2], fog[3]);
}

}  // namespace

// Searches the table that drawing uses, so a mode that passes here does not stop the program in
// findBlendMode or getFogColour. Mode 9 passes without fog and fails with it, as its row has no
// fog colour.
bool VQ_RS_isBlendMode(uint32_t mode, bool hasFog)
{
    const auto* row = std::ranges::find(BLEND_MODES, mode, &BLEND_MODE::mode);
    return row != std::end(BLEND_MODES) && (!hasFog || row->fog != FogColour::Unknown);
}

void _D3D_VQ_RENDER_setBlendMode(uint32_t mode)
{
    // The factors depend on the mode alone, so they are sent only when it changes.
    if (VQ_RS_update(vq.rs.blendMode, mode))
        applyBlending(findBlendMode(mode));

    // Fog also changes with the camera, so it is always set.
    const VQ_Camera* camera = g_draw.camera;
    // Fog needs the flag, a camera and that camera's own fog bit. The order matters: the camera is
    // tested for null before its mode is read.
    const bool hasFog = vq.rs.flags & VQ_RS_FOG && camera && camera->mode & VQ_CAMERA_FOG;
    setRenderState(D3DRS_FOGENABLE, hasFog);
    if (!hasFog)
        return;
    setRenderState(D3DRS_FOGCOLOR, getFogColour(findBlendMode(mode).fog, *camera));
    // SetRenderState takes a DWORD, but the device reads these two as floats, so the bits are
    // passed on unchanged: 1.0f goes out as 0x3F800000, where a plain cast would send 1.
    setRenderState(D3DRS_FOGSTART, std::bit_cast<DWORD>(camera->fogStart));
    setRenderState(D3DRS_FOGEND, std::bit_cast<DWORD>(camera->fogEnd));
    setRenderState(D3DRS_FOGTABLEMODE, D3DFOG_LINEAR);
    setRenderState(D3DRS_RANGEFOGENABLE, FALSE);
}

// ---- Shaders, vertices, indices -------------------------------------------------------------------------------------

void _D3D_VQ_RENDER_setVertexDeclaration(IDirect3DVertexDeclaration9* declaration)
{
    if (!VQ_RS_update(g_draw.vertexDeclaration, declaration))
        return;
    // The device keeps either a declaration or an FVF, and each replaces the other. Without this
    // line, setting FVF A, then a declaration, then A again would skip the last call, and the
    // declaration would stay bound.
    g_draw.fvf = 0;
    if (FAILED(g_device.d3d->SetVertexDeclaration(declaration)))
        DEBUG_abortPrintf("Error Setting Vertex Declaration ");
}

void _D3D_VQ_RENDER_setFVF(DWORD code)
{
    if (!VQ_RS_update(g_draw.fvf, code))
        return;
    // The counterpart of the line in _D3D_VQ_RENDER_setVertexDeclaration: the same declaration
    // must count as new after an FVF.
    g_draw.vertexDeclaration = nullptr;
    g_device.d3d->SetFVF(code);
}

void _D3D_VQ_RENDER_setVertexShader(VQ_VSHADER* shader)
{
    // Null unbinds the shader, and the device goes back to fixed-function vertex processing.
    if (VQ_RS_update(g_draw.vertexShader, shader))
        DEBUG_require(SUCCEEDED(g_device.d3d->SetVertexShader(shader ? shader->shader : nullptr)), "hRes==D3D_OK",
                      "Error setting Vertex Shader");
}

void _D3D_VQ_RENDER_setPixelShader(VQ_PShader* shader)
{
    // The pixel shader is mirrored in vq.rs, because batches keep it with their state; the vertex
    // shader is in g_draw, which they do not copy.
    if (!VQ_RS_update(vq.rs.pixelShader, shader))
        return;
    g_device.d3d->SetPixelShader(shader ? shader->_getD3DHandle() : nullptr);
}

void _D3D_VQ_RENDER_setStreamSource(uint32_t stream, IDirect3DVertexBuffer9* buffer, uint32_t stride)
{
    // Tested before the number is used as an index into the mirror.
    if (!DEBUG_require(stream < VQ_RS_NUM_STREAMS, "StreamNumber < VQ_RS_NUM_STREAMS",
                       "_D3D_VQ_RENDER_setStreamSource(): Stream ID out of range!"))
        return;
    VQ_DRAW_STATE::STREAM& bound = g_draw.streams[stream];
    // Both must match: the same buffer with another stride has to be sent again.
    if (bound.buffer == buffer && bound.stride == stride)
        return;
    bound = {buffer, stride};
    // An upper bound, not a count: binding stream 2 makes it at least 3, even if stream 1 is
    // empty. Unbinding does not lower it; only _D3D_VQ_RENDER_clearStreamsFrom does.
    if (buffer)
        g_draw.streamsInUse = std::max(g_draw.streamsInUse, stream + 1);
    DEBUG_require(SUCCEEDED(g_device.d3d->SetStreamSource(stream, buffer, 0, stride)), "result == D3D_OK",
                  "_D3D_VQ_RENDER_setStreamSource(): Could not set stream source");
}

void _D3D_VQ_RENDER_clearStreamsFrom(uint32_t first)
{
    // With 3 in use and first = 1, streams 1 and 2 are unbound and the bound becomes 1. The calls
    // in the loop pass null, which leaves streamsInUse, and so the loop's end, as it is.
    for (uint32_t stream = first; stream < g_draw.streamsInUse; ++stream) {
        if (g_draw.streams[stream].buffer)
            _D3D_VQ_RENDER_setStreamSource(stream, nullptr, 0);
    }
    g_draw.streamsInUse = first;
}

void _D3D_VQ_RENDER_setIndices(IDirect3DIndexBuffer9* buffer)
{
    if (VQ_RS_update(g_draw.indices, buffer))
        DEBUG_require(SUCCEEDED(g_device.d3d->SetIndices(buffer)), "result == D3D_OK",
                      "_D3D_VQ_RENDER_setIndices(): Could not set indices");
}

/*
 * Puts the whole drawing state into a known condition, replays a recorded one, and drops
 * references to objects that are about to go. Requests are mirrored in vq.rs and what the device
 * holds in g_draw, so a reset first spoils the mirrors and then runs the ordinary setters, whose
 * values then count as news. A resync goes one layer deeper than a reset: it spoils the per-stage
 * device mirrors too and makes the calling thread the drawing thread. The forget functions act on
 * that thread alone.
 */
#include <cstring>

#include "base/threads/threads.h"
#include "render/state/state_local.h"

namespace {

/// Whatever was requested, the device may have something else: values that no operation is ever given make each of them
/// reach the device once. The fill mode and the clock are not part of a drawing phase.
void forgetRequests()
{
    // These are saved before the fill, which overwrites the whole record. The fill also leaves the
    // target, viewport and texture pointers invalid, so resetState has to replace them before
    // anything follows them.
    VQ_RENDER_STATE& rs = vq.rs;
    const uint32_t timer = rs.timer, wireframe = rs.flags & VQ_RS_WIREFRAME;
    std::memset(static_cast<void*>(&rs), 0xFF, sizeof rs);
    rs.timer = timer;
    // The depth test and depth write bits are left clear for the same reason: their default is on.
    rs.flags = wireframe | VQ_RS_ALPHATEST | VQ_RS_FOG | VQ_RS_LIGHTING;  // The opposite of the defaults.
}

/// Objects may have been released since, and others taken their addresses.
void resetGeometry()
{
    // Talks to the device directly: a new object at an old address would equal the mirror and
    // never be bound.
    IDirect3DDevice9* device = g_device.d3d;
    device->SetVertexShader(nullptr);
    device->SetIndices(nullptr);
    g_draw.vertexShader = nullptr;
    g_draw.indices = nullptr;
    g_draw.vertexDeclaration = nullptr;
    g_draw.fvf = 0;
    for (uint32_t stream = 0; stream < VQ_RS_NUM_STREAMS; ++stream) {
        device->SetStreamSource(stream, nullptr, 0, 0);
        g_draw.streams[stream] = {};
    }
    g_draw.streamsInUse = VQ_RS_NUM_STREAMS;
}

void resetStage(uint32_t stage)
{
    _D3D_VQ_RENDER_setTexture(stage, nullptr);
    // Each stage starts with the UV set of its own number. This is written straight into the
    // mirror, replacing the filler left by forgetRequests before the UV setter below runs.
    vq.rs.tex[stage].uvChannel = static_cast<uint8_t>(stage);
    _D3D_VQ_RENDER_setTexUVGen(stage, VQ_RS_TEX_UVGEN_NONE, nullptr);
    _D3D_VQ_RENDER_setTexAddressU(stage, VQ_ADDRESS_WRAP);
    _D3D_VQ_RENDER_setTexAddressV(stage, VQ_ADDRESS_WRAP);
    _D3D_VQ_RENDER_setTexMinFilter(stage, VQ_MIN_LINEAR_MIPS);
    _D3D_VQ_RENDER_setTexMagFilter(stage, VQ_MAG_LINEAR);
    _D3D_VQ_RENDER_setTexBlend(stage, VQ_TEX_BLEND_OFF);
}

}  // namespace

void _D3D_VQ_RENDER_resync()
{
    std::memset(g_draw.stages, 0xFF, sizeof g_draw.stages);
    g_draw.textureFactor = 0xFFFFFFFF;
    // Differs from the 0 that resetState asks for.
    g_draw.depthBias = -1;
    g_device.thread = THREAD_getCurrent();
    // Has to come before resetState, which carries the wireframe bit over.
    vq.rs.flags &= ~VQ_RS_WIREFRAME;
    _D3D_VQ_RENDER_resetState();
}

void _D3D_VQ_RENDER_resetState()
{
    forgetRequests();
    // Also sets the projection to identity, which is why only the world and view matrices follow
    // below.
    _D3D_VQ_RENDER_setTarget(nullptr, nullptr, nullptr);
    _D3D_VQ_RENDER_setPixelShader(nullptr);
    _D3D_VQ_RENDER_setTextureSwapTable(nullptr);
    resetGeometry();
    // Forced, since the mirror may already point at the identity while the device holds something
    // else.
    _D3D_VQ_RENDER_forceWorldMatrix(&VQ_IDENTITY);
    _D3D_VQ_RENDER_forceViewMatrix(&VQ_IDENTITY);

    _D3D_VQ_RENDER_zTestOn();
    _D3D_VQ_RENDER_zWriteOn();
    _D3D_VQ_RENDER_setAlphaTest(false);
    _D3D_VQ_RENDER_setAlphaRef(0);
    _D3D_VQ_RENDER_setCullMode(VQ_CULL_NONE);
    _D3D_VQ_RENDER_setFog(false);
    _D3D_VQ_RENDER_setBlendMode(VQ_BLEND_OFF);
    _D3D_VQ_RENDER_lightingOff();
    _D3D_VQ_RENDER_setColourWriteRed(true);
    _D3D_VQ_RENDER_setColourWriteGreen(true);
    _D3D_VQ_RENDER_setColourWriteBlue(true);
    _D3D_VQ_RENDER_setColourWriteAlpha(true);
    _D3D_VQ_RENDER_setDepthBias(0);
    for (uint32_t stage = 0; stage < VQ_RS_NUM_TEX_STAGES; ++stage)
        resetStage(stage);
}

static bool isDrawingThread()
{
    return g_device.d3d && THREAD_getCurrent() == g_device.thread;
}

void _D3D_VQ_RENDER_forgetSurface(const VQ_SURFACE* surface)
{
    // Going back to the frame also drops the viewport and the camera.
    if (isDrawingThread() && vq.rs.renderTarget == surface)
        _D3D_VQ_RENDER_setTarget(nullptr, nullptr, nullptr);
}

void _D3D_VQ_RENDER_forgetTexture(const VQ_Texture* texture)
{
    if (!isDrawingThread())
        return;
    // Runs through all stages without stopping at a match, as one texture may be bound to several.
    for (uint32_t stage = 0; stage < VQ_RS_NUM_TEX_STAGES; ++stage)
        if (vq.rs.tex[stage].texture == texture)
            _D3D_VQ_RENDER_setTexture(stage, nullptr);
}

// Target, viewport, matrices, fill mode and colour writes stay as they are. The depth bias is not
// taken from the record but set to 0. Textures named in the record must still exist: forgetTexture
// clears them from vq.rs, not from saved copies.
void _D3D_VQ_RENDER_applyState(const VQ_RENDER_STATE* state)
{
    const uint32_t flags = state->flags;
    _D3D_VQ_RENDER_setDepthBias(0);
    _D3D_VQ_RENDER_setZTest(flags & VQ_RS_ZTEST);
    _D3D_VQ_RENDER_setZWrite(flags & VQ_RS_ZWRITE);
    _D3D_VQ_RENDER_setAlphaTest(flags & VQ_RS_ALPHATEST);
    _D3D_VQ_RENDER_setAlphaRef(state->alphaRef);
    _D3D_VQ_RENDER_setCullMode(state->cullMode);
    _D3D_VQ_RENDER_setFog(flags & VQ_RS_FOG);
    _D3D_VQ_RENDER_setBlendMode(state->blendMode);
    _D3D_VQ_RENDER_setLighting(flags & VQ_RS_LIGHTING);
    for (uint32_t stage = 0; stage < VQ_RS_NUM_TEX_STAGES; ++stage) {
        const VQ_RS_TEXSTAGE& tex = state->tex[stage];
        _D3D_VQ_RENDER_setTexture(stage, tex.texture);
        _D3D_VQ_RENDER_setTexUVGen(stage, tex.uvGen, tex.uvGenParameter);
        _D3D_VQ_RENDER_setTexUVChannel(stage, tex.uvChannel);
        _D3D_VQ_RENDER_setTexAddressU(stage, tex.addressU);
        _D3D_VQ_RENDER_setTexAddressV(stage, tex.addressV);
        _D3D_VQ_RENDER_setTexMinFilter(stage, tex.minFilter);
        _D3D_VQ_RENDER_setTexMagFilter(stage, tex.magFilter);
        _D3D_VQ_RENDER_setTexBlend(stage, tex.blend);
        _D3D_VQ_RENDER_setResultArg(stage, tex.resultArg);
        // The recorded transform flags are applied just for plain coordinates, with neither a
        // generator nor a parameter.
        if (tex.uvGen == VQ_RS_TEX_UVGEN_NONE && !tex.uvGenParameter)
            _D3D_VQ_RENDER_setTexTransformFlags(stage, tex.transformFlags);
    }
    _D3D_VQ_RENDER_setPixelShader(state->pixelShader);
}

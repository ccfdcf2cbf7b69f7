/*
 * Records in vq.rs, and for the three matrices in g_draw, what the next geometry is to be drawn
 * with. Flags go through setFlag, which changes one bit of the shared word, and most stage values
 * through setStage, which drops a write to a stage that does not exist. Each setter touches only
 * its own value, so VQ_RS_reset has to come first: otherwise whatever was recorded before stays in
 * force.
 */
#include "render/state/renderstate.h"

#include "base/debug/debug.h"
#include "base/maths/bits.h"
#include "render/state/state_local.h"

namespace {

void setFlag(uint32_t flag, uint32_t on)
{
    setBits(vq.rs.flags, flag, on);
}

// The member pointer lets one function serve every field. T is deduced from the field alone, since
// type_identity_t takes the value out of deduction; the value then converts to the field's type.
template<class T>
void setStage(uint8_t stage, T VQ_RS_TEXSTAGE::*field, std::type_identity_t<T> value)
{
    if (VQ_RS_TEXSTAGE* tex = VQ_RS_findStage(stage))
        tex->*field = value;
}

}  // namespace

void VQ_RS_reset()
{
    // The colour channels and the wireframe have no setter here, so a reset must not lose them.
    // Flags of 0x3FF become 0x278 from this mask, then 0x27B with depth test and depth write.
    constexpr uint32_t KEPT =
        VQ_RS_WRITE_RED | VQ_RS_WRITE_GREEN | VQ_RS_WRITE_BLUE | VQ_RS_WRITE_ALPHA | VQ_RS_WIREFRAME;
    // The old flags are read before the record is overwritten. Members not named become zero or
    // null: no shader, no culling, no blending, the whole target and the frame.
    vq.rs = {.flags = (vq.rs.flags & KEPT) | VQ_RS_ZTEST | VQ_RS_ZWRITE};
    // Each stage starts on the uv set of its own number, without a texture, and with wrapped
    // addresses, as VQ_ADDRESS_WRAP is 0.
    for (uint8_t stage = 0; stage < VQ_RS_NUM_TEX_STAGES; ++stage)
        vq.rs.tex[stage] = {.uvChannel = stage,
                            .minFilter = VQ_MIN_LINEAR_MIPS,
                            .magFilter = VQ_MAG_LINEAR,
                            .blend = VQ_TEX_BLEND_REPLACE,
                            .resultArg = D3DTA_CURRENT};
    // The matrices are not part of vq.rs, so the assignment above does not reach them.
    g_draw.world = g_draw.view = g_draw.projection = &VQ_IDENTITY;
}

// clang-format off
void VQ_RS_setPixelShader(VQ_PShader* shader)     { vq.rs.pixelShader = shader; }
void VQ_RS_setCullMode(uint32_t mode)             { vq.rs.cullMode = mode; }
void VQ_RS_setBlendMode(uint32_t mode)            { vq.rs.blendMode = mode; }
void VQ_RS_setViewport(VQ_Viewport* viewport)     { vq.rs.viewport = viewport; }
void VQ_RS_setRenderTarget(VQ_SURFACE* surface)   { vq.rs.renderTarget = surface; }
void VQ_RS_setTimer(uint32_t clock)               { vq.rs.timer = clock; }
void VQ_RS_setAlphaRef(uint8_t reference)         { vq.rs.alphaRef = reference; }
void VQ_RS_zTestOn()                              { setFlag(VQ_RS_ZTEST, 1); }
void VQ_RS_zTestOff()                             { setFlag(VQ_RS_ZTEST, 0); }
void VQ_RS_setZTest(uint32_t on)                  { setFlag(VQ_RS_ZTEST, on); }
void VQ_RS_zWriteOn()                             { setFlag(VQ_RS_ZWRITE, 1); }
void VQ_RS_zWriteOff()                            { setFlag(VQ_RS_ZWRITE, 0); }
void VQ_RS_setZWrite(uint32_t on)                 { setFlag(VQ_RS_ZWRITE, on); }
void VQ_RS_alphaTestOn()                          { setFlag(VQ_RS_ALPHATEST, 1); }
void VQ_RS_alphaTestOff()                         { setFlag(VQ_RS_ALPHATEST, 0); }
void VQ_RS_fogOn()                                { setFlag(VQ_RS_FOG, 1); }
void VQ_RS_setFog(uint32_t on)                    { setFlag(VQ_RS_FOG, on); }
void VQ_RS_lightingOn()                           { setFlag(VQ_RS_LIGHTING, 1); }
void VQ_RS_lightingOff()                          { setFlag(VQ_RS_LIGHTING, 0); }

void VQ_RS_setTexAddressU(uint8_t stage, uint32_t mode)    { setStage(stage, &VQ_RS_TEXSTAGE::addressU, mode); }
void VQ_RS_setTexAddressV(uint8_t stage, uint32_t mode)    { setStage(stage, &VQ_RS_TEXSTAGE::addressV, mode); }
void VQ_RS_setTexMinFilter(uint8_t stage, uint32_t mode)   { setStage(stage, &VQ_RS_TEXSTAGE::minFilter, mode); }
void VQ_RS_setTexMagFilter(uint8_t stage, uint32_t mode)   { setStage(stage, &VQ_RS_TEXSTAGE::magFilter, mode); }
void VQ_RS_setTexBlend(uint8_t stage, int32_t mode)        { setStage(stage, &VQ_RS_TEXSTAGE::blend, mode); }
void VQ_RS_setTexTransformFlags(uint8_t stage, uint32_t f) { setStage(stage, &VQ_RS_TEXSTAGE::transformFlags, f); }
void VQ_RS_setTexResultArg(uint8_t stage, uint32_t arg)    { setStage(stage, &VQ_RS_TEXSTAGE::resultArg, arg); }
// clang-format on

void VQ_RS_setTexture(uint8_t stage, VQ_Texture* texture)
{
    setStage(stage, &VQ_RS_TEXSTAGE::texture, VQ_RS_getShown(texture));
}

void VQ_RS_setTexUVGen(uint8_t stage, uint32_t mode, const uint32_t* parameter)
{
    // Only the pointer to the commands is stored, so they must stay in memory for as long as the
    // state is drawn with.
    if (VQ_RS_TEXSTAGE* tex = VQ_RS_findStage(stage)) {
        tex->uvGen = mode;
        tex->uvGenParameter = parameter;
    }
}

void VQ_RS_setTexUVChannel(uint8_t stage, uint8_t channel)
{
    // A channel out of range leaves the former one in place.
    if (VQ_RS_isUVChannel(channel))
        setStage(stage, &VQ_RS_TEXSTAGE::uvChannel, channel);
}

void VQ_RS_setWorldMatrix(const MTX* matrix)
{
    // A null is refused and the former matrix stays, so these setters leave no null address in
    // g_draw.
    if (DEBUG_require(matrix, "m", "NULL world matrix!"))
        g_draw.world = matrix;
}

void VQ_RS_setViewMatrix(const MTX* matrix)
{
    if (DEBUG_require(matrix, "m", "NULL view matrix!"))
        g_draw.view = matrix;
}

void VQ_RS_setProjectionMatrix(const MTX* matrix)
{
    if (DEBUG_require(matrix, "m", "NULL projection matrix!"))
        g_draw.projection = matrix;
}

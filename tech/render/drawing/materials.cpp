// Primitive batches and the passes of their materials.
#include <algorithm>

#include "base/debug/debug.h"
#include "render/drawing/drawing.h"
#include "render/lights/lights.h"
#include "render/materials/materials.h"
#include "render/models/models.h"
#include "render/modifiers/modifiers.h"
#include "render/shaders/shaders.h"
#include "render/state/state_local.h"
#include "render/textures/textures.h"

namespace {

// Null for a missing material or a pass number past its end, so callers have to check.
const VQ_MATERIAL_RPASS* findPass(const VQ_MATERIAL* material, uint32_t pass)
{
    const bool exists = DEBUG_require(material && pass < material->n_passes, "!(passID >= material->render.n_passes)",
                                      "vq.render.curPass >= material->render.n_passes");
    return exists ? material->passes[pass] : nullptr;
}

/// Slots stand for the local textures of the model that is being drawn; one that it lacks is no texture.
VQ_Texture* resolveTexture(uintptr_t code)
{
    enum KIND : uintptr_t { POINTER = 0, LOCAL_SLOT = 1 };
    // Pointers to textures are aligned, which leaves their lowest bits free to tell the kinds
    // apart. Slot 3 is written as 3 << 2 | 1 = 13. A code of 0 counts as a pointer, the null one,
    // and means no texture.
    const uintptr_t kind = code & VQ_TEXTURE_TYPE_MASK, slot = code >> 2;
    if (kind == POINTER)
        return reinterpret_cast<VQ_Texture*>(code);
    if (kind != LOCAL_SLOT)
        DEBUG_abortPrintf("[VQ] Encountered unsupported texture code!");
    const VQ_MODEL* model = g_draw.swapModel;
    // The slot must be below both the model's count and the size of the array, so a count that is
    // too large can't lead past its end.
    const bool exists = model && slot < std::min<size_t>(model->localTextureCount, std::size(model->m_localTextures));
    return exists ? model->m_localTextures[slot].texture : nullptr;
}

void setupStage(uint32_t stage, const VQ_MATERIAL_STAGE& wanted)
{
    _D3D_VQ_RENDER_setTexture(stage, resolveTexture(wanted.texture));
    _D3D_VQ_RENDER_setTexAddressU(stage, wanted.addressU);
    _D3D_VQ_RENDER_setTexAddressV(stage, wanted.addressV);
    _D3D_VQ_RENDER_setTexMinFilter(stage, wanted.minFilter);
    _D3D_VQ_RENDER_setTexMagFilter(stage, wanted.magFilter);
    _D3D_VQ_RENDER_setTexBlend(stage, wanted.blend);
    _D3D_VQ_RENDER_setTexUVGen(stage, wanted.uvGen, wanted.uvGenParameter);
    // Direct3D 9 keeps the generator and the channel number in one stage state, so a channel is
    // chosen only when no coordinates are generated. A channel out of range leaves the stage's
    // setting alone.
    if (wanted.uvGen == VQ_RS_TEX_UVGEN_NONE && wanted.uvChannel < VQ_RS_NUM_TEX_STAGES)
        _D3D_VQ_RENDER_setTexUVChannel(stage, static_cast<uint8_t>(wanted.uvChannel));
}

void switchStageOff(uint32_t stage)
{
    _D3D_VQ_RENDER_setTexture(stage, nullptr);
    _D3D_VQ_RENDER_setTexBlend(stage, VQ_TEX_BLEND_OFF);
    _D3D_VQ_RENDER_setTexTransformFlags(stage, D3DTTFF_DISABLE);
}

// Null stands for the fixed pipeline. Only an unlit pass without a modifier, whose second stage
// has the receiver blend, gets the shader.
VQ_PShader* choosePixelShader(const VQ_MATERIAL_RPASS& pass)
{
    constexpr int32_t RECEIVER = 4;
    if (pass.modifier || !(pass.flags & VQ_RPASS_UNLIT) || pass.stageCount < 2 || pass.stages[1].blend != RECEIVER)
        return nullptr;
    // Fetched at the first such pass and kept in g_frame until VQ_RENDER_releaseFrameBuffers.
    if (!g_frame.receiverShader)
        g_frame.receiverShader = VQ_DB_getPixelShader("projrcvr\\projrcvr2_receive0_alpha");
    return g_frame.receiverShader;
}

}  // namespace

void VQ_RENDER_setupMaterialPass(VQ_MATERIAL* material, uint32_t passId)
{
    const VQ_MATERIAL_RPASS* pass = findPass(material, passId);
    if (!pass)
        return;
    const uint32_t flags = pass->flags;
    // The pass number itself is the bias: 0 for the first pass, 2 for the third. Passes over the
    // same triangles thus differ in it.
    _D3D_VQ_RENDER_setDepthBias(static_cast<int32_t>(passId));
    const bool isLit = !(flags & VQ_RPASS_UNLIT);
    _D3D_VQ_RENDER_setLighting(isLit);
    // Highlights go with the lighting, so an unlit pass switches both off.
    g_device.d3d->SetRenderState(D3DRS_SPECULARENABLE, isLit);
    _D3D_VQ_RENDER_setCullMode(pass->cullMode);
    _D3D_VQ_RENDER_setFog(flags & VQ_RPASS_FOG);
    _D3D_VQ_RENDER_setBlendMode(pass->blendMode);
    _D3D_VQ_RENDER_setZTest(flags & VQ_RPASS_ZTEST);
    // Further passes lie on the first one, which has written the depths.
    _D3D_VQ_RENDER_setZWrite(flags & VQ_RPASS_ZWRITE && passId == 0);
    _D3D_VQ_RENDER_setAlphaTest(flags & VQ_RPASS_ALPHATEST);
    // The reference value matters only while the test is on; otherwise the former one stays.
    if (flags & VQ_RPASS_ALPHATEST)
        _D3D_VQ_RENDER_setAlphaRef(pass->alphaRef);
    // Goes through all stages, not just those of the pass, so that no texture or blend of an
    // earlier material remains.
    for (uint32_t stage = 0; stage < VQ_RS_NUM_TEX_STAGES; ++stage) {
        if (stage < pass->stageCount)
            setupStage(stage, pass->stages[stage]);
        else
            switchStageOff(stage);
    }
    // Set even when null, which removes the shader of an earlier pass.
    _D3D_VQ_RENDER_setPixelShader(choosePixelShader(*pass));
}

// ---- Batches --------------------------------------------------------------------------------------------------------

namespace {

bool isKnownType(const VQ_PBATCH& batch)
{
    return batch.m_primitiveType == VQ_PRIMITIVETYPE_D3DPT || batch.m_primitiveType == VQ_PRIMITIVETYPE_D3DPT_INDEX16;
}

void bindStreams(const VQ_PBATCH& batch, const VQ_MATERIAL_RPASS& pass)
{
    // The pass picks from the batch's streams: with the numbers 0 and 2, source 0 reads stream 0
    // and source 1 reads stream 2. Source 2 is then left untouched, and clearing starts at 3, or
    // at 4 when the batch has an extra stream.
    for (uint32_t i = 0; i < pass.streamCount; ++i) {
        const VQ_PBATCH_STREAM& stream = batch.streams[pass.streamNumbers[i]];
        _D3D_VQ_RENDER_setStreamSource(i, stream.buffer, stream.stride);
    }
    // The stream above the pass's own belongs to its shader modifier.
    _D3D_VQ_RENDER_clearStreamsFrom(pass.streamCount + (batch.hasExtraStream ? 2 : 1));
}

void drawPrimitives(const VQ_PBATCH& whole)
{
    // From here on only the copy counts: an outline may have other indices and another type than
    // the batch it comes from.
    const VQ_PBATCH batch = g_draw.showsOutlines ? VQ_PBATCH_getOutline(whole) : whole;
    const bool isIndexed = batch.m_primitiveType == VQ_PRIMITIVETYPE_D3DPT_INDEX16;
    _D3D_VQ_RENDER_setIndices(isIndexed ? batch.indices : nullptr);
    if (!isKnownType(batch))
        DEBUG_abortPrintf("Unsupported Primitive Type!");
    if (batch.subtype != D3DPT_TRIANGLELIST && batch.subtype != D3DPT_TRIANGLESTRIP)
        DEBUG_abortPrintf("Unsupported %s primitive subtype!",
                          isIndexed ? "VQ_PRIMITIVETYPE_D3DPT_INDEX16" : "VQ_PRIMITIVETYPE_D3DPT");
    // An empty batch is no error, but it makes no draw call.
    if (!batch.primitiveCount)
        return;
    IDirect3DDevice9* device = g_device.d3d;
    const HRESULT result =
        isIndexed ? device->DrawIndexedPrimitive(batch.subtype, 0, 0, batch.vertexCount, 0, batch.primitiveCount)
                  : device->DrawPrimitive(batch.subtype, 0, batch.primitiveCount);
    DEBUG_require(SUCCEEDED(result), "hRes==D3D_OK");
}

/// Null when the pass does not fit the batch.
const VQ_MATERIAL_RPASS* findDrawnPass(const VQ_PBATCH& batch, uint32_t pass)
{
    // Bit n of badPasses rules out pass n, so a value of 4 blocks only pass 2. findPass comes
    // first and refuses numbers past the material's passes.
    const VQ_MATERIAL_RPASS* found = findPass(batch.material, pass);
    return found && !(batch.badPasses & 1u << pass) ? found : nullptr;
}

}  // namespace

void VQ_RENDER_drawPBatch(VQ_PBATCH* batch, uint32_t passId)
{
    const VQ_MATERIAL_RPASS* pass = findDrawnPass(*batch, passId);
    if (!pass)
        return;
    // Each pass drawn here needs this object, but the shader inside may be null: then the fixed
    // pipeline reads the vertices as the declaration describes them.
    VQ_VSHADER* shader = pass->vertexShader;
    _D3D_VQ_RENDER_setVertexDeclaration(shader->declaration);
    _D3D_VQ_RENDER_setVertexShader(shader->shader ? shader : nullptr);
    bindStreams(*batch, *pass);
    drawPrimitives(*batch);
}

// Sets neither declaration nor vertex shader, so both must be in place before the call.
void VQ_RENDER_drawPBatchStreams(VQ_PBATCH* batch, uint32_t passId)
{
    const VQ_MATERIAL_RPASS* pass = findDrawnPass(*batch, passId);
    if (!pass)
        return;
    bindStreams(*batch, *pass);
    drawPrimitives(*batch);
}

namespace {

/// From now on, the materials' slots stand for textures of the batch's model. False when they did already.
bool takeLocalTextures(const VQ_PBATCH& batch)
{
    // resolveTexture reads g_draw.swapModel, so a change here makes the textures that are already
    // set out of date. A batch without a parent object has no model, and its slots mean no
    // texture.
    const VQ_MODEL* former = g_draw.swapModel;
    _D3D_VQ_RENDER_setTextureSwapTable(batch.m_parentObject ? batch.m_parentObject->parentModel : nullptr);
    return g_draw.swapModel != former;
}

}  // namespace

void VQ_RENDER_beginPass(const VQ_PBATCH* batch, uint32_t passId)
{
    // Must come before the setup, which looks up the slots. The answer doesn't matter here, as the
    // pass is set up either way.
    takeLocalTextures(*batch);
    VQ_MATERIAL* material = batch->material;
    const VQ_MATERIAL_RPASS* pass = findPass(material, passId);
    // A modifier without a beginPass of its own gets the material's normal setup.
    if (pass && pass->modifier && pass->modifier->beginPass)
        pass->modifier->beginPass(pass->modifier, material, passId);
    else if (pass)
        VQ_RENDER_setupMaterialPass(material, passId);
}

void VQ_RENDER_drawPBatchPass(VQ_PBATCH* batch, uint32_t pass)
{
    // The range is checked first because the number also indexes the batch's containers below.
    if (!DEBUG_require(pass < VQ_MODIFIER_CONTAINER_PASSES, "i<VQ_MODIFIER_CONTAINER_PASSES") ||
        !findDrawnPass(*batch, pass))
        return;
    // The pass was set up with the textures of another batch's model, so it is set up again for
    // this one. VQ_RENDER_beginPass then finds the model unchanged, and later batches of the same
    // model skip this.
    if (takeLocalTextures(*batch))
        VQ_RENDER_beginPass(batch, pass);
    VQ_MODIFIER* modifier = batch->containers[pass];
    // Lights are set up only for a batch without a modifier; one that has no beginBatch gets
    // nothing here.
    if (!modifier)
        VQ_LIGHT_setupBatchLights(batch);
    else if (modifier->beginBatch)
        modifier->beginBatch(modifier, batch, pass);
    // A modifier's drawBatch replaces the normal drawing entirely; without one, the pass's own
    // vertex shader is used.
    if (modifier && modifier->drawBatch)
        modifier->drawBatch(modifier, batch, pass);
    else if (DEBUG_require(isKnownType(*batch), "pbatch->m_primitiveType==VQ_PRIMITIVETYPE_D3DPT || "
                                                "pbatch->m_primitiveType==VQ_PRIMITIVETYPE_D3DPT_INDEX16"))
        VQ_RENDER_drawPBatch(batch, pass);
}

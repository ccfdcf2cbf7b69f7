// Bones, and the draw itself.
#include <algorithm>

#include "base/debug/debug.h"
#include "render/drawing/drawing.h"
#include "render/lights/lights.h"
#include "render/materials/materials.h"
#include "render/models/models.h"
#include "render/modifiers/modifiers_local.h"
#include "render/shaders/shaders.h"
#include "render/state/state_local.h"
#include "skeletons/skeleton.h"

namespace {

/// From the bind pose to the current one. A bone that does not move stays where it is.
MTX getBoneMatrix(const VQ_MODEL& model, uint32_t bone)
{
    // The skeleton moves the model's objects first.
    const uint64_t place = uint64_t{model.objectCount} + bone;
    // Identity leaves vertices in the bind pose. A negative bone number arrives as a huge unsigned
    // one and fails the second test, and the 64-bit sum cannot wrap back into range.
    if (!model.skeleton || bone >= model.boneCount || place >= ANIM_MAX_BONES)
        return VQ_IDENTITY;
    // The inverse bind pose comes first: it takes a vertex into the bone's space, and the
    // skeleton's matrix takes it on to the current pose.
    MTX matrix;
    MTX_mul(&model.bones[bone], &model.skeleton->bones[model.skeleton->current][place], &matrix);
    return matrix;
}

}  // namespace

// The palette is indexed by a bone's place in the batch, not in the model. For bones {4, -1, 7},
// palette 0 gets bone 4, palette 2 gets bone 7, and palette 1 is left as it was.
void VQ_MOD_setupBones(const VQ_PBATCH& batch, MTX (&palette)[MAX_PALETTE])
{
    constexpr int32_t UNUSED = -1;
    const VQ_OBJECT* object = batch.m_parentObject;
    if (!DEBUG_require(object->flags & VQ_OBJECT_FLAG_IS_DYNAMIC,
                       "pbatch->m_parentObject->flags & VQ_OBJECT_FLAG_IS_DYNAMIC", "PBatch parent object is static!"))
        return;
    for (uint32_t i = 0; i < batch.boneCount; ++i) {
        if (batch.bones[i] == UNUSED)
            continue;
        if (!DEBUG_expect(i < MAX_PALETTE, "SKINNING_MATRICES + (i * 4) + 4 < 96", "Exceeded vertex shader constant space!"))
            return;
        const MTX matrix = getBoneMatrix(*object->parentModel, static_cast<uint32_t>(batch.bones[i]));
        // Transposed so that each shader register holds a column, to be dotted with the position.
        MTX_transpose(&matrix, &palette[i]);
    }
}

// ---- Drawing --------------------------------------------------------------------------------------------------------

void VQ_MOD_sendConstants(const VEC4* registers, const VQ_PBATCH& batch)
{
    // One run from register 0 with the palette at its end, four registers for each bone: 10 bones
    // add 40. The cap matches the limit in VQ_MOD_setupBones.
    const uint32_t count = SKINNING_MATRICES + 4 * std::min(batch.boneCount, MAX_PALETTE);
    g_device.d3d->SetVertexShaderConstantF(0, &registers->x, count);
}

namespace {

/// The last stream of a skinned batch follows those of the pass.
void bindSkin(const VQ_PBATCH& batch, const VQ_MATERIAL_RPASS& pass)
{
    // A pass with two streams uses 0 and 1, so its skin goes to 2.
    const VQ_PBATCH_STREAM& skin = batch.streams[batch.streamCount - 1];
    _D3D_VQ_RENDER_setStreamSource(pass.streamCount, skin.buffer, skin.stride);
}

}  // namespace

bool VQ_MOD_beginProgram(const VQ_PBATCH& batch, uint32_t pass, VQ_VSHADER* shader)
{
    // Checked before any state changes, so after false there is nothing to undo.
    if (!shader || !shader->shader)
        return false;
    if (batch.hasExtraStream)
        bindSkin(batch, *batch.material->passes[pass]);
    _D3D_VQ_RENDER_setVertexDeclaration(shader->declaration);
    _D3D_VQ_RENDER_setVertexShader(shader);
    // Each stage takes the coordinate set of its own number and generates nothing, because the
    // program supplies the coordinates. VQ_MOD_endProgram puts back what the material asks for.
    for (uint8_t stage = 0; stage < VQ_RS_NUM_TEX_STAGES; ++stage) {
        _D3D_VQ_RENDER_setTexUVChannel(stage, stage);
        _D3D_VQ_RENDER_setTexUVGen(stage, VQ_RS_TEX_UVGEN_NONE, nullptr);
    }
    return true;
}

void VQ_MOD_endProgram(const VQ_PBATCH& batch, uint32_t passId)
{
    const VQ_MATERIAL_RPASS& pass = *batch.material->passes[passId];
    for (uint8_t number = 0; number < pass.stageCount; ++number) {
        const VQ_MATERIAL_STAGE& stage = pass.stages[number];
        if (!vq.rs.tex[number].texture)
            continue;
        // A channel out of range keeps what VQ_MOD_beginProgram set, the stage's own number.
        if (stage.uvChannel < VQ_RS_NUM_TEX_STAGES)
            _D3D_VQ_RENDER_setTexUVChannel(number, static_cast<uint8_t>(stage.uvChannel));
        _D3D_VQ_RENDER_setTexUVGen(number, stage.uvGen, stage.uvGenParameter);
    }
}

void VQ_MOD_drawWithoutProgram(VQ_PBATCH* batch, uint32_t pass)
{
    VQ_LIGHT_setupBatchLights(batch);
    VQ_RENDER_drawPBatch(batch, pass);
}

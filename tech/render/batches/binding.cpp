// Batches with their materials.
#include <cstring>

#include "base/containers/hashname.h"
#include "base/debug/debug.h"
#include "base/memory/memory.h"
#include "render/batches/batches.h"
#include "render/database/database.h"
#include "render/database/vqdfile.h"
#include "render/materials/materials.h"
#include "render/memory/memory.h"
#include "render/models/models.h"
#include "render/modifiers/modifiers.h"

namespace {

constexpr uint32_t MAX_WEIGHTS = 4;  ///< Of a skinned vertex.

// The batch gets its own copy, and the pointer and count are set together only once that copy
// exists. A count of zero leaves both unset.
bool readBones(VQ_PBATCH* batch, VQD_FILE& file, uint32_t count)
{
    // The product is formed in 64 bits: in 32, 0x40000001 bones would wrap to 4 bytes, and a tiny
    // read would pass for the whole array.
    const uint8_t* bones = file.in.take(uint64_t{count} * sizeof(int32_t));
    if (!bones)
        return file.IsWhole();
    if (!count)
        return true;
    auto* copy = static_cast<int32_t*>(VQ_MEM_alloc(count * sizeof(int32_t), 0));
    if (!copy)
        return false;
    std::memcpy(copy, bones, count * sizeof(int32_t));
    batch->bones = copy;
    batch->boneCount = count;
    return true;
}

// Stops at the first part that fails and leaves in the batch what was read so far; VQ_PBATCH_read
// then releases it.
bool VQ_PBATCH_readBody(VQ_PBATCH* batch, VQD_FILE& file, const vqd_pbatch& record)
{
    if (!readBones(batch, file, record.boneCount) || !VQ_PBATCH_readVertexData(batch, file, record.vertexStreamSize))
        return false;
    // Here the field counts the weights of a vertex. The batch began zeroed, so only
    // VQ_PBATCH_readVertexData can have set it, and the test has to follow that call.
    if (batch->hasExtraStream > MAX_WEIGHTS)
        return file.Refuse("A vertex has more than four bones.");
    return VQ_PBATCH_readIndexData(batch, file);
}

/// Of a batch that its object never saw, or of a reference object.
void releaseData(VQ_PBATCH* batch)
{
    VQ_PBATCH_releaseBuffers(batch);
    if (batch->bones)
        MEM_free(const_cast<int32_t*>(batch->bones));
    *batch = {};
}

/// Once a skinned batch is drawn with the pass, the modifier prepares it for all of them.
void addSkinning(VQ_MATERIAL* material, uint32_t index, VQ_MODIFIER* skinning)
{
    skinning->loadPass(skinning, material, index);
    material->passes[index]->modifier = skinning;
}

void attachModifiers(VQ_PBATCH* batch)
{
    for (uint32_t i = 0; i < batch->material->n_passes; ++i) {
        VQ_MODIFIER* modifier = batch->containers[i];
        if (modifier && modifier->attachBatch)
            modifier->attachBatch(modifier, batch, i);
    }
}

}  // namespace

// The batch is cleared before anything else, so that after a failure halfway releaseData finds
// null in every pointer that was not filled yet.
bool VQ_PBATCH_read(VQ_PBATCH* batch, VQD_FILE& file)
{
    *batch = {};
    if (!file.ReadHead(VQ_VQD_BLOCK_ID_PBATCH))
        return false;
    const auto record = file.in.read<vqd_pbatch>();
    if (!file.IsWhole() || !file.IsName(record.material))
        return false;
    // Both are checked as plain numbers before the casts below, so each enum field holds one of
    // its two accepted values.
    const uint32_t kind = record.primitiveKind, type = record.primitiveType;
    if (!DEBUG_require(kind == VQ_PRIMITIVETYPE_D3DPT || kind == VQ_PRIMITIVETYPE_D3DPT_INDEX16, "primitiveType",
                       "VQ: Encountered unknown primitive type! ID=0x%08x", kind) ||
        !DEBUG_require(type == D3DPT_TRIANGLELIST || type == D3DPT_TRIANGLESTRIP, "subtype",
                       "Unsupported D3D Primitive Type! (id:0x%08x)", type))
        return false;
    batch->m_primitiveType = static_cast<VQ_PRIMITIVETYPE>(kind);
    batch->subtype = static_cast<D3DPRIMITIVETYPE>(type);
    batch->primitiveCount = record.primitiveCount;
    std::memcpy(batch->corners, record.corners, sizeof batch->corners);
    if (!VQ_PBATCH_readBody(batch, file, record)) {
        releaseData(batch);
        return false;
    }
    // A missing material is no failure: the material and the containers stay null, and
    // VQ_PBATCH_release then has no modifiers to detach and no material to release.
    if (VQ_MATERIAL* material = VQ_MATERIAL_find(HASHNAME(record.material), file.info->nameHash))
        VQ_PBATCH_setMaterial(batch, material);
    else
        DEBUG_printf("%s: WARNING: Can't find material '%s' for model\n", "__VQ_PBATCH_load_OLDSTUFF", record.material);
    return true;
}

void VQ_PBATCH_setMaterial(VQ_PBATCH* batch, VQ_MATERIAL* material)
{
    if (!DEBUG_require(batch, "pbatch", "NULL pbatch") || !DEBUG_require(material, "material", "NULL material"))
        return;
    batch->material = material;
    std::memset(batch->containers, 0, sizeof batch->containers);
    std::memset(batch->modifierData, 0, sizeof batch->modifierData);
    VQ_MODIFIER* skinning = batch->hasExtraStream ? VQ_MODIFIER_find(VQ_MOD_SKIN) : nullptr;
    DEBUG_require(skinning || !batch->hasExtraStream, "skinMod != NULL");
    for (uint32_t i = 0; i < material->n_passes; ++i) {
        // A modifier that the pass already has stays. The container is read after this step, so
        // for a skinned batch whose first pass has none and whose second has its own, the
        // containers become skinning and that other one.
        if (!material->passes[i]->modifier && skinning)
            addSkinning(material, i, skinning);
        batch->containers[i] = material->passes[i]->modifier;
    }
    // Runs before the modifiers are attached, so that they are handed a batch whose passes have
    // been checked.
    VQ_PBATCH_checkPasses(batch);
    attachModifiers(batch);
}

// A plain copy of the structure, so the bones and the material are shared too. The modifiers are
// attached for the instance itself, which VQ_PBATCH_release undoes. Until its object is set, it
// carries the reference's parent, by which release decides who frees the data.
void VQ_PBATCH_createInstance(VQ_PBATCH* reference, VQ_PBATCH* batch)
{
    *batch = *reference;
    batch->visibility = 0;
    std::memset(batch->modifierData, 0, sizeof batch->modifierData);
    attachModifiers(batch);
}

void VQ_PBATCH_release(VQ_PBATCH* batch)
{
    // Detaching comes first, and for instances too, while the batch still has its containers and
    // buffers.
    for (uint32_t i = 0; batch->material && i < batch->material->n_passes; ++i) {
        VQ_MODIFIER* modifier = batch->containers[i];
        if (modifier && modifier->detachBatch)
            modifier->detachBatch(modifier, batch, i);
    }
    // Without a parent nothing tells whether the batch owns its data, so none is freed.
    if (!DEBUG_require(batch->m_parentObject, "pbatch->m_parentObject",
                       "Error while trying to delete pbatch. Has no parent object"))
        return;
    // Instances share what their reference object's batches own.
    if (!(batch->m_parentObject->flags & VQ_OBJECT_FLAG_IS_REFERENCE))
        return;
    if (batch->material)
        VQ_MATERIAL_release(batch->material);
    releaseData(batch);
}

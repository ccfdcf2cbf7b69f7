/*
 * Builds the objects of a reference model from its file, copies them for instances and destroys
 * both kinds. Reading keeps the batches of the finest level of detail and goes through the others
 * only to get past them; dynamic objects then get their matrix and sphere. An instance has its own
 * batch array, made batch by batch from the reference's, and holds a reference until it is
 * destroyed, so the reference object has to stay alive that long.
 */
#include "render/models/objects.h"

#include <algorithm>
#include <span>

#include "base/containers/hashname.h"
#include "base/debug/debug.h"
#include "render/database/vqdfile.h"
#include "render/drawing/drawing.h"
#include "render/memory/memory.h"

namespace {

constexpr uint32_t MAX_LODS = 32;

std::span<VQ_PBATCH> batchesOf(VQ_OBJECT* object)
{
    return {object->batches, object->batchCount};
}

/// The batches of each level of detail, finest first. False for counts that the file cannot hold.
bool readBatchCounts(VQD_FILE& file, uint32_t lodCount, uint32_t (&counts)[MAX_LODS])
{
    // The counts go into an array of MAX_LODS, so the bound is checked before reading. At least
    // one level is needed because readBatches looks at counts[0].
    if (!DEBUG_require(lodCount > 0, "lodCount > 0", "[VQ] Object has 0 LODs!") ||
        !DEBUG_require(lodCount <= MAX_LODS, "lodCount <= MAX_LODS", "Buffer size needs increasing\n"))
        return false;
    file.in.readArray(counts, lodCount);
    constexpr size_t SMALLEST_BATCH = sizeof(vqd_binf) + sizeof(vqd_pbatch);
    // No level can have more batches than the remaining bytes hold at the smallest size, so a
    // damaged count is refused before it becomes an allocation.
    const uint64_t most = file.in.left() / SMALLEST_BATCH;
    if (std::ranges::any_of(std::span(counts, lodCount), [&](uint32_t count) { return count > most; }))
        return file.Refuse("An object has more batches than the file.");
    return file.IsWhole();
}

/// A batch without a material can never be drawn: the object does without it.
bool readBatch(VQ_OBJECT* object, VQD_FILE& file)
{
    // Reads into the first free place. Only a batch with a material moves batchCount on, so a
    // dropped one is overwritten by the next: if the second of three is dropped, places 0 and 1
    // end up filled.
    VQ_PBATCH& batch = object->batches[object->batchCount];
    if (!VQ_PBATCH_read(&batch, file))
        return false;
    batch.m_parentObject = object;
    if (batch.material)
        object->batchCount++;
    else
        VQ_PBATCH_release(&batch);
    return true;
}

/// The further levels of detail are never drawn, but only reading them shows where they end.
bool skipBatches(VQ_OBJECT* object, VQD_FILE& file, uint32_t count)
{
    for (uint32_t i = 0; i < count; ++i) {
        VQ_PBATCH batch;
        if (!VQ_PBATCH_read(&batch, file))
            return false;
        batch.m_parentObject = object;
        VQ_PBATCH_release(&batch);
    }
    return true;
}

bool readBatches(VQ_OBJECT* object, VQD_FILE& file, std::span<const uint32_t> counts)
{
    object->batches = counts[0] ? VQ_MEM_new<VQ_PBATCH>(counts[0]) : nullptr;
    if (counts[0] && !object->batches)
        return false;
    for (uint32_t i = 0; i < counts[0]; ++i)
        if (!readBatch(object, file))
            return false;
    return std::ranges::all_of(counts.subspan(1), [&](uint32_t count) { return skipBatches(object, file, count); });
}

// Runs after the batches are read, because an extra stream in one of them decides the sphere.
// Without one, the file's sphere is kept. With one, a local centre goes through the matrix, so (0,
// 1, 0) under a shift of (0, 2, 0) becomes (0, 3, 0) while the radius stays; if it is not local,
// the sphere is left empty with radius 0.
void placeDynamic(VQ_OBJECT* object, const vqd_object& record, bool isSphereLocal)
{
    object->link.local = record.matrix;
    object->sphere = {record.centre, record.radius};
    const bool isSkinned = std::ranges::any_of(batchesOf(object), &VQ_PBATCH::hasExtraStream);
    if (isSkinned && isSphereLocal)
        VQ_transformPoint(&record.matrix, &record.centre, &object->sphere.centre);
    else if (isSkinned)
        object->sphere = {};
    // Their light comes from the model.
    for (VQ_PBATCH& batch : batchesOf(object)) {
        VQ_PBATCH_setVertexColour(&batch, 0, 0, 0, 0xFF);
        VQ_PBATCH_makeOutline(&batch);
    }
}

}  // namespace

VQ_OBJECT* VQ_OBJECT_read(VQ_MODEL* model, VQD_FILE& file, uint32_t number)
{
    if (!file.ReadHead(VQ_VQD_BLOCK_ID_OBJECT))
        return nullptr;
    const auto record = file.in.read<vqd_object>();
    const bool isNamed = file.objectFlags & VQD_OBJECTS_NAMED, isDynamic = file.objectFlags & VQD_OBJECTS_DYNAMIC;
    uint32_t counts[MAX_LODS];
    if (!file.IsWhole() || (isNamed && !file.IsName(record.name)) || !readBatchCounts(file, record.lodCount, counts))
        return nullptr;
    auto* object = VQ_MEM_new<VQ_OBJECT>();
    if (!object)
        return nullptr;
    object->nameHash = isNamed ? HASHNAME(record.name) : HASHNAME(number);
    object->flags = VQ_OBJECT_FLAG_IS_REFERENCE;
    if (isDynamic)
        object->flags |= VQ_OBJECT_FLAG_IS_DYNAMIC;
    object->parentModel = model;
    VQ_MTXLINK_init(&object->link);
    if (!readBatches(object, file, std::span(counts, record.lodCount))) {
        // batchCount covers just the batches kept so far and no parent is set, so the usual
        // function clears up a half-read object.
        VQ_OBJECT_destroy(object);
        return nullptr;
    }
    if (isDynamic)
        placeDynamic(object, record, file.objectFlags & VQD_OBJECTS_LOCAL_SPHERES);
    return object;
}

VQ_OBJECT* VQ_OBJECT_createInstance(VQ_MODEL* model, VQ_OBJECT* reference)
{
    if (!DEBUG_require(reference->flags & VQ_OBJECT_FLAG_IS_REFERENCE, "flags & VQ_OBJECT_FLAG_IS_REFERENCE",
                       "Trying to create an instance from a non-reference object!"))
        return nullptr;
    // Both owners free their memory on an early return. The reference is counted only when both
    // exist, as nothing after that returns early.
    MEM_PTR<VQ_OBJECT> object(VQ_MEM_new<VQ_OBJECT>());
    MEM_PTR<VQ_PBATCH> batches(VQ_MEM_new<VQ_PBATCH>(std::max(reference->batchCount, 1u)));
    if (!object || !batches)
        return nullptr;
    reference->references.Add();
    object->nameHash = reference->nameHash;
    object->flags = reference->flags & ~VQ_OBJECT_FLAG_IS_REFERENCE;
    object->batchCount = reference->batchCount;
    object->batches = batches.release();
    object->parent = reference;
    object->parentModel = model;
    object->sphere = reference->sphere;
    VQ_MTXLINK_init(&object->link);
    object->link.local = reference->link.local;
    for (uint32_t i = 0; i < object->batchCount; ++i) {
        VQ_PBATCH_createInstance(&reference->batches[i], &object->batches[i]);
        // Drawing finds the model, its lights and its bones through this pointer, so it has to
        // lead to the instance and not to the reference.
        object->batches[i].m_parentObject = object.get();
    }
    return object.release();
}

// Does not touch the link, which VQ_MODEL_destroy cleans up beforehand.
void VQ_OBJECT_destroy(VQ_OBJECT* object)
{
    for (VQ_PBATCH& batch : batchesOf(object))
        VQ_PBATCH_release(&batch);
    if (object->batches)
        MEM_free(object->batches);
    if (object->parent)
        object->parent->references.Drop();
    MEM_free(object);
}

// The result points into the object and is valid only as long as the object is.
const MTX* VQ_OBJECT_getMatrix(const VQ_OBJECT* object)
{
    const bool isDynamic = DEBUG_require(object, "object", "Trying to get matrix of NULL object") &&
                           DEBUG_require(object->flags & VQ_OBJECT_FLAG_IS_DYNAMIC,
                                         "object->flags & VQ_OBJECT_FLAG_IS_DYNAMIC", "Object not dynamic");
    return isDynamic ? &object->link.world : nullptr;
}

/// Primitive batches: the geometry of models, in static device buffers that are filled while a model file is read.
#pragma once
#include <cstdint>
#include <d3d9.h>

#include "base/maths/maths.h"

struct VQ_MATERIAL;
struct VQ_MODIFIER;
struct VQ_OBJECT;
struct VQD_FILE;

constexpr uint32_t VQ_MODIFIER_CONTAINER_PASSES = 8, VQ_MODIFIER_DATA_PASSES = 4;
enum VQ_PRIMITIVETYPE : uint32_t { VQ_PRIMITIVETYPE_D3DPT = 1, VQ_PRIMITIVETYPE_D3DPT_INDEX16 = 2 };

/// As files store it: 16 bytes, of which the last three are padding.
struct VQ_VTX_ELEMENT {
    uint32_t component;  ///< In a render pass: position, normal, a colour or a uv set.
    uint32_t dataType;
    uint32_t kind;  ///< In a batch's streams: 3 is the vertex colour.
    uint8_t extra;
};
static_assert(sizeof(VQ_VTX_ELEMENT) == 16);

struct VQ_PBATCH_STREAM {
    uint32_t elementCount;
    VQ_VTX_ELEMENT* elements;
    uint32_t stride;
    uint32_t bufferNumber;  ///< In the file; several streams may share a buffer.
    IDirect3DVertexBuffer9* buffer;
};

struct VQ_PBATCH {
    uint64_t visibility;
    VQ_OBJECT* m_parentObject;
    VQ_MATERIAL* material;
    VQ_MODIFIER* containers[VQ_MODIFIER_CONTAINER_PASSES];  ///< What draws each pass; null: the material alone.
    uint32_t vertexCount;
    uint32_t hasExtraStream;  ///< A skinned batch: one more stream than its passes use.
    uint32_t badPasses;       ///< A bit for each pass of the material that does not fit the batch: it is not drawn.
    uint32_t streamCount;
    VQ_PBATCH_STREAM* streams;
    VQ_PRIMITIVETYPE m_primitiveType;
    D3DPRIMITIVETYPE subtype;
    uint32_t primitiveCount;
    IDirect3DIndexBuffer9* indices;
    IDirect3DIndexBuffer9* outline;  ///< Null: it has few triangles.
    uint32_t outlineCount;
    VEC3 corners[8];  ///< Of its bounding box, in object space.
    uint32_t boneCount;
    const int32_t* bones;  ///< The skeleton's bone for each matrix of a skinned batch; -1: unused.
    void* modifierData[VQ_MODIFIER_DATA_PASSES];  ///< Of the projected receivers, for one frame.
};

// ---- For objects, which hold batches ----
/// False, with a report and nothing left behind, for damaged data. The batch has no material when the file lacks it.
bool VQ_PBATCH_read(VQ_PBATCH* batch, VQD_FILE& file);
void VQ_PBATCH_createInstance(VQ_PBATCH* reference, VQ_PBATCH* batch);  ///< Shares the buffers. Set its object then.
/// Where a value of the vertices lies; a null stream when they have none.
struct VQ_BATCH_ELEMENT {
    const VQ_PBATCH_STREAM* stream;
    uint32_t offset;  ///< In each vertex.
};
VQ_BATCH_ELEMENT VQ_PBATCH_findColour(const VQ_PBATCH& batch);
VQ_BATCH_ELEMENT VQ_PBATCH_findPosition(const VQ_PBATCH& batch);  ///< As the first pass that is drawn takes it.
void VQ_PBATCH_setVertexColour(VQ_PBATCH* batch, uint8_t r, uint8_t g, uint8_t b, uint8_t a);
/// Fewer triangles of the same vertices, for shadows. Make them when the batch is read; then any instance has them.
void VQ_PBATCH_makeOutline(VQ_PBATCH* batch);
VQ_PBATCH VQ_PBATCH_getOutline(const VQ_PBATCH& batch);  ///< To draw, not to release.
void VQ_PBATCH_release(VQ_PBATCH* batch);

// ---- Steps of these ----
/// Both calls return false, with a report, for damaged data; release the buffers then. Set the primitives first.
bool VQ_PBATCH_readVertexData(VQ_PBATCH* batch, VQD_FILE& file, uint32_t streamSectionSize);
bool VQ_PBATCH_readIndexData(VQ_PBATCH* batch, VQD_FILE& file);
void VQ_PBATCH_setMaterial(VQ_PBATCH* batch, VQ_MATERIAL* material);
void VQ_PBATCH_checkPasses(VQ_PBATCH* batch);  ///< Finds out which passes of the material fit the batch.
void VQ_PBATCH_releaseBuffers(VQ_PBATCH* batch);

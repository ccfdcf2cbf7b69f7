/// Materials say how primitive batches are drawn, in up to eight render passes. They come from model files; equal ones
/// of the same name are shared. Finding and releasing are safe on any thread.
#pragma once
#include <cstdint>

#include "render/batches/batches.h"
#include "render/resources/resources.h"

struct VQ_MODIFIER;
struct VQ_VSHADER;
struct VQD_FILE;

constexpr uint32_t VQ_RS_MAX_PASSES = 8, VQ_RS_MAX_STAGES = 4;

enum VQ_RPASS_FLAG : uint32_t {
    VQ_RPASS_OFF = 1,  ///< Not drawn.
    VQ_RPASS_UNLIT = 8,
    VQ_RPASS_FOG = 0x10,
    VQ_RPASS_ZTEST = 0x20,
    VQ_RPASS_ZWRITE = 0x40,
    VQ_RPASS_ALPHATEST = 0x80
};

/// A stage's texture is a pointer, or a slot of the drawn model's local textures: slot x 4 + 1.
constexpr uintptr_t VQ_TEXTURE_TYPE_MASK = 3;

struct VQ_MATERIAL_STAGE {
    uintptr_t texture;
    const uint32_t* uvGenParameter;  ///< Texture-coordinate commands. Memory behind them always ends the list.
    uint32_t uvChannel, uvGen, addressU, addressV, minFilter, magFilter;
    int32_t blend;
};
struct VQ_PASS_STREAM {
    uint32_t elementCount;
    const uint8_t* elements;  ///< Indices into the pass's vertex format.
};
struct VQ_VTX_FORMAT {
    uint32_t numStreams;
    uint32_t elementCount;
    const VQ_VTX_ELEMENT* elements;
};

struct VQ_MATERIAL_RPASS {
    uint32_t flags;
    VQ_MODIFIER* modifier;  ///< Null: drawn with the states below.
    void* modifierData;     ///< Of the modifier's loadPass.
    uint8_t alphaRef;
    uint32_t blendMode, cullMode;
    uint32_t stageCount;
    VQ_MATERIAL_STAGE stages[VQ_RS_MAX_STAGES];
    uint32_t streamCount;
    const uint32_t* streamNumbers;  ///< Of the batch's streams. Read from files: check them against the batch.
    const VQ_PASS_STREAM* streamElements;
    const VQ_VTX_FORMAT* vtxFormat;
    void* vertexData;          ///< Holds what the last three lead to.
    VQ_VSHADER* vertexShader;  ///< The vertex declaration.
};

enum VQ_MATERIAL_FLAG : uint32_t {
    VQ_MATERIAL_CREATED = 1,
    VQ_MATERIAL_MARKED = 2,        ///< Bit 31 of the file's flags.
    VQ_MATERIAL_DEPTH_SORTED = 4,  ///< Its first pass blends.
};

struct VQ_MATERIAL : VQ_BaseResource {
    uint32_t nameHash;
    uint32_t owner;     ///< The name hash of the file that it was found in last.
    VQ_MATERIAL* next;  ///< Of the same name.
    uint32_t references;
    char name[32];
    uint32_t flags;
    int32_t priority;      ///< Drawn in ascending order.
    int32_t sortPriority;  ///< Of a depth-sorted material: takes the place of its depth, unless it is 0.
    uint32_t timer;        ///< Materials that differ in it are not shared. Textures move by the clock of `vq.rs`.
    uint32_t n_passes;
    VQ_MATERIAL_RPASS* passes[VQ_RS_MAX_PASSES];
    uint32_t* data;   ///< What the stages' parameters point into; may be null.
    uint32_t bucket;  ///< While batches are gathered (buckets.h): its bucket's number + 1.
};

VQ_MATERIAL* VQ_MATERIAL_find(uint32_t nameHash, uint32_t owner);  ///< Adds a reference; null when there is none.
/// Whether it covers whatever lies behind it: the order in which such materials are drawn does not matter.
bool VQ_MATERIAL_isSolid(const VQ_MATERIAL* material);
void VQ_MATERIAL_release(VQ_MATERIAL* material);  ///< It stays until the next clean-up.

// ---- For the render database ----
void VQ_MATERIAL_createTable();
void VQ_MATERIAL_destroyTable();          ///< With all materials.
bool VQ_MATERIAL_read(VQD_FILE& file);    ///< False, with nothing left behind, for damaged data.
void VQ_DB_freeMaterials(bool all);       ///< All, or those that nobody refers to.
void VQ_MATERIAL_freeOf(uint32_t owner);  ///< Those of one file that nobody refers to.
void VQ_MATERIAL_print();

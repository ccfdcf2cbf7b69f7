/// The records of a model file (".vqd"), as bytes on disk. Offsets, indices and counts come from outside: check them.
///
///     vqd_h_file, directory
///     MATERIALS: head, vqd_h_material, texture names, local texture names, then each material:
///         head, vqd_material, its data, its vertex streams, then each pass:
///             vqd_m_rp, modifier name and parameters, streams, elements, vertex format, vqd_m_rp_stage...
///     BONES:     head, vqd_h_bone, skipped bytes, matrices
///     OBJECTS:   head, vqd_h_object, then each object:
///         head, vqd_object, batches for each level of detail, then each batch:
///             head, vqd_pbatch, bones, vertex streams, vertex buffers, indices
///     LIGHTS:    head, vqd_h_light, vqd_light...
#pragma once
#include <cstdint>

#include "base/maths/maths.h"

/// Four characters as files hold them: backwards.
consteval uint32_t VQD_ID(const char (&text)[5])
{
    uint32_t id = 0;
    for (int i = 0; i < 4; ++i)
        id = id << 8 | static_cast<uint8_t>(text[i]);
    return id;
}

constexpr uint32_t VQ_VQD_FILEID = VQD_ID("VQD_"), VQ_VQD_FILEVERSION = 37, VQDINFO_VQD_PLATFORM = VQD_ID("PC__");

enum VQ_VQD_FLAG_CONTENT : uint32_t {
    VQ_VQD_FLAG_CONTENT_MATERIALS = 1,
    VQ_VQD_FLAG_CONTENT_BONES = 2,
    VQ_VQD_FLAG_CONTENT_OBJECTS = 4,
    VQ_VQD_FLAG_CONTENT_LIGHTS = 8
};

struct vqd_h_file {
    uint32_t fileID, fileVersion, unused, platformID, unused2[4];
    uint32_t contentFlags;
    uint32_t numDirEntries;  ///< Of 8 bytes, which nobody reads; at least 1.
    uint32_t unused3[6];
};
static_assert(sizeof(vqd_h_file) == 64);

constexpr uint32_t VQ_VQD_BLOCK_MARKER = VQD_ID("BLK!");
enum VQ_VQD_BLOCK_ID : uint32_t {
    VQ_VQD_BLOCK_ID_MATERIAL_INFO = VQD_ID("MATI"),
    VQ_VQD_BLOCK_ID_MATERIAL = VQD_ID("MAT_"),
    VQ_VQD_BLOCK_ID_BONE_INFO = VQD_ID("BONI"),
    VQ_VQD_BLOCK_ID_OBJECT_INFO = VQD_ID("OBJI"),
    VQ_VQD_BLOCK_ID_OBJECT = VQD_ID("OBJ_"),
    VQ_VQD_BLOCK_ID_PBATCH = VQD_ID("PB__"),
    VQ_VQD_BLOCK_ID_LIGHT_INFO = VQD_ID("LITI")
};
/// In front of each block.
struct vqd_binf {
    uint32_t marker, id, version, unused;
};
static_assert(sizeof(vqd_binf) == 16);

// ---- Materials ----

struct vqd_h_material {
    uint32_t materialCount;
    uint32_t textureCount, textureNameSize;  ///< Names lie back to back, each with its end mark.
    uint32_t ltsCount, ltsNameSize;          ///< Of the local textures.
    uint32_t unused[3];
};
static_assert(sizeof(vqd_h_material) == 32);

struct vqd_material {
    char name[32];
    uint32_t unused[8];
    int32_t sortPriority;  ///< Only a negative one counts.
    uint32_t rpassCount;
    uint32_t dataSize;
    uint32_t vertexStreamSize;
    uint32_t timerType;
    uint32_t flags;  ///< Only the top bit counts.
    uint32_t unused2[2];
};
static_assert(sizeof(vqd_material) == 96);

struct vqd_m_rp {
    uint32_t rstageCount;
    uint32_t cullMode, blendMode;
    uint32_t depthTest, depthWrite, alphaTest;
    float alphaReference;  ///< 0 to 1.
    uint32_t unlit, fog;
    uint32_t mod_nameSize, mod_parameterSize, mod_streamDataSize, mod_ociDataSize, mod_vertexFormatSize;
    uint32_t unused[4];
};
static_assert(sizeof(vqd_m_rp) == 72);

/// Texture codes: an index into the file's textures, a local texture with the second bit from the top, or this.
constexpr uint32_t VQD_DEFAULT_TEXTURE = 0xC0000000, VQD_LOCAL_TEXTURE = 0x40000000;

struct vqd_m_rp_stage {
    uint32_t texture;
    uint32_t uvChannel, uvGen, addressU, addressV, unused, minFilter, magFilter;
    int32_t blend;
    uint32_t unused2;
    int32_t dataOffset;  ///< Of the stage's texture-coordinate commands in the material's data; -1: none.
    uint32_t unused3[5];
};
static_assert(sizeof(vqd_m_rp_stage) == 64);

// ---- Bones and objects ----

struct vqd_h_bone {
    uint32_t boneCount, skipSize, unused[4];
};
static_assert(sizeof(vqd_h_bone) == 24);

enum VQD_OBJECTS : uint32_t {
    VQD_OBJECTS_NAMED = 1,
    VQD_OBJECTS_DYNAMIC = 2,
    VQD_OBJECTS_LOCAL_SPHERES = 4  ///< Their spheres are given in object space.
};
struct vqd_h_object {
    uint32_t objectCount;
    uint32_t flags;  ///< VQD_OBJECTS
    VEC3 centre;
    float radius;  ///< 0: not given.
    VEC3 boxMinimum, boxMaximum;
    uint32_t unused[28];
};
static_assert(sizeof(vqd_h_object) == 160);

struct vqd_object {
    char name[64];
    MTX matrix;
    VEC3 centre;
    float radius;
    uint32_t unused[30];
    uint32_t lodCount;  ///< Batch counts of the levels of detail follow.
    uint32_t unused2[6];
};
static_assert(sizeof(vqd_object) == 292);

struct vqd_pbatch {
    char material[108];
    VEC3 corners[8];
    uint32_t boneCount;
    uint32_t vertexStreamSize;
    uint32_t primitiveKind, primitiveType;  ///< VQ_PRIMITIVETYPE, D3DPRIMITIVETYPE
    uint32_t primitiveCount;
    uint32_t unused[4];
};
static_assert(sizeof(vqd_pbatch) == 240);

// ---- Lights ----

struct vqd_h_light {
    uint32_t lightCount, unused[5];
};
static_assert(sizeof(vqd_h_light) == 24);

enum VQD_LIGHT_TYPE : uint32_t { VQD_LIGHT_SPOT = 1, VQD_LIGHT_DIRECTIONAL = 2 };

struct vqd_light {
    char name[64];
    uint32_t unused;
    MTX matrix;
    uint32_t enabled, isProjector;
    uint32_t type;  ///< VQD_LIGHT_TYPE
    uint32_t unused2;
    VEC3 colour;
    float parameter;
    float angle;  ///< Radians.
    float nearDistance, farDistance;
    uint32_t onScenes, onObjects;
    int32_t texture, attenuationTexture;  ///< Indices; -1: none, or the usual one.
    char material[64];
    int32_t mapWidth, mapHeight;
    uint32_t flag5, additive, flag9;
    float aspect;
    float staticScale, dynamicScale;
    uint32_t unused3[4];
};
static_assert(sizeof(vqd_light) == 304);

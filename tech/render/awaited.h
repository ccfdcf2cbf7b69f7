/// What the library's modules need of those that are not written yet: the render database, materials, models, shaders,
/// scene managers, texture-coordinate modifiers, projectors, shadow maps and bloom. Each takes its lines out of this
/// file into a header of its own.
#pragma once
#include <cstdint>
#include <d3d9.h>

#include "render/batches/batches.h"
#include "render/lights/lights.h"
#include "render/links/links.h"
#include "render/resources/resources.h"
#include "render/textures/textures.h"

// ---- Render database ----
inline void VQ_DB_open() {}
inline void VQ_DB_close() {}
inline intptr_t VQ_CFG_debugText(void*) { return 1; }
inline intptr_t VQ_CFG_debugRectangle(void*) { return 1; }
struct VQ_VQD_INFO {};

// ---- Vertex and pixel shaders ----
struct VQ_VSHADER {
    IDirect3DVertexDeclaration9* declaration;
    IDirect3DVertexShader9* shader;  ///< Null: only a declaration.
};
struct VQ_PShader : VQ_BaseResource {
    IDirect3DPixelShader9* shader;

    IDirect3DPixelShader9* _getD3DHandle() const { return shader; }
};
inline VQ_PShader* VQ_DB_getPixelShader(const char*) { return nullptr; }

// ---- Materials ----
constexpr uint32_t VQ_RS_MAX_PASSES = 8, VQ_RS_MAX_STAGES = 4;
enum VQ_RPASS_FLAG : uint32_t {
    VQ_RPASS_UNLIT = 8,
    VQ_RPASS_FOG = 0x10,
    VQ_RPASS_ZTEST = 0x20,
    VQ_RPASS_ZWRITE = 0x40,
    VQ_RPASS_ALPHATEST = 0x80
};

/// A texture of a material is a pointer, or a slot of the drawn model's local textures: slot x 4 + 1.
constexpr uintptr_t VQ_TEXTURE_TYPE_MASK = 3;

struct VQ_MATERIAL_STAGE {
    uintptr_t texture;
    const uint32_t* uvGenParameter;
    uint32_t uvChannel, uvGen, addressU, addressV, minFilter, magFilter;
    int32_t blend;
};
struct VQ_PASS_STREAM {
    uint32_t elementCount;
    const uint8_t* elements;
};
struct VQ_VTX_FORMAT {
    uint32_t numStreams;
    uint32_t elementCount;
    const VQ_VTX_ELEMENT* elements;
};

struct VQ_MATERIAL_RPASS {
    uint32_t flags;
    VQ_MODIFIER* modifier;  ///< Null: drawn with the states below.
    uint8_t alphaRef;
    uint32_t blendMode, cullMode;
    uint32_t stageCount;
    VQ_MATERIAL_STAGE stages[VQ_RS_MAX_STAGES];
    uint32_t streamCount;
    const uint32_t* streamNumbers;  ///< Of the batch's streams. Read from files: check them against the batch.
    const VQ_PASS_STREAM* streamElements;
    const VQ_VTX_FORMAT* vtxFormat;
    VQ_VSHADER* vertexShader;
    uint32_t pixelShader;
};
struct VQ_MATERIAL : VQ_BaseResource {
    char name[32];
    uint32_t n_passes;
    VQ_MATERIAL_RPASS* passes[VQ_RS_MAX_PASSES];
};

// ---- Objects and models ----
constexpr uint32_t VQ_OBJECT_FLAG_IS_REFERENCE = 1;
struct VQ_MODEL;
struct VQ_OBJECT {
    uint32_t flags;
    VQ_MODEL* parentModel;
};
struct VQ_LOCAL_TEXTURE {
    uint32_t nameHash;
    VQ_Texture* texture;
};
struct VQ_MODEL {
    uint32_t localTextureCount;
    VQ_LOCAL_TEXTURE m_localTextures[4];
    uint32_t objectCount;
    VQ_OBJECT* firstObject;
    VQ_OBJECT** furtherObjects;  ///< All but the first.
};

// ---- Scene managers ----
constexpr uint32_t VQ_SM_ACTIVE = 2;
struct VQ_SM {
    uint32_t flags;
    void (*objectRemoved)(VQ_SM* sceneManager, struct VQ_CONTEXT* context, VQ_OBJECT* object);  ///< May be null.
};

// ---- Lights on batches, projectors, shadow maps, bloom ----
inline bool VQ_LIGHT_setupBatchLights(VQ_PBATCH*) { return false; }
inline void VQ_LIGHT_setDefaults(VQ_LIGHT*) {}
inline void VQ_LIGHT_releaseProjectorMaps(VQ_LIGHT*) {}
inline void VQ_SHADOWMAP_open() {}
inline void VQ_SHADOWMAP_close() {}
inline void VQ_FSBLOOM_close() {}

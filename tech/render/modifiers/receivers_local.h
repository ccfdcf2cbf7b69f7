/// What the files of the projected receivers share.
#pragma once
#include "render/modifiers/modifiers_local.h"

struct VQ_PShader;

// ---- Projectors of a frame ------------------------------------------------------------------------------------------

struct PROJECTOR_LINK {
    const VQ_LIGHT* light;
    const VQ_PBATCH* batch;
    PROJECTOR_LINK* next;
};
/// The newest link of a batch's pass; null when nothing is projected on it.
const PROJECTOR_LINK* VQ_MOD_PROJRCVR_getLinks(const VQ_MODIFIER* modifier, const VQ_PBATCH& batch, uint32_t pass);

// ---- Programs of a pass ---------------------------------------------------------------------------------------------

/// Which program of a pass; the first two begin a row, one for each method of lighting.
enum PROGRAM : uint32_t {
    SURFACE,
    SURFACE_IN_LIGHT = SURFACE + LIGHT_METHOD_COUNT,
    PROJECTED_LIGHT = SURFACE_IN_LIGHT + LIGHT_METHOD_COUNT,
    ONE_SHADOW,
    TWO_SHADOWS,
    PROGRAM_COUNT
};
struct RECEIVER_SHADERS {
    VQ_VSHADER* programs[MAX_WEIGHTS + 1][PROGRAM_COUNT];
    VQ_PShader* surface[2];  ///< Without and with highlights. Null: texture stages.
    VQ_PShader* light;
};

void VQ_MOD_PROJRCVR_loadPass(VQ_MODIFIER* modifier, VQ_MATERIAL* material, uint32_t pass);
void VQ_MOD_PROJRCVR_freePass(VQ_MODIFIER* modifier, VQ_MATERIAL* material, uint32_t pass);

// ---- Drawing --------------------------------------------------------------------------------------------------------

void VQ_MOD_PROJRCVR_beginPass(VQ_MODIFIER* modifier, VQ_MATERIAL* material, uint32_t pass);
void VQ_MOD_PROJRCVR_beginBatch(VQ_MODIFIER* modifier, VQ_PBATCH* batch, uint32_t pass);
void VQ_MOD_PROJRCVR_drawBatch(VQ_MODIFIER* modifier, VQ_PBATCH* batch, uint32_t pass);

inline uint32_t VQ_MOD_PROJRCVR_getVariant(const VQ_MODIFIER* modifier)
{
    return static_cast<uint32_t>(modifier - g_receivers);
}

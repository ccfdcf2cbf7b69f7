/// What the library's modules need of those that are not written yet: scene managers, texture-coordinate modifiers,
/// lights on batches, shadow maps, bloom and debug text. Each takes its lines out of this file into a header of its
/// own.
#pragma once
#include <cstdint>

#include "render/database/database.h"
#include "render/lights/lights.h"
#include "render/materials/materials.h"
#include "render/models/models.h"
#include "render/modifiers/modifiers.h"
#include "render/shaders/shaders.h"
#include "render/textures/textures.h"

// ---- Scene managers ----
constexpr uint32_t VQ_SM_ACTIVE = 2;
struct VQ_SM {
    uint32_t flags;
    void (*objectRemoved)(VQ_SM* sceneManager, struct VQ_CONTEXT* context, VQ_OBJECT* object);  ///< May be null.
};

// ---- Texture-coordinate modifiers ----
struct VQ_UVMTX {
    float m[4][3];
};
inline void VQ_TCMOD_evaluate(const uint32_t*, VQ_UVMTX* out)
{
    *out = {{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {}}};
}

// ---- Lights on batches, shadow maps, bloom, debug text ----
inline bool VQ_LIGHT_setupBatchLights(VQ_PBATCH*)
{
    return false;
}
inline void VQ_SHADOWMAP_open() {}
inline void VQ_SHADOWMAP_close() {}
inline void VQ_FSBLOOM_close() {}
inline intptr_t VQ_CFG_debugText(void*)
{
    return 1;
}

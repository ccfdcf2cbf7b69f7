/// Shader modifiers take over how a render pass is prepared and drawn: skinning and projected receivers. A pass names
/// its modifier in the model file; a skinned batch whose pass names none gets SKIN_D3D.
/// Main thread, or a loading thread that holds the device.
#pragma once
#include <cstdint>

#include "base/containers/hashname.h"

struct VQ_LIGHT;
struct VQ_MATERIAL;
struct VQ_PBATCH;

constexpr HASHNAME VQ_MOD_SKIN = "SKIN_D3D"_name, VQ_MOD_PROJRCVR_0 = "PROJRCVR_0_D3D"_name,
                   VQ_MOD_PROJRCVR_1 = "PROJRCVR_1_D3D"_name, VQ_MOD_PROJRCVR_2 = "PROJRCVR_2_D3D"_name;

/// Any callback may be null.
struct VQ_MODIFIER {
    using MATERIAL_CALLBACK = void (*)(VQ_MODIFIER* modifier, VQ_MATERIAL* material, uint32_t pass);
    using BATCH_CALLBACK = void (*)(VQ_MODIFIER* modifier, VQ_PBATCH* batch, uint32_t pass);

    HASHNAME nameHash;
    MATERIAL_CALLBACK loadPass;               ///< Makes the pass's `modifierData`,
    MATERIAL_CALLBACK freePass;               ///< and this frees it.
    BATCH_CALLBACK attachBatch, detachBatch;  ///< The batch got this modifier for the pass, or is being deleted.
    MATERIAL_CALLBACK beginPass;              ///< In place of VQ_RENDER_setupMaterialPass.
    BATCH_CALLBACK beginBatch, drawBatch;     ///< In place of VQ_RENDER_drawPBatch.
};

// ---- The render database opens and closes them ----
void VQ_MODIFIER_registerAll();
void VQ_MODIFIER_shutdownAll();
VQ_MODIFIER* VQ_MODIFIER_find(uint32_t nameHash);  ///< Null for kinds that do not exist.

// ---- Projected receivers ----
bool VQ_MOD_PROJRCVR_isReceiver(const VQ_MODIFIER* modifier);
void VQ_MOD_PROJRCVR_forgetProjectors();  ///< At the start of each frame.
/// The light or shadow falls on the batch in this frame, if one of its passes is a receiver.
void VQ_MOD_PROJRCVR_addProjector(VQ_PBATCH* batch, const VQ_LIGHT* projector);
void VQ_MOD_PROJRCVR_setFlat(bool on);     ///< Draw receivers without any light, as outlines of shadows need it.
void VQ_MOD_PROJRCVR_turnLights(bool on);  ///< Light receivers as if directional lights shone from the other side.

#pragma once
#include "render/materials/materials.h"

/// False when an equal material of that name is listed; the file then shares that one.
bool VQ_MATERIAL_add(VQ_MATERIAL* material, const char* name, uint32_t owner);
void VQ_MATERIAL_destroy(VQ_MATERIAL* material);  ///< One that is not listed.

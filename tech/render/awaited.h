/// What the library's modules need of those that are not written yet: projected maps, shadow maps and bloom. Each takes
/// its lines out of this file into a header of its own.
#pragma once
#include <cstdint>

#include "render/database/database.h"
#include "render/lights/lights.h"
#include "render/materials/materials.h"
#include "render/models/models.h"
#include "render/modifiers/modifiers.h"
#include "render/shaders/shaders.h"
#include "render/textures/textures.h"

// ---- Shadow maps, bloom ----
inline void VQ_FSBLOOM_close() {}
inline void VQ_FSBLOOM_render() {}

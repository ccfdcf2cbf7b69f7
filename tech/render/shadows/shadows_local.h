/// The maps of shadows, and what is drawn into them.
#pragma once
#include <span>

#include "render/shadows/shadows.h"

constexpr uint32_t VQ_SHADOWMAP_SLOTS = 16;

void VQ_SHADOWMAP_render(std::span<VQ_SHADOWMAP* const> maps);  ///< Their models' outlines, from where the lights look.
/// For surfaces to read, from the frame after the next one on: the same maps as were rendered last, or null for those that
/// are gone.
void VQ_SHADOWMAP_take(std::span<VQ_SHADOWMAP* const> maps);

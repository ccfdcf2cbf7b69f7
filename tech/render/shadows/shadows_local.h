/// The maps of shadows, and what is drawn into them.
#pragma once
#include <span>

#include "render/shadows/shadows.h"

constexpr uint32_t VQ_SHADOWMAP_SLOTS = 16;

void VQ_SHADOWMAP_render(std::span<VQ_SHADOWMAP* const> maps);  ///< Their models' outlines, from where the lights look.
/// What was rendered as the number-th map of the last frame but one becomes the map that surfaces read.
void VQ_SHADOWMAP_blur(const VQ_SHADOWMAP& map, size_t number);
void VQ_SHADOWMAP_changeSheet();  ///< The next frame's maps are rendered apart from those of the last.

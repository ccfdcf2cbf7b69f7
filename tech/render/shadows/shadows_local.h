/// The maps of shadows, and what is drawn into them.
#pragma once
#include "render/shadows/shadows.h"

constexpr uint32_t VQ_SHADOWMAP_SLOTS = 16;

void VQ_SHADOWMAP_beginDrawing();
void VQ_SHADOWMAP_render(VQ_SHADOWMAP* map);  ///< The outlines of its models, from where its light looks.
void VQ_SHADOWMAP_endDrawing();

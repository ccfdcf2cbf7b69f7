/// How everything of the interface is drawn: rectangles with a picture, or plain ones.
#pragma once
#include "render/immediate/immediate.h"

struct VQ_Texture;

constexpr int32_t UI_PRIORITY = 200;  ///< Of all text; what is drawn later lies above.

/// Null draws it plain. In the context that is selected.
void UI_drawRectangle(const VQ_RECTANGLE& place, D3DCOLOR colour, int32_t priority = UI_PRIORITY,
                      VQ_Texture* texture = nullptr, const VQ_RECTANGLE& uvs = {0, 0, 1, 1});

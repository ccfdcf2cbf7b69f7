/// Pictures on the screen, under the texts of the interface.
#pragma once
#include <d3d9.h>

#include "render/immediate/immediate.h"

struct VQ_Texture;

/// In this frame, at a place of the screen's 640 x 480. Higher layers lie over lower ones. Null: plain colour.
void SCREEN_drawQuad(const VQ_RECTANGLE& place, VQ_Texture* texture, D3DCOLOR colour, int32_t layer = 0);

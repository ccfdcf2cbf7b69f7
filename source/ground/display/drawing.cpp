#include "display/drawing.h"

void UI_drawRectangle(const VQ_RECTANGLE& place, D3DCOLOR colour, int32_t priority, VQ_Texture* texture,
                      const VQ_RECTANGLE& uvs)
{
    constexpr float DEPTH = 1;
    VQ_RS_reset();
    VQ_RS_zTestOff();
    VQ_RS_zWriteOff();
    VQ_RS_setCullMode(VQ_CULL_NONE);
    VQ_RS_setBlendMode(VQ_BLEND_ALPHA);
    VQ_RS_setTexture(0, texture);
    VQ_RS_setTexBlend(0, texture ? VQ_TEX_BLEND_MODULATE : VQ_TEX_BLEND_OFF);
    VQ_RS_setTexAddressU(0, VQ_ADDRESS_CLAMP);
    VQ_RS_setTexAddressV(0, VQ_ADDRESS_CLAMP);
    if (!VQ_IMMEDIATE_beginTemporary(VQ_IMMEDIATE_TRIANGLE_STRIP, false, 4, 1, nullptr, priority, 0, nullptr, false))
        return;
    VQ_IMMEDIATE_vertices(VQ_IMMEDIATE_VERTEX{{place.left, place.top, DEPTH}, colour, uvs.left, uvs.top},
                          VQ_IMMEDIATE_VERTEX{{place.right, place.top, DEPTH}, colour, uvs.right, uvs.top},
                          VQ_IMMEDIATE_VERTEX{{place.left, place.bottom, DEPTH}, colour, uvs.left, uvs.bottom},
                          VQ_IMMEDIATE_VERTEX{{place.right, place.bottom, DEPTH}, colour, uvs.right, uvs.bottom});
    VQ_IMMEDIATE_end();
}

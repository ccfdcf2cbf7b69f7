/*
 * Draws one rectangle, textured or plain, into the interface's context, after setting each render
 * state it depends on.
 */
#include "scenery/screenquads.h"

#include "scenery/gamecontext.h"

void SCREEN_drawQuad(const VQ_RECTANGLE& place, VQ_Texture* texture, D3DCOLOR colour, int32_t layer)
{
    VQ_RS_reset();
    VQ_RS_zTestOff();
    VQ_RS_zWriteOff();
    VQ_RS_setCullMode(VQ_CULL_NONE);
    VQ_RS_setBlendMode(VQ_BLEND_ALPHA);
    VQ_RS_setTexture(0, texture);
    // Without a texture there is nothing to multiply by, so the colour stands alone.
    VQ_RS_setTexBlend(0, texture ? VQ_TEX_BLEND_MODULATE : VQ_TEX_BLEND_OFF);
    VQ_RS_setTexAddressU(0, VQ_ADDRESS_CLAMP);
    VQ_RS_setTexAddressV(0, VQ_ADDRESS_CLAMP);
    // Six vertices make the two triangles of the rectangle.
    VQ_IMMEDIATE_BATCH* batch =
        VQ_IMMEDIATE_beginTemporary(VQ_IMMEDIATE_TRIANGLE_LIST, false, 6, 1, nullptr, layer, 0, nullptr, false);
    if (!batch)
        return;
    batch->contextId = GAMECONTEXT_getId(GAMECONTEXT_INTERFACE);
    VQ_IMMEDIATE_rectangle(place, 0, {0, 0, 1, 1}, colour);
    VQ_IMMEDIATE_end();
}

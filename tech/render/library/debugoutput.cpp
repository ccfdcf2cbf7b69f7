/*
 * Draws a blended rectangle through the immediate module, with depth testing and writing off so
 * that nothing drawn earlier hides it.
 */
#include "render/library/debugoutput.h"

#include "base/startup/rendersystem.h"
#include "render/immediate/immediate.h"

intptr_t VQ_CFG_debugRectangle(void* argument)
{
    constexpr float WIDTH = 640, HEIGHT = 480;
    const auto& rectangle = *static_cast<const RENDSYS_RECT_ARGUMENT*>(argument);
    // Pixels become clip space, from -1 to 1: x 320 gives 0 and x 640 gives 1. The y axis turns
    // over, so y 0 gives 1 and y 480 gives -1.
    const float left = static_cast<float>(rectangle.x) * 2 / WIDTH - 1;
    const float top = 1 - static_cast<float>(rectangle.y) * 2 / HEIGHT;
    const float right = left + static_cast<float>(rectangle.width) * 2 / WIDTH;
    const float bottom = top - static_cast<float>(rectangle.height) * 2 / HEIGHT;

    VQ_RS_reset();
    VQ_RS_setBlendMode(VQ_BLEND_ALPHA);
    VQ_RS_zTestOff();
    VQ_RS_zWriteOff();
    if (!VQ_IMMEDIATE_beginTemporary(VQ_IMMEDIATE_TRIANGLE_STRIP, true, 4, 0, nullptr, 0, 0, nullptr, true))
        return 1;
    const float corners[][2] = {{left, top}, {right, top}, {left, bottom}, {right, bottom}};
    const uint32_t colour = rectangle.colour, red = colour & 0xFF, blue = colour >> 16 & 0xFF;
    for (const auto& [x, y] : corners) {
        VQ_IMMEDIATE_positionXY(x, y);
        // Red and blue change places: 0x80112233 becomes 0x80332211.
        VQ_IMMEDIATE_colourPacked((colour & 0xFF00FF00) | red << 16 | blue);
    }
    VQ_IMMEDIATE_end();
    return 1;
}

/*
 * Clears to pale yellow or pale blue, changing every four frame counts.
 */
#include "render/drawing/drawing.h"
#include "render/library/library.h"

void VQ_RENDER_clearToPlaceholder()
{
    const bool isYellow = vq.frameCounter & 4;
    VQ_RENDER_clear(isYellow ? 1.0f : 0.5f, isYellow ? 1.0f : 0.5f, isYellow ? 0.5f : 1.0f, 1.0f, 1, 0);
}

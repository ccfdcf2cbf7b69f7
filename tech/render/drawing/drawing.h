/// Draws geometry and finishes frames. A frame: VQ_RENDER_beginFrame, the contexts' drawing, VQ_RENDER_present.
/// With `g_device.copyPass` a frame is drawn into a texture that others may read, and copied to the back buffer at the
/// end. Main thread.
#pragma once
#include <cstdint>
#include <d3d9.h>

#include "base/maths/maths.h"

struct VQ_Camera;
struct VQ_MATERIAL;
struct VQ_PBATCH;
struct VQ_PShader;
struct VQ_SURFACE;
struct VQ_Texture;

/// The frame's buffers.
struct VQ_FRAME {
    VQ_SURFACE* surface;  ///< What a null render target means.
    VQ_SURFACE* previousSurface;
    VQ_Texture* backBuffer;   ///< Shows the frame that is being drawn,
    VQ_Texture* frontBuffer;  ///< and the one before.
    VQ_PShader* receiverShader;  ///< Of some unlit materials; null until one is drawn.
};
extern VQ_FRAME g_frame;

// ---- The frame ----
void VQ_RENDER_initFrameBuffers();
void VQ_RENDER_createFrameBuffers();  ///< The first step of that; does nothing when they exist.
void VQ_RENDER_beginFrame();
void VQ_RENDER_present();
IDirect3DSurface9* VQ_RENDER_getFrameColour();  ///< What is drawn into for a null render target.
void VQ_RENDER_releaseFrameBuffers();

// ---- What a driver meets for the first time stops the picture, so it meets it while a level loads: see d3d9.h ----
void VQ_RENDER_loadDrawList(const char* file);
bool VQ_RENDER_makeNextDraw();  ///< False: nothing is left that can be drawn yet.

// ---- Drawing ----
/// False: skip this camera, nothing of it can be seen. Null: the whole frame, without a camera.
bool VQ_RENDER_beginCamera(VQ_Camera* camera);
void VQ_RENDER_clear(float r, float g, float b, float a, uint32_t colour, uint32_t depth);
void VQ_RENDER_clearToPlaceholder();  ///< A colour that blinks: there is no frame to be shown in a texture.
void VQ_RENDER_setProjectionDepthOffset(uint32_t steps);
/// Draws a batch in one pass of its material. First, once for all batches of the material, VQ_RENDER_beginPass with the
/// first one.
void VQ_RENDER_beginPass(const VQ_PBATCH* batch, uint32_t pass);
void VQ_RENDER_drawPBatchPass(VQ_PBATCH* batch, uint32_t pass);
/// What these two do without a shader modifier. Modifiers call them too, and set the rest themselves.
void VQ_RENDER_setupMaterialPass(VQ_MATERIAL* material, uint32_t pass);
void VQ_RENDER_drawPBatch(VQ_PBATCH* batch, uint32_t pass);
void VQ_RENDER_drawPBatchStreams(VQ_PBATCH* batch, uint32_t pass);  ///< With the shaders that are set.
void VQ_RENDER_setFlatColour(float r, float g, float b);
void VQ_RENDER_drawFrameQuad(D3DCOLOR colour);  ///< Covers the frame with the texture of stage 0.

/// A corner on the target. Each texture stage reads the source at coordinates of its own.
struct VQ_FOUR_TAP_VERTEX {
    float x, y, z, rhw;
    float uv[4][2];
};
void VQ_RENDER_drawFourTaps(VQ_SURFACE* target, VQ_Texture* source, const VQ_FOUR_TAP_VERTEX (&corners)[4]);
/// The taps are each texel's neighbours. All sources have the size of the first.
void VQ_RENDER_drawFourTapQuad(VQ_SURFACE* target, VQ_Texture* source);

constexpr uint32_t VQ_GLYPHS = 94;
/// A font texture: a grid of glyphs, whose edges are measured in its alpha.
struct VQ_GLYPH_GRID {
    VQ_Texture* texture;
    uint32_t perRow;                          ///< Also divides the texture's height.
    uint32_t perColumn;                       ///< Divides its width.
    float left[VQ_GLYPHS], right[VQ_GLYPHS];  ///< Texture coordinates.
};
void VQ_RENDER_measureGlyphs(VQ_GLYPH_GRID* glyphs);

inline void VQ_transformPoint(const MTX* matrix, const VEC3* point, VEC3* out)
{
    const auto& m = matrix->m;
    const VEC3 p = *point;
    *out = {p.x * m[0][0] + p.y * m[1][0] + p.z * m[2][0] + m[3][0],
            p.x * m[0][1] + p.y * m[1][1] + p.z * m[2][1] + m[3][1],
            p.x * m[0][2] + p.y * m[1][2] + p.z * m[2][2] + m[3][2]};
}

/// The only path to the device's states. `vq.rs` and `g_draw` mirror them: an operation makes no call when its value is
/// there already. Every drawing phase begins with _D3D_VQ_RENDER_resetState; from then on mirror and device agree.
#pragma once
#include "render/state/renderstate.h"

struct VQ_Camera;
struct VQ_MODEL;
struct VQ_VSHADER;

constexpr uint32_t VQ_RS_NUM_STREAMS = 8;

/// What only drawing sets, and no batch keeps.
struct VQ_DRAW_STATE {
    const MTX *world, *view, *projection;  ///< The callers' own matrices, compared by address.
    VQ_Camera* camera;                     ///< Its fog is drawn.
    bool showsOutlines;                    ///< Of batches, in place of all their triangles.
    const VQ_MODEL* swapModel;             ///< Its local textures replace the materials' slots. Null: there are none.

    VQ_VSHADER* vertexShader;
    IDirect3DVertexDeclaration9* vertexDeclaration;
    DWORD fvf;  ///< 0 with a declaration, which is null with one of these.
    IDirect3DIndexBuffer9* indices;
    uint32_t streamsInUse;  ///< None is bound from this one on.
    struct STREAM {
        IDirect3DVertexBuffer9* buffer;
        uint32_t stride;
    } streams[VQ_RS_NUM_STREAMS];
    D3DCOLOR textureFactor;
    int32_t depthBias;
    DWORD stages[VQ_RS_NUM_TEX_STAGES][D3DTSS_RESULTARG + 1];  ///< By D3DTEXTURESTAGESTATETYPE.
};
extern VQ_DRAW_STATE g_draw;

// ---- Whole states ----
void _D3D_VQ_RENDER_resync();      ///< After the device was made or reset: makes mirror and device agree.
void _D3D_VQ_RENDER_resetState();  ///< The library's defaults.
void _D3D_VQ_RENDER_applyState(const VQ_RENDER_STATE* state);
/// Before their memory is freed: the next ones may get the same address, and would count as bound. On other threads it
/// does nothing, because they delete what nobody draws with.
void _D3D_VQ_RENDER_forgetSurface(const VQ_SURFACE* surface);
void _D3D_VQ_RENDER_forgetTexture(const VQ_Texture* texture);
/// False when the viewport lies outside the target: there is nothing to draw.
bool _D3D_VQ_RENDER_setTarget(VQ_SURFACE* surface, VQ_Viewport* viewport, VQ_Camera* camera);
void _D3D_VQ_RENDER_setViewport(VQ_Viewport* viewport);
void _D3D_VQ_RENDER_setRenderTarget(VQ_SURFACE* surface);
void _D3D_VQ_RENDER_beginScene();
void _D3D_VQ_RENDER_endScene();
void _D3D_VQ_RENDER_drawBorderSquare(float size);
void _D3D_VQ_RENDER_setTextureSwapTable(const VQ_MODEL* model);

// ---- Matrices: the plain form does nothing for the same address, so a changed matrix needs the force form ----
void _D3D_VQ_RENDER_setWorldMatrix(const MTX* matrix);
void _D3D_VQ_RENDER_setViewMatrix(const MTX* matrix);
void _D3D_VQ_RENDER_setProjectionMatrix(const MTX* matrix);
void _D3D_VQ_RENDER_forceWorldMatrix(const MTX* matrix);
void _D3D_VQ_RENDER_forceViewMatrix(const MTX* matrix);
void _D3D_VQ_RENDER_forceProjectionMatrix(const MTX* matrix);
MTX _D3D_VQ_RENDER_getCombinedMatrix();  ///< world x view x projection, transposed: constants of vertex shaders.

// ---- Geometry ----
void _D3D_VQ_RENDER_setVertexDeclaration(IDirect3DVertexDeclaration9* declaration);
void _D3D_VQ_RENDER_setFVF(DWORD code);
void _D3D_VQ_RENDER_setVertexShader(VQ_VSHADER* shader);
void _D3D_VQ_RENDER_setPixelShader(VQ_PShader* shader);
void _D3D_VQ_RENDER_setStreamSource(uint32_t stream, IDirect3DVertexBuffer9* buffer, uint32_t stride);
void _D3D_VQ_RENDER_clearStreamsFrom(uint32_t first);
void _D3D_VQ_RENDER_setIndices(IDirect3DIndexBuffer9* buffer);

// ---- Render states ----
void _D3D_VQ_RENDER_setTextureFactor(D3DCOLOR colour);
void _D3D_VQ_RENDER_setDepthBias(int32_t step);  ///< The device's bias stays 0: passes lie apart by their projection.
void _D3D_VQ_RENDER_setZTest(bool on);
void _D3D_VQ_RENDER_setZWrite(bool on);
void _D3D_VQ_RENDER_setAlphaTest(bool on);
void _D3D_VQ_RENDER_setAlphaRef(uint8_t reference);
void _D3D_VQ_RENDER_setLighting(bool on);
void _D3D_VQ_RENDER_setWireframe(bool on);
inline void _D3D_VQ_RENDER_zTestOn() { _D3D_VQ_RENDER_setZTest(true); }
inline void _D3D_VQ_RENDER_zTestOff() { _D3D_VQ_RENDER_setZTest(false); }
inline void _D3D_VQ_RENDER_zWriteOn() { _D3D_VQ_RENDER_setZWrite(true); }
inline void _D3D_VQ_RENDER_zWriteOff() { _D3D_VQ_RENDER_setZWrite(false); }
inline void _D3D_VQ_RENDER_alphaTestOn() { _D3D_VQ_RENDER_setAlphaTest(true); }
inline void _D3D_VQ_RENDER_lightingOn() { _D3D_VQ_RENDER_setLighting(true); }
inline void _D3D_VQ_RENDER_lightingOff() { _D3D_VQ_RENDER_setLighting(false); }
inline void _D3D_VQ_RENDER_wireframeOn() { _D3D_VQ_RENDER_setWireframe(true); }
inline void _D3D_VQ_RENDER_wireframeOff() { _D3D_VQ_RENDER_setWireframe(false); }
void _D3D_VQ_RENDER_setColourWriteRed(bool on);
void _D3D_VQ_RENDER_setColourWriteGreen(bool on);
void _D3D_VQ_RENDER_setColourWriteBlue(bool on);
void _D3D_VQ_RENDER_setColourWriteAlpha(bool on);
void _D3D_VQ_RENDER_applyColourWrite();
void _D3D_VQ_RENDER_setFog(bool on);  ///< From the next blend mode on.
void _D3D_VQ_RENDER_setCullMode(uint32_t mode);
void _D3D_VQ_RENDER_setBlendMode(uint32_t mode);  ///< With the current camera's fog.

// ---- Texture stages ----
void _D3D_VQ_RENDER_setTexture(uint32_t stage, VQ_Texture* texture);
void _D3D_VQ_RENDER_setTexUVGen(uint32_t stage, uint32_t mode, const uint32_t* parameter);
void _D3D_VQ_RENDER_setTexUVChannel(uint32_t stage, uint8_t channel);
void _D3D_VQ_RENDER_setTexAddressU(uint32_t stage, uint32_t mode);
void _D3D_VQ_RENDER_setTexAddressV(uint32_t stage, uint32_t mode);
void _D3D_VQ_RENDER_setTexMinFilter(uint32_t stage, uint32_t mode);
void _D3D_VQ_RENDER_setTexMagFilter(uint32_t stage, uint32_t mode);
void _D3D_VQ_RENDER_setTexBlend(uint32_t stage, int32_t mode);
void _D3D_VQ_RENDER_setTexTransformFlags(uint32_t stage, DWORD flags);
void _D3D_VQ_RENDER_setResultArg(uint32_t stage, DWORD argument);
void _D3D_VQ_RENDER_setColourOp(uint32_t stage, DWORD operation);
void _D3D_VQ_RENDER_setColourArg0(uint32_t stage, DWORD argument);
void _D3D_VQ_RENDER_setColourArg1(uint32_t stage, DWORD argument);
void _D3D_VQ_RENDER_setColourArg2(uint32_t stage, DWORD argument);
void _D3D_VQ_RENDER_setAlphaOp(uint32_t stage, DWORD operation);
void _D3D_VQ_RENDER_setAlphaArg0(uint32_t stage, DWORD argument);
void _D3D_VQ_RENDER_setAlphaArg1(uint32_t stage, DWORD argument);
void _D3D_VQ_RENDER_setAlphaArg2(uint32_t stage, DWORD argument);

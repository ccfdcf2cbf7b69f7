/// Off-screen drawing targets: textures that can be drawn into. Their size may follow the screen's. They outlive a
/// reset of the device: the record stays where it is, and only what is drawn in it is lost.
#pragma once
#include <cstdint>
#include <d3d9.h>

struct VQ_Texture;
struct VQ_Viewport;

constexpr uint32_t VQ_SURFACEDESC_HAS_COLOR = 1, VQ_SURFACEDESC_HAS_DEPTH = 2, VQ_SURFACEDESC_KEEP_WORD = 4,
                   VQ_SURFACEDESC_IS_RENDER_TARGET = 8, VQ_SURFACEDESC_IS_DYNAMIC = 0x10,
                   VQ_SURFACEDESC_IS_MANAGED = 0x20;
/// Sizes that follow the screen.
constexpr int16_t VQ_SURFACE_SCREEN = -1, VQ_SURFACE_HALF_SCREEN = -2, VQ_SURFACE_QUARTER_SCREEN = -3,
                  VQ_SURFACE_EIGHTH_SCREEN = -4;

struct VQ_SURFACEDESC {
    uint32_t flags;
    uint32_t word;  ///< Kept with VQ_SURFACEDESC_KEEP_WORD; no effect.
    int16_t width, height;
    D3DFORMAT colourFormat, depthFormat;
};

struct VQ_SURFACE {
    VQ_SURFACEDESC desc;            ///< With the sizes in texels.
    int16_t widthCode, heightCode;  ///< The screen size code that the surface was made with, or 0.
    uint32_t levels;
    IDirect3DTexture9 *colourTexture, *depthTexture;
    IDirect3DSurface9 *colour, *depth;  ///< Their largest levels.
    VQ_Texture* texture;                ///< The one attached.
    VQ_SURFACE* next;                   ///< In the device's list.
};

VQ_SURFACE* VQ_SURFACE_create(VQ_SURFACEDESC* desc);  ///< Turns the descriptor's sizes into texels.
VQ_SURFACE* VQ_SURFACE_createLevels(VQ_SURFACEDESC* desc, uint32_t levels);
void VQ_SURFACE_resolveSize(VQ_SURFACEDESC* desc);
/// Copies the frame, or a part of it.
void VQ_SURFACE_grabFrame(VQ_SURFACE* surface, const VQ_Viewport* viewport);
void VQ_SURFACE_delete(VQ_SURFACE* surface);

// ---- For the device, around a reset ----
void VQ_SURFACE_releaseObjects(VQ_SURFACE* surface);
void VQ_SURFACE_recreate(VQ_SURFACE* surface);  ///< With its attached texture.

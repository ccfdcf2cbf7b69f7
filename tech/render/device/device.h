/// The Direct3D device: its start, window modes, loss and recovery. Everything else draws through `g_device.d3d`.
/// Window and mode changes take effect in VQ_DEVICE_checkLost, at the start of a frame. Main thread, but for the lock.
#pragma once
#include <cstdint>
#include <d3d9.h>

struct MUTEX;
struct THREAD;
struct VQ_SURFACE;

/// What the library's other modules read of the device.
struct VQ_DEVICE {
    IDirect3DDevice9* d3d;
    IDirect3D9* direct3d;
    /// With the picture's size. The window and the video mode have another one while its border is dragged.
    D3DPRESENT_PARAMETERS parameters;
    D3DFORMAT backBufferFormat;  ///< The format that new screen-size targets get.
    D3DFORMAT firstFormat;       ///< The format at the open.
    D3DFORMAT depthFormat;
    IDirect3DSurface9* depthSurface;
    VQ_SURFACE* surfaces;  ///< All of them; they are made anew after a reset.
    MUTEX* surfacesMutex;
    const THREAD* thread;  ///< Draws.

    bool powersOfTwoOnly;  ///< Textures must have such sides.
    bool bloomAllowed;
    bool screenSurfaces;  ///< Surfaces of the screen's size are allowed.
    bool copyPass;        ///< A frame is drawn into a texture and copied to the back buffer.
    bool hasBorderAddressing;
    uint32_t textureDetail;  ///< How many of their largest levels textures leave out.
};
extern VQ_DEVICE g_device;

bool VQ_DEVICE_open();
void VQ_DEVICE_close();
bool VQ_DEVICE_checkLost();  ///< Once a frame; false while the device is lost. Drawing then has no effect.
bool VQ_DEVICE_reset();

/// Loading threads hold the device while they create resources, so that none is made during a reset. Re-entrant.
void VQ_DEVICE_lock();
void VQ_DEVICE_unlock();
/// Holds it for a block of code.
struct VQ_DEVICE_SCOPE {
    VQ_DEVICE_SCOPE() { VQ_DEVICE_lock(); }
    ~VQ_DEVICE_SCOPE() { VQ_DEVICE_unlock(); }
    VQ_DEVICE_SCOPE(const VQ_DEVICE_SCOPE&) = delete;
    VQ_DEVICE_SCOPE& operator=(const VQ_DEVICE_SCOPE&) = delete;
};

void VQ_D3D_setGamma(float gamma);  ///< 0.5 is neutral.
float VQ_D3D_getGamma();
bool VQ_D3D_hasGamma();
void VQ_D3D_refreshGamma();                 ///< After a reset.
void VQ_setTextureDetail(uint32_t levels);  ///< Loads all textures again, without their `levels` largest levels.
void VQ_setBloomAllowed(bool allowed);
void VQ_setScreenSurfaces(bool allowed);

bool VQ_D3D_isNvidia();  ///< The maker of the graphics card has the number 4318.
bool VQ_D3D_checkTextureFormat(D3DFORMAT format);
const char* VQ_D3D_formatName(D3DFORMAT format);
void VQ_D3D_errorBox(const char* text, HRESULT result);

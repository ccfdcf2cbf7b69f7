/// The adapters, devices and display modes that were found, and the window that the device draws into.
#pragma once
#include <windows.h>

#include "render/device/device.h"

struct VQ_D3D_MODE {
    UINT width, height;
    D3DFORMAT format;
    DWORD behaviour;  ///< How the device processes vertices in this mode.
    D3DFORMAT depthFormat;
};

struct VQ_D3D_DEVICE {
    static constexpr uint32_t MAX_MODES = 256;

    D3DDEVTYPE type;
    D3DCAPS9 caps;
    bool canRenderWindowed;
    uint32_t modeCount;
    VQ_D3D_MODE modes[MAX_MODES];
    uint32_t currentMode;
};

struct VQ_D3D_ADAPTER {
    static constexpr uint32_t MAX_DEVICES = 5;

    UINT ordinal;
    D3DADAPTER_IDENTIFIER9 identifier;
    D3DDISPLAYMODE desktopMode;
    uint32_t deviceCount;
    VQ_D3D_DEVICE devices[MAX_DEVICES];
    uint32_t currentDevice;
};

/// A display mode as a front end lists it.
struct VQ_D3D_MENU_MODE {
    int16_t width, height;
    int16_t bitsPerPixel;
    int16_t format;
    int16_t mode;  ///< For pickDisplayMode.
};

/// The window as it was before the picture took the whole screen.
struct VQ_D3D_WINDOW {
    LONG style, extendedStyle;
    RECT place, client;
};

class VQ_D3DApp
{
public:
    static constexpr uint32_t MAX_ADAPTERS = 10;

    HRESULT startUp(HWND window);
    HRESULT countAdapters(uint32_t* count);
    HRESULT findAdaptersAndDisplayModes(uint32_t* modeCount, const VQ_D3D_MODE** modes, uint32_t adapterNumber);
    uint32_t listDisplayModes(VQ_D3D_MENU_MODE* modes, uint32_t maximum);
    void pickDisplayMode(const VQ_D3D_MENU_MODE& mode);

    HRESULT createD3DDevice(HWND window, bool windowed);
    HRESULT switchWindowMode(HWND window, bool windowed);
    HRESULT returnToWindow(HWND window);
    HRESULT resetWithParams();
    void initAfterCreate();
    void checkBlendCaps();
    void releaseDevice();
    void releaseAll();

    HRESULT acceptDevice(const VQ_D3D_DEVICE& device, DWORD behaviour) const;
    bool checkTextureFormat(D3DFORMAT format) const;
    const D3DADAPTER_IDENTIFIER9& getAdapterIdentifier() const { return getAdapter().identifier; }
    const D3DCAPS9& getCurrentCaps() const { return getDevice().caps; }
    float getDirectXVersion() const { return 9.0f; }
    D3DFORMAT getAdapterFormat() const;  ///< Of the desktop.
    LRESULT handleWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam);

    VQ_D3D_ADAPTER& getAdapter() { return m_adapters[m_currentAdapter]; }
    const VQ_D3D_ADAPTER& getAdapter() const { return m_adapters[m_currentAdapter]; }
    VQ_D3D_DEVICE& getDevice() { return getAdapter().devices[getAdapter().currentDevice]; }
    const VQ_D3D_DEVICE& getDevice() const { return getAdapter().devices[getAdapter().currentDevice]; }

    void saveWindow(HWND window);
    VQ_D3D_WINDOW m_window;
    bool m_modePicked;

private:
    /// What was seen on the way, to say what is missing when nothing can be used.
    struct FINDINGS { bool device, mode, windowed, windowedOnDesktop; };

    HRESULT createDirect3D();
    HRESULT enumerate();
    bool describeAdapter(UINT ordinal, FINDINGS* findings);
    bool describeDevice(VQ_D3D_ADAPTER& adapter, D3DDEVTYPE type, FINDINGS* findings);
    DWORD chooseBehaviour(const VQ_D3D_DEVICE& device) const;
    D3DFORMAT chooseDepthFormat(UINT ordinal, D3DDEVTYPE type, D3DFORMAT display) const;
    HRESULT selectAdapter(const FINDINGS& findings);
    void checkDriver() const;
    void followMouse(HWND window);
    LRESULT takeSize(HWND window);
    void setParameters(HWND window, bool windowed, UINT width, UINT height, D3DFORMAT format);

    uint32_t m_adapterCount;
    uint32_t m_currentAdapter;
    bool m_startWindowed;  ///< The device was chosen because it can draw into a window.
    VQ_D3D_ADAPTER m_adapters[MAX_ADAPTERS];
};
extern VQ_D3DApp* g_d3dApp;

constexpr char VQ_D3D_CAPTION[] = "VQ ENGINE";

bool VQ_DEVICE_wantsWindow();           ///< What the video mode asks for.
HRESULT VQ_DEVICE_takeDesktopFormat();  ///< For the back buffer.
void VQ_DEVICE_createDepthSurface();
void VQ_DEVICE_releaseDepthSurface();
void VQ_DEVICE_report(const char* findings);
bool VQ_DEVICE_tryLock();

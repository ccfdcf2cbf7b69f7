// Making the device, and changing between a window and the whole screen.
#include <cstdio>

#include "base/debug/debug.h"
#include "base/startup/videomode.h"
#include "render/device/device_local.h"
#include "render/drawing/drawing.h"
#include "render/surfaces/surfaces.h"

namespace {

// Creates the Direct3D device and later moves it between a window and the whole screen by
// resetting it. startUp checks the driver, enumerates, saves the window and calls createD3DDevice;
// later changes go through switchWindowMode. Both paths fill g_device.parameters with
// setParameters, which tells the video mode the same size. They read the current mode of the
// current device, so an enumeration must have succeeded before, and they rely on m_window to put
// the window back where it was.
void moveBack(HWND window, const RECT& place)
{
    SetWindowPos(window, HWND_NOTOPMOST, place.left, place.top, place.right - place.left, place.bottom - place.top, 0);
}

// Reads the whole state and writes it back, so that only the four sizes change.
void tellVideoMode(int32_t width, int32_t height)
{
    VIDMODE_STATE state;
    VIDMODE_getState(&state);
    state.frontWidth = state.backWidth = static_cast<int16_t>(width);
    state.frontHeight = state.backHeight = static_cast<int16_t>(height);
    VIDMODE_setState(&state);
}

/// A desktop without alpha gets a picture with alpha, if the library began with that.
void takeFormat(D3DFORMAT format)
{
    const bool is32Bit = format == D3DFMT_A8R8G8B8 || format == D3DFMT_X8R8G8B8;
    // If the library began with A8R8G8B8, an X8R8G8B8 desktop gives A8R8G8B8, while an R5G6B5
    // desktop stays R5G6B5. If it began with R5G6B5, the desktop's format is taken as it is.
    g_device.backBufferFormat = is32Bit && g_device.firstFormat == D3DFMT_A8R8G8B8 ? D3DFMT_A8R8G8B8 : format;
    g_device.parameters.BackBufferFormat = g_device.backBufferFormat;
}

void clearScreen()
{
    // Present brings the other back buffer of a fullscreen chain to the turn, so the second pass
    // clears that one as well. Depth is left out because the device has no depth surface right
    // after its creation.
    for (int buffer = 0; buffer < 2; ++buffer) {
        g_device.d3d->Clear(0, nullptr, D3DCLEAR_TARGET, 0, 1.0f, 0);
        g_device.d3d->Present(nullptr, nullptr, nullptr, nullptr);
    }
}

}  // namespace

bool VQ_DEVICE_wantsWindow()
{
    return !(VIDMODE_getFlags() & VIDMODE_FULLSCREEN);
}

// Changes the back buffer format for the next reset or creation; if the query fails, the old
// format stays.
HRESULT VQ_DEVICE_takeDesktopFormat()
{
    D3DDISPLAYMODE desktop;
    const HRESULT result = g_device.direct3d->GetAdapterDisplayMode(0, &desktop);
    if (SUCCEEDED(result))
        takeFormat(desktop.Format);
    return result;
}

// A client rectangle starts at 0,0, so its right and bottom can serve as width and height later.
void VQ_D3DApp::saveWindow(HWND window)
{
    m_window = {.style = GetWindowLongA(window, GWL_STYLE), .extendedStyle = GetWindowLongA(window, GWL_EXSTYLE)};
    GetWindowRect(window, &m_window.place);
    GetClientRect(window, &m_window.client);
}

void VQ_D3DApp::setParameters(HWND window, bool windowed, UINT width, UINT height, D3DFORMAT format)
{
    // Fields not named here become zero. EnableAutoDepthStencil is therefore off, and
    // AutoDepthStencilFormat just keeps the format for VQ_DEVICE_createDepthSurface.
    g_device.parameters = {.BackBufferWidth = width,
                           .BackBufferHeight = height,
                           .BackBufferCount = windowed ? 1u : 2u,
                           .SwapEffect = windowed ? D3DSWAPEFFECT_DISCARD : D3DSWAPEFFECT_FLIP,
                           .hDeviceWindow = window,
                           .Windowed = windowed,
                           .AutoDepthStencilFormat = getDevice().modes[getDevice().currentMode].depthFormat};
    // Must follow the assignment above, which has just cleared BackBufferFormat.
    takeFormat(format);
    tellVideoMode(width, height);
}

HRESULT VQ_D3DApp::startUp(HWND window)
{
    HRESULT result = createDirect3D();
    if (FAILED(result))
        return result;
    checkDriver();
    result = enumerate();
    if (SUCCEEDED(result)) {
        saveWindow(window);
        result = createD3DDevice(window, VQ_DEVICE_wantsWindow());
    }
    // Drops whatever was created before the failure; releaseAll copes with a device that never
    // came to be.
    if (FAILED(result))
        releaseAll();
    return result;
}

HRESULT VQ_D3DApp::createD3DDevice(HWND window, bool windowed)
{
    D3DDISPLAYMODE desktop;
    if (const HRESULT result = g_device.direct3d->GetAdapterDisplayMode(0, &desktop); FAILED(result)) {
        VQ_D3D_errorBox("Failed to get the AdapterDisplayMode", result);
        return E_FAIL;
    }
    const VQ_D3D_MODE& mode = getDevice().modes[getDevice().currentMode];
    const RECT& client = m_window.client;
    if (windowed)
        setParameters(window, true, client.right, client.bottom, desktop.Format);
    else
        setParameters(window, false, mode.width, mode.height, mode.format);

    D3DPRESENT_PARAMETERS& parameters = g_device.parameters;
    // The multithreaded flag is needed because loading threads create resources on this device
    // too.
    const HRESULT result =
        g_device.direct3d->CreateDevice(getAdapter().ordinal, D3DDEVTYPE_HAL, window,
                                        mode.behaviour | D3DCREATE_MULTITHREADED, &parameters, &g_device.d3d);
    if (FAILED(result)) {
        char text[256];
        std::snprintf(text, sizeof text,
                      "Failed to Create a D3D Device! \n\n Width = %u\n Height = %u\n Format = %s\n Stencil Format = "
                      "%s\n",
                      parameters.BackBufferWidth, parameters.BackBufferHeight,
                      VQ_D3D_formatName(parameters.BackBufferFormat),
                      VQ_D3D_formatName(parameters.AutoDepthStencilFormat));
        VQ_D3D_errorBox(text, result);
        return E_FAIL;
    }
    moveBack(window, m_window.place);
    clearScreen();
    return D3D_OK;
}

// Reset fails while resources in the default pool are alive, the depth surface among them, so
// callers have to release those first.
HRESULT VQ_D3DApp::resetWithParams()
{
    return FAILED(g_device.d3d->Reset(&g_device.parameters)) ? E_FAIL : D3D_OK;
}

HRESULT VQ_D3DApp::returnToWindow(HWND window)
{
    // Cleared first, so that switchWindowMode takes the saved client size and not that of a picked
    // mode.
    m_modePicked = false;
    return switchWindowMode(window, true);
}

HRESULT VQ_D3DApp::switchWindowMode(HWND window, bool windowed)
{
    D3DDISPLAYMODE desktop;
    if (FAILED(g_device.direct3d->GetAdapterDisplayMode(0, &desktop)))
        return E_FAIL;
    const VQ_D3D_MODE& mode = getDevice().modes[getDevice().currentMode];
    if (windowed) {
        POINT size = m_modePicked ? POINT{static_cast<LONG>(mode.width), static_cast<LONG>(mode.height)}
                                  : POINT{m_window.client.right, m_window.client.bottom};
        // The client area of a minimised window is 0x0; the video mode's size then stands in.
        if (!size.x || !size.y)
            size = {VIDMODE_getWidth(), VIDMODE_getHeight()};
        setParameters(window, true, size.x, size.y, desktop.Format);
        SetWindowLongA(window, GWL_STYLE, m_window.style);
        SetWindowLongA(window, GWL_EXSTYLE, m_window.extendedStyle);
    } else {
        // Has to be asked before setParameters overwrites Windowed. Going from one fullscreen mode
        // to another, the window is already a bare popup, and saving it would lose the real style
        // and place.
        if (g_device.parameters.Windowed)
            saveWindow(window);
        setParameters(window, false, mode.width, mode.height, mode.format);
        SetWindowLongA(window, GWL_STYLE, static_cast<LONG>(WS_POPUP));
        // A new style takes effect on the frame only with SWP_FRAMECHANGED; the other flags leave
        // size, place and stacking alone.
        SetWindowPos(window, nullptr, 0, 0, 0, 0, SWP_FRAMECHANGED | SWP_NOZORDER | SWP_NOMOVE | SWP_NOSIZE);
    }
    if (FAILED(resetWithParams()))
        return E_FAIL;
    VQ_D3D_refreshGamma();
    if (windowed)
        moveBack(window, m_window.place);
    const VQ_SURFACE* frame = g_frame.surface;
    DEBUG_printf("screen/render wid/hgt = %d %d (%d %d)\n", VIDMODE_getWidth(), VIDMODE_getHeight(),
                 frame ? frame->desc.width : 0, frame ? frame->desc.height : 0);
    clearScreen();
    return D3D_OK;
}

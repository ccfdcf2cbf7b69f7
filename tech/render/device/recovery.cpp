// What every frame checks before it is drawn: the window's size, the wanted mode, a device that was lost.
#include <utility>

#include "base/startup/startup.h"
#include "base/startup/videomode.h"
#include "render/cameras/cameras.h"
#include "render/database/database.h"
#include "render/device/device_local.h"
#include "render/drawing/drawing.h"
#include "render/resources/resources.h"
#include "render/state/devicestate.h"
#include "render/surfaces/surfaces.h"

namespace {

enum class CHANGE { None, Size, Mode, Window };

constinit POINT s_windowSize{};  // in the frame before

POINT getWindowSize()
{
    RECT client;
    GetClientRect(g_device.parameters.hDeviceWindow, &client);
    return {client.right, client.bottom};
}

/// True when the window has taken another size than the picture and keeps it, and the video mode knows.
bool isResized()
{
    const POINT size = getWindowSize(), before = std::exchange(s_windowSize, size);
    const D3DPRESENT_PARAMETERS& picture = g_device.parameters;
    const bool isMinimised = !size.x || !size.y, isSettled = size.x == before.x && size.y == before.y;
    if (!picture.Windowed || isMinimised || !isSettled)
        return false;
    const bool fits =
        static_cast<UINT>(size.x) == picture.BackBufferWidth && static_cast<UINT>(size.y) == picture.BackBufferHeight;
    return !fits && size.x == VIDMODE_getBWidth() && size.y == VIDMODE_getBHeight();
}

CHANGE findChange()
{
    const bool resized = isResized();
    if (VIDMODE_getFlags() & VIDMODE_REAPPLY)
        return CHANGE::Window;
    if (VQ_DEVICE_wantsWindow() != (g_device.parameters.Windowed != FALSE) || g_d3dApp->m_modePicked)
        return CHANGE::Mode;
    return resized ? CHANGE::Size : CHANGE::None;
}

/// The platform's main window is another one: the picture moves there.
void takeWindow()
{
    VIDMODE_STATE state;
    VIDMODE_getState(&state);
    state.flags &= ~VIDMODE_REAPPLY;
    VIDMODE_setState(&state);
    g_d3dApp->saveWindow(PLATFORM_getWindow());
}

void releaseResources()
{
    VQ_DB_setRecordMode(false);
    for (VQ_SURFACE* surface = g_device.surfaces; surface; surface = surface->next)
        VQ_SURFACE_releaseObjects(surface);
    VQ_DEVICE_releaseDepthSurface();
}

void restoreResources()
{
    VQ_DEVICE_takeDesktopFormat();
    for (VQ_SURFACE* surface = g_device.surfaces; surface; surface = surface->next)
        VQ_SURFACE_recreate(surface);
    VQ_DEVICE_createDepthSurface();
    VQ_DB_setRecordMode(true);
    _D3D_VQ_RENDER_resync();
    for (VQ_BaseResource* camera = vqResources.cameras.first(); camera; camera = camera->m_br_next)
        static_cast<VQ_Camera*>(camera)->flags |= VQ_CAMERA_DIRTY;  // the picture may have another shape
    VQ_DEVICE_report("");
}

HRESULT applyChange(CHANGE change)
{
    switch (change) {
    case CHANGE::Window:
        takeWindow();
        return g_d3dApp->switchWindowMode(PLATFORM_getWindow(), true);
    case CHANGE::Mode:
        return g_d3dApp->switchWindowMode(g_device.parameters.hDeviceWindow, VQ_DEVICE_wantsWindow());
    case CHANGE::Size:
        g_device.parameters.BackBufferWidth = s_windowSize.x;
        g_device.parameters.BackBufferHeight = s_windowSize.y;
        break;
    case CHANGE::None:
        if (g_device.parameters.Windowed && FAILED(VQ_DEVICE_takeDesktopFormat()))
            return E_FAIL;
        break;
    }
    return g_d3dApp->resetWithParams();
}

/// Only a reset that succeeded brings the resources back; until then, each frame tries again.
bool rebuild(CHANGE change)
{
    releaseResources();
    if (FAILED(applyChange(change)))
        return false;
    restoreResources();
    g_d3dApp->m_modePicked = false;
    return true;
}

}  // namespace

bool VQ_DEVICE_reset()
{
    const VQ_DEVICE_SCOPE device;
    return rebuild(CHANGE::None);
}

bool VQ_DEVICE_checkLost()
{
    const HRESULT state = g_device.d3d->TestCooperativeLevel();
    if (state == D3DERR_DEVICELOST)
        return false;
    const CHANGE change = findChange();
    if (change == CHANGE::None && state != D3DERR_DEVICENOTRESET && VQ_DB_getRecordMode())
        return true;
    // A loading thread holds the device while it creates resources, perhaps for a whole level: ask again next frame.
    if (!VQ_DEVICE_tryLock())
        return state != D3DERR_DEVICENOTRESET && VQ_DB_getRecordMode();
    const bool done = rebuild(change);
    VQ_DEVICE_unlock();
    return done;
}

/*
 * Hides the cursor outside windowed mode, moves Direct3D's own cursor along with the mouse, and
 * resets the device once a resize by the user has ended.
 */
#include "render/device/device_local.h"

/// What a window whose only job is the picture does with its messages.
LRESULT VQ_D3DApp::handleWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam)
{
    switch (message) {
    case WM_DESTROY:
        PostQuitMessage(0);
        return 0;
    case WM_SETCURSOR:
        if (m_startWindowed)
            break;
        SetCursor(nullptr);
        // A nonzero answer ends the handling; the default would bring back a cursor.
        return 1;
    case WM_MOUSEMOVE:
        followMouse(window);
        break;
    case WM_EXITSIZEMOVE:
        return takeSize(window);
    }
    return DefWindowProcA(window, message, wParam, lParam);
}

void VQ_D3DApp::followMouse(HWND window)
{
    POINT place;
    if (!g_device.d3d || !GetCursorPos(&place))
        return;
    if (m_startWindowed)
        ScreenToClient(window, &place);
    g_device.d3d->SetCursorPosition(place.x, place.y, 0);
}

LRESULT VQ_D3DApp::takeSize(HWND window)
{
    RECT client;
    GetClientRect(window, &client);
    UINT& width = g_device.parameters.BackBufferWidth;
    UINT& height = g_device.parameters.BackBufferHeight;
    // The message also follows a mere move of the window, which needs no reset.
    if (static_cast<UINT>(client.right) == width && static_cast<UINT>(client.bottom) == height)
        return 0;
    // Both are references into the parameters that VQ_DEVICE_reset applies, so they must be
    // written before it.
    width = client.right;
    height = client.bottom;
    if (!VQ_DEVICE_reset())
        MessageBoxA(nullptr, "Could not reset the Direct3D device.", VQ_D3D_CAPTION, MB_ICONERROR);
    return 0;
}

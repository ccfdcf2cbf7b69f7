/// For tests of the layer alone: its window, on a display that nobody sees.
#pragma once
#include <windows.h>

inline HWND makeLayerWindow(WNDPROC procedure, int width, int height)
{
    const WNDCLASSEXA windowClass = {.cbSize = sizeof windowClass, .lpfnWndProc = procedure, .lpszClassName = "Test"};
    RegisterClassExA(&windowClass);
    return CreateWindowExA(0, "Test", "Test", WS_CAPTION, 0, 0, width, height, nullptr, nullptr, nullptr, nullptr);
}

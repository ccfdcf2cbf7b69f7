/*
 * Makes the game's window and wraps the Windows calls around it: cursor, message queue, debugger
 * output and the abrupt end. PLATFORM_openWindow needs the instance from WinMain and an open video
 * module, whose mode gives the size. After that PLATFORM_pumpMessages, run by "SYSMSG_FRAMESYNC",
 * passes queued messages to PLATFORM_windowProc. The hooks collected here are called from there.
 */
#include <algorithm>
#include <iterator>

#include "base/debug/debug.h"
#include "base/input/input.h"
#include "base/startup/boot.h"
#include "base/startup/rendersystem.h"
#include "base/startup/startup_local.h"
#include "base/startup/videomode.h"

namespace {

constexpr char CLASS_NAME[] = "BaseLibClass", CAPTION[] = "corvath", ICON[] = "corvath";
// Has no WS_VISIBLE, so the window stays hidden until ShowWindow.
constexpr DWORD STYLE = WS_CAPTION | WS_SYSMENU | WS_THICKFRAME | WS_MINIMIZEBOX;

ATOM PLATFORM_registerWindowClass(HINSTANCE instance)
{
    const WNDCLASSEXA windowClass = {.cbSize = sizeof(WNDCLASSEXA),
                                     .style = CS_HREDRAW | CS_VREDRAW,
                                     .lpfnWndProc = PLATFORM_windowProc,
                                     .cbWndExtra = 4,
                                     .hInstance = instance,
                                     .hIcon = LoadIconA(instance, ICON),
                                     .hCursor = LoadCursorA(nullptr, IDC_ARROW),
                                     .hbrBackground = GetStockObject(BLACK_BRUSH),
                                     .lpszClassName = CLASS_NAME};
    return RegisterClassExA(&windowClass);
}

void shrinkToDesktop()
{
    RECT area{};
    SystemParametersInfoA(SPI_GETWORKAREA, 0, &area, 0);
    const int32_t width = std::min(VIDMODE_getWidth(), area.right);
    // The caption takes its height from the picture: with a work area 1040 high and a caption of
    // 23, a mode 1080 high shrinks to 1017.
    const int32_t height = std::min(VIDMODE_getHeight(), area.bottom - GetSystemMetrics(SM_CYCAPTION));
    if (width != VIDMODE_getWidth() || height != VIDMODE_getHeight())
        BOOTUP_setVideoRes(width, height);
}

HWND PLATFORM_createWindow(HINSTANCE instance)
{
    if (!(VIDMODE_getFlags() & VIDMODE_FULLSCREEN))
        shrinkToDesktop();
    // The mode is read again here, after shrinkToDesktop may have asked for a smaller one.
    RECT frame = {0, 0, VIDMODE_getWidth(), VIDMODE_getHeight()};
    // Grows the rectangle outwards until its inside has the mode's size. Left and top turn
    // negative, which is why the size is taken as a difference: borders of 8 make a width of 640
    // run from -8 to 648, so 656.
    AdjustWindowRect(&frame, STYLE, FALSE);
    const int width = frame.right - frame.left, height = frame.bottom - frame.top;
    return CreateWindowExA(0, CLASS_NAME, CAPTION, STYLE, (GetSystemMetrics(SM_CXSCREEN) - width) / 2,
                           (GetSystemMetrics(SM_CYSCREEN) - height) / 2, width, height, nullptr, nullptr, instance,
                           nullptr);
}

}  // namespace

bool PLATFORM_openWindow()
{
    // CreateWindowExA calls PLATFORM_windowProc before it returns, so the first messages arrive
    // while the window is still null here. A failed class registration leaves it null, and the
    // answer is false.
    if (!g_platform.window && PLATFORM_registerWindowClass(g_platform.instance))
        g_platform.window = PLATFORM_createWindow(g_platform.instance);
    return g_platform.window;
}

HWND PLATFORM_getWindow()
{
    return g_platform.window;
}

HINSTANCE PLATFORM_getInstance()
{
    // The fallback serves calls made before WinMain has stored the instance.
    return g_platform.instance ? g_platform.instance : GetModuleHandleA(nullptr);
}

bool PLATFORM_isCloseRequested()
{
    return g_platform.closeRequested;
}

void PLATFORM_showCursor(bool show)
{
    PLATFORM_setCursorShown(show);
}

void PLATFORM_setCursorShown(bool shown)
{
    // Starts as true because Windows shows the cursor at first.
    static constinit bool s_shown = true;
    if (shown != s_shown)
        ShowCursor(shown);
    s_shown = shown;
}

void PLATFORM_setCursorPos(int32_t x, int32_t y)
{
    // Counts on a picture that begins at the left edge of the screen, right below the caption.
    SetCursorPos(x, y + GetSystemMetrics(SM_CYCAPTION));
}

bool PLATFORM_changeVideoMode(VIDMODE* mode)
{
    // The renderer is asked first, so a refused mode is never stored. VIDMODE_change works the
    // other way round and stores it beforehand.
    return RENDSYS_call(RENDSYS_VIDEO_MODE, mode) && VIDMODE_setCurrent(mode);
}

uint32_t PLATFORM_addWindowHook(const MSG_HANDLE*, PLATFORM_WINDOW_HOOK hook)
{
    // Holds 16 hooks; one that comes later is not added.
    if (g_platform.hookCount < std::size(g_platform.hooks))
        g_platform.hooks[g_platform.hookCount++] = hook;
    return 0;
}

void PLATFORM_callWindowHooks(HWND window, uint32_t message, WPARAM wParam, LPARAM lParam)
{
    // The count is read anew on each turn, so a hook added by another hook still sees the same
    // message.
    for (uint32_t i = 0; i < g_platform.hookCount; ++i)
        g_platform.hooks[i](window, message, wParam, lParam);
}

uint32_t PLATFORM_pumpMessages(const MSG_HANDLE*)
{
    while (GetQueueStatus(0xFF)) {
        MSG message;
        // The queue can report input although nothing is left to fetch, for instance when
        // PeekMessageA has just delivered a sent message itself. The status is then simply asked
        // again.
        if (!PeekMessageA(&message, nullptr, 0, 0, PM_REMOVE))
            continue;
        // Keeps the code and leaves the rest of the queue alone. Ending the main loop is not done
        // from here.
        if (message.message == WM_QUIT) {
            g_platform.exitCode = static_cast<int>(message.wParam);
            return 0;
        }
        TranslateMessage(&message);
        DispatchMessageA(&message);
    }
    return 0;
}

void PLATFORM_debugOutput(const char* text)
{
    OutputDebugStringA(text);
}

void PLATFORM_halt()
{
    // Stops in a debugger if one is attached; ExitProcess follows once it lets the program
    // continue.
    DebugBreak();
    ExitProcess(DEBUG_EXIT_CODE);
}

/*
 * Turns window messages into input events, mode changes and requests to the main loop.
 * PLATFORM_windowProc shows each message to the hooks, then looks for it in ROWS, then among the
 * editor's messages, and leaves the rest to Windows. Keys and mouse go on to the input module,
 * mostly only while DirectInput does not read the device itself. Windows also calls in here from
 * within ShowWindow or DestroyWindow, so what changes the video mode checks g_platform.running
 * first.
 */
#include <algorithm>
#include <iterator>
#include <cstring>

#include "base/input/input.h"
#include "base/input/keyboard.h"
#include "base/input/mouse.h"
#include "base/messages/messages.h"
#include "base/startup/startup_local.h"
#include "base/startup/videomode.h"

namespace {

LRESULT onCreate(HWND window, UINT, WPARAM, LPARAM)
{
    // The window takes no dropped files. The zero returned lets its creation go on; -1 would end
    // it.
    DragAcceptFiles(window, FALSE);
    return 0;
}

LRESULT onDestroy(HWND, UINT, WPARAM, LPARAM)
{
    // Frees the cursor if it was confined to an area, since that would outlast the window.
    ClipCursor(nullptr);
    PostQuitMessage(0);
    return 0;
}

LRESULT onSize(HWND, UINT, WPARAM kind, LPARAM size)
{
    // The two halves of the parameter are width and height: 0x01E00280 is 640 by 480.
    const int32_t area[] = {0, 0, LOWORD(size), HIWORD(size)};
    // A minimised window reports no usable size, and the renderer must not get an empty one.
    const bool hasSize = kind != SIZE_MINIMIZED && kind != SIZE_MAXHIDE && area[2] > 0 && area[3] > 0;
    if (hasSize && g_platform.running)
        MSG_send("SYSMSG_VIDEO_RESIZE", area);
    return 0;
}

LRESULT onActivate(HWND, UINT, WPARAM active, LPARAM)
{
    if (!active)
        ClipCursor(nullptr);
    // Set before the message goes out, so its handlers already find the new state. The mouse
    // handlers below read it as well.
    g_platform.active = active != 0;
    MSG_send("SYSMSG_WIN_ACTIVATE", g_platform.active);
    return 0;
}

/// The input module knows the cursor's place also when the mouse is read through DirectInput and we see no moves.
LRESULT onFocus(HWND, UINT, WPARAM, LPARAM)
{
    int32_t x, y;
    MOUSE_getPosition(&x, &y);
    if (VIDMODE_getFlags() & VIDMODE_FULLSCREEN)
        INPUT_setCursorPos(x, y);
    return 0;
}

/// The window stays: the game's main loop sees the request and ends.
LRESULT onClose(HWND, UINT, WPARAM, LPARAM)
{
    g_platform.closeRequested = true;
    FMVPlayer::Close();
    return 0;
}

LRESULT onMinMaxInfo(HWND, UINT, WPARAM, LPARAM lParam)
{
    // Windows asks this while the window is still being created, so the video module must be open
    // before PLATFORM_openWindow.
    RECT frame = {0, 0, VIDMODE_getWidth(), VIDMODE_getHeight()};
    AdjustWindowRect(&frame, WS_OVERLAPPEDWINDOW, FALSE);
    const POINT size = {frame.right - frame.left, frame.bottom - frame.top};
    auto* info = reinterpret_cast<MINMAXINFO*>(lParam);
    // Limits the maximised window of showWindow to the mode's size plus its frame.
    info->ptMaxSize = info->ptMaxTrackSize = size;
    // With the smallest size equal to the largest, a full-screen window cannot be resized.
    if (VIDMODE_getFlags() & VIDMODE_FULLSCREEN)
        info->ptMinTrackSize = size;
    return 0;
}

/// Moving, sizing and minimising by the window's menu do nothing.
LRESULT ignore(HWND, UINT, WPARAM, LPARAM)
{
    return 0;
}

LRESULT onKey(HWND, UINT message, WPARAM wParam, LPARAM lParam)
{
    if (!PLATFORM_keyboardIsDirect())
        PLATFORM_keyboardMessage(lParam, message, wParam);
    // The zero also keeps Windows from its own answer to system keys, such as closing the window
    // on Alt+F4.
    return 0;
}

// ---- Mouse ----

MOUSE_EVENT makeEvent(WPARAM keys, LPARAM place)
{
    // The casts keep the sign: a place left of the window or above it is negative, so 0xFFFB means
    // -5.
    return {.shift = (keys & MK_SHIFT) != 0,
            .control = (keys & MK_CONTROL) != 0,
            .x = static_cast<int16_t>(LOWORD(place)),
            .y = static_cast<int16_t>(HIWORD(place))};
}

struct BUTTON { UINT message; uint32_t type; bool isUp, always; };
constexpr BUTTON BUTTONS[] = {
    {WM_LBUTTONDOWN, MOUSE_LEFT_DOWN,   false, false},
    {WM_LBUTTONUP,   MOUSE_LEFT_UP,     true,  false},
    {WM_RBUTTONDOWN, MOUSE_RIGHT_DOWN,  false, false},
    {WM_RBUTTONUP,   MOUSE_RIGHT_UP,    true,  false},
    {WM_MBUTTONDOWN, MOUSE_MIDDLE_DOWN, false, true},  // also while DirectInput reads the mouse
    {WM_MBUTTONUP,   MOUSE_MIDDLE_UP,   true,  true},
};

LRESULT onButton(HWND, UINT message, WPARAM keys, LPARAM place)
{
    // The search result is used unchecked, so each button message that ROWS sends here must also
    // have a row in BUTTONS.
    const BUTTON& button = *std::ranges::find(BUTTONS, message, &BUTTON::message);
    if (!button.always && PLATFORM_mouseIsDirect())
        return 0;
    if (button.isUp)
        ReleaseCapture();
    MOUSE_EVENT event = makeEvent(keys, place);
    // A release carries no event, so its receiver gets null and no place.
    INPUT_messageHandler(button.type, button.isUp ? nullptr : &event);
    return 0;
}

/// Fills in how far the mouse moved; false for the first place seen, which is only remembered.
bool follow(MOUSE_EVENT& event)
{
    const bool wasSeen = g_platform.mouseSeen;
    // A move from 100, 80 to 104, 77 gives 4 and -3. For the first place the difference means
    // nothing, and the callers drop it because of the false.
    event.dx = event.x - g_platform.mouse.x;
    event.dy = event.y - g_platform.mouse.y;
    g_platform.mouse = {event.x, event.y};
    g_platform.mouseSeen = true;
    return wasSeen;
}

LRESULT onMouseMove(HWND window, UINT, WPARAM keys, LPARAM place)
{
    // While the program is inactive, moves over the current window are dropped, but those of
    // another window that shares this procedure still count.
    if (PLATFORM_mouseIsDirect() || (!g_platform.active && window == g_platform.window))
        return 0;
    MOUSE_EVENT event = makeEvent(keys, place);
    if (follow(event))
        INPUT_messageHandler(MOUSE_MOVE, &event);
    return 0;
}

/// The place of this message is one on the screen; our window's picture begins at the screen's corner.
LRESULT onMouseWheel(HWND, UINT, WPARAM keys, LPARAM place)
{
    if (!g_platform.active)
        return 0;
    MOUSE_EVENT event = makeEvent(keys, place);
    // Signed, as the wheel turns both ways: 0xFF88 is -120, one notch towards the user.
    event.wheel = static_cast<int16_t>(HIWORD(keys));
    // A wheel message that brings the first place ever seen is used up for that, and its turn is
    // not passed on.
    if (follow(event))
        INPUT_messageHandler(MOUSE_WHEEL, &event);
    return 0;
}

// ---- The editor: another window that may take over the picture ----

uint32_t narrow(const void* handle)
{
    // Keeps the low 32 bits, the width of the fields in APP_INFO.
    return static_cast<uint32_t>(reinterpret_cast<uintptr_t>(handle));
}

void sendAppInfo(HWND editor)
{
    struct APP_INFO {
        uint32_t window, instance, reserved, nameLength;
        char name[260];
    } info = {narrow(g_platform.window), narrow(g_platform.instance), 0, 0, ""};
    GetModuleFileNameA(g_platform.instance, info.name, sizeof info.name);
    info.nameLength = static_cast<uint32_t>(std::strlen(info.name));

    COPYDATASTRUCT data = {0x80672, info.nameLength + 20, &info};
    // Sent, not posted: the call returns after the editor has handled it, and until then the
    // record on this stack must stay valid.
    SendMessageA(editor, WM_COPYDATA, reinterpret_cast<WPARAM>(editor), reinterpret_cast<LPARAM>(&data));
}

void connectEditor(HWND editor)
{
    RECT area;
    // An editor whose client area has no width shows nothing yet. If the size cannot be read, it
    // counts as seen.
    const bool isUnseen = GetClientRect(editor, &area) && area.right == 0;
    if (!g_platform.running || isUnseen)  // then our picture stays where it is
        return;
    // Goes out before the window is replaced and so carries the old one, while the video message
    // after it finds the editor's window in place.
    MSG_send("DINPUT_CHANGE_OWNER", PLATFORM_getInstance(), g_platform.window);
    g_platform.window = editor;
    MSG_send("SYSMSG_VIDEO_HWNDCHANGED");
}

void disconnectEditor(HWND window)
{
    // The window that received this message takes the picture back. It is stored even when the
    // main loop is not running, and before both messages, so they work with the restored window.
    g_platform.window = window;
    if (!g_platform.running)
        return;
    MSG_send("SYSMSG_VIDEO_HWNDCHANGED");
    MSG_send("DINPUT_CHANGE_OWNER", PLATFORM_getInstance(), g_platform.window);
}

// These numbers are given out at run time, so they cannot be rows of the constant table below. The
// first parameter carries the editor's window.
bool isEditorMessage(HWND window, UINT message, WPARAM editor)
{
    if (message == g_platform.getAppInfo)
        sendAppInfo(reinterpret_cast<HWND>(editor));
    else if (message == g_platform.connect)
        connectEditor(reinterpret_cast<HWND>(editor));
    else if (message == g_platform.disconnect)
        disconnectEditor(window);
    else
        return false;
    return true;
}

struct ROW { UINT message; WNDPROC handler; };
// A message listed here does not reach DefWindowProcA, so the handler's result is final. The order
// of the rows has no effect.
constexpr ROW ROWS[] = {
    {WM_CREATE,        onCreate},
    {WM_DESTROY,       onDestroy},
    {WM_SIZE,          onSize},
    {WM_ACTIVATE,      onActivate},
    {WM_SETFOCUS,      onFocus},
    {WM_CLOSE,         onClose},
    {WM_GETMINMAXINFO, onMinMaxInfo},
    {WM_SYSCOMMAND,    ignore},
    {WM_KEYDOWN,       onKey},
    {WM_KEYUP,         onKey},
    {WM_CHAR,          onKey},
    {WM_SYSKEYDOWN,    onKey},
    {WM_SYSKEYUP,      onKey},
    {WM_MOUSEMOVE,     onMouseMove},
    {WM_MOUSEWHEEL,    onMouseWheel},
    {WM_LBUTTONDOWN,   onButton},
    {WM_LBUTTONUP,     onButton},
    {WM_RBUTTONDOWN,   onButton},
    {WM_RBUTTONUP,     onButton},
    {WM_MBUTTONDOWN,   onButton},
    {WM_MBUTTONUP,     onButton},
};

}  // namespace

void PLATFORM_registerEditorMessages()
{
    // Windows gives the same number to every program that registers the same text, which is how
    // the editor and the game agree on them.
    g_platform.getAppInfo = RegisterWindowMessageA("UWM_GET_APP_INFO");
    g_platform.connect = RegisterWindowMessageA("UWM_CONNECT");
    g_platform.disconnect = RegisterWindowMessageA("UWM_DISCONNECT");
}

LRESULT PLATFORM_windowProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam)
{
    // Hooks return nothing, so they can watch a message but not stop it.
    PLATFORM_callWindowHooks(window, message, wParam, lParam);
    const auto row = std::ranges::find(ROWS, message, &ROW::message);
    if (row != std::end(ROWS))
        return row->handler(window, message, wParam, lParam);
    // The editor gets the message's own number back as the sign that it was understood.
    if (isEditorMessage(window, message, wParam))
        return message;
    return DefWindowProcA(window, message, wParam, lParam);
}

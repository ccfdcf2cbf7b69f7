/*
 * Keeps the program's single SDL window behind the Win32 window calls and converts between its
 * real size and the picture that the program thinks in. RegisterClassExA has to come first, as it
 * leaves the procedure that CreateWindowExA needs; the window is made hidden, and the first
 * ShowWindow settles its size, shows it and tells the procedure. SendMessageA calls that procedure
 * at once, past the message queue. The handles are mere numbers to compare, and the window's state
 * sits in one structure that DestroyWindow resets.
 */
#include "platform/window/window.h"

#include <SDL.h>
#include <algorithm>
#include <drive.h>
#include <string>
#include <utility>

namespace {

const HWND MAIN_WINDOW = reinterpret_cast<HWND>(uintptr_t{1});

struct WINDOW_STATE {
    SDL_Window* sdl;
    // Not zero before there is a window, because fitPicture divides by both sides.
    POINT picture = {1, 1};
    bool isShown;
    LONG style, extendedStyle;
};
constinit WINDOW_STATE s_window = {};
constinit WNDPROC s_procedure;  ///< Of the main window.
// Of the class registered last. CreateWindowExA ignores the class name, so a message window must
// be created before another class is registered.
constinit WNDPROC s_lastProcedure;
constinit SDL_Surface* s_icon;

/// Windows that nobody sees, for messages: only one at a time.
const HWND MESSAGE_WINDOW = reinterpret_cast<HWND>(uintptr_t{2});
constinit WNDPROC s_messageProcedure;

/// The largest area of the picture's proportions in the middle of the given one.
RECT fitPicture(int width, int height)
{
    const auto [pictureWidth, pictureHeight] = s_window.picture;
    // A picture of 640 by 480 in a window of 1920 by 1080 could be 1440 wide or 1440 high. The
    // smaller of each pair gives 1440 by 1080, with 240 left free on either side.
    const int fullWidth = static_cast<int>(int64_t{height} * pictureWidth / pictureHeight);
    const int fullHeight = static_cast<int>(int64_t{width} * pictureHeight / pictureWidth);
    const int shownWidth = std::min(width, fullWidth), shownHeight = std::min(height, fullHeight);
    const int left = (width - shownWidth) / 2, top = (height - shownHeight) / 2;
    return {left, top, left + shownWidth, top + shownHeight};
}

int scale(int place, int from, int fromSize, int toSize)
{
    // The middle of a pixel, so that there and back leads to the same one.
    const int64_t doubled = int64_t{place - from} * 2 + 1;
    // With that picture area, x = 960 in the window is 720 from its left edge: 1441 * 640 / 2880
    // gives 320. A place in the black border is clamped to the nearest edge, so x = 100 gives 0.
    return static_cast<int>(std::clamp<int64_t>(doubled * toSize / (2 * std::max(fromSize, 1)), 0, toSize - 1));
}

LONG* styleWord(int index)
{
    return index == GWL_STYLE ? &s_window.style : index == GWL_EXSTYLE ? &s_window.extendedStyle : nullptr;
}

/// The window never fills the desktop, however it is shown: the program says how large it may become.
POINT askForLargestSize()
{
    // Filled in beforehand, so a procedure that ignores the message leaves the picture's size as
    // it is.
    MINMAXINFO sizes = {.ptMaxSize = s_window.picture, .ptMaxTrackSize = s_window.picture};
    SendMessageA(MAIN_WINDOW, WM_GETMINMAXINFO, 0, reinterpret_cast<LPARAM>(&sizes));
    return sizes.ptMaxSize;
}

/// What the desktop leaves for the picture, inside the window's frame.
SDL_Rect getFreeArea()
{
    SDL_Rect area = {};
    int top = 0, left = 0, bottom = 0, right = 0;
    SDL_GetDisplayUsableBounds(std::max(SDL_GetWindowDisplayIndex(s_window.sdl), 0), &area);
    SDL_GetWindowBordersSize(s_window.sdl, &top, &left, &bottom, &right);
    // SDL places a window by its inside, so the origin moves in by the left and top borders while
    // the size loses all four.
    return {area.x + left, area.y + top, area.w - left - right, area.h - top - bottom};
}

void placeWindow()
{
    const SDL_Rect area = getFreeArea();
    // A picture larger than the free area starts at its top left corner and hangs over at the
    // right and bottom, which keeps the title bar in reach.
    SDL_SetWindowPosition(s_window.sdl, area.x + std::max((area.w - s_window.picture.x) / 2, 0),
                          area.y + std::max((area.h - s_window.picture.y) / 2, 0));
}

/// The desktop puts a frame round the window, and tells a moment later how large it is.
void fitIntoFrame()
{
    constexpr int LONGEST = 100, STEP = 5;  // Milliseconds. Some desktops have no frames.
    int top = 0;
    // At most 20 rounds of 5 milliseconds. Pumping lets SDL take in the desktop's answer but
    // leaves the events queued for GetQueueStatus.
    for (int time = 0; top == 0 && time < LONGEST; time += STEP) {
        SDL_Delay(STEP);
        SDL_PumpEvents();
        SDL_GetWindowBordersSize(s_window.sdl, &top, nullptr, nullptr, nullptr);
    }
    const SDL_Rect area = getFreeArea();
    WINDOW_setPicture(std::min(s_window.picture.x, area.w), std::min(s_window.picture.y, area.h), false);
}

}  // namespace

bool WINDOW_hasFocus()
{
    return DRIVE_isOn() || (s_window.sdl && SDL_GetKeyboardFocus() == s_window.sdl);
}

HWND WINDOW_get()
{
    return s_window.sdl ? MAIN_WINDOW : nullptr;
}

SDL_Window* WINDOW_getSdl()
{
    return s_window.sdl;
}

void WINDOW_setPicture(int width, int height, bool fullScreen)
{
    if (!s_window.sdl)
        return;
    s_window.picture = {std::max(width, 1), std::max(height, 1)};
    // Pictures by script shall not depend on the desktop's size.
    const bool useDesktop = fullScreen && !DRIVE_isOn();
    SDL_SetWindowFullscreen(s_window.sdl, useDesktop ? SDL_WINDOW_FULLSCREEN_DESKTOP : 0);
    // The window now has the desktop's size and the picture is scaled into it, so there is nothing
    // to resize.
    if (useDesktop)
        return;
    POINT size;
    SDL_GetWindowSize(s_window.sdl, &size.x, &size.y);
    // Without a change of size the window stays where somebody dragged it; otherwise it is centred
    // again.
    if (size.x == width && size.y == height)
        return;
    SDL_SetWindowSize(s_window.sdl, s_window.picture.x, s_window.picture.y);
    placeWindow();
}

bool WINDOW_takeSize(int width, int height)
{
    constexpr int LONGEST = 16384;
    width = std::min(width, LONGEST);
    height = std::min(height, LONGEST);
    // In full screen the event tells the desktop's size, which must not replace the picture's.
    const bool isFullScreen = SDL_GetWindowFlags(s_window.sdl) & SDL_WINDOW_FULLSCREEN;
    if (isFullScreen || (s_window.picture.x == width && s_window.picture.y == height))
        return false;
    s_window.picture = {width, height};
    return true;
}

POINT WINDOW_getPictureSize()
{
    return s_window.picture;
}

RECT WINDOW_getPictureArea()
{
    int width, height;
    SDL_GetWindowSizeInPixels(s_window.sdl, &width, &height);
    return fitPicture(width, height);
}

RECT WINDOW_getPictureAreaForEvents()
{
    int width = 1, height = 1;
    // On a high-density display a window 800 units wide may have 1600 pixels. Using
    // WINDOW_getPictureArea for the cursor would then put it in the wrong place.
    SDL_GetWindowSize(s_window.sdl, &width, &height);
    return fitPicture(width, height);
}

POINT WINDOW_toPicture(int x, int y)
{
    const auto [left, top, right, bottom] = WINDOW_getPictureAreaForEvents();
    const auto [width, height] = s_window.picture;
    return {scale(x, left, right - left, width), scale(y, top, bottom - top, height)};
}

POINT WINDOW_fromPicture(int x, int y)
{
    const auto [left, top, right, bottom] = WINDOW_getPictureAreaForEvents();
    const auto [width, height] = s_window.picture;
    return {left + scale(x, 0, width, right - left), top + scale(y, 0, height, bottom - top)};
}

// ---- Class and window -----------------------------------------------------------------------------------------------

HICON LoadIconA(HINSTANCE, const char* name)
{
    char* const folder = SDL_GetBasePath();
    const std::string file = (folder ? folder : "") + std::string(name) + ".bmp";
    SDL_free(folder);
    SDL_RWops* const source = SDL_RWFromFile(file.c_str(), "rb");  // SDL_LoadBMP would forget why it fails
    // The 1 makes SDL close the source, even when loading fails.
    SDL_Surface* const picture = source ? SDL_LoadBMP_RW(source, 1) : nullptr;
    if (!picture)
        OutputDebugStringA((file + ", the window's icon, cannot be used: " + SDL_GetError() + "\n").c_str());
    // The handle is really an SDL surface. RegisterClassExA takes it over and frees it when the
    // next class replaces it.
    return reinterpret_cast<HICON>(picture);
}

ATOM RegisterClassExA(const WNDCLASSEXA* windowClass)
{
    SDL_FreeSurface(std::exchange(s_icon, reinterpret_cast<SDL_Surface*>(windowClass->hIcon)));
    s_lastProcedure = windowClass->lpfnWndProc;
    // A class registered while the window is open must not change the window's procedure; it can
    // only serve a message window.
    if (!s_window.sdl)
        s_procedure = s_lastProcedure;
    return s_lastProcedure != nullptr;
}

HWND CreateWindowExA(DWORD extendedStyle, const char*, const char* caption, DWORD style, int, int, int width,
                     int height, HWND parent, HMENU, HINSTANCE, void*)
{
    if (parent == HWND_MESSAGE) {
        s_messageProcedure = s_lastProcedure;
        return s_messageProcedure ? MESSAGE_WINDOW : nullptr;
    }
    // Video starts last, once the other conditions hold. A second window is refused while the
    // first exists.
    if (!s_procedure || s_window.sdl || width <= 0 || height <= 0 || !WINDOW_startVideo())
        return nullptr;
    const Uint32 flags = SDL_WINDOW_HIDDEN | SDL_WINDOW_OPENGL | SDL_WINDOW_ALLOW_HIGHDPI | SDL_WINDOW_RESIZABLE;
    SDL_Window* const sdl =
        SDL_CreateWindow(caption, SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, width, height, flags);
    if (!sdl) {
        OutputDebugStringA(("No window: " + std::string(SDL_GetError()) + "\n").c_str());
        return nullptr;
    }
    if (s_icon)
        SDL_SetWindowIcon(sdl, s_icon);
    // Must be set before WM_CREATE is sent, since SendMessageA drops messages for a handle that
    // WINDOW_get does not yet return.
    s_window = {.sdl = sdl,
                .picture = {width, height},
                .style = static_cast<LONG>(style),
                .extendedStyle = static_cast<LONG>(extendedStyle)};
    SendMessageA(MAIN_WINDOW, WM_CREATE, 0, 0);
    return MAIN_WINDOW;
}

BOOL AdjustWindowRect(RECT*, DWORD, BOOL)
{
    // The rectangle stays as it is: SDL's window sizes leave out the frame, so the inside needs no
    // allowance for it.
    return TRUE;
}

BOOL ShowWindow(HWND window, int command)
{
    if (!window || window != WINDOW_get())
        return FALSE;
    // Returns whether the window was shown before, as Win32 does. Later calls change nothing,
    // whatever their command.
    if (std::exchange(s_window.isShown, true))
        return TRUE;

    // Asked before SDL shows the window, so that it appears in its final size.
    const POINT largest = askForLargestSize();
    WINDOW_setPicture(largest.x, largest.y, false);
    SDL_ShowWindow(s_window.sdl);
    if (WINDOW_isWatched()) {
        constexpr POINT SMALLEST = {320, 240};
        fitIntoFrame();
        SDL_SetWindowMinimumSize(s_window.sdl, SMALLEST.x, SMALLEST.y);
    } else if (!DRIVE_isOn()) {
        OutputDebugStringA("There is no desktop to open a window on: the game runs unseen. Ctrl+C ends it.\n");
    }
    // Read only now, because fitIntoFrame may have made the picture smaller.
    const auto [width, height] = s_window.picture;
    const WPARAM sizeKind = command == SW_SHOWMAXIMIZED ? SIZE_MAXIMIZED : 0;
    SendMessageA(window, WM_SIZE, sizeKind, height << 16 | width);
    SendMessageA(window, WM_ACTIVATE, 1, 0);
    SendMessageA(window, WM_SETFOCUS, 0, 0);
    return FALSE;
}

BOOL UpdateWindow(HWND)
{
    return TRUE;
}

BOOL SetWindowTextA(HWND window, const char* caption)
{
    if (!window || window != WINDOW_get())
        return FALSE;
    SDL_SetWindowTitle(s_window.sdl, caption);
    return TRUE;
}

BOOL DestroyWindow(HWND window)
{
    if (window == MESSAGE_WINDOW)
        return std::exchange(s_messageProcedure, nullptr) != nullptr;
    if (!window || window != WINDOW_get())
        return FALSE;
    // Nothing else: the modules that other messages reach are closed by now.
    SendMessageA(window, WM_ACTIVATE, 0, 0);
    // Sent while SDL's window still exists; after the reset below the handle is no longer accepted
    // and the procedure would not hear of it.
    SendMessageA(window, WM_DESTROY, 0, 0);
    SDL_DestroyWindow(s_window.sdl);
    // Also clears isShown, so that a window created later goes through the whole of ShowWindow
    // again.
    s_window = {};
    return TRUE;
}

LRESULT SendMessageA(HWND window, UINT message, WPARAM wParam, LPARAM lParam)
{
    if (window == MESSAGE_WINDOW && s_messageProcedure)
        return s_messageProcedure(window, message, wParam, lParam);
    // The procedure cannot be null here: CreateWindowExA insists on one, and RegisterClassExA
    // leaves it alone while the window exists. Null or outdated handles get 0.
    return window && window == WINDOW_get() ? s_procedure(window, message, wParam, lParam) : 0;
}

LRESULT DefWindowProcA(HWND, UINT, WPARAM, LPARAM)
{
    return 0;
}

BOOL GetWindowRect(HWND window, RECT* rectangle)
{
    return GetClientRect(window, rectangle);
}

BOOL GetClientRect(HWND window, RECT* rectangle)
{
    if (window == MESSAGE_WINDOW) {
        *rectangle = {};
        return s_messageProcedure != nullptr;
    }
    *rectangle = {0, 0, s_window.picture.x, s_window.picture.y};
    // The rectangle is filled in even when the handle is not the window's and the result is false.
    return window && window == WINDOW_get();
}

BOOL ScreenToClient(HWND window, POINT*)
{
    // The point needs no change, because cursor places already count from the picture's corner.
    return window && window == WINDOW_get();
}

LONG GetWindowLongA(HWND, int index)
{
    const LONG* const word = styleWord(index);
    return word ? *word : 0;
}

LONG SetWindowLongA(HWND, int index, LONG value)
{
    LONG* const word = styleWord(index);
    // The value is only remembered for GetWindowLongA; SDL's window does not change its look.
    return word ? std::exchange(*word, value) : 0;
}

BOOL SetWindowPos(HWND, HWND, int, int, int, int, UINT)
{
    return TRUE;
}

#include "platform/window/window.h"

#include <SDL.h>
#include <algorithm>
#include <cstdlib>
#include <drive.h>
#include <string>
#include <string_view>
#include <thread>

namespace {

constexpr const char OFFSCREEN[] = "offscreen";

int displayOfWindow()
{
    return WINDOW_get() ? std::max(SDL_GetWindowDisplayIndex(WINDOW_getSdl()), 0) : 0;
}

bool isOffscreen()
{
    return std::string_view(SDL_GetCurrentVideoDriver()) == OFFSCREEN;
}

/// Mesa's software renderer fills a picture with as many threads as there are processors. They wait for each other, and
/// so for the one whose processor the program needs to prepare the next picture. One stays free for that.
void limitRenderer()
{
    const unsigned processors = std::max(std::thread::hardware_concurrency(), 1u);
    setenv("LP_NUM_THREADS", std::to_string(std::max(processors - 1, 1u)).c_str(), false);
}

}  // namespace

bool WINDOW_startVideo()
{
    if (SDL_WasInit(SDL_INIT_VIDEO))
        return true;
    limitRenderer();
    // The desktop's effects stay on for the other programs.
    SDL_SetHint(SDL_HINT_VIDEO_X11_NET_WM_BYPASS_COMPOSITOR, "0");
    // Without a desktop SDL would take over the machine's console.
    if (!std::getenv("DISPLAY") && !std::getenv("WAYLAND_DISPLAY"))
        SDL_SetHint(SDL_HINT_VIDEODRIVER, OFFSCREEN);
    if (SDL_InitSubSystem(SDL_INIT_VIDEO) == 0)
        return true;
    SDL_SetHintWithPriority(SDL_HINT_VIDEODRIVER, OFFSCREEN, SDL_HINT_OVERRIDE);
    if (SDL_InitSubSystem(SDL_INIT_VIDEO) == 0)
        return true;
    OutputDebugStringA(("No video: " + std::string(SDL_GetError()) + "\n").c_str());
    return false;
}

bool WINDOW_isWatched()
{
    return !DRIVE_isOn() && WINDOW_startVideo() && !isOffscreen();
}

namespace {

/// Where nobody looks, pictures of any size can be taken.
POINT getDesktopSize()
{
    SDL_DisplayMode mode = {};
    if (!WINDOW_startVideo())
        return {};
    if (isOffscreen())
        return {3840, 2160};
    SDL_GetDesktopDisplayMode(displayOfWindow(), &mode);
    return {mode.w, mode.h};
}

}  // namespace

int GetSystemMetrics(int metric)
{
    const POINT size = metric == SM_CYCAPTION ? POINT{} : getDesktopSize();
    return metric == SM_CXSCREEN ? size.x : size.y;
}

BOOL SystemParametersInfoA(UINT action, UINT, void* result, UINT)
{
    SDL_Rect area;
    if (action != SPI_GETWORKAREA || !WINDOW_startVideo() || SDL_GetDisplayUsableBounds(displayOfWindow(), &area) != 0)
        return FALSE;
    // A size is what the program wants of it: where the area begins is the desktop's affair.
    const POINT size = isOffscreen() ? getDesktopSize() : POINT{area.w, area.h};
    *static_cast<RECT*>(result) = {0, 0, size.x, size.y};
    return TRUE;
}

HCURSOR LoadCursorA(HINSTANCE, const char*)
{
    return reinterpret_cast<HCURSOR>(uintptr_t{1});
}

HBRUSH GetStockObject(int)
{
    return reinterpret_cast<HBRUSH>(uintptr_t{1});
}

void DragAcceptFiles(HWND, BOOL) {}

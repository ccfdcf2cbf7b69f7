/// The program's life: WinMain opens every module in a fixed order around the game's hooks, shows the window and runs
/// MAIN_exec; the game calls SYS_frameSync once a frame; "SYSMSG_SHUTDOWN" closes everything.
#pragma once
#include <cstdint>

#include <windows.h>

// ---- What the game provides ----
void BASE_config();   ///< Before any module opens: memory sizes, debug file.
void MAIN_open();     ///< With every module open, before the window.
int32_t MAIN_exec();  ///< The main loop. 0: the game could not open.
namespace FMVPlayer {
int32_t Close();  ///< Also called when the window's close box is pressed.
}

// ---- Every frame ----
struct SYS_FRAMETIME_VALUES {
    float framesPerSecond;  ///< Never below 15.
    float seconds, seconds30, seconds60;
};
extern SYS_FRAMETIME_VALUES SYS_FRAMETIME;

int32_t SYS_frameSync();
uint32_t SYS_getFrameCount();
bool PLATFORM_isCloseRequested();  ///< The close box was pressed: the main loop should end.

// ---- The window ----
bool PLATFORM_openWindow();  ///< Hidden at first. Does nothing when there is one.
HWND PLATFORM_getWindow();
HINSTANCE PLATFORM_getInstance();
void PLATFORM_showCursor(bool show);
void PLATFORM_setCursorShown(bool shown);  ///< Only a change reaches the system, which counts the calls.
void PLATFORM_setCursorPos(int32_t x, int32_t y);  ///< In the window's picture.
/// Sent as the argument of "WIN_REGMESS_HANDLER", a hook sees every window message first.
using PLATFORM_WINDOW_HOOK = void (*)(HWND window, uint32_t message, WPARAM wParam, LPARAM lParam);
void PLATFORM_callWindowHooks(HWND window, uint32_t message, WPARAM wParam, LPARAM lParam);
LRESULT PLATFORM_windowProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
bool PLATFORM_changeVideoMode(struct VIDMODE* mode);  ///< Only when the renderer accepts the mode does it become current.

// ---- Clocks, in milliseconds ----
uint32_t SYS_getTime();
uint32_t SYS_getTimeHeld();  ///< Runs only while the game clock is held, which nothing does: the time of the start.
int32_t SYS_getFrameMilliseconds();
void SYS_resetTiming();  ///< The next frame counts as a long one.

// ---- Start and end ----
int WinMain(HINSTANCE instance, HINSTANCE previous, const char* commandLine, int showCommand);
void PLATFORM_debugOutput(const char* text);  ///< To a debugger, if one is there.
[[noreturn]] void PLATFORM_halt();            ///< Ends the program as every abort does.
void PLATFORM_openAll();  ///< A second call does nothing. The memory manager calls it when it is used early.

/// What the messages of the "SYSMSG" family carry as their user value.
enum SYSMSG_CODE : uint32_t {
    SYSMSG_CODE_SHUTDOWN = 2,
    SYSMSG_CODE_ASSERT = 3,
    SYSMSG_CODE_VIDEO_INIT = 4,
    SYSMSG_CODE_VIDEO_RESIZE = 5,
    SYSMSG_CODE_VIDEO_HWNDCHANGED = 6,
    SYSMSG_CODE_WIN_ACTIVATE = 8,
};

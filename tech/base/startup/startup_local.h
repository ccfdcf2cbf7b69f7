/// What the files around the window share.
#pragma once
#include "base/startup/startup.h"

struct MSG_HANDLE;

struct PLATFORM_STATE {
    HWND window;  ///< The main one, or the editor's while that owns the picture.
    HINSTANCE instance;
    bool active;
    bool running;  ///< From just before the window is shown until the main loop has ended.
    bool closeRequested;
    int exitCode;  ///< Of the last WM_QUIT.
    POINT mouse;   ///< Where the window procedure saw it last.
    bool mouseSeen;
    uint32_t hookCount;
    PLATFORM_WINDOW_HOOK hooks[16];
    UINT getAppInfo, connect, disconnect;  ///< Messages of the editor.
};
extern PLATFORM_STATE g_platform;

void PLATFORM_registerEditorMessages();
uint32_t PLATFORM_addWindowHook(const MSG_HANDLE* message, PLATFORM_WINDOW_HOOK hook);
uint32_t PLATFORM_pumpMessages(const MSG_HANDLE* message);
void SYS_startTiming();

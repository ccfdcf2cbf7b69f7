/*
 * Carries the process from start to end. WinMain runs a table of opening steps, creates and shows
 * the window, gives control to the game's main loop and afterwards closes what was opened. Both
 * tables run from top to bottom, so a step's place states what must already be open, or closed,
 * when it runs. Shutdown, a new size and a new window come back as messages to SYS_messageHandler,
 * which closes the modules or hands the video module a new mode. The window's files work on the
 * same g_platform.
 */
#include "base/containers/database.h"
#include "base/debug/debug.h"
#include "base/debug/profiler.h"
#include "base/debug/versions.h"
#include "base/files/files.h"
#include "base/input/input.h"
#include "base/input/mouse.h"
#include "base/memory/memory.h"
#include "base/messages/messages.h"
#include "base/startup/boot.h"
#include "base/startup/environment.h"
#include "base/startup/rendersystem.h"
#include "base/startup/startup_local.h"
#include "base/startup/title.h"
#include "base/startup/videomode.h"
#include "base/threads/threads.h"

#undef SYS_open  // Also the number of a system call, which the standard headers may bring along.

// Needs no constructor at run time, so it can be used even when an early allocation opens the
// platform before WinMain.
constinit PLATFORM_STATE g_platform{};

namespace {

constinit bool s_opened = false;

// Cuts the program's path at its last separator, so "C:\Game\run.exe" becomes "C:\Game". A failure
// is logged and the start goes on in the folder the process was given.
void PLATFORM_setWorkingFolder()
{
    char name[4096];
    GetModuleFileNameA(nullptr, name, sizeof name);
    char* end = name;
    for (char* character = name; *character; ++character)
        if (*character == '/' || *character == '\\')
            end = character;
    *end = 0;
    if (!SetCurrentDirectoryA(name))
        DEBUG_printf("PLATFORM_setWorkingFolder: Unable to change to '%s'\n", name);
}

void* PLATFORM_sysAlloc(size_t size)
{
    // With no address given, MEM_COMMIT reserves the pages as well. They arrive zeroed, the size
    // is rounded up to whole pages, and a failure gives null.
    return VirtualAlloc(nullptr, size, MEM_COMMIT, PAGE_READWRITE);
}

// Wraps the call because the opening table holds functions without arguments.
void PLATFORM_setSysAlloc()
{
    MEM_setSysAlloc(PLATFORM_sysAlloc);
}

// SYS_open registers "SYSMSG_ASSERT", so this step stands after it in the table.
void PLATFORM_installAssertHandler()
{
    g_platform.active = true;
    MSG_addHandler(DEBUG_assertHandler, "SYSMSG_ASSERT");
}

void closeAll()
{
    const auto closeLog = [] { DEBUG_setFile(nullptr); };  // Later lines reach only the debugger output and the hook.
    void (*const STEPS[])() = {
        DATABASE_closeAll, ENV_close, INPUT_close, RENDSYS_close, VIDMODE_close, REG_close, PROFILER_closeAll, closeLog,
        FILE_sysClose, EVENT_closeTable, TIMER_stop, BOOTUP_close, MSG_Close, DEBUG_close, MEM_close, MUTEX_closeTable,
    };
    // A thread that does not end goes on using the modules until the process is gone, so they stay open for it.
    if (!THREAD_endAll(1000))
        return;
    // This runs inside the delivery of "SYSMSG_SHUTDOWN", and one of the steps closes the message
    // module itself.
    for (const auto step : STEPS)
        step();
}

/// The window's size changed, or the window itself.
void changeVideoMode(int32_t x, int32_t y, int32_t width, int32_t height, uint32_t addedFlags)
{
    // Colour depth and flags carry over from the current mode. The record is a local copy because
    // the renderer may write to its flags.
    VIDMODE mode = {x, y, width, height, VIDMODE_getBpp(), VIDMODE_getFlags() | addedFlags};
    VIDMODE_change(&mode);
}

// The area may be read for a resize alone: shutdown is sent with a null argument.
// "SYSMSG_VIDEO_INIT" also arrives here, matches no case and just gets the zero.
uint32_t SYS_messageHandler(const MSG_HANDLE* message, const int32_t* area)
{
    switch (message->userValue) {
    case SYSMSG_CODE_SHUTDOWN:
        closeAll();
        break;
    case SYSMSG_CODE_VIDEO_RESIZE:
        changeVideoMode(area[0], area[1], area[2], area[3], 0);
        break;
    case SYSMSG_CODE_VIDEO_HWNDCHANGED:
        // The size is the old one, so the added flag is what tells this request from a repeat of
        // the current mode.
        changeVideoMode(0, 0, VIDMODE_getWidth(), VIDMODE_getHeight(), VIDMODE_REAPPLY);
        break;
    }
    return 0;
}

void SYS_open()
{
    constexpr struct {
        const char* name;
        MSG_KIND kind;
        uint32_t code;
    } FAMILY[] = {
        {"SYSMSG_FRAMESYNC",         MSG_KIND::None,    0},
        {"SYSMSG_ASSERT",            MSG_KIND::Pointer, SYSMSG_CODE_ASSERT},
        {"SYSMSG_SHUTDOWN",          MSG_KIND::Pointer, SYSMSG_CODE_SHUTDOWN},
        {"SYSMSG_VIDEO_INIT",        MSG_KIND::Pointer, SYSMSG_CODE_VIDEO_INIT},
        {"SYSMSG_VIDEO_RESIZE",      MSG_KIND::Pointer, SYSMSG_CODE_VIDEO_RESIZE},
        {"SYSMSG_VIDEO_HWNDCHANGED", MSG_KIND::None,    SYSMSG_CODE_VIDEO_HWNDCHANGED},
        {"SYSMSG_WIN_ACTIVATE",      MSG_KIND::Pointer, SYSMSG_CODE_WIN_ACTIVATE},
    };
    // The family comes first, since the rows below name it as their parent.
    MSG_register(MSG_IMMEDIATE | MSG_SYSTEM, "SYSMSG", nullptr);
    // The user value is what SYS_messageHandler switches on, so a new row needs a code of its own
    // there. The frame message has 0 because PLATFORM_pumpMessages, which takes it, does not look
    // at the code.
    for (const auto& row : FAMILY)
        MSG_register(MSG_IMMEDIATE | MSG_SYSTEM, row.name, "SYSMSG", {row.kind})->userValue = row.code;

    // Added as the last handler, since it closes the modules that other handlers of the shutdown
    // may still use.
    MSG_addHandler(SYS_messageHandler, "SYSMSG_SHUTDOWN", MSG_LAST);
    for (const char* name : {"SYSMSG_VIDEO_INIT", "SYSMSG_VIDEO_RESIZE", "SYSMSG_VIDEO_HWNDCHANGED"})
        MSG_addHandler(SYS_messageHandler, name);
    SYS_startTiming();
}

void registerWindowMessages()
{
    PLATFORM_registerEditorMessages();
    MSG_register(MSG_IMMEDIATE, "WIN_REGMESS_HANDLER", nullptr, {MSG_KIND::Handle});
    MSG_addHandler(PLATFORM_addWindowHook, "WIN_REGMESS_HANDLER");
    MSG_addHandler(PLATFORM_pumpMessages, "SYSMSG_FRAMESYNC", MSG_MESSAGE_ONLY);
}

void showWindow()
{
    // Must precede ShowWindow, which sends WM_SIZE before it returns: onSize drops sizes while
    // this is false, and the renderer would miss the first one.
    g_platform.running = true;
    PLATFORM_showCursor(false);
    ShowWindow(g_platform.window, SW_SHOWMAXIMIZED);
    UpdateWindow(g_platform.window);
    // The cursor starts in the middle of the picture, at 320, 240 for a mode of 640 by 480.
    if (VIDMODE_getFlags() & VIDMODE_FULLSCREEN)
        INPUT_setCursorPos(VIDMODE_getWidth() / 2, VIDMODE_getHeight() / 2);
}

void close()
{
    FMVPlayer::Close();
    // Cleared before the modules close, so that a late WM_SIZE no longer becomes a mode change.
    g_platform.running = false;
    MSG_send("SYSMSG_SHUTDOWN", nullptr);
    g_platform.hookCount = 0;  // Their modules are closed, but the window still has its last messages to send.
    DestroyWindow(g_platform.window);
    CoUninitialize();
}

}  // namespace

void PLATFORM_openAll()
{
    // All modules are configured before the first one opens, and BASE_config ends that half so the
    // game can still change the settings. PLATFORM_setSysAlloc has to come before MEM_open, and
    // SYS_open after MSG_open, because it registers messages.
    constexpr void (*STEPS[])() = {
        // Files are looked for beside the program, whatever opens the platform first.
        PLATFORM_setWorkingFolder,
        DEBUG_config, BOOTUP_config, REG_config, TIMER_config, MSG_config, MEM_config, FILE_sysConfig, RENDSYS_config,
        VIDMODE_config, INPUT_config, ENV_config, PLATFORM_setSysAlloc, BASE_config,
        MUTEX_openTable, MSG_open, SYS_open, DEBUG_open, FILE_sysOpen, REG_open, BOOTUP_open,
        TIMER_start, EVENT_openTable, THREAD_openTable, MEM_open, THREAD_initStates,
        RENDSYS_open, VIDMODE_open, INPUT_open, ENV_open, PLATFORM_installAssertHandler, BLib::log, MAIN_open,
    };
    if (s_opened)
        return;
    // Set before the steps run: a step that allocates early can call this function again, and that
    // call must return at once.
    s_opened = true;
    for (const auto step : STEPS)
        step();
}

int WinMain(HINSTANCE instance, HINSTANCE, const char*, int)
{
    // Resets the whole state. The instance has to be in place before PLATFORM_openWindow, which
    // registers the window class with it.
    g_platform = {.instance = instance};
    PLATFORM_openAll();
    if (!PLATFORM_openWindow()) {
        DEBUG_printf("WinMain: Unable to open the window\n");
        // The modules are open by now but COM is not, so this path sends the shutdown itself
        // instead of calling close(), which would also end COM.
        MSG_send("SYSMSG_SHUTDOWN", nullptr);
        return 1;
    }
    CoInitializeEx(nullptr, COINIT_MULTITHREADED);
    registerWindowMessages();
    showWindow();

    const bool opened = MAIN_exec() != 0;
    close();
    // exitCode stays zero unless the pump took a WM_QUIT from the queue.
    return opened ? g_platform.exitCode : 1;
}

#include <cstring>
#include <windows.h>

#include "Base/interface.h"
#include "Base/render.h"
#include "Base/settings.h"
#include "Base/showcase.h"
#include "base/debug/debug.h"
#include "base/messages/messages.h"
#include "base/startup/environment.h"
#include "base/startup/startup.h"
#include "base/startup/title.h"
#include "render/contexts/contexts.h"
#include "render/debugdraw/plot.h"
#include "render/immediate/immediate.h"
#include "render/library/library.h"

namespace {

constinit bool s_quit = false;

void watchKeys(HWND, uint32_t message, WPARAM key, LPARAM)
{
    s_quit |= message == WM_KEYDOWN && key == VK_F1 + 11;
}

/// The words behind the program's name, which may be quoted.
const char* findArguments(const char* commandLine)
{
    const bool quoted = *commandLine == '"';
    const char* end = std::strchr(commandLine + quoted, quoted ? '"' : ' ');
    return end ? end + 1 : "";
}

void addPathVariables()
{
    constexpr struct { const char *name, *value; } VARIABLES[] = {
        {"ROOT",   "."},
        {"GLOBAL", "global"},
        {"RENDER", "."},
        {"VQ",     "$(GLOBAL)/VQ"},
        {"FX",     "$(GLOBAL)/FX"},
        {"AUDIO",  "audio"},
        {"INIS",   "$(GLOBAL)/inis"},
        {"TEXT",   "UI/TEXT"},
    };
    for (const auto& [name, value] : VARIABLES)
        ENV_addVar(name, value);
}

}  // namespace

void MAIN_open()
{
    DEBUG_printf("MAIN_open: Start\n");
    g_settings.Load("settings.ini");
    g_settings.ParseCommandLine(findArguments(GetCommandLineA()));
    if (g_settings.windowed)
        g_settings.videoMode.flags |= VIDMODE_WINDOWED;
    VIDMODE_setCurrent(&g_settings.videoMode);
    REG_update(nullptr);
    const VQLIB_CONFIG renderConfig = {.poolSize = 16 << 20};
    VQLIB_config(&renderConfig);
    addPathVariables();
    DEBUG_printf("MAIN_open: End\n");
}

int32_t MAIN_exec()
{
    if (!MAIN_openRender())
        return 0;
    MSG_send("WIN_REGMESS_HANDLER", watchKeys);
    while (!s_quit && !PLATFORM_isCloseRequested()) {
        VQ_PLOT_depthTestOn();
        VQ_PLOT_resetFrame();
        VQ_IMMEDIATE_newFrame();
        SYS_frameSync();
        SHOWCASE_update();
        INTERFACE_update();
        VQ_CONTEXT_renderAll();
    }
    MAIN_closeRender();
    return 1;
}

int32_t FMVPlayer::Close()
{
    return 1;
}

// The game's side of the program's life: its start, its loops and its end.
#include "Base/main.h"

#include <cstring>
#include <windows.h>

#include "Awaited/control.h"
#include "Awaited/cutscenes.h"
#include "Awaited/editor.h"
#include "Awaited/effects.h"
#include "Awaited/frontend.h"
#include "Awaited/game.h"
#include "Awaited/interface.h"
#include "Game/Setup/level.h"
#include "Base/dbg/dbg.h"
#include "Base/fades.h"
#include "Base/modules.h"
#include "Base/settings.h"
#include "Game/Engine/gameconsole.h"
#include "Util/General/screenshot.h"
#include "Util/Render/gamecontext.h"
#include "base/debug/profiler.h"
#include "base/input/keyboard.h"
#include "base/startup/environment.h"
#include "base/startup/startup.h"
#include "render/debugdraw/plot.h"
#include "render/device/device.h"
#include "render/immediate/immediate.h"
#include "render/library/library.h"

// ---- Start ----------------------------------------------------------------------------------------------------------

namespace {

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
    DBG_openProfiler();
    DBG_openOverlay();
    DEBUG_printf("MAIN_open: Start\n");
    g_settings.Load("settings.ini");
    g_settings.ParseCommandLine(findArguments(GetCommandLineA()));
    if (g_settings.windowed)
        g_settings.videoMode.flags |= VIDMODE_WINDOWED;
    VIDMODE_setCurrent(&g_settings.videoMode);
    const REG_VALUES title = g_settings.GetTitle();
    REG_update(&title);
    const VQLIB_CONFIG renderConfig = {.poolSize = 16 << 20};
    VQLIB_config(&renderConfig);
    addPathVariables();
    DEBUG_printf("MAIN_open: End\n");
}

// ---- A frame --------------------------------------------------------------------------------------------------------

namespace {

void beginFrame()
{
    VQ_PLOT_depthTestOn();
    VQ_PLOT_resetFrame();
    VQ_IMMEDIATE_newFrame();
    SYS_frameSync();
    PROFILER_frameEnd();
    PROFILER_frameStart();
}

void measureFrame()
{
    if (SCREENSHOT_get()->IsSequence())
        SYS_FRAMETIME = {.framesPerSecond = 15, .seconds = 0.06666667f, .seconds30 = 2, .seconds60 = 4};
    MAIN_setFrameTimeMs(SYS_FRAMETIME.seconds * 1000);
    MAIN_countFrameRate(SYS_FRAMETIME.framesPerSecond);
}

/// What changes the time changes it for the rest of the frame.
void MAIN_debugKeys()
{
    if (KEYBOARD_isKeyDown(KEY_BACKSPACE) || KEYBOARD_isKeyDown('='))
        SYS_FRAMETIME.seconds *= 10;
    else if (KEYBOARD_isKeyDown('-'))
        SYS_FRAMETIME.seconds *= 0.1f;
    if (KEYBOARD_isKeyDown(KEY_F12) || PLATFORM_isCloseRequested())
        MAIN_setExitState(MAIN_QUIT);
}

/// The HUD comes back by itself when nothing else is on the screen.
void showHud()
{
    constexpr int32_t NO_SCREEN = -1, HUD_SCREEN = 14;
    const bool isPlaying = LEVEL::IsOpen() && !FE::IsLevelInBackground() && !MAIN_isPaused() && FMVPLAYER_isFinished();
    if (isPlaying && MAIN_isHudAllowed() && QVN_EDITOR::AllowsHud() && UI::GetScreen(MAIN_getGameUI()) == NO_SCREEN)
        UI::GotoScreen(MAIN_getGameUI(), HUD_SCREEN);
}

void updateGame()
{
    QVN_EDITOR::Update();
    const bool isHeld = QVN_EDITOR::IsActive() && GAMECONSOLE_isDefinedHash("EDITOR_PAUSE"_name);
    MAIN_getGame()->Update(MAIN_isPaused() || isHeld ? 0 : SYS_FRAMETIME.seconds);
}

void renderFrame()
{
    PROFILER& section = DBG_getProfilerSection(DBG_SECTION::RENDER);
    section.Start();
    GAMECONTEXT_render();
    section.Stop();
}

void runFrame()
{
    PROFILER& section = DBG_getProfilerSection(DBG_SECTION::MAIN);
    beginFrame();
    section.Start();
    FEEDBACK_update(SYS_FRAMETIME.seconds);
    MAIN_updateScreenFades(SYS_FRAMETIME.seconds);
    MAIN_getBloom()->Update(SYS_FRAMETIME.seconds);
    measureFrame();
    CONTROL_update();
    DBG_drawOverlay();
    MAIN_debugKeys();
    UI_SYSTEM_update(SYS_FRAMETIME.seconds);
    updateGame();
    showHud();
    CUTSCENE_MANAGER_update(SYS_FRAMETIME.seconds);
    renderFrame();
    section.Stop();
    MAIN_setFrameCount(MAIN_getFrameCount() + 1);
}

// ---- Levels and the front end ---------------------------------------------------------------------------------------

/// The level that the settings name, or the next one of the story.
bool startLevel()
{
    const bool isNextWanted = MAIN_isLevelExitRequested();
    MAIN_clearLevelExit();
    if (*g_settings.level) {
        if (MAIN_isFirstPass())
            LanguageSelect::LoadDatabase();
        if (FE::StartLevel(g_settings.level))
            return true;
    }
    const FE_LEVEL_DETAILS* next = isNextWanted ? FE::GetNextLevel() : nullptr;
    if (next)
        FE::StartLevelFromDetails(next, -1);
    return next;
}

void openFrontEnd()
{
    constexpr int32_t START_SCREEN = 0, MAIN_SCREEN = 2, LEVEL_SELECT_SCREEN = 13;
    UI* layer = UI_SYSTEM_getLayer("UI\\ui.INI", "FEUI");
    UI::GotoScreen(layer, MAIN_isFirstPass() ? START_SCREEN : MAIN_SCREEN);
    if (!GAMECONSOLE_isDefined("LEVEL_SELECT"))
        return;
    if (MAIN_isFirstPass())
        LanguageSelect::LoadDatabase();
    UI::GotoScreen(layer, LEVEL_SELECT_SCREEN);
}

void runGame()
{
    while (!(MAIN_getExitState() & MAIN_QUIT)) {
        MAIN_getGame()->ClearRequests();
        MAIN_clearExitState();
        if (!startLevel())
            openFrontEnd();
        MAIN_setFirstPass(false);
        while (MAIN_getExitState() == MAIN_RUN)
            runFrame();
        UI::HideScreens(MAIN_getGameUI());
        LEVEL::Close();
    }
}

}  // namespace

int32_t MAIN_exec()
{
    SetWindowTextA(PLATFORM_getWindow(), "QUORVANE");
    if (!VQLIB_open())
        return 0;
    DEBUG_printf("QUORVANE Main Loop --------------------------------------------\n");
    MAIN_openRender();
    MAIN_openModules();
    FMVPLAYER_open();
    MAIN_setGameUI(UI_SYSTEM_getLayer("UI\\ui_InGame.ini", "GAMEUI"));
    VQ_setBloomAllowed(true);
    VQ_setScreenSurfaces(true);
    PROFILER_frameStart();
    MAIN_setGame(new GAME);
    MAIN_setHudAllowed(true);
    MAIN_setFirstPass(true);

    runGame();

    delete MAIN_getGame();
    MAIN_setGame(nullptr);
    MAIN_closeModules();
    MAIN_closeRender();
    DEBUG_printf("MAIN_exec: End\n");
    return 1;
}

int32_t FMVPlayer::Close()
{
    return 1;
}

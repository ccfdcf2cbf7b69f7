// The game's side of the program's life: its start, its loops and its end.
#include "main/main.h"

#include <cstring>
#include <windows.h>

#include "animation/layer.h"
#include "base/debug/profiler.h"
#include "base/startup/environment.h"
#include "base/startup/startup.h"
#include "developer/dbg.h"
#include "developer/gameconsole.h"
#include "editor/editor.h"
#include "frontend/languages.h"
#include "frontend/levelselect.h"
#include "frontend/leveltable.h"
#include "fullscreen/movieplayer.h"
#include "furniture/furniture.h"
#include "furniture/furniture_model.h"
#include "hud/crosshair.h"
#include "interface/screens.h"
#include "loading/loading.h"
#include "main/frame.h"
#include "main/modules.h"
#include "npcs/corpse.h"
#include "player/game.h"
#include "player/player.h"
#include "render/device/device.h"
#include "render/library/library.h"
#include "render/shadows/shadows.h"
#include "session/settings.h"
#include "session/state.h"
#include "skeletons/skeleton.h"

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
    g_settings.Load("settings.ini", FE_LevelSelect::SETTINGS);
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

// ---- Levels and the front end ---------------------------------------------------------------------------------------

namespace {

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
    const FE::LevelDetails* next = isNextWanted ? FE::GetNextLevel() : nullptr;
    return next && FE::StartLevelFromDetails(next, -1);
}

void openFrontEnd()
{
    UI* layer = UIManager::LoadUI("UI\\ui.INI", "FEUI");
    layer->ForgetScreensBelow();  // it is still loaded when the level behind the menus was left
    layer->GotoScreen(MAIN_isFirstPass() ? UI_SCREEN_LOGO : UI_SCREEN_LOADING);
    if (!GAMECONSOLE_isDefined("LEVEL_SELECT"))
        return;
    if (MAIN_isFirstPass())
        LanguageSelect::LoadDatabase();
    layer->GotoScreen(UI_SCREEN_LEVEL_LIST);
}

void runGame()
{
    while (!(MAIN_getExitState() & MAIN_QUIT)) {
        MAIN_getGame()->ClearRequests();
        MAIN_clearExitState();
        if (!startLevel())
            openFrontEnd();
        MAIN_setFirstPass(false);
        while (MAIN_getExitState() == MAIN_RUN) {
            MAIN_updateFrame();
            MAIN_renderFrame();
        }
        MAIN_getGameUI()->SetScreen(nullptr);
        LEVEL::Close();
    }
}

void logRecordSizes()
{
#define RECORD(TYPE) {"sizeof(" #TYPE ")", sizeof(TYPE)}
    constexpr struct { const char* name; size_t size; } RECORDS[] = {
        RECORD(ENTITY),        RECORD(CELLENTITY),          RECORD(PLAYER),          RECORD(FURNITURE),
        RECORD(FURNITURE_DEF), RECORD(FURNITURE_MODEL),     RECORD(TARGET),          RECORD(CORPSE),
        RECORD(MODEL),         RECORD(MODEL_LIGHT_MANAGER), RECORD(MODEL_LIGHT_DIR), RECORD(MODEL_LIGHT_PNT),
        RECORD(VQ_SHADOWMAP),  RECORD(ANIM),                RECORD(ANIM_LAYER),      RECORD(anm_Skeleton),
    };
#undef RECORD
    for (const auto& [name, size] : RECORDS)
        DEBUG_printf("%-24s= %d\n", name, static_cast<int>(size));
}

}  // namespace

bool MAIN_openGame()
{
    SetWindowTextA(PLATFORM_getWindow(), "A Light for the Corvath");
    if (!VQLIB_open())
        return false;
    DEBUG_printf("QUORVANE Main Loop --------------------------------------------\n");
    logRecordSizes();
    MAIN_openRender();
    MAIN_openModules();
    FMVPLAYER_open();
    MAIN_setGameUI(UIManager::LoadUI("UI\\ui_InGame.ini", "GAMEUI"));
    VQ_setBloomAllowed(true);
    VQ_setScreenSurfaces(true);
    PROFILER_frameStart();
    new GAME;  // registers itself
    MAIN_setHudAllowed(true);
    MAIN_setFirstPass(true);
    if (g_settings.editor)
        GAMECONSOLE_define("EDITOR", 1, false);
    return true;
}

void MAIN_closeGame()
{
    QVN_EDITOR::Close();
    delete MAIN_getGame();
    MAIN_setGame(nullptr);
    MAIN_closeModules();
    MAIN_closeRender();
}

int32_t MAIN_exec()
{
    if (!MAIN_openGame())
        return 0;
    runGame();
    MAIN_closeGame();
    DEBUG_printf("MAIN_exec: End\n");
    return 1;
}

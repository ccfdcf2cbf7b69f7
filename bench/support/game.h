/// The whole game, for benchmarks that are started in the program's folder, build/game.
#pragma once
#include "base/files/files.h"
#include "base/startup/startup.h"
#include "base/startup/videomode.h"
#include "frontend/languages.h"
#include "main/main.h"

/// Once: the game cannot open again in the same process. False when its files are not in this folder.
inline bool openGame()
{
    PLATFORM_openAll();
    const VIDMODE mode = {.width = 64, .height = 48, .bpp = 32, .flags = VIDMODE_WINDOWED};
    VIDMODE_setCurrent(&mode);
    if (!FILE_exists("global/vq/white.wim") || !MAIN_openGame())
        return false;
    LanguageSelect::LoadDatabase();  // levels name their texts
    return true;
}

/// What the player can set before the game starts: read from settings.ini and then from the command line, where each key
/// takes one word: "corvath windowed yes width 800".
#pragma once
#include "base/startup/videomode.h"

struct MAIN_SETTINGS {
    VIDMODE videoMode = {.width = 1024, .height = 768, .bpp = 32};
    int32_t windowed = 0;

    void Load(const char* fileName);  ///< A missing file leaves the defaults.
    void ParseCommandLine(const char* words);
};
extern MAIN_SETTINGS g_settings;

/// What the player can set before the game starts: read from settings.ini and then from the command line, where each
/// key takes one word: "corvath windowed yes width 800". Wrong values are logged and change nothing.
#pragma once
#include "base/files/files.h"
#include "base/ini/ini.h"
#include "base/startup/title.h"
#include "base/startup/videomode.h"

struct MAIN_SETTINGS {
    uint32_t territory = 1, country = 5, language = 5, television = 0;  ///< As in REG_VALUES.
    char name[FILE_MAX_FILENAME] = "QUORVANE";
    char saveName[FILE_MAX_FILENAME] = "QUORVANE";
    char level[FILE_MAX_FILENAME] = "";  ///< Empty: the front end chooses.
    int32_t audio = 1;
    int32_t musicVolume = 100, effectsVolume = 100;  ///< Percent.
    VIDMODE videoMode = {.width = 1024, .height = 768, .bpp = 32};
    int32_t windowed = 0;
    int32_t editor = 1;
    int32_t keyboard = 0;  ///< Keyboard and mouse, not the pad, control the game.

    /// A missing file leaves the defaults. The rows of the section "levelselect" are the front end's; null skips it.
    void Load(const char* fileName, const INIFILE_KEYWORD* levelSelect = nullptr);
    void ParseCommandLine(const char* words);
    static void DefineCallback(void* settings, INIFILE_LINE_DATA* line);  ///< Of the keys "define" and "set".
    static void EnvCallback(void* settings, INIFILE_LINE_DATA* line);
    REG_VALUES GetTitle() const;  ///< Points at the names in here.
};
extern MAIN_SETTINGS g_settings;

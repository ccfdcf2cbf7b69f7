/// Screens: menus, the HUD and whatever else lies over the picture. A UI is a set of layouts, read from one ini file.
/// One of them is shown; those below it on the stack wait.
/// UIManager owns all sets, and the pictures in picture: layouts that open a window onto a camera of the level.
/// Life cycle: UIManager::Create, LoadUI as often as needed, each frame Update, each level LevelClose, Destroy.
#pragma once
#include "base/containers/hashname.h"

class UI_LAYFILE;

/// The screens that code shows; each is the layout of that name.
enum UI_SCREEN : int32_t {
    UI_SCREEN_NONE = -1,
    UI_SCREEN_LOGO,
    UI_SCREEN_LANGUAGE,
    UI_SCREEN_LOADING,
    UI_SCREEN_TITLE,
    UI_SCREEN_MAIN,
    UI_SCREEN_LEVEL_SELECT,
    UI_SCREEN_PROFILE,
    UI_SCREEN_OPTIONS,
    UI_SCREEN_AUDIO_OPTIONS,
    UI_SCREEN_CONTROL_OPTIONS,
    UI_SCREEN_DIFFICULTY_OPTIONS,
    UI_SCREEN_PERFORMANCE_OPTIONS,
    UI_SCREEN_CONTROL_REDEFINE,
    UI_SCREEN_LEVEL_LIST,
    UI_SCREEN_HUD,
    UI_SCREEN_PAUSE,
};

class UI
{
public:
    void SetScreen(UI_LAYFILE* layout);  ///< Null: none.
    void GotoScreen(UI_SCREEN screen);
    UI_SCREEN GetScreen() const { return m_screen; }

private:
    UI_SCREEN m_screen = UI_SCREEN_NONE;
};

/// When a picture in picture has ended or was stopped.
using UI_PIP_FINISHED = void (*)(uintptr_t argument);

namespace UIManager {
void Create(const char* name);
void Destroy();
UI* LoadUI(const char* iniFile, const char* layerName);  ///< The loaded one of that name, if there is one.
void Update(float seconds);                              ///< Once a frame; also draws.
void LevelClose();

HASHNAME LoadPIP(const char* layoutFile);  ///< While the level opens. The name to play it by.
/// False, with a log line: another one is still shown.
bool PlayPIP(HASHNAME name, UI_PIP_FINISHED finished = nullptr, uintptr_t argument = 0);
void PausePIP(bool on);
void StopPIP();
bool IsPIPActive();
}  // namespace UIManager

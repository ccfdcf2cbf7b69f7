/// Screens: menus, the HUD and whatever else lies over the picture. A UI is a set of layouts, read from one ini file.
/// One of them is shown; those below it on the stack wait.
/// UIManager owns all sets, and the pictures in picture: layouts that open a window onto a camera of the level.
/// Life cycle: UIManager::Create, LoadUI as often as needed, each frame Update, each level LevelClose, Destroy.
#pragma once
#include <memory>
#include <span>
#include <vector>

#include "base/containers/hashname.h"
#include "base/files/files.h"

class OVERLAY;
class UI_LAYFILE;

/// The screens that code shows, in the order of UI_LAYOUT_KINDS.
enum UI_SCREEN_INDEX : int32_t {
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
    UI_SCREEN_CLOSABLE,  ///< Whatever layout has this kind.
    UI_SCREEN_PIP,
    UI_SCREENS
};

/// A slider, as an ini file of screens describes it: widget menu NAME slider A B C D
struct UI_WIDGET {
    HASHNAME screen, name;
    float values[4];    ///< 1, 0, A and B.
    HASHNAME links[2];  ///< C and D.
};

class UI
{
public:
    explicit UI(HASHNAME layerName);  ///< Without layouts.
    ~UI();
    UI(const UI&) = delete;
    UI& operator=(const UI&) = delete;

    /// Shows a layout in place of the current one; null shows none. Null, and nothing happens, when it is shown
    /// already.
    UI_LAYFILE* SetScreen(UI_LAYFILE* layout);
    void GotoScreen(UI_SCREEN_INDEX screen);
    void GotoScreenByName(HASHNAME layoutName);
    void GotoStartScreen() { GotoScreenByName(m_start); }
    UI_SCREEN_INDEX GetScreen() const { return m_screen; }
    UI_LAYFILE* GetLayfile() const { return m_current; }  ///< The one that is shown, or null.

    // Over the current one, which comes back when this one is popped.
    void PushScreen(UI_SCREEN_INDEX screen);
    void PushScreenByName(HASHNAME layoutName);
    bool PushValue(UI_LAYFILE* layout);  ///< Below the one that is shown. False: there is no room.
    bool PushCurrent() { return PushValue(m_current); }
    UI_LAYFILE* PopScreen();  ///< The one that is shown then.
    bool HasScreensBelow() const { return m_depth > 0; }
    void ForgetScreensBelow();

    void ReadIni(const char* file);  ///< Adds the layouts that it lists. Their commands may use this set already.
    UI_LAYFILE* AddLayfile(const char* layoutName, HASHNAME screenName);
    UI_LAYFILE* AddSlf(const char* file, int32_t kind);  ///< With its path, and the kind of its screen.
    UI_LAYFILE* FindLayfile(HASHNAME layoutName) const;  ///< Null: there is none.
    UI_LAYFILE* FindLayfileByName(const char* layoutName) const { return FindLayfile(layoutName); }
    std::span<const UI_WIDGET> GetWidgets() const { return m_widgets; }

    void Update(float seconds);
    void RequestDelete() { m_isDeleteRequested = true; }  ///< For its own controllers: the next update deletes it.
    bool IsDeleteRequested() const { return m_isDeleteRequested; }

    const HASHNAME name;
    UI* next = nullptr;  ///< In the manager's list.

private:
    static constexpr int32_t MAX_LAYOUTS = 64, MAX_DEPTH = 16;

    UI_LAYFILE* Add(const char* file, const char* layoutName, int32_t kind, const char* caller);

    bool m_isDeleteRequested = false;
    UI_SCREEN_INDEX m_screen = UI_SCREEN_NONE;
    UI_LAYFILE* m_current = nullptr;
    UI_LAYFILE* m_below[MAX_DEPTH] = {};  ///< The oldest first.
    int32_t m_depth = 0, m_count = 0;
    std::unique_ptr<UI_LAYFILE> m_layouts[MAX_LAYOUTS];
    std::vector<UI_WIDGET> m_widgets;
    HASHNAME m_start;
    char m_folder[FILE_MAX_FILENAME] = "UI";  ///< Where its layouts and their pictures lie.
};

void MAIN_setPaused(bool on);  ///< Also shows the pause screen, or the HUD again.

namespace UIManager {
void Create(const char* name);
void Destroy();
UI* LoadUI(const char* iniFile, const char* layerName);  ///< The loaded one of that name, if there is one.
UI* FindUI(HASHNAME layerName);                          ///< Null: there is none.
UI* AddUI(UI* ui);                                       ///< One that somebody made; returns it.
bool RemoveUI(UI* ui);                                   ///< It lives on. False: it is not among them.
void DestroyUI(UI* ui);                                  ///< Null does nothing.
void DestroyAllUI();
void SetOverlay(OVERLAY* overlay);                       ///< The question that is asked now, or null.
OVERLAY* GetOverlay();
void Update(float seconds);                              ///< Once a frame; also draws.
void LevelClose();

// ---- Pictures in picture: pip.h ----
using PIP_FINISHED = void (*)(uintptr_t argument);  ///< When one has ended or was stopped.
UI* GetPIPScreen();
HASHNAME LoadPIP(const char* layoutFile);  ///< While the level opens. The name to play it by, or 0.
/// Null, with a log line: another one is still shown, or there is none of that name.
UI_LAYFILE* PlayPIP(HASHNAME name, PIP_FINISHED finished = nullptr, uintptr_t argument = 0);
void PausePIP(bool on);
void StopPIP();
void ClosePIPScreen();  ///< With all that was loaded.
bool IsPIPActive();
}  // namespace UIManager

/// What makes a screen of a layout: it is told when the layout comes and goes, and runs while it is shown.
#pragma once
#include <cstdint>
#include <memory>

#include "base/containers/hashname.h"
#include "interface/screens.h"

class UI;
class UI_LAYFILE;

enum UI_EVENT { UI_EVENT_ENTER, UI_EVENT_LEAVE };

class UI_SCREEN_CONTROLLER
{
public:
    UI_SCREEN_CONTROLLER(UI& ui, UI_LAYFILE& layout) : m_ui(ui), m_layout(layout) {}
    virtual ~UI_SCREEN_CONTROLLER() = default;
    UI_SCREEN_CONTROLLER(const UI_SCREEN_CONTROLLER&) = delete;
    UI_SCREEN_CONTROLLER& operator=(const UI_SCREEN_CONTROLLER&) = delete;

    virtual void HandleEvent(UI_EVENT event);  ///< The layout begins anew when it comes.
    virtual void Update(float) {}              ///< In seconds: 0 while something else has the player's attention.

    /// The kind is a place in UI_LAYOUT_KINDS, or -1. Null: such layouts have none.
    static std::unique_ptr<UI_SCREEN_CONTROLLER> Create(UI& ui, UI_LAYFILE& layout, int32_t kind);

protected:
    UI& m_ui;
    UI_LAYFILE& m_layout;
};

using UI_CONTROLLER_MAKER = std::unique_ptr<UI_SCREEN_CONTROLLER>(UI& ui, UI_LAYFILE& layout);

/// All screens. A new one is a row in frontend/controllers.cpp, and a name at the same place of UI_SCREEN_INDEX.
struct UI_LAYOUT_KIND {
    const char* file;  ///< Its layout's, by which code shows it. Null: it can have any.
    HASHNAME name;     ///< In the ini files of screens.
    UI_CONTROLLER_MAKER* make;
    HASHNAME layout = HASHNAME(file);
};
extern const UI_LAYOUT_KIND UI_LAYOUT_KINDS[UI_SCREENS];

/// What makes a screen of a layout: it is told when the layout comes and goes, and runs while it is shown.
#pragma once
#include <cstdint>
#include <memory>

class UI;
class UI_LAYFILE;

enum class UI_EVENT { Enter, Leave };

class UI_SCREEN_CONTROLLER
{
public:
    UI_SCREEN_CONTROLLER(UI& ui, UI_LAYFILE& layout) : m_ui(ui), m_layout(layout) {}
    virtual ~UI_SCREEN_CONTROLLER() = default;
    UI_SCREEN_CONTROLLER(const UI_SCREEN_CONTROLLER&) = delete;
    UI_SCREEN_CONTROLLER& operator=(const UI_SCREEN_CONTROLLER&) = delete;

    virtual void HandleEvent(UI_EVENT event);  ///< The layout begins anew when it comes.
    virtual void Update(float) {}              ///< In seconds: 0 while something else has the player's attention.

    /// By the place of the screen's name in a table. Null: such layouts have none.
    static std::unique_ptr<UI_SCREEN_CONTROLLER> Create(UI& ui, UI_LAYFILE& layout, int32_t kind);

protected:
    UI& m_ui;
    UI_LAYFILE& m_layout;
};

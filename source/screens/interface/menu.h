/// A menu: objects of a layout as rows that can be chosen with keys, pad or mouse. A controller steps it every frame
/// and asks what was accepted.
///
///     constinit UI_MENU::DESC s_rows[] = {
///         {.object = "resumegame"_name, .value = RESUME, .isHighlighted = true},
///         {.object = "volume"_name, .kind = UI_MENU::Range, .step = 0.01f},
///     };
///     UI_MENU menu(s_rows, layout, UI_MENU::Vertical);
#pragma once
#include <span>

#include "interface/objects.h"

class UI_MENU
{
public:
    enum KIND : int32_t {
        Value,     ///< Can only be chosen.
        Disabled,  ///< Seen, but not to be chosen.
        Hidden,
        Whole,  ///< Left and right change a whole number,
        Range,  ///< a number, unless the mouse is on the row,
        Toggle  ///< or 0 and 1.
    };
    /// A row in the table of a screen. The menus of a table share the numbers that their rows change.
    struct DESC {
        HASHNAME object;
        KIND kind = Value;
        int32_t value = 0;  ///< What the controller knows the row by; or the whole number.
        float number = 0;   ///< Of a range.
        float minimum = 0, maximum = 1, step = 1;
        bool isHighlighted = false;  ///< At first.
    };
    /// The objects that show the number of a range.
    struct SLIDER {
        HASHNAME knob, bar;
    };
    enum DIRECTION { Vertical, Horizontal };

    /// Where the keyboard is in use, the mouse is too, unless the menu has no pointer.
    UI_MENU(std::span<DESC> table, UI_LAYFILE& layout, DIRECTION direction, bool hasPointer = true);

    void Update(float seconds);
    bool IsAccepted() const;   ///< The highlighted row, now. A click counts only on it.
    DESC* GetCurrent() const;  ///< The highlighted row; null when there is nothing to choose.
    void SetCurrent(const DESC& row);
    void ResetCurrent();  ///< The screen appears: the first row, wherever the mouse rests.

    /// The knob lies on the bar where the row's number says, and follows the mouse.
    void PlaceSliderKnob(float seconds, DESC& row, const SLIDER& slider);

private:
    static constexpr int32_t MAX_ROWS = 32;
    struct UI_MENU_ITEM {
        DESC* row;
        UI_OBJECT* object;
    };

    void BuildMenuVisual(DESC& row, UI_OBJECT* object);
    void Highlight(int32_t choice);
    bool IsClicked() const;
    int32_t FindPointed() const;  ///< -1: the mouse is on no row.
    void FollowPointer(float seconds);

    UI_LAYFILE& m_layout;
    const DIRECTION m_direction;
    const bool m_hasPointer;
    UI_MENU_ITEM m_items[MAX_ROWS];
    int32_t m_count = 0, m_current = 0;
    float m_secondsShown = 0;
};

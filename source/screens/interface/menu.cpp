#include "interface/menu.h"

#include <algorithm>

#include "base/debug/debug.h"
#include "controls/control.h"
#include "interface/layout.h"

namespace {

constexpr UI_COLOUR NORMAL = UI_WHITE, HIGHLIGHTED = {0.9411765f, 0.1960784f, 0.1960784f, 1},
                    DISABLED = {1, 1, 1, 0.3f};

constexpr struct { CONTROL_ACTION next, former, more, less; } ACTIONS[] = {
    {CONTROL_ACTION::CURSOR_DOWN, CONTROL_ACTION::CURSOR_UP, CONTROL_ACTION::CURSOR_RIGHT, CONTROL_ACTION::CURSOR_LEFT},
    {CONTROL_ACTION::CURSOR_RIGHT, CONTROL_ACTION::CURSOR_LEFT, CONTROL_ACTION::CURSOR_DOWN, CONTROL_ACTION::CURSOR_UP},
};

constinit UI_POINT s_pointer{};  ///< Where the mouse was. All menus share it: coming back to one is no movement.

float readDirection(CONTROL_ACTION plus, CONTROL_ACTION minus, CONTROL_MODE mode)
{
    return CONTROL_readActionAny(plus, mode) - CONTROL_readActionAny(minus, mode);
}

/// A direction that is held changes ranges steadily, and everything else every frame.
void adjust(UI_MENU::DESC& row, float direction, float seconds)
{
    const float steps = direction * seconds * 30;
    if (row.kind == UI_MENU::Whole)
        row.value = std::clamp(row.value + static_cast<int32_t>(direction), static_cast<int32_t>(row.minimum),
                               static_cast<int32_t>(row.maximum));
    else if (row.kind == UI_MENU::Range)
        row.number = std::clamp(row.number + row.step * steps, row.minimum, row.maximum);
    else if (row.kind == UI_MENU::Toggle && steps != 0)
        row.value = !row.value;
}

}  // namespace

UI_MENU::UI_MENU(std::span<DESC> table, UI_LAYFILE& layout, DIRECTION direction, bool hasPointer)
    : m_layout(layout), m_direction(direction), m_hasPointer(hasPointer && CONTROL_isKeyboardPlay())
{
    s_pointer = UI_getPointer();
    for (DESC& row : table) {
        if (UI_OBJECT* object = m_layout.FindObject(row.object, row.kind != Hidden))
            BuildMenuVisual(row, object);
        else if (row.kind != Hidden)
            DEBUG_printf("%s(%d): %s: WARNING: Can't find menu object(%d)\n", __FILE__, __LINE__,
                         "UI_MENU::DESC::BuildMenuVisual", static_cast<int>(&row - table.data()));
    }
}

void UI_MENU::BuildMenuVisual(DESC& row, UI_OBJECT* object)
{
    object->colour = row.kind == Disabled ? DISABLED : row.isHighlighted ? HIGHLIGHTED : NORMAL;
    object->Show(row.kind != Hidden);
    if (row.kind != Hidden && row.kind != Disabled && object->IsShown() &&
        DEBUG_require(m_count < MAX_ROWS, "m_count < MAX_ROWS"))
        m_items[m_count++] = {&row, object};
}

void UI_MENU::Update(float seconds)
{
    CONTROL_enableCursor(m_hasPointer);
    if (!m_count)
        return;
    if (seconds > 0) {
        const auto& [next, former, more, less] = ACTIONS[m_direction];
        const int32_t wanted = m_current + static_cast<int32_t>(readDirection(next, former, CONTROL_PRESSED));
        Highlight(wanted < 0 ? m_count - 1 : wanted >= m_count ? 0 : wanted);
        FollowPointer(seconds);
        if (GetCurrent()->kind != Range || FindPointed() != m_current)  // the mouse moves the knob itself
            adjust(*GetCurrent(), readDirection(more, less, CONTROL_HELD), seconds);
    }
    m_items[m_current].object->colour = HIGHLIGHTED;
}

void UI_MENU::Highlight(int32_t choice)
{
    if (!m_count)
        return;
    m_items[m_current].object->colour = NORMAL;
    m_items[choice].object->colour = HIGHLIGHTED;
    m_current = choice;
}

void UI_MENU::ResetCurrent()
{
    Highlight(0);
    m_secondsShown = 0;
}

/// A mouse that rests leaves the choice to the keys.
void UI_MENU::FollowPointer(float seconds)
{
    constexpr float SECONDS_TO_APPEAR = 0.1f;  // the game lets go of the mouse, which is elsewhere then
    m_secondsShown += seconds;
    const UI_POINT pointer = UI_getPointer();
    const bool hasMoved = m_secondsShown > SECONDS_TO_APPEAR && (pointer.x != s_pointer.x || pointer.y != s_pointer.y);
    s_pointer = pointer;
    const int32_t pointed = hasMoved || IsClicked() ? FindPointed() : -1;
    if (pointed >= 0)
        Highlight(pointed);
}

bool UI_MENU::IsClicked() const
{
    return m_hasPointer && CONTROL_getRecord(0).mousePressed & 1;
}

int32_t UI_MENU::FindPointed() const
{
    const UI_POINT pointer = UI_getPointer();
    for (int32_t i = 0; m_hasPointer && i < m_count; ++i)
        if (m_items[i].object->IsShown() && m_items[i].object->Contains(pointer))
            return i;
    return -1;
}

bool UI_MENU::IsAccepted() const
{
    return m_count && CONTROL_readActionAny(CONTROL_ACTION::ACCEPT, CONTROL_PRESSED) != 0 &&
           (!IsClicked() || FindPointed() == m_current);
}

UI_MENU::DESC* UI_MENU::GetCurrent() const
{
    return m_count ? m_items[m_current].row : nullptr;
}

void UI_MENU::SetCurrent(const DESC& row)
{
    const auto choice = std::ranges::find(m_items, m_items + m_count, &row, &UI_MENU_ITEM::row);
    if (choice != m_items + m_count)
        Highlight(static_cast<int32_t>(choice - m_items));
}

void UI_MENU::PlaceSliderKnob(float seconds, DESC& row, const SLIDER& slider)
{
    UI_OBJECT *knob = m_layout.FindObject(slider.knob, true), *bar = m_layout.FindObject(slider.bar, true);
    if (!knob || !bar || bar->width <= knob->width)
        return;
    const auto way = static_cast<float>(bar->width - knob->width);
    const UI_POINT pointer = UI_getPointer();
    const bool isDragged = m_hasPointer && CONTROL_getRecord(0).mouseHeld & 1 && bar->Contains(pointer);
    const float place = (pointer.x - bar->x - static_cast<float>(knob->width / 2)) / way;
    if (seconds > 0 && isDragged && place >= 0 && place <= 1) {
        row.number = place;
        SetCurrent(row);
    }
    knob->x = way * row.number + bar->x;
}

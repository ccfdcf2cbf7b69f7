// What the inputs of an action read in this frame.
#include <algorithm>

#include "base/input/keyboard.h"
#include "controls/control_local.h"

namespace {

float readKey(int32_t code, bool isPressed)
{
    if (code < 0 || code >= static_cast<int32_t>(KEY_NONE))
        return 0;
    return isPressed ? KEYBOARD_isKeyPressed(code) : KEYBOARD_isKeyDown(code);
}

float readMouse(const CONTROL_RECORD& record, int32_t code, bool isPressed)
{
    constexpr int32_t FIRST_BUTTON = 6;
    const float down = record.invertsLook ? -record.mouseY : record.mouseY;
    switch (code) {
    case 0: return std::max(-record.mouseX, 0.0f);
    case 1: return std::max(record.mouseX, 0.0f);
    // Inverted, these two are below 0: look_up minus look_down comes out right.
    case 2: return record.mouseY < 0 ? -down : 0;
    case 3: return record.mouseY > 0 ? down : 0;
    case 4: return record.wheel > 0;
    case 5: return record.wheel < 0;
    default:
        if (code < FIRST_BUTTON || code >= CONTROL_MOUSE_INPUTS)
            return 0;
        return (isPressed ? record.mousePressed : record.mouseHeld) >> (code - FIRST_BUTTON) & 1;
    }
}

/// Directions: left, right, up, down.
float readStick(const CONTROL_RECORD& record, int32_t stick, int32_t direction)
{
    const auto& [x, y] = record.sticks[stick];
    const bool isInverted = stick == 0 ? record.invertsLeftStick : record.invertsLook;
    const float up = isInverted ? -y : y;
    const float values[] = {-x, x, up, -up};
    return std::max(values[direction], 0.0f);
}

float readPad(const CONTROL_RECORD& record, int32_t code, bool isPressed)
{
    constexpr int32_t BUTTONS = 16, DIRECTIONS = 4;
    if (code < 0 || code >= CONTROL_PAD_INPUTS)
        return 0;
    if (code >= BUTTONS) {
        const int32_t direction = code % DIRECTIONS;
        return isPressed ? record.padPressed >> direction & 1 : readStick(record, (code - BUTTONS) / DIRECTIONS, direction);
    }
    const uint32_t buttons = isPressed ? record.padHeld & record.padPressed : record.padHeld;
    return code < record.buttonCount && buttons >> code & 1;
}

}  // namespace

float CONTROL_readInput(const CONTROL_RECORD& record, int32_t code, CONTROL_KIND kind, CONTROL_MODE mode)
{
    const bool isPressed = mode & CONTROL_PRESSED;
    switch (kind) {
    case CONTROL_KIND::KEY: return readKey(code, isPressed);
    case CONTROL_KIND::MOUSE: return readMouse(record, code, isPressed);
    default: return readPad(record, code, isPressed);
    }
}

float CONTROL_readAction(const CONTROL_RECORD& record, CONTROL_ACTION action, CONTROL_MODE mode)
{
    const CONTROL_BINDING& binding = record.bindings[static_cast<int32_t>(action)];
    const int32_t count = std::min(binding.count, CONTROL_BINDING::INPUTS);
    float first = 0, last = 0;
    for (int32_t i = 0; i < count; ++i) {
        last = CONTROL_readInput(record, binding.codes[i], binding.kinds[i], mode);
        if (i == 0)
            first = last;
        if (binding.rule == CONTROL_RULE::ANY && last != 0)
            return last;
        if (binding.rule == CONTROL_RULE::ALL && last == 0)
            return 0;
        if (binding.rule == CONTROL_RULE::WITHOUT && (i == 0) == (last == 0))
            return 0;
    }
    return binding.rule == CONTROL_RULE::WITHOUT ? (count > 1 ? first : 0) : last;
}

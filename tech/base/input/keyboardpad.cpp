// A game pad made of keys: pad 0 gets what the entries make of the keys that are down. It waits for a program that has
// entries for it, and sleeps until then.
#include <array>
#include <span>

#include "base/input/input_local.h"

namespace {

/// What some keys, when all of them are down, do with the pad.
struct KEYBOARDPAD_ENTRY {
    uint32_t keys;
    void (*callback)(PAD_READING* pad, float mouseMovement);
};

struct KEYBOARDPAD_STATE {
    bool isActive;
    std::array<uint32_t, 4> directions;  ///< Key codes: left, right, up, down.
    KEYBOARDPAD_ENTRY entries[16];
    size_t entryCount;
};
constinit KEYBOARDPAD_STATE s_state{};

constexpr struct { uint32_t key, button; } BUTTONS[] = {
    {'z', 0x80},   {'x', 0x100},  {'c', 0x200},  {'v', 0x400},   {KEY_LEFT_SHIFT, 0x800},
    {'n', 0x1000}, {',', 0x4000}, {'.', 0x8000}, {'/', 0x10000}, {KEY_LEFT_CONTROL, 0x2000},
};

}  // namespace

void KEYBOARDPAD_reset()
{
    s_state = {};
    KEYBOARDPAD_setKeys(KEY_UP, KEY_DOWN, KEY_LEFT, KEY_RIGHT);
}

void KEYBOARDPAD_setKeys(uint32_t up, uint32_t down, uint32_t left, uint32_t right)
{
    s_state.directions = {left, right, up, down};
}

uint32_t KEYBOARDPAD_getButtons(float* mouseMovement)
{
    uint32_t buttons = 0;
    for (size_t i = 0; i < s_state.directions.size(); ++i)
        buttons |= PLATFORM_keyboardGetKeyState(s_state.directions[i]) ? 1u << i : 0;
    for (const auto& [key, button] : BUTTONS)
        buttons |= PLATFORM_keyboardGetKeyState(key) ? button : 0;
    for (uint32_t i = 0; i < 3; ++i)
        buttons |= PLATFORM_mouseGetButton(i) ? 0x10u << i : 0;
    int32_t dx, dy;
    PLATFORM_mouseGetMovement(&dx, &dy);
    *mouseMovement = static_cast<float>(dx);
    return buttons;
}

void KEYBOARDPAD_update()
{
    if (!s_state.isActive)
        return;
    float movement;
    const uint32_t buttons = KEYBOARDPAD_getButtons(&movement);
    PAD_READING pad = PLATFORM_padRead(0);
    for (const KEYBOARDPAD_ENTRY& entry : std::span(s_state.entries, s_state.entryCount)) {
        if ((buttons & entry.keys) == entry.keys)
            entry.callback(&pad, movement);
    }
    INPUT_padSendChanges(0, pad);
}

void KEYBOARDPAD_frame()
{
    KEYBOARDPAD_update();
}

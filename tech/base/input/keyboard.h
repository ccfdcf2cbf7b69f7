/// The keyboard: keys by code, whatever the layout. Printable keys have the code of their character without Shift.
#pragma once
#include <cstdint>

#include <windows.h>

enum KEY_CODE : uint32_t {
    KEY_ESCAPE = 128,
    KEY_F1, KEY_F2, KEY_F3, KEY_F4, KEY_F5, KEY_F6, KEY_F7, KEY_F8, KEY_F9, KEY_F10, KEY_F11, KEY_F12,
    KEY_INSERT, KEY_DELETE, KEY_HOME, KEY_END, KEY_PAGE_UP, KEY_PAGE_DOWN,
    KEY_UP, KEY_DOWN, KEY_LEFT, KEY_RIGHT,
    KEY_PAD_0, KEY_PAD_1, KEY_PAD_2, KEY_PAD_3, KEY_PAD_4, KEY_PAD_5, KEY_PAD_6, KEY_PAD_7, KEY_PAD_8, KEY_PAD_9,
    KEY_PAD_POINT, KEY_NUM_LOCK, KEY_PAD_DIVIDE, KEY_PAD_MULTIPLY, KEY_PAD_MINUS, KEY_PAD_PLUS, KEY_PAD_ENTER,
    KEY_BACKSPACE, KEY_TAB, KEY_CAPS_LOCK, KEY_ENTER,
    KEY_LEFT_SHIFT, KEY_RIGHT_SHIFT, KEY_LEFT_CONTROL, KEY_RIGHT_CONTROL, KEY_LEFT_ALT, KEY_RIGHT_ALT,
    KEY_NONE = 255,
};

constexpr uint32_t KEYBOARD_CONTROL = 1, KEYBOARD_SHIFT = 2, KEYBOARD_ALT = 4, KEYBOARD_REPEAT = 8;

struct KEYBOARD_EVENT {
    uint32_t key;        ///< For KEYBOARD_CHARACTER the character.
    uint32_t modifiers;  ///< KEYBOARD_REPEAT comes with window messages only.
};

bool KEYBOARD_isKeyDown(uint32_t key);
bool KEYBOARD_isKeyPressed(uint32_t key);  ///< It went down in this frame.
bool KEYBOARD_isKeyHit(uint32_t key);      ///< It went down lately, and nobody has asked since.
void KEYBOARD_clearKey(uint32_t key);      ///< Forgets that it is down.

uint32_t KEYBOARD_getKey();  ///< The next of the last 128 keys that went down or repeated, or 0.
void KEYBOARD_flushKeys();   ///< Ends early at a key without a code.

void KEYBOARD_setAutoRepeat(bool on);  ///< Off, a held key goes down again every frame.
void KEYBOARD_setRepeatDelay(uint32_t milliseconds);
void KEYBOARD_setRepeatRate(uint32_t milliseconds);
void KEYBOARD_reset();

/// Straight from the device, for a keyboard that is read through DirectInput; hooks hide nothing here.
bool PLATFORM_keyboardGetScanState(uint32_t scanCode);
bool PLATFORM_keyboardGetKeyState(uint32_t key);

/// Key messages of the window procedure, for a keyboard that is not read through DirectInput.
void PLATFORM_keyboardMessage(LPARAM lParam, UINT message, WPARAM wParam);

/// Keyboard, mouse and game pads. Each change is sent at once while a frame is polled, as "KEYBOARD_INPUT",
/// "MOUSE_INPUT" or "PAD_INPUT" (all below "INPUT") with an event type and a record. What is held can also be asked for:
/// keyboard.h, mouse.h, pads.h. Main thread only.
/// Life cycle: INPUT_config, INPUT_open, INPUT_close. The devices open in the first frame that has a window.
#pragma once
#include <cstdint>

enum INPUT_EVENT_TYPE : uint32_t {
    MOUSE_RIGHT_DOWN,
    MOUSE_RIGHT_UP,
    MOUSE_LEFT_DOWN,
    MOUSE_LEFT_UP,
    MOUSE_MIDDLE_DOWN,
    MOUSE_MIDDLE_UP,
    MOUSE_WHEEL,
    MOUSE_MOVE,  ///< With a mouse read through DirectInput, the wheel too.
    KEYBOARD_DOWN,
    KEYBOARD_UP,
    KEYBOARD_CHARACTER = 12,
    PAD_PRESSED = 15,
    PAD_RELEASED,
    PAD_STICK,
};

/// The record is a KEYBOARD_EVENT, MOUSE_EVENT or PAD_EVENT.
using INPUT_HANDLER = uint32_t (*)(const struct MSG_HANDLE* message, uint32_t type, void* record);
enum INPUT_DEVICE : uint32_t { INPUT_KEYBOARD, INPUT_MOUSE, INPUT_PADS };

void INPUT_config();
void INPUT_open();
void INPUT_close();

bool INPUT_addDeviceHandler(uint32_t device, INPUT_HANDLER handler);
bool INPUT_removeDeviceHandler(uint32_t device, INPUT_HANDLER handler);
/// For keyboard or pads: nobody else gets their events while a hook is set, and every key reads as up.
void INPUT_setDeviceHook(uint32_t device, INPUT_HANDLER hook);
void INPUT_clearDeviceHook(uint32_t device);

/// Every event enters here, whichever way it came. A mouse button that goes up may have no record.
uint32_t INPUT_messageHandler(uint32_t type, void* record);

/// Two functions for whoever wants to be asked by type, 0 or 1. Nobody has set one yet: the answer is 0.
struct INPUT_CALL_RECORD {
    uint32_t words[3];
};
uint32_t INPUT_call(uint32_t type, INPUT_CALL_RECORD* data);

/// Which devices are read through DirectInput: 1 the keyboard, 2 the mouse, 3 both. The others come as window messages.
extern uint32_t INPUT_MODE;
bool PLATFORM_keyboardIsDirect();
bool PLATFORM_mouseIsDirect();
bool INPUT_mouseIsDirect();

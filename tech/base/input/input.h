/// Keyboard, mouse and pads. They arrive as messages below "INPUT", such as "MOUSE_INPUT" with a type and a record.
/// Life cycle: INPUT_config, INPUT_open, INPUT_close.
#pragma once
#include <cstdint>

enum MOUSE_EVENT_TYPE : uint32_t {
    MOUSE_RIGHT_DOWN,
    MOUSE_RIGHT_UP,
    MOUSE_LEFT_DOWN,
    MOUSE_LEFT_UP,
    MOUSE_MIDDLE_DOWN,
    MOUSE_MIDDLE_UP,
    MOUSE_WHEEL,
    MOUSE_MOVE,
};
struct MOUSE_EVENT {
    int32_t shift, control, x, y, dx, dy, wheel;
};

void INPUT_config();
void INPUT_open();
void INPUT_close();

/// Every event of a device enters here. A button that goes up has no record.
uint32_t INPUT_messageHandler(uint32_t type, void* record);

void MOUSE_getPosition(int32_t* x, int32_t* y);
void INPUT_setCursorPos(int32_t x, int32_t y);

/// Which devices are read through DirectInput: 1 the keyboard, 2 the mouse, 3 both. The others come as window messages.
extern uint32_t INPUT_MODE;
bool PLATFORM_keyboardIsDirect();
bool PLATFORM_mouseIsDirect();

/// The mouse. Its position is one in the picture, moved by the device and kept inside the window.
#pragma once
#include <cstdint>

struct MOUSE_EVENT {
    int32_t shift, control;  ///< Filled for window messages only.
    int32_t x, y, dx, dy, wheel;
};

void MOUSE_getPosition(int32_t* x, int32_t* y);
void INPUT_setCursorPos(int32_t x, int32_t y);
void INPUT_setMouseMovement(int32_t dx, int32_t dy);
void INPUT_mouseSetExclusive();  ///< Only this program has the mouse, and it moves without bounds.
void PLATFORM_mouseSetExclusive(bool exclusive);

void PLATFORM_mouseGetMovement(int32_t* dx, int32_t* dy);  ///< In this frame.
bool PLATFORM_mouseGetButton(uint32_t button);             ///< 0 left, 1 right, 2 middle.

/// Stands in for the bindings of keyboard, mouse and pads: one key takes screenshots.
#pragma once
#include "base/input/keyboard.h"

inline void CONTROL_mainOpen(const char*) {}
inline void CONTROL_update() {}
inline bool CONTROL_isScreenshotPressed() { return KEYBOARD_isKeyPressed(KEY_F9); }
inline void CONTROL_mainClose() {}

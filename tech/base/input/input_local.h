/// What the files of the input module share.
#pragma once
#include <dinput.h>

#include "base/input/input.h"
#include "base/input/keyboard.h"
#include "base/input/mouse.h"
#include "base/input/pads.h"

uint32_t KEYBOARD_handleEvent(uint32_t type, KEYBOARD_EVENT* event);
void KEYBOARD_config();
void KEYBOARD_setHook(INPUT_HANDLER hook);
void PLATFORM_keyboardOpen();
void PLATFORM_keyboardPoll();
void PLATFORM_keyboard_Close();
bool keyboard_ReopenHandler(HWND window, HINSTANCE instance);  ///< False without either.

uint32_t INPUT_mouseEvent(uint32_t type, MOUSE_EVENT* event);
void MOUSE_config();
void PLATFORM_mouseOpen();
void PLATFORM_mousePoll();
void PLATFORM_mouseClose();

uint32_t INPUT_padEvent(uint32_t type, PAD_EVENT* event);
void INPUT_padOpen();
void INPUT_padClose();
void INPUT_padSetHook(INPUT_HANDLER hook);
void INPUT_padPoll();
void PLATFORM_padClose();

/// What a pad's device tells, before dead zones.
struct PAD_READING {
    uint32_t buttons;
    struct { float x, y; } sticks[INPUT_PAD_NUM_STICKS];
};
void PLATFORM_padOpen();                    ///< Each frame: looks for pads now and then, until there is one.
PAD_READING PLATFORM_padRead(int32_t pad);  ///< At rest when there is no such pad.
void INPUT_padSendChanges(int32_t pad, const PAD_READING& reading);
bool PLATFORM_padHasRumble(int32_t pad);
void PLATFORM_padStartEffect(int32_t pad, bool on);

void KEYBOARDPAD_reset();
void KEYBOARDPAD_setKeys(uint32_t up, uint32_t down, uint32_t left, uint32_t right);
uint32_t KEYBOARDPAD_getButtons(float* mouseMovement);
void KEYBOARDPAD_update();
void KEYBOARDPAD_frame();

/// These give null where DirectInput refuses. The devices are the caller's.
IDirectInput8A* INPUT_createDirectInput();
IDirectInputDevice8A* INPUT_createDevice(const GUID& instance, const char* logFormat);

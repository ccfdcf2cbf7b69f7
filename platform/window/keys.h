/// Keys by their place on the keyboard, as window messages and DirectInput number them.
#pragma once
#include <SDL_keyboard.h>
#include <cstdint>

constexpr uint8_t KEYS_EXTENDED = 0x80;  ///< In a scan code: the key was added to the first keyboards.

uint8_t KEYS_getScanCode(SDL_Scancode key);         ///< 0 for a key without one.
uint8_t KEYS_getVirtualKey(const SDL_Keysym& key);  ///< 0 for a key that the program never asks about.

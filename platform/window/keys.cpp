#include "platform/window/keys.h"

#include <algorithm>
#include <array>
#include <iterator>
#include <windows.h>

namespace {

struct KEY_RUN {
    SDL_Scancode first;
    std::array<uint8_t, 26> codes;
};

// Neighbours in SDL's order, up to the first zero.
constexpr KEY_RUN KEY_RUNS[] = {
    {SDL_SCANCODE_A, {0x1E, 0x30, 0x2E, 0x20, 0x12, 0x21, 0x22, 0x23, 0x17, 0x24, 0x25, 0x26, 0x32,
                      0x31, 0x18, 0x19, 0x10, 0x13, 0x1F, 0x14, 0x16, 0x2F, 0x11, 0x2D, 0x15, 0x2C}},
    {SDL_SCANCODE_1, {0x02, 0x03, 0x04, 0x05, 0x06, 0x07, 0x08, 0x09, 0x0A, 0x0B}},
    {SDL_SCANCODE_RETURN, {0x1C, 0x01, 0x0E, 0x0F, 0x39}},                      // escape, backspace, tab, space
    {SDL_SCANCODE_MINUS, {0x0C, 0x0D, 0x1A, 0x1B, 0x2B, 0x2B, 0x27, 0x28}},     // to the apostrophe
    {SDL_SCANCODE_GRAVE, {0x29, 0x33, 0x34, 0x35, 0x3A}},                       // to caps lock
    {SDL_SCANCODE_F1, {0x3B, 0x3C, 0x3D, 0x3E, 0x3F, 0x40, 0x41, 0x42, 0x43, 0x44, 0x57, 0x58}},
    {SDL_SCANCODE_PRINTSCREEN, {0xB7, 0x46, 0xC5}},                             // scroll lock, pause
    {SDL_SCANCODE_INSERT, {0xD2, 0xC7, 0xC9, 0xD3, 0xCF, 0xD1}},                // home, page up, delete, end, page down
    {SDL_SCANCODE_RIGHT, {0xCD, 0xCB, 0xD0, 0xC8}},                             // left, down, up
    {SDL_SCANCODE_NUMLOCKCLEAR, {0x45, 0xB5, 0x37, 0x4A, 0x4E, 0x9C}},          // keypad / * - + enter
    {SDL_SCANCODE_KP_1, {0x4F, 0x50, 0x51, 0x4B, 0x4C, 0x4D, 0x47, 0x48, 0x49, 0x52, 0x53}},  // to the point
    {SDL_SCANCODE_NONUSBACKSLASH, {0x56, 0xDD}},                                // menu
    {SDL_SCANCODE_F13, {0x64, 0x65, 0x66}},
    {SDL_SCANCODE_LCTRL, {0x1D, 0x2A, 0x38, 0xDB, 0x9D, 0x36, 0xB8, 0xDC}},     // shift, alt, system; the right ones
};

constexpr auto SCAN_CODES = [] {
    std::array<uint8_t, SDL_NUM_SCANCODES> codes{};
    for (const KEY_RUN& run : KEY_RUNS)
        for (size_t index = 0; index < run.codes.size() && run.codes[index]; ++index)
            codes[run.first + index] = run.codes[index];
    return codes;
}();

}  // namespace

uint8_t KEYS_getScanCode(SDL_Scancode key)
{
    return key < SCAN_CODES.size() ? SCAN_CODES[key] : 0;
}

uint8_t KEYS_getVirtualKey(const SDL_Keysym& key)
{
    if (key.sym >= SDLK_a && key.sym <= SDLK_z)
        return static_cast<uint8_t>(key.sym - SDLK_a + 'A');
    if (key.scancode >= SDL_SCANCODE_F1 && key.scancode <= SDL_SCANCODE_F12)
        return static_cast<uint8_t>(VK_F1 + key.scancode - SDL_SCANCODE_F1);
    switch (key.scancode) {
    case SDL_SCANCODE_LSHIFT:
    case SDL_SCANCODE_RSHIFT:
        return VK_SHIFT;
    case SDL_SCANCODE_LCTRL:
    case SDL_SCANCODE_RCTRL:
        return VK_CONTROL;
    case SDL_SCANCODE_LALT:
    case SDL_SCANCODE_RALT:
        return VK_MENU;
    default:
        // Digits, space and the control characters are the same in both.
        return key.sym <= '9' ? static_cast<uint8_t>(key.sym) : 0;
    }
}

/// SDL names no layout, but its letters tell: each of these keys has another one in the other layouts.
HKL GetKeyboardLayout(DWORD)
{
    constexpr uintptr_t ENGLISH = 0x409;
    constexpr struct { SDL_Scancode key; SDL_Keycode letter; uintptr_t language; } LETTERS[] = {
        {SDL_SCANCODE_Y,         SDLK_z, 0x407},  // German
        {SDL_SCANCODE_Q,         SDLK_a, 0x40C},  // French
        {SDL_SCANCODE_SEMICOLON, 0xF1,   0x40A},  // Spanish: n with a tilde
        {SDL_SCANCODE_SEMICOLON, 0xF2,   0x410},  // Italian: o with a grave accent
    };
    const auto row = std::ranges::find_if(
        LETTERS, [](const auto& layout) { return SDL_GetKeyFromScancode(layout.key) == layout.letter; });
    return reinterpret_cast<HKL>(row == std::end(LETTERS) ? ENGLISH : row->language);
}

/*
 * Turns the state of the keyboard into key events in one of two ways. With DirectInput,
 * PLATFORM_keyboardPoll takes a snapshot of 256 scan codes, compares it with the one before and
 * sends down, character and up events. Without it, PLATFORM_keyboardMessage translates the
 * messages of the window procedure. Each way has its own table from scan code to key code, built
 * at compile time, and both end in sendKey. The snapshot stays in s_device, where the two state
 * queries read it, so they know only what the last successful poll saw.
 */
#include <algorithm>
#include <array>
#include <string_view>

#include "base/debug/debug.h"
#include "base/input/input_local.h"
#include "base/startup/startup.h"

namespace {

constexpr size_t SCAN_CODES = 256;
constexpr BYTE DOWN = 0x80;
using KEY_TABLE = std::array<uint8_t, SCAN_CODES>;

// ---- Key codes by scan code ----

constexpr struct { uint8_t first; std::string_view keys; } PRINTABLE_KEYS[] = {
    {0x02, "1234567890-="}, {0x10, "qwertyuiop[]"}, {0x1E, "asdfghjkl;'`"},
    {0x2B, "#"},            {0x2C, "zxcvbnm,./"},   {0x39, " "},
};

struct KEY_ROW { uint8_t scanCode, key; };
// Bit 7 of the scan code tells the extended twin of a key: 0x1C is Enter and 0x9C Enter on the
// pad, 0x1D is left Control and 0x9D right Control.
constexpr KEY_ROW SPECIAL_KEYS[] = {
    {0x01, KEY_ESCAPE},
    {0x3B, KEY_F1}, {0x3C, KEY_F2}, {0x3D, KEY_F3}, {0x3E, KEY_F4}, {0x3F, KEY_F5}, {0x40, KEY_F6},
    {0x41, KEY_F7}, {0x42, KEY_F8}, {0x43, KEY_F9}, {0x44, KEY_F10}, {0x57, KEY_F11}, {0x58, KEY_F12},
    {0xD2, KEY_INSERT}, {0xD3, KEY_DELETE}, {0xC7, KEY_HOME}, {0xCF, KEY_END}, {0xC9, KEY_PAGE_UP}, {0xD1, KEY_PAGE_DOWN},
    {0xC8, KEY_UP}, {0xD0, KEY_DOWN}, {0xCB, KEY_LEFT}, {0xCD, KEY_RIGHT},
    {0x52, KEY_PAD_0}, {0x4F, KEY_PAD_1}, {0x50, KEY_PAD_2}, {0x51, KEY_PAD_3}, {0x4B, KEY_PAD_4}, {0x4C, KEY_PAD_5},
    {0x4D, KEY_PAD_6}, {0x47, KEY_PAD_7}, {0x48, KEY_PAD_8}, {0x49, KEY_PAD_9}, {0x53, KEY_PAD_POINT},
    {0x45, KEY_NUM_LOCK}, {0x37, KEY_PAD_MULTIPLY}, {0x4A, KEY_PAD_MINUS}, {0x4E, KEY_PAD_PLUS}, {0x9C, KEY_PAD_ENTER},
    {0x0E, KEY_BACKSPACE}, {0x0F, KEY_TAB}, {0x3A, KEY_CAPS_LOCK}, {0x1C, KEY_ENTER},
    {0x2A, KEY_LEFT_SHIFT}, {0x36, KEY_RIGHT_SHIFT}, {0x1D, KEY_LEFT_CONTROL}, {0x9D, KEY_RIGHT_CONTROL},
    {0x38, KEY_LEFT_ALT}, {0xB8, KEY_RIGHT_ALT},
};

/// Where the two ways in which the keyboard can be read differ.
constexpr KEY_ROW WINDOW_KEYS[] = {{0x56, '\\'}, {0xB5, KEY_PAD_DIVIDE}, {0xC5, KEY_NUM_LOCK}};
// The KEY_NONE rows have an effect of their own, since the rest of DIRECT_TABLE is filled with 0:
// a scan code listed here reports 255, an unknown one 0. They also override shared rows.
constexpr KEY_ROW DIRECT_KEYS[] = {
    {0x64, KEY_F11},  {0x65, KEY_F12},  {0x56, KEY_NONE}, {0xB5, KEY_NONE}, {0xC5, KEY_NONE}, {0x66, KEY_NONE},
    {0x70, KEY_NONE}, {0x73, KEY_NONE}, {0x79, KEY_NONE}, {0x7B, KEY_NONE}, {0x7D, KEY_NONE}, {0x7E, KEY_NONE},
    {0x8D, KEY_NONE}, {0x90, KEY_NONE}, {0x91, KEY_NONE}, {0x92, KEY_NONE}, {0x93, KEY_NONE}, {0x94, KEY_NONE},
    {0x95, KEY_NONE}, {0x96, KEY_NONE}, {0x97, KEY_NONE}, {0xA0, KEY_NONE}, {0xB3, KEY_NONE}, {0xB7, KEY_NONE},
    {0xDB, KEY_NONE}, {0xDC, KEY_NONE},
};

// The differences go in last, because they must win over the shared rows. A printable row fills
// consecutive scan codes: the one at 0x10 sets 0x10 to 'q', 0x11 to 'w' and so on up to ']' at
// 0x1B.
template<size_t COUNT>
constexpr KEY_TABLE makeTable(uint8_t unknownKey, const KEY_ROW (&differences)[COUNT])
{
    KEY_TABLE table;
    table.fill(unknownKey);
    for (const auto& [first, keys] : PRINTABLE_KEYS)
        std::ranges::copy(keys, table.begin() + first);
    for (const KEY_ROW& row : SPECIAL_KEYS)
        table[row.scanCode] = row.key;
    for (const KEY_ROW& row : differences)
        table[row.scanCode] = row.key;
    return table;
}
constexpr KEY_TABLE WINDOW_TABLE = makeTable(KEY_NONE, WINDOW_KEYS);
constexpr KEY_TABLE DIRECT_TABLE = makeTable(0, DIRECT_KEYS);

// ---- DirectInput ----

struct KEYBOARD_DEVICE {
    IDirectInputDevice8A* device;
    BYTE previous[SCAN_CODES];
};
constinit KEYBOARD_DEVICE s_device{};

// Reads left and right scan code of each modifier, so `state` must hold the full 256 bytes. Either
// key of a pair is enough.
uint32_t modifiersOf(const BYTE* state)
{
    const auto anyDown = [=](int left, int right) { return ((state[left] | state[right]) & DOWN) != 0; };
    return (anyDown(0x1D, 0x9D) ? KEYBOARD_CONTROL : 0) | (anyDown(0x2A, 0x36) ? KEYBOARD_SHIFT : 0) |
           (anyDown(0x38, 0xB8) ? KEYBOARD_ALT : 0);
}

// The event lives on the stack until the handler returns; whoever needs it longer has to copy it.
void sendKey(uint32_t type, uint32_t key, uint32_t modifiers)
{
    KEYBOARD_EVENT event = {key, modifiers};
    INPUT_messageHandler(type, &event);
}

}  // namespace

/// The device opens in the first frame that has a window.
void PLATFORM_keyboardOpen()
{
    DEBUG_printf("PLATFORM_keyboardOpen called\n");
}

static void keyboard_OpenHandler()
{
    DEBUG_printf("keyboard_OpenHandler called\n");
    s_device.device = INPUT_createDevice(GUID_SysKeyboard, "keyboard_OpenHandler: Keyboard name = %s, Instance guid = %d\n");
}

bool keyboard_ReopenHandler(HWND window, HINSTANCE instance)
{
    DEBUG_printf("keyboard_ReopenHandler called\n");
    if (!window || !instance) {
        DEBUG_printf("keyboard_ReopenHandler:: Could not access window handle.\n");
        return false;
    }
    s_device.device =
        INPUT_createDevice(GUID_SysKeyboard, "keyboard_ReopenHandler: Keyboard name = %s, Instance guid = %d\n");
    return true;
}

void PLATFORM_keyboardPoll()
{
    if (!PLATFORM_keyboardIsDirect() || !PLATFORM_getWindow())
        return;
    if (!s_device.device)
        keyboard_OpenHandler();
    // A handler may run frames of its own, and so get here again.
    BYTE current[SCAN_CODES], previous[SCAN_CODES];
    if (!s_device.device || s_device.device->GetDeviceState(sizeof current, current) != DI_OK)
        return;
    // The stored snapshot is replaced before the first event goes out, and the loop works on local
    // copies. A nested poll then compares with the newest state and does not report the same
    // release again.
    std::ranges::copy(s_device.previous, previous);
    std::ranges::copy(current, s_device.previous);

    const uint32_t modifiers = modifiersOf(current);
    for (size_t scanCode = 0; scanCode < SCAN_CODES; ++scanCode) {
        const uint8_t key = DIRECT_TABLE[scanCode];
        // A held key sends its events again in every poll; only the release needs the previous
        // snapshot. The character is the key code itself, so Shift does not change it: Shift with
        // 'a' still sends 'a', with KEYBOARD_SHIFT set.
        if (current[scanCode] & DOWN) {
            sendKey(KEYBOARD_DOWN, key, modifiers);
            if (key >= ' ' && key <= '~')
                sendKey(KEYBOARD_CHARACTER, key, modifiers);
        } else if (previous[scanCode] & DOWN) {
            sendKey(KEYBOARD_UP, key, modifiers);
        }
    }
}

// False for a scan code from 256 on, and for everything while no poll has filled the snapshot.
bool PLATFORM_keyboardGetScanState(uint32_t scanCode)
{
    return scanCode < SCAN_CODES && s_device.previous[scanCode] & DOWN;
}

// Searches the table backwards, from key code to scan code. Key 0 is refused because it fills the
// places of unknown scan codes and would match one of them.
bool PLATFORM_keyboardGetKeyState(uint32_t key)
{
    const auto found = std::ranges::find(DIRECT_TABLE, key);
    return key && found != DIRECT_TABLE.end() && PLATFORM_keyboardGetScanState(found - DIRECT_TABLE.begin());
}

void PLATFORM_keyboard_Close()
{
    DEBUG_printf("PLATFORM_keyboard_Close called\n");
    if (s_device.device)
        s_device.device->Release();
    // With the pointer cleared, a second close does nothing and the next poll opens the device
    // again.
    s_device.device = nullptr;
}

// ---- Window messages ----

void PLATFORM_keyboardMessage(LPARAM lParam, UINT message, WPARAM wParam)
{
    constexpr struct { int key; uint32_t modifier; } MODIFIER_KEYS[] = {
        {VK_SHIFT, KEYBOARD_SHIFT}, {VK_CONTROL, KEYBOARD_CONTROL}, {VK_MENU, KEYBOARD_ALT}};
    // Bit 30 of lParam says that the key was already down before this message.
    uint32_t modifiers = lParam >> 30 & 1 ? KEYBOARD_REPEAT : 0;
    for (const auto& [key, modifier] : MODIFIER_KEYS)
        modifiers |= GetKeyState(key) < 0 ? modifier : 0;

    // Bits 16 to 22 give the scan code and bit 24, the extended flag, becomes bit 7. Right Control
    // comes as 0x1D with the flag set, which makes 0x9D. The index cannot exceed 255.
    const uint8_t key = WINDOW_TABLE[(lParam >> 16 & 0x7F) | (lParam >> 24 & 1) << 7];
    switch (message) {
    case WM_KEYDOWN:
    case WM_SYSKEYDOWN:
        return sendKey(KEYBOARD_DOWN, key, modifiers);
    case WM_KEYUP:
    case WM_SYSKEYUP:
        return sendKey(KEYBOARD_UP, key, modifiers);
    // Here wParam is the finished character, with layout and Shift applied, so the key from the
    // table is not used.
    case WM_CHAR:
        return sendKey(KEYBOARD_CHARACTER, static_cast<uint32_t>(wParam), modifiers);
    case WM_DEADCHAR:
        return;
    default:
        DEBUG_printf("Unknown WM_MESSAGE(%x)\n", message);
    }
}

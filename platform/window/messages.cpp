/*
 * Turns SDL's events into window messages and hands them out through the Win32 calls of a message
 * loop. PeekMessageA asks GetQueueStatus, which polls SDL and translates one event after another
 * until the queue holds a message; DispatchMessageA then passes that message to the window's
 * procedure. The queue, the key table, the registered names and the last activation told live in
 * one shared object without a lock. Key state follows the events translated so far, not the
 * message being handled.
 */
#include "platform/window/keys.h"
#include "platform/window/window.h"

#include <SDL.h>
#include <algorithm>
#include <array>
#include <deque>
#include <drive.h>
#include <iterator>
#include <mmsystem.h>
#include <string>
#include <vector>

namespace {

struct MESSAGES {
    std::deque<MSG> queue;
    std::vector<std::string> names;  ///< Registered ones.
    std::array<bool, 256> isKeyDown{};
    bool isActive = true;  ///< As the program was last told; showing the window activates it.

    static MESSAGES& get()
    {
        // Never destroyed: the process may end in the middle of a message.
        static MESSAGES& messages = *new MESSAGES;
        return messages;
    }
};

void post(UINT message, WPARAM wParam, LPARAM lParam)
{
    POINT cursor;
    GetCursorPos(&cursor);
    MESSAGES::get().queue.push_back({WINDOW_get(), message, wParam, lParam, timeGetTime(), cursor});
}

// ---- From SDL's events to messages ----------------------------------------------------------------------------------

void translateKey(const SDL_KeyboardEvent& event)
{
    constexpr LPARAM WAS_DOWN = 1 << 30, IS_RELEASED = LPARAM{1} << 31, IS_EXTENDED = 1 << 24;
    // Backspace, Tab, Enter and Escape have the same number as character and as virtual key, so
    // one value serves for both the lookup and the WM_CHAR.
    constexpr char CONTROL_CHARACTERS[] = "\b\t\r\x1B";
    const bool isDown = event.type == SDL_KEYDOWN;
    const uint8_t place = KEYS_getScanCode(event.keysym.scancode);
    const uint8_t virtualKey = KEYS_getVirtualKey(event.keysym);
    MESSAGES::get().isKeyDown[virtualKey] = isDown;
    // Reads the table just updated, so pressing Alt itself counts as a system key and releasing it
    // does not. With Control held too, as for AltGr, keys stay ordinary ones.
    const bool isSystemKey = GetKeyState(VK_MENU) < 0 && GetKeyState(VK_CONTROL) >= 0;

    // With scan code 0x1E and no extended bit, a first press gives 0x001E0001, a repeat 0x401E0001
    // and the release 0xC01E0001.
    LPARAM details = 1 | LPARAM{place & ~KEYS_EXTENDED} << 16;
    details |= place & KEYS_EXTENDED ? IS_EXTENDED : 0;
    details |= !isDown || event.repeat ? WAS_DOWN : 0;
    details |= isDown ? 0 : IS_RELEASED;
    const UINT message = isDown ? WM_KEYDOWN : WM_KEYUP;
    post(isSystemKey ? message + WM_SYSKEYDOWN - WM_KEYDOWN : message, virtualKey, details);
    // The system types these itself; all others come as text.
    if (isDown && virtualKey && std::char_traits<char>::find(CONTROL_CHARACTERS, 4, static_cast<char>(virtualKey)))
        post(WM_CHAR, virtualKey, details);
}

/// The program knows the first 256 characters, which have one byte in UTF-8, or two of which the first is C2 or C3.
void translateText(const char* text)
{
    // For C3 A9 the shift and the low six bits give 0x30E9, cut to the single byte E9. Longer
    // sequences post nothing, as their bytes match neither branch. Testing text[1] keeps the extra
    // step from passing the terminator.
    for (; *text; ++text) {
        const auto byte = static_cast<uint8_t>(*text);
        if (byte < 0x80)
            post(WM_CHAR, byte, 1);
        else if ((byte == 0xC2 || byte == 0xC3) && text[1])
            post(WM_CHAR, static_cast<uint8_t>(byte << 6 | (*++text & 0x3F)), 1);
    }
}

WPARAM heldKeys()
{
    const bool shift = GetKeyState(VK_SHIFT) < 0, control = GetKeyState(VK_CONTROL) < 0;
    return (shift ? MK_SHIFT : 0) | (control ? MK_CONTROL : 0);
}

LPARAM cursorPlace()
{
    POINT cursor;
    GetCursorPos(&cursor);
    // The place (100, 50) becomes 0x00320064. translateMove notes places clamped to the picture,
    // so no negative x spills into the upper half.
    return cursor.y << 16 | cursor.x;
}

void translateMove(const SDL_MouseMotionEvent& event)
{
    // Must come before the post: both cursorPlace and post ask GetCursorPos, and would otherwise
    // report the place before this move.
    WINDOW_noteCursor(WINDOW_toPicture(event.x, event.y));
    post(WM_MOUSEMOVE, heldKeys(), cursorPlace());
}

void translateButton(const SDL_MouseButtonEvent& event)
{
    // Indexed by SDL's button numbers: 1 is left, 2 middle, 3 right. Further buttons are dropped.
    constexpr UINT PRESSED[] = {0, WM_LBUTTONDOWN, WM_MBUTTONDOWN, WM_RBUTTONDOWN};
    if (event.button >= std::size(PRESSED))
        return;
    const UINT released = event.type == SDL_MOUSEBUTTONUP ? WM_LBUTTONUP - WM_LBUTTONDOWN : 0;
    post(PRESSED[event.button] + released, heldKeys(), cursorPlace());
}

void translateWheel(const SDL_MouseWheelEvent& event)
{
    constexpr int ONE_STEP = 120;
    // The cast keeps the sign within 16 bits: one step back is -120, or 0xFF88.
    const auto distance = static_cast<WORD>(event.y * ONE_STEP);
    post(WM_MOUSEWHEEL, WPARAM{distance} << 16 | heldKeys(), cursorPlace());
}

void translateFocus(uint8_t change)
{
    const bool isGained = change == SDL_WINDOWEVENT_FOCUS_GAINED;
    // ShowWindow sends the first activation directly, so the focus event that follows it finds
    // true here and posts nothing.
    bool& isActive = MESSAGES::get().isActive;
    // A driven program goes on whatever the person at the desktop does.
    if (DRIVE_isOn() || isActive == isGained || (!isGained && change != SDL_WINDOWEVENT_FOCUS_LOST))
        return;
    isActive = isGained;
    post(WM_ACTIVATE, isGained, 0);
    if (isGained)
        post(WM_SETFOCUS, 0, 0);
}

void translateWindowEvent(const SDL_WindowEvent& event)
{
    if (event.event != SDL_WINDOWEVENT_RESIZED)
        return translateFocus(event.event);
    // A resize that WINDOW_setPicture asked for ends here, since the picture already has that
    // size.
    if (!WINDOW_takeSize(event.data1, event.data2))
        return;
    const auto [width, height] = WINDOW_getPictureSize();
    post(WM_SIZE, 0, height << 16 | width);
}

void translate(const SDL_Event& event)
{
    switch (event.type) {
    case SDL_KEYDOWN:
    case SDL_KEYUP:
        return translateKey(event.key);
    case SDL_TEXTINPUT:
        return translateText(event.text.text);
    case SDL_MOUSEMOTION:
        return translateMove(event.motion);
    case SDL_MOUSEBUTTONDOWN:
    case SDL_MOUSEBUTTONUP:
        return translateButton(event.button);
    case SDL_MOUSEWHEEL:
        return translateWheel(event.wheel);
    case SDL_WINDOWEVENT:
        return translateWindowEvent(event.window);
    case SDL_QUIT:
        return post(WM_CLOSE, 0, 0);
    }
}

}  // namespace

// ---- The queue ------------------------------------------------------------------------------------------------------

DWORD GetQueueStatus(UINT flags)
{
    // Most events are no message for the program, so they are translated before it is told of one.
    SDL_Event event;
    // Stops at the first event that yields messages, leaving later ones with SDL. Without a window
    // nothing is polled, but messages already queued, such as WM_QUIT, still come out.
    while (MESSAGES::get().queue.empty() && WINDOW_get() && SDL_PollEvent(&event))
        translate(event);
    return MESSAGES::get().queue.empty() ? 0 : flags;
}

BOOL PeekMessageA(MSG* message, HWND, UINT, UINT, UINT)
{
    if (!GetQueueStatus(1))
        return FALSE;
    *message = MESSAGES::get().queue.front();
    MESSAGES::get().queue.pop_front();
    return TRUE;
}

BOOL TranslateMessage(const MSG*)
{
    return FALSE;  // Text comes from SDL as characters.
}

LRESULT DispatchMessageA(const MSG* message)
{
    return SendMessageA(message->hwnd, message->message, message->wParam, message->lParam);
}

void PostQuitMessage(int exitCode)
{
    post(WM_QUIT, static_cast<WPARAM>(exitCode), 0);
}

UINT RegisterWindowMessageA(const char* name)
{
    constexpr UINT FIRST = 0xC000;
    auto& names = MESSAGES::get().names;
    const auto found = std::ranges::find(names, name);
    // Taken before the append, which may invalidate the iterator. A new name gets the old length
    // as its index: the first is 0xC000, the second 0xC001, and asking again for the first gives
    // 0xC000.
    const auto index = static_cast<UINT>(found - names.begin());
    if (found == names.end())
        names.emplace_back(name);
    return FIRST + index;
}

// ---- Keys -----------------------------------------------------------------------------------------------------------

SHORT GetKeyState(int virtualKey)
{
    // The top bit makes the result negative, which is what callers test for. Caps Lock reports its
    // toggle alone, not whether it is held.
    constexpr SHORT DOWN = -0x8000, LOCKED = 1;
    if (virtualKey == VK_CAPITAL)
        return SDL_GetModState() & KMOD_CAPS ? LOCKED : 0;
    return MESSAGES::get().isKeyDown[virtualKey & 0xFF] ? DOWN : 0;
}

SHORT GetAsyncKeyState(int virtualKey)
{
    return GetKeyState(virtualKey);
}

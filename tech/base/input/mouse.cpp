/*
 * Reads buffered mouse changes from DirectInput once per frame and turns each into an event.
 * PLATFORM_mousePoll clears the movement of the last frame, fetches the changes and gives them to
 * handleChange, which adds up the distances and sends the events. INPUT_mouseEvent stores the
 * position of a move and passes the event on as a message. All of it shares s_mouse, and unless
 * the mouse is exclusive, the Windows cursor has the last word on the position after each
 * successful poll.
 */
#include "base/input/mouse.h"

#include <algorithm>
#include <iterator>

#include "base/debug/debug.h"
#include "base/input/input_local.h"
#include "base/messages/messages.h"
#include "base/startup/startup.h"

namespace {

constexpr DWORD MOST_CHANGES = 64;  ///< In one frame; the rest waits for the next.

struct MOUSE_STATE {
    IDirectInputDevice8A* device;
    bool exclusive;
    int32_t x, y;                  ///< In the picture.
    int32_t dx, dy;                ///< Of the last event, or as somebody set it.
    int32_t distanceX, distanceY;  ///< In this frame.
    bool buttons[3];
};
constinit MOUSE_STATE s_mouse{};

struct BUTTON_EVENTS {
    uint32_t down, up;
};
constexpr BUTTON_EVENTS BUTTONS[] = {
    {MOUSE_LEFT_DOWN, MOUSE_LEFT_UP}, {MOUSE_RIGHT_DOWN, MOUSE_RIGHT_UP}, {MOUSE_MIDDLE_DOWN, MOUSE_MIDDLE_UP}};

// Needs an open device, which both callers check first. In either mode, input arrives only while
// the window is in the foreground.
void claim()
{
    s_mouse.device->SetCooperativeLevel(PLATFORM_getWindow(),
                                        DISCL_FOREGROUND | (s_mouse.exclusive ? DISCL_EXCLUSIVE : DISCL_NONEXCLUSIVE));
}

void followCursor()
{
    POINT cursor;
    GetCursorPos(&cursor);
    s_mouse.x = cursor.x;
    s_mouse.y = cursor.y;
}

void open()
{
    s_mouse.device = INPUT_createDevice(GUID_SysMouse, "mouse_OpenHandler: Mouse name = %s, Instance guid = %d\n");
    // The device stays null after a failure, so the next poll tries again. On success, claim()
    // applies an exclusive mode that was requested before there was a device.
    if (!s_mouse.device)
        return;
    claim();
    followCursor();
}

// One change concerns one axis or one button, so a diagonal move arrives as two events. The new
// position goes only into the event; storing it is left to INPUT_mouseEvent.
void handleChange(const DIDEVICEOBJECTDATA& change, const RECT& area)
{
    const auto distance = static_cast<int32_t>(change.dwData);
    MOUSE_EVENT event = {.x = s_mouse.x, .y = s_mouse.y};
    uint32_t type = MOUSE_MOVE;
    switch (change.dwOfs) {
    case DIMOFS_X:
        event.dx = distance;
        // Only the position is clamped: at x = 630 in an area 640 wide, a distance of 25 gives x =
        // 640, while dx stays 25.
        event.x = std::clamp(event.x + distance, area.left, area.right);
        break;
    case DIMOFS_Y:
        event.dy = distance;
        event.y = std::clamp(event.y + distance, area.top, area.bottom);
        break;
    case DIMOFS_Z:
        event.wheel = distance;
        break;
    default:
        const uint32_t button = change.dwOfs - DIMOFS_BUTTON0;
        s_mouse.buttons[button] = change.dwData != 0;
        type = s_mouse.buttons[button] ? BUTTONS[button].down : BUTTONS[button].up;
    }
    // The sum for the frame, without bounds: X changes of 5 and 3 give 8. Wheel and button changes
    // add 0.
    s_mouse.distanceX += event.dx;
    s_mouse.distanceY += event.dy;
    INPUT_messageHandler(type, &event);
}

}  // namespace

// Belongs before the device opens or after PLATFORM_mouseClose, because the device pointer is
// cleared with the rest.
void MOUSE_config()
{
    s_mouse = {};
}

uint32_t INPUT_mouseEvent(uint32_t type, MOUSE_EVENT* event)
{
    if (type == MOUSE_MOVE) {
        s_mouse.x = event->x;
        s_mouse.y = event->y;
        s_mouse.dx = event->dx;
        s_mouse.dy = event->dy;
    } else if (type == MOUSE_LEFT_DOWN || type == MOUSE_RIGHT_DOWN) {
        event->x = s_mouse.x;
        event->y = s_mouse.y;
    }
    return MSG_send("MOUSE_INPUT", type, event);
}

/// The device opens in the first frame that has a window.
void PLATFORM_mouseOpen()
{
    DEBUG_printf("PLATFORM_mouseOpen called\n");
}

/// The first frame only opens the device and takes the cursor's place.
void PLATFORM_mousePoll()
{
    // Comes before the early returns, so that a frame without a device or window shows no
    // movement.
    s_mouse.dx = s_mouse.dy = s_mouse.distanceX = s_mouse.distanceY = 0;
    if (!PLATFORM_mouseIsDirect() || !PLATFORM_getWindow())
        return;
    if (!s_mouse.device)
        return open();

    DIDEVICEOBJECTDATA changes[MOST_CHANGES];
    // Goes in as the capacity of the array and comes back as the number of changes fetched.
    DWORD count = MOST_CHANGES;
    RECT area;
    if (s_mouse.device->GetDeviceData(sizeof *changes, changes, &count, 0) != DI_OK ||
        !GetClientRect(PLATFORM_getWindow(), &area))
        return;
    std::for_each_n(changes, count, [&](const DIDEVICEOBJECTDATA& change) { handleChange(change, area); });
    if (!s_mouse.exclusive)  // it may have been elsewhere meanwhile
        followCursor();
}

void PLATFORM_mouseClose()
{
    if (s_mouse.device)
        s_mouse.device->Release();
    s_mouse.device = nullptr;
}

void MOUSE_getPosition(int32_t* x, int32_t* y)
{
    *x = s_mouse.x;
    *y = s_mouse.y;
}

void INPUT_setCursorPos(int32_t x, int32_t y)
{
    s_mouse.x = x;
    s_mouse.y = y;
    // The Windows cursor has to move too, or the next followCursor() would undo the new position.
    PLATFORM_setCursorPos(x, y);
}

void INPUT_setMouseMovement(int32_t dx, int32_t dy)
{
    s_mouse.dx = dx;
    s_mouse.dy = dy;
}

void INPUT_mouseSetExclusive()
{
    PLATFORM_mouseSetExclusive(true);
}

void PLATFORM_mouseSetExclusive(bool exclusive)
{
    DEBUG_printf("PLATFORM_mouseSetExclusive called\n");
    // Kept even without a device, for open() to use later.
    s_mouse.exclusive = exclusive;
    if (!s_mouse.device)
        return;
    claim();
    if (!exclusive)
        followCursor();
}

void PLATFORM_mouseGetMovement(int32_t* dx, int32_t* dy)
{
    *dx = s_mouse.distanceX;
    *dy = s_mouse.distanceY;
}

// Buttons keep their state between frames, since the device reports changes only. False for a
// number from 3 on.
bool PLATFORM_mouseGetButton(uint32_t button)
{
    return PLATFORM_mouseIsDirect() && button < std::size(s_mouse.buttons) && s_mouse.buttons[button];
}

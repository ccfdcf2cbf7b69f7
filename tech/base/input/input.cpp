#include "base/input/input.h"

#include "base/messages/messages.h"
#include "base/startup/module.h"
#include "base/startup/startup.h"

constinit uint32_t INPUT_MODE = 3;

namespace {

constexpr MODULE_NAMES INPUT = {"INPUT", "input.flags", "INPUTFLAG_"};

struct INPUT_STATE {
    uint32_t flags;
    int32_t x, y, dx, dy;  ///< Of the mouse.
};
constinit INPUT_STATE s_input{};

void registerMessages()
{
    using enum MSG_KIND;
    constexpr uint32_t NOW = MSG_SYSTEM | MSG_IMMEDIATE;
    MSG_register(MSG_SYSTEM, "INPUT", nullptr);
    MSG_register(NOW, "KEYBOARD_INPUT", "INPUT", {Int, Pointer});
    MSG_register(NOW, "PAD_INPUT", "INPUT", {Int, Pointer});
    MSG_register(NOW, "MOUSE_INPUT", "INPUT", {Int, Pointer});
    MSG_register(MSG_SYSTEM, "KEYBOARD_ASCII", "INPUT", {Int});
    MSG_register(MSG_SYSTEM, "PAD_BUTTON_INPUT", "INPUT", {Int, Int});
    MSG_register(MSG_SYSTEM, "PAD_STICK_INPUT", "INPUT", {Int, Int, Float, Float});
}

uint32_t INPUT_mouseEvent(uint32_t type, MOUSE_EVENT* event)
{
    if (type == MOUSE_MOVE) {
        s_input.x = event->x;
        s_input.y = event->y;
        s_input.dx = event->dx;
        s_input.dy = event->dy;
    } else if (type == MOUSE_LEFT_DOWN || type == MOUSE_RIGHT_DOWN) {
        event->x = s_input.x;
        event->y = s_input.y;
    }
    return MSG_send("MOUSE_INPUT", type, event);
}

}  // namespace

void INPUT_config()
{
    if (MODULE_mayConfig(INPUT, s_input.flags))
        s_input = {.flags = MODULE_CONFIGURED};
}

void INPUT_open()
{
    if (!MODULE_mayOpen(INPUT, s_input.flags))
        return;
    s_input.flags |= MODULE_OPENED;
    registerMessages();
}

void INPUT_close()
{
    if (MODULE_mayClose(INPUT, s_input.flags))
        s_input = {};
}

uint32_t INPUT_messageHandler(uint32_t type, void* record)
{
    if (!MODULE_isOpened(INPUT, s_input.flags, __func__) || type > MOUSE_MOVE)
        return 0;
    return INPUT_mouseEvent(type, static_cast<MOUSE_EVENT*>(record));
}

void MOUSE_getPosition(int32_t* x, int32_t* y)
{
    *x = s_input.x;
    *y = s_input.y;
}

void INPUT_setCursorPos(int32_t x, int32_t y)
{
    s_input.x = x;
    s_input.y = y;
    PLATFORM_setCursorPos(x, y);
}

bool PLATFORM_keyboardIsDirect()
{
    return INPUT_MODE == 1 || INPUT_MODE == 3;
}

bool PLATFORM_mouseIsDirect()
{
    return INPUT_MODE == 2 || INPUT_MODE == 3;
}

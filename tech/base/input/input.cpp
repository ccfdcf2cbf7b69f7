/*
 * Ties keyboard, mouse and pads together as one module and passes their events on. The MODULE
 * checks on s_input.flags guard the order of calls: INPUT_config resets the state, INPUT_open
 * registers the messages and a frame handler, and INPUT_close removes that handler, closes the
 * devices and empties the state. In between, INPUT_frameSync polls the devices, and
 * INPUT_messageHandler sorts events by type to the code of their device. The helpers at the end
 * create DirectInput objects for the device code.
 */
#include <iterator>

#include "base/debug/debug.h"
#include "base/input/input_local.h"
#include "base/messages/messages.h"
#include "base/startup/module.h"
#include "base/startup/startup.h"

constinit uint32_t INPUT_MODE = 3;

namespace {

constexpr MODULE_NAMES MODULE = {"INPUT", "input.flags", "INPUTFLAG_"};
// Indexed by INPUT_DEVICE, so the order must stay keyboard, mouse, pads.
constexpr const char* DEVICE_MESSAGES[] = {"KEYBOARD_INPUT", "MOUSE_INPUT", "PAD_INPUT"};

struct INPUT_STATE {
    uint32_t flags;
    uint32_t (*calls[2])(INPUT_CALL_RECORD* data);
    INPUT_CALL_RECORD lastCall;  ///< What function 0 accepted last.
    MSG_HANDLER* frameHandler;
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

uint32_t INPUT_frameSync(const MSG_HANDLE*)
{
    PLATFORM_keyboardPoll();
    PLATFORM_mousePoll();
    INPUT_padPoll();
    KEYBOARDPAD_frame();
    return 0;
}

/// Another window takes over or gives back the picture. Pads are looked for again in the next frame.
uint32_t changeOwner(const MSG_HANDLE*, HINSTANCE instance, HWND window)
{
    constexpr uint32_t FAILED_TO = -1;
    // Pads and keyboard are closed before the keyboard is reopened for the new window. A failure
    // answers -1 as unsigned, 0xFFFFFFFF.
    PLATFORM_padClose();
    PLATFORM_keyboard_Close();
    return keyboard_ReopenHandler(window, instance) ? 0 : FAILED_TO;
}

// The callers join this with &&, so a module that is not open or a null handler ends them before
// any handler is added or removed.
bool checkHandler(INPUT_HANDLER handler, const char* operation)
{
    if (!MODULE_isOpened(MODULE, s_input.flags, operation))
        return false;
    if (!handler)
        DEBUG_printf("%s: NULL function pointer passed\n", operation);
    return DEBUG_require(handler, "handler");
}

}  // namespace

void INPUT_config()
{
    if (!MODULE_mayConfig(MODULE, s_input.flags))
        return;
    s_input = {.flags = MODULE_CONFIGURED};
    KEYBOARD_config();
    MOUSE_config();
    INPUT_padOpen();
    KEYBOARDPAD_reset();
}

void INPUT_open()
{
    if (!MODULE_mayOpen(MODULE, s_input.flags))
        return;
    s_input.flags |= MODULE_OPENED;
    PLATFORM_mouseOpen();
    PLATFORM_keyboardOpen();
    registerMessages();
    MSG_register(MSG_IMMEDIATE, "DINPUT_CHANGE_OWNER", nullptr, {MSG_KIND::Handle, MSG_KIND::Handle});
    MSG_addHandler(changeOwner, "DINPUT_CHANGE_OWNER");
    // Added last: the messages that the polls send are registered by then.
    s_input.frameHandler = MSG_addHandler(INPUT_frameSync, "SYSMSG_FRAMESYNC", MSG_MESSAGE_ONLY);
}

void INPUT_close()
{
    if (!MODULE_mayClose(MODULE, s_input.flags))
        return;
    // Goes first, so that no further frame polls the devices closed below.
    MSG_removeHandlerByHandle(s_input.frameHandler);
    // INPUT_call needs the opened flag, so this must precede the reset of s_input. While no
    // function is set, it just logs a line.
    INPUT_call(0, nullptr);
    PLATFORM_keyboard_Close();
    PLATFORM_mouseClose();
    INPUT_padClose();
    s_input = {};
}

bool INPUT_addDeviceHandler(uint32_t device, INPUT_HANDLER handler)
{
    return checkHandler(handler, __func__) && device < std::size(DEVICE_MESSAGES) &&
           MSG_addHandler(handler, DEVICE_MESSAGES[device]);
}

bool INPUT_removeDeviceHandler(uint32_t device, INPUT_HANDLER handler)
{
    // A zero from MSG_removeHandlerFn counts as success here.
    return checkHandler(handler, __func__) && device < std::size(DEVICE_MESSAGES) &&
           !MSG_removeHandlerFn(handler, DEVICE_MESSAGES[device]);
}

void INPUT_setDeviceHook(uint32_t device, INPUT_HANDLER hook)
{
    if (device == INPUT_KEYBOARD)
        KEYBOARD_setHook(hook);
    else if (device == INPUT_PADS)
        INPUT_padSetHook(hook);
}

void INPUT_clearDeviceHook(uint32_t device)
{
    INPUT_setDeviceHook(device, nullptr);
}

uint32_t INPUT_messageHandler(uint32_t type, void* record)
{
    if (!MODULE_isOpened(MODULE, s_input.flags, __func__))
        return 0;
    // The tests rely on the order of INPUT_EVENT_TYPE: up to 7 is the mouse, 8 to 12 the keyboard,
    // 13 to 17 the pads. A new type must fall into its device's range, and the record must match
    // the type, as the casts check nothing.
    if (type <= MOUSE_MOVE)
        return INPUT_mouseEvent(type, static_cast<MOUSE_EVENT*>(record));
    if (type <= KEYBOARD_CHARACTER)
        return KEYBOARD_handleEvent(type, static_cast<KEYBOARD_EVENT*>(record));
    if (type <= PAD_STICK)
        return INPUT_padEvent(type, static_cast<PAD_EVENT*>(record));
    return 0;
}

uint32_t INPUT_call(uint32_t type, INPUT_CALL_RECORD* data)
{
    if (!MODULE_isOpened(MODULE, s_input.flags, __func__))
        return 0;
    if (type >= std::size(s_input.calls)) {
        DEBUG_printf("INPUT_call: Unrecognised hook function type\n");
        DEBUG_require(false, "type < INPUT_NUM_CALLS");
        return 0;
    }
    if (!s_input.calls[type]) {
        DEBUG_printf("INPUT_call: Tried to call a NULL function\n");
        return 0;
    }
    const uint32_t answer = s_input.calls[type](data);
    // Copied after the call, so it holds what the function left in the record. A zero answer or a
    // null record keeps the older copy.
    if (type == 0 && answer && data)
        s_input.lastCall = *data;
    return answer;
}

bool PLATFORM_keyboardIsDirect()
{
    return INPUT_MODE == 1 || INPUT_MODE == 3;
}

bool PLATFORM_mouseIsDirect()
{
    return INPUT_MODE == 2 || INPUT_MODE == 3;
}

bool INPUT_mouseIsDirect()
{
    return PLATFORM_mouseIsDirect();
}

// ---- DirectInput ----

IDirectInput8A* INPUT_createDirectInput()
{
    IDirectInput8A* input = nullptr;
    const HRESULT result = DirectInput8Create(PLATFORM_getInstance(), DIRECTINPUT_VERSION, &input);
    DEBUG_require(result == DI_OK, "diresult == DI_OK", "Failed to access DirectInput");
    return input;
}

IDirectInputDevice8A* INPUT_createDevice(const GUID& instance, const char* logFormat)
{
    IDirectInput8A* input = INPUT_createDirectInput();
    if (!input)
        return nullptr;
    IDirectInputDevice8A* device = nullptr;
    // When this fails, device stays null and so does the answer. The DirectInput object can be
    // released at once, because a device stays valid without the caller's reference to it.
    input->CreateDevice(instance, &device, nullptr);
    input->Release();

    DIDEVICEINSTANCEA info;
    if (device && device->GetDeviceInfo(&info) == DI_OK)
        DEBUG_printf(logFormat, info.tszProductName, info.guidInstance.Data1);
    return device;
}

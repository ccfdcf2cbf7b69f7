/*
 * Feeds the DirectInput layer with SDL events and reads them back through keyboard, mouse and pad
 * devices. The fixture opens a window and the input object for each test, which then creates the
 * one device it needs before it reads. Small helpers build the events and boil the device's
 * answers down to short lists. The pad test works with SDL's virtual joysticks instead of queued
 * events.
 */
#include "tests/support/layer_window.h"

#include <SDL.h>
#include <dinput.h>
#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;
using testing::FieldsAre;

/// What is asked of the device under test.
class DirectInput : public testing::Test
{
protected:
    DirectInput()
    {
        window = makeLayerWindow(DefWindowProcA, 640, 480);
        ShowWindow(window, SW_SHOWMAXIMIZED);
        EXPECT_EQ(DirectInput8Create(nullptr, DIRECTINPUT_VERSION, &input), DI_OK);
    }
    ~DirectInput() override
    {
        // Stays null in a test that did not get as far as a device.
        if (device)
            device->Release();
        input->Release();
        DestroyWindow(window);
    }

    // Fills the device that the readers below use. Call it once in a test: a second call would
    // overwrite the pointer without a release.
    void create(const GUID& instance) { ASSERT_EQ(input->CreateDevice(instance, &device, nullptr), DI_OK); }

    static void push(std::vector<SDL_Event> events)
    {
        for (SDL_Event& event : events)
            SDL_PushEvent(&event);
    }

    // A reading also uses up the memory of short taps, so two calls in a row may differ.
    std::vector<int> keysDown()
    {
        BYTE state[256];
        EXPECT_EQ(device->GetDeviceState(sizeof state, state), DI_OK);
        std::vector<int> keys;
        for (int scanCode = 0; scanCode < 256; ++scanCode)
            if (state[scanCode] & 0x80)
                keys.push_back(scanCode);
        return keys;
    }

    // At most room records are taken, the oldest first, and they leave the device's buffer, since
    // the flags do not ask to keep them.
    std::vector<std::pair<int, int>> mouseChanges(DWORD room = 64)
    {
        std::vector<DIDEVICEOBJECTDATA> records(room);
        EXPECT_EQ(device->GetDeviceData(sizeof records[0], records.data(), &room, 0), DI_OK);
        std::vector<std::pair<int, int>> changes;
        // By now room holds the number of records that were written, not the size of the array.
        for (DWORD index = 0; index < room; ++index)
            changes.emplace_back(records[index].dwOfs, records[index].dwData);
        return changes;
    }

    DIJOYSTATE2 padState()
    {
        // SDL notices here that a virtual pad has come, gone or changed; without it the reading
        // could lag behind.
        SDL_PumpEvents();
        DIJOYSTATE2 state;
        EXPECT_EQ(device->GetDeviceState(sizeof state, &state), DI_OK);
        return state;
    }

    HWND window;
    IDirectInput8A* input = nullptr;
    IDirectInputDevice8A* device = nullptr;
};

SDL_Event key(Uint32 type, SDL_Scancode code)
{
    SDL_Event event = {.type = type};
    event.key.keysym.scancode = code;
    return event;
}

SDL_Event motion(int dx, int dy)
{
    SDL_Event event = {.type = SDL_MOUSEMOTION};
    event.motion.xrel = dx;
    event.motion.yrel = dy;
    return event;
}

SDL_Event button(Uint32 type, Uint8 which)
{
    SDL_Event event = {.type = type};
    event.button.button = which;
    return event;
}

}  // namespace

TEST_F(DirectInput, AKeyThatIsTappedBetweenReadingsIsDownOnce)
{
    create(GUID_SysKeyboard);
    push({key(SDL_KEYDOWN, SDL_SCANCODE_W), key(SDL_KEYDOWN, SDL_SCANCODE_UP), key(SDL_KEYUP, SDL_SCANCODE_UP)});
    // Up was pressed and released before this reading, which shows it all the same; the next one
    // no longer does. 0x11 and 0xC8 are the scan codes of W and Up.
    EXPECT_THAT(keysDown(), ElementsAre(0x11, 0xC8));
    EXPECT_THAT(keysDown(), ElementsAre(0x11));
    // W is still down, so this press is a repeat. Were it taken for a new tap, the reading would
    // show W once more.
    push({key(SDL_KEYDOWN, SDL_SCANCODE_W), key(SDL_KEYUP, SDL_SCANCODE_W)});  // the desktop repeats held keys
    EXPECT_THAT(keysDown(), ElementsAre());
}

TEST_F(DirectInput, TheMouseKeepsEveryButtonAndAddsMovementsUp)
{
    create(GUID_SysMouse);
    // With nothing but movement between them, the thousand steps become one record for each axis:
    // 1000 and -2000.
    for (int step = 0; step < 1000; ++step)
        push({motion(1, -2)});
    push({button(SDL_MOUSEBUTTONDOWN, SDL_BUTTON_LEFT), button(SDL_MOUSEBUTTONUP, SDL_BUTTON_LEFT), motion(5, 0)});
    push({button(SDL_MOUSEBUTTONDOWN, SDL_BUTTON_RIGHT)});
    // Six records are waiting and three are taken; the rest must stay for the next call. A button
    // closes the sum, so the later movement of 5 gets a record of its own and the order is kept.
    // Its zero for the other axis makes no record.
    EXPECT_THAT(mouseChanges(3),
                ElementsAre(FieldsAre(DIMOFS_X, 1000), FieldsAre(DIMOFS_Y, -2000), FieldsAre(DIMOFS_BUTTON0, 0x80)));
    EXPECT_THAT(mouseChanges(),
                ElementsAre(FieldsAre(DIMOFS_BUTTON0, 0), FieldsAre(DIMOFS_X, 5), FieldsAre(DIMOFS_BUTTON1, 0x80)));

    // Another program is used now: what happens to the button there is not seen.
    SDL_Event leaving = {.type = SDL_WINDOWEVENT};
    leaving.window.event = SDL_WINDOWEVENT_FOCUS_LOST;
    // Losing the focus lets go of the right button, which is still held, and the movement after it
    // is dropped. On return movement counts again, and the button stays up.
    push({leaving, motion(9, 9)});
    EXPECT_THAT(mouseChanges(), ElementsAre(FieldsAre(DIMOFS_BUTTON1, 0)));
    leaving.window.event = SDL_WINDOWEVENT_FOCUS_GAINED;
    push({leaving, motion(3, 0)});
    EXPECT_THAT(mouseChanges(), ElementsAre(FieldsAre(DIMOFS_X, 3)));
}

TEST_F(DirectInput, APadThatIsPulledOutReadsAsLetGoUntilItIsBack)
{
    const auto plugIn = [] {
        return SDL_JoystickAttachVirtual(SDL_JOYSTICK_TYPE_GAMECONTROLLER, SDL_CONTROLLER_AXIS_MAX,
                                         SDL_CONTROLLER_BUTTON_MAX, 0);
    };
    // SDL sets the controls of a virtual joystick through an open handle, so the caller has to
    // close the one it gets.
    const auto hold = [](int index) {
        SDL_Joystick* pad = SDL_JoystickOpen(index);
        SDL_JoystickSetVirtualButton(pad, SDL_CONTROLLER_BUTTON_A, 1);
        SDL_JoystickSetVirtualButton(pad, SDL_CONTROLLER_BUTTON_DPAD_UP, 1);
        SDL_JoystickSetVirtualButton(pad, SDL_CONTROLLER_BUTTON_DPAD_RIGHT, 1);
        SDL_JoystickSetVirtualAxis(pad, SDL_CONTROLLER_AXIS_LEFTX, SDL_JOYSTICK_AXIS_MAX);
        SDL_JoystickSetVirtualAxis(pad, SDL_CONTROLLER_AXIS_TRIGGERRIGHT, SDL_JOYSTICK_AXIS_MAX);
        return pad;
    };
    SDL_InitSubSystem(SDL_INIT_GAMECONTROLLER);
    // Plugged in before the listing, which asks for attached devices only.
    const int index = plugIn();
    std::vector<GUID> pads;
    // Captures nothing, so that it converts to the plain function pointer that EnumDevices takes;
    // the list travels in the last argument.
    const auto keep = [](const DIDEVICEINSTANCEA* info, void* list) {
        static_cast<std::vector<GUID>*>(list)->push_back(info->guidInstance);
        return DIENUM_CONTINUE;
    };
    EXPECT_EQ(input->EnumDevices(DI8DEVCLASS_GAMECTRL, keep, &pads, DIEDFL_ATTACHEDONLY), DI_OK);
    ASSERT_EQ(pads.size(), 1u);
    create(pads[0]);

    SDL_Joystick* pad = hold(index);
    DIJOYSTATE2 state = padState();
    // Axes run from 0 to 65535 with 32768 in the middle. Up and right together point to 45
    // degrees, written in hundredths.
    EXPECT_EQ(state.lX, 65535);
    EXPECT_EQ(state.lY, 32768);
    EXPECT_EQ(state.rgdwPOV[0], 4500u);
    EXPECT_THAT(std::vector(state.rgbButtons, state.rgbButtons + 12),
                ElementsAre(0, 0, 0x80, 0, 0, 0x80, 0, 0, 0, 0, 0, 0));

    SDL_JoystickClose(pad);
    SDL_JoystickDetachVirtual(index);
    // The reading still succeeds without a pad, and gives resting values in place of what was held
    // last.
    state = padState();
    EXPECT_EQ(state.lX, 32768);
    EXPECT_EQ(state.rgdwPOV[0], DIPOV_CENTRED);
    EXPECT_EQ(state.rgbButtons[2], 0);

    const int indexAgain = plugIn();
    // This result is thrown away: the call lets the new pad be noticed before its buttons are set.
    // The same device then follows it, without being created again.
    padState();
    pad = hold(indexAgain);
    EXPECT_EQ(padState().rgbButtons[2], 0x80);
    SDL_JoystickClose(pad);
    SDL_JoystickDetachVirtual(indexAgain);
}

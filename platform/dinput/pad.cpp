/*
 * Presents SDL's game controllers as DirectInput devices. Enumeration and creation share one
 * search over SDL's device indices and know a pad by a GUID made from its instance ID. A PAD
 * collects buttons, triggers and the hat from SDL's events as they come, while the sticks are
 * asked of SDL when the state is read. When its controller is pulled out, the object lives on and
 * looks for one of the same model at later reads. Rumble is an effect object that keeps its pad
 * alive.
 */
#include <algorithm>

#include "platform/dinput/device.h"

namespace {

// A trigger runs from 0 to 32767 in SDL, so that it counts as a pressed button from a quarter of
// its way on.
constexpr Sint16 TRIGGER_PRESSED = 0x2000;
constexpr size_t BUTTON_COUNT = 12, LEFT_TRIGGER = 4, RIGHT_TRIGGER = 5;

/// In the program's order; the triggers are axes in SDL.
constexpr SDL_GameControllerButton BUTTONS[BUTTON_COUNT] = {
    SDL_CONTROLLER_BUTTON_Y,
    SDL_CONTROLLER_BUTTON_B,
    SDL_CONTROLLER_BUTTON_A,
    SDL_CONTROLLER_BUTTON_X,
    SDL_CONTROLLER_BUTTON_INVALID,
    SDL_CONTROLLER_BUTTON_INVALID,
    SDL_CONTROLLER_BUTTON_LEFTSHOULDER,
    SDL_CONTROLLER_BUTTON_RIGHTSHOULDER,
    SDL_CONTROLLER_BUTTON_BACK,
    SDL_CONTROLLER_BUTTON_START,
    SDL_CONTROLLER_BUTTON_LEFTSTICK,
    SDL_CONTROLLER_BUTTON_RIGHTSTICK,
};

// The ID goes into the first field and the rest stays zero: ID 3 gives 0x103. SDL gives a pad a
// new ID when it is plugged in again, so the GUID stands for one connection, not for a model.
GUID guidOf(SDL_JoystickID id)
{
    constexpr DWORD FIRST_PAD = 0x100;
    return {FIRST_PAD + static_cast<DWORD>(id)};
}

/// The device index of the first pad for which the condition holds, or -1.
template<class Condition>
int findPad(Condition condition)
{
    for (int index = 0; index < SDL_NumJoysticks(); ++index)
        if (SDL_IsGameController(index) && condition(index))
            return index;
    return -1;
}

class PAD : public DINPUT_DEVICE
{
public:
    // The index is good only for now, since SDL's indices shift as pads come and go. The model is
    // kept to find the pad again later.
    PAD(const GUID& instance, int index)
        : DINPUT_DEVICE(instance, nameOf(index)),
          m_model(SDL_JoystickGetDeviceGUID(index)),
          m_controller(SDL_GameControllerOpen(index))
    {
        watchEvents();
    }

    static const char* nameOf(int index)
    {
        const char* name = SDL_GameControllerNameForIndex(index);
        // SDL may have no name for a pad, but the copy made in the enumeration needs a string.
        return name ? name : "Game pad";
    }

    HRESULT GetDeviceState(DWORD size, void* state) override
    {
        if (size != sizeof(DIJOYSTATE2))
            return E_FAIL;
        // Before the state is made, so that a pad that is back already counts in this read. If
        // none is found, the read still succeeds, with the sticks centred and nothing pressed.
        if (!m_controller)
            plugInAgain();
        *static_cast<DIJOYSTATE2*>(state) = readState();
        return DI_OK;
    }

    HRESULT CreateEffect(const GUID& kind, const DIEFFECT* effect, IDirectInputEffect** result, IUnknown*) override;

    bool rumble(Uint16 strength)
    {
        // The longest time that SDL knows.
        return SDL_GameControllerRumble(m_controller, strength, strength, 0xFFFF) == 0;
    }

private:
    ~PAD() override { SDL_GameControllerClose(m_controller); }

    void onEvent(const SDL_Event& event) override
    {
        // These events name the pad by its instance ID. Without a controller SDL gives -1 here,
        // which no pad has, so nothing matches until the pad is back.
        const SDL_JoystickID id = SDL_JoystickInstanceID(SDL_GameControllerGetJoystick(m_controller));
        if (event.type == SDL_CONTROLLERDEVICEREMOVED && event.cdevice.which == id)
            pullOut();
        else if (event.type == SDL_CONTROLLERAXISMOTION && event.caxis.which == id)
            moveAxis(event.caxis.axis, event.caxis.value);
        else if ((event.type == SDL_CONTROLLERBUTTONDOWN || event.type == SDL_CONTROLLERBUTTONUP) &&
                 event.cbutton.which == id)
            press(event.cbutton.button, event.type == SDL_CONTROLLERBUTTONDOWN);
    }

    // What was held is let go, or it would stay down for as long as the pad is away. The null
    // pointer makes the next read search again, and SDL ignores it if the destructor closes it.
    void pullOut()
    {
        SDL_GameControllerClose(m_controller);
        m_controller = nullptr;
        m_buttons.clear();
        m_hat.clear();
    }

    void plugInAgain()
    {
        const int index = findPad([this](int pad) {
            const SDL_JoystickGUID model = SDL_JoystickGetDeviceGUID(pad);
            // Two pads of one model share this GUID. One that is open already belongs to another
            // PAD and must not be taken from it.
            return SDL_memcmp(&model, &m_model, sizeof model) == 0 &&
                   !SDL_GameControllerFromInstanceID(SDL_JoystickGetDeviceInstanceID(pad));
        });
        if (index >= 0)
            m_controller = SDL_GameControllerOpen(index);
    }

    // The sticks are passed over here, because readState asks SDL for them.
    void moveAxis(Uint8 axis, Sint16 value)
    {
        if (axis == SDL_CONTROLLER_AXIS_TRIGGERLEFT)
            m_buttons.set(LEFT_TRIGGER, value >= TRIGGER_PRESSED);
        else if (axis == SDL_CONTROLLER_AXIS_TRIGGERRIGHT)
            m_buttons.set(RIGHT_TRIGGER, value >= TRIGGER_PRESSED);
    }

    void press(Uint8 button, bool isDown)
    {
        // The places of the triggers hold INVALID, which is -1 and so never equals a Uint8. SDL's
        // A, for example, is found at place 2.
        const auto place = std::ranges::find(BUTTONS, button);
        if (place != std::end(BUTTONS))
            m_buttons.set(place - BUTTONS, isDown);
        else if (button >= SDL_CONTROLLER_BUTTON_DPAD_UP && button <= SDL_CONTROLLER_BUTTON_DPAD_RIGHT)
            m_hat.set(button - SDL_CONTROLLER_BUTTON_DPAD_UP, isDown);
    }

    DIJOYSTATE2 readState()
    {
        // Moves SDL's range of -32768 to 32767 up to 0 to 65535, so that a stick at rest reads
        // 32768.
        const auto axis = [this](SDL_GameControllerAxis which) {
            return SDL_GameControllerGetAxis(m_controller, which) - SDL_JOYSTICK_AXIS_MIN;
        };
        DIJOYSTATE2 state = {
            .lX = axis(SDL_CONTROLLER_AXIS_LEFTX),
            .lY = axis(SDL_CONTROLLER_AXIS_LEFTY),
            .lZ = axis(SDL_CONTROLLER_AXIS_RIGHTX),
            .lRz = axis(SDL_CONTROLLER_AXIS_RIGHTY),
            .rgdwPOV = {readHat(), DIPOV_CENTRED, DIPOV_CENTRED, DIPOV_CENTRED},
        };
        m_buttons.read(state.rgbButtons);
        return state;
    }

    // Up or down chooses the row, left or right the column, in hundredths of a degree clockwise
    // from up. Up with right gives row 0, column 2: 4500. Opposite directions cancel out. The enum
    // must keep SDL's order of the directions, by which press numbers the switches.
    DWORD readHat()
    {
        constexpr DWORD NONE = DIPOV_CENTRED;
        constexpr DWORD DIRECTIONS[3][3] = {{31500, 0, 4500}, {27000, NONE, 9000}, {22500, 18000, 13500}};
        enum { UP, DOWN, LEFT, RIGHT, COUNT };
        BYTE down[COUNT];
        m_hat.read(down);
        return DIRECTIONS[1 + !!down[DOWN] - !!down[UP]][1 + !!down[RIGHT] - !!down[LEFT]];
    }

    const SDL_JoystickGUID m_model;
    SDL_GameController* m_controller;  ///< Null while it is pulled out. SDL reads such a pad as at rest.
    SWITCHES<BUTTON_COUNT> m_buttons;
    SWITCHES<4> m_hat;
};

class RUMBLE : public COUNTED<IDirectInputEffect>
{
public:
    // The gain is cut to 10000 first, which keeps the product within 32 bits and the result within
    // 16. A gain of 5000 gives 32767.
    RUMBLE(PAD* pad, DWORD gain) : m_pad(pad), m_strength(static_cast<Uint16>(std::min(gain, 10000u) * 0xFFFF / 10000))
    {
        m_pad->AddRef();
    }
    HRESULT Start(DWORD, DWORD) override { return m_pad->rumble(m_strength) ? DI_OK : E_FAIL; }
    HRESULT Stop() override { return m_pad->rumble(0) ? DI_OK : E_FAIL; }

private:
    ~RUMBLE() override { m_pad->Release(); }

    PAD* const m_pad;
    const Uint16 m_strength;
};

HRESULT PAD::CreateEffect(const GUID& kind, const DIEFFECT* effect, IDirectInputEffect** result, IUnknown*)
{
    // SDL reports no rumble for a missing controller, so this also fails while the pad is pulled
    // out. Of the effect's settings only the gain is used.
    if (kind != GUID_ConstantForce || !SDL_GameControllerHasRumble(m_controller))
        return E_FAIL;
    *result = new RUMBLE(this, effect->dwGain);
    return DI_OK;
}

}  // namespace

void DINPUT_enumeratePads(LPDIENUMDEVICESCALLBACKA callback, void* context)
{
    // Also while another program is used: the program decides what it does then.
    SDL_SetHint(SDL_HINT_JOYSTICK_ALLOW_BACKGROUND_EVENTS, "1");
    if (!SDL_WasInit(SDL_INIT_GAMECONTROLLER))
        SDL_InitSubSystem(SDL_INIT_GAMECONTROLLER);

    // The search serves as a loop here: the condition holds when the callback wants to stop, and
    // the index found is not needed.
    findPad([=](int index) {
        DIDEVICEINSTANCEA info = {.guidInstance = guidOf(SDL_JoystickGetDeviceInstanceID(index)), .tszProductName = {}};
        SDL_strlcpy(info.tszProductName, PAD::nameOf(index), sizeof info.tszProductName);
        return callback(&info, context) == DIENUM_STOP;
    });
}

IDirectInputDevice8A* DINPUT_createPad(const GUID& instance)
{
    // Compared by GUID and not by index, since pads may have come or gone since the enumeration. A
    // pad that has gone gives null.
    const int index = findPad([&](int pad) { return guidOf(SDL_JoystickGetDeviceInstanceID(pad)) == instance; });
    return index < 0 ? nullptr : new PAD(instance, index);
}

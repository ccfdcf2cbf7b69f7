/*
 * Finds game pads through DirectInput and translates their state into PAD_READING.
 * PLATFORM_padOpen can be called every frame: it searches at most once a second, and no more once
 * a pad is found. Found pads fill s_state.pads from the front, and the other functions take an
 * index into that array without checking it. PLATFORM_padClose releases everything and lets the
 * search begin anew.
 */
#include <iterator>

#include "base/debug/debug.h"
#include "base/input/input_local.h"
#include "base/startup/startup.h"
#include "base/threads/threads.h"

namespace {

struct PCPAD_DEVICE {
    IDirectInputDevice8A* device;
    IDirectInputEffect* rumble;  ///< Null for a pad without motors.
};

struct PCPAD_STATE {
    PCPAD_DEVICE pads[INPUT_PAD_MAX_PADS];
    int32_t count;
    int32_t looks;      ///< How often we have looked for one.
    uint32_t nextLook;  ///< In milliseconds.
};
constinit PCPAD_STATE s_state{};

/// What each of the device's buttons stands for.
constexpr PAD_BUTTON PAD_BUTTON_MAP[] = {PAD_T,  PAD_O,      PAD_X,     PAD_S,      PAD_L2,     PAD_R2,
                                         PAD_L1, PAD_R1,     PAD_SELECT, PAD_START, PAD_LTHUMB, PAD_RTHUMB,
                                         PAD_UP, PAD_RIGHT,  PAD_DOWN,  PAD_LEFT};

BOOL PCPAD_enumerateDevices(const DIDEVICEINSTANCEA* info, void* context)
{
    // The count rises only at the end, so a pad that cannot be created leaves its place to the
    // next one. The fourth pad stops the enumeration, which keeps this index inside the array.
    PCPAD_DEVICE& pad = s_state.pads[s_state.count];
    if (static_cast<IDirectInput8A*>(context)->CreateDevice(info->guidInstance, &pad.device, nullptr) != DI_OK)
        return DIENUM_CONTINUE;
    DEBUG_printf("PCPAD_enumerateDevices: Pad #%d : Product Name = %s\n", s_state.count, info->tszProductName);

    constexpr DIEFFECT FULL_FORCE = {.dwGain = 10000};
    if (pad.device->CreateEffect(GUID_ConstantForce, &FULL_FORCE, &pad.rumble, nullptr) != DI_OK)
        pad.rumble = nullptr;
    return ++s_state.count < INPUT_PAD_MAX_PADS ? DIENUM_CONTINUE : DIENUM_STOP;
}

void PLATFORM_padEnumerate()
{
    IDirectInput8A* input = INPUT_createDirectInput();
    if (!input)
        return;
    input->EnumDevices(DI8DEVCLASS_GAMECTRL, PCPAD_enumerateDevices, input, DIEDFL_ATTACHEDONLY);
    input->Release();
    // The search repeats while there is no pad, so only the first vain look is logged.
    if (s_state.count == 0 && s_state.looks++ == 0)
        DEBUG_printf("PLATFORM_padEnumerate: No game pad found\n");
}

/// Eight directions, clockwise from up.
uint32_t hatButtons(DWORD direction)
{
    constexpr uint32_t OCTANTS[] = {PAD_UP,   PAD_UP | PAD_RIGHT,  PAD_RIGHT, PAD_DOWN | PAD_RIGHT,
                                    PAD_DOWN, PAD_DOWN | PAD_LEFT, PAD_LEFT,  PAD_UP | PAD_LEFT};
    // The hat gives hundredths of a degree: 9000 / 4500 = 2 is right, 31500 / 4500 = 7 is up and
    // left. The remainder keeps the index below 8.
    return direction == DIPOV_CENTRED ? 0 : OCTANTS[direction / 4500 % std::size(OCTANTS)];
}

/// From -1 to 1 in steps of 1/128.
float axisValue(LONG axis)
{
    // For an axis from 0 to 65535: 0 gives -1, 32768 gives 0 and 65535 gives 127 / 128, just short
    // of 1.
    return static_cast<float>((axis >> 8) - 128) / 128;
}

}  // namespace

void PLATFORM_padOpen()
{
    constexpr uint32_t PAUSE = 1000;
    const uint32_t now = TIMER_getMilliseconds();
    // Without a window the time of the next look is not moved, so the search starts as soon as
    // there is one.
    if (s_state.count > 0 || now < s_state.nextLook || !PLATFORM_getWindow())
        return;
    s_state.nextLook = now + PAUSE;
    PLATFORM_padEnumerate();
}

// A missing or failing pad gives an empty reading, which the caller sees as all buttons up and
// sticks centred.
PAD_READING PLATFORM_padRead(int32_t pad)
{
    DIJOYSTATE2 state;
    IDirectInputDevice8A* device = s_state.pads[pad].device;
    if (!device || device->GetDeviceState(sizeof state, &state) != DI_OK)
        return {};
    // The device counts y downwards, hence the minus signs. Hat and mapped buttons are ORed, so
    // either can give a direction.
    PAD_READING reading = {
        .buttons = hatButtons(state.rgdwPOV[0]),
        .sticks = {{axisValue(state.lX), -axisValue(state.lY)}, {axisValue(state.lZ), -axisValue(state.lRz)}}};
    for (size_t button = 0; button < std::size(PAD_BUTTON_MAP); ++button)
        if (state.rgbButtons[button])
            reading.buttons |= PAD_BUTTON_MAP[button];
    return reading;
}

bool PLATFORM_padHasRumble(int32_t pad)
{
    return s_state.pads[pad].rumble != nullptr;
}

// Needs a pad for which PLATFORM_padHasRumble is true, as the effect is used without a check. Once
// started, it runs until it is stopped.
void PLATFORM_padStartEffect(int32_t pad, bool on)
{
    IDirectInputEffect* rumble = s_state.pads[pad].rumble;
    if (on)
        rumble->Start(INFINITE, DIES_SOLO);
    else
        rumble->Stop();
}

void PLATFORM_padClose()
{
    for (PCPAD_DEVICE& pad : s_state.pads) {
        if (pad.rumble)
            pad.rumble->Release();
        if (pad.device)
            pad.device->Release();
    }
    // Also resets the time of the next look, so that PLATFORM_padOpen may search at once.
    s_state = {};
}

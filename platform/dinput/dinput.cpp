/*
 * Holds what all input devices share, and the object that creates them. Once a device calls
 * watchEvents, SDL passes its events to `watch`, which hands them to the device's own onEvent
 * until the destructor ends this. CreateDevice chooses keyboard or mouse by GUID and takes any
 * other GUID for a pad.
 */
#include "platform/dinput/device.h"

// ---- Devices --------------------------------------------------------------------------------------------------------

DINPUT_DEVICE::DINPUT_DEVICE(const GUID& instance, const char* name)
    : m_info{.guidInstance = instance, .tszProductName = {}}
{
    // A name that is too long is cut, and still ends with a zero.
    SDL_strlcpy(m_info.tszProductName, name, sizeof m_info.tszProductName);
}

DINPUT_DEVICE::~DINPUT_DEVICE()
{
    // SDL finds the watch by function and pointer, so both must be the same as in watchEvents.
    SDL_DelEventWatch(watch, this);
}

void DINPUT_DEVICE::watchEvents()
{
    SDL_AddEventWatch(watch, this);
}

HRESULT DINPUT_DEVICE::GetDeviceInfo(DIDEVICEINSTANCEA* info)
{
    *info = m_info;
    return DI_OK;
}

int DINPUT_DEVICE::watch(void* device, SDL_Event* event)
{
    static_cast<DINPUT_DEVICE*>(device)->onEvent(*event);
    // SDL ignores what a watch returns.
    return 0;
}

// ---- The object that makes them -------------------------------------------------------------------------------------

namespace {

class DIRECT_INPUT : public COUNTED<IDirectInput8A>
{
public:
    HRESULT CreateDevice(const GUID& instance, IDirectInputDevice8A** device, IUnknown*) override
    {
        *device = instance == GUID_SysKeyboard ? DINPUT_createKeyboard()
                  : instance == GUID_SysMouse  ? DINPUT_createMouse()
                                               : DINPUT_createPad(instance);
        // A pad that is gone comes back as null and is reported as E_FAIL.
        return *device ? DI_OK : E_FAIL;
    }

    HRESULT EnumDevices(DWORD deviceClass, LPDIENUMDEVICESCALLBACKA callback, void* context, DWORD) override
    {
        if (deviceClass != DI8DEVCLASS_GAMECTRL)
            return E_FAIL;
        DINPUT_enumeratePads(callback, context);
        return DI_OK;
    }
};

}  // namespace

HRESULT DirectInput8Create(HINSTANCE, DWORD version, IDirectInput8A** result)
{
    if (version != DIRECTINPUT_VERSION)
        return E_FAIL;
    *result = new DIRECT_INPUT;
    return DI_OK;
}

/// What keyboard, mouse and pads have in common: references, and SDL's events while the device lives.
#pragma once
#include <SDL.h>
#include <array>
#include <dinput.h>

#include "platform/process/counted.h"

class DINPUT_DEVICE : public COUNTED<IDirectInputDevice8A>
{
public:
    DINPUT_DEVICE(const GUID& instance, const char* name);
    DINPUT_DEVICE(const DINPUT_DEVICE&) = delete;
    HRESULT GetDeviceInfo(DIDEVICEINSTANCEA* info) final;

    // What only some devices can do.
    HRESULT SetCooperativeLevel(HWND, DWORD) override { return DI_OK; }
    HRESULT GetDeviceState(DWORD, void*) override { return E_FAIL; }
    HRESULT GetDeviceData(DWORD, DIDEVICEOBJECTDATA*, DWORD*, DWORD) override { return E_FAIL; }
    HRESULT CreateEffect(const GUID&, const DIEFFECT*, IDirectInputEffect**, IUnknown*) override { return E_FAIL; }

protected:
    ~DINPUT_DEVICE() override;
    void watchEvents();  ///< Last of all in the constructor: events may come at once.
    virtual void onEvent(const SDL_Event& event) = 0;

private:
    static int SDLCALL watch(void* device, SDL_Event* event);

    DIDEVICEINSTANCEA m_info;
};

/// Keys or buttons that are read now and then. One that was pressed since the last reading is down once, even when it
/// has been let go again.
template<size_t COUNT>
class SWITCHES
{
public:
    void set(size_t index, bool isDown)
    {
        m_pressed[index] |= isDown && !m_down[index];
        m_down[index] = isDown;
    }
    void read(BYTE* state)
    {
        for (size_t index = 0; index < COUNT; ++index)
            state[index] = m_down[index] || m_pressed[index] ? 0x80 : 0;
        m_pressed = {};
    }
    void clear() { *this = {}; }

private:
    std::array<bool, COUNT> m_down{}, m_pressed{};
};

IDirectInputDevice8A* DINPUT_createKeyboard();
IDirectInputDevice8A* DINPUT_createMouse();
IDirectInputDevice8A* DINPUT_createPad(const GUID& instance);  ///< Null when it is no longer there.
void DINPUT_enumeratePads(LPDIENUMDEVICESCALLBACKA callback, void* context);

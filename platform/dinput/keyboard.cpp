#include "platform/dinput/device.h"
#include "platform/window/keys.h"

namespace {

class KEYBOARD : public DINPUT_DEVICE
{
public:
    KEYBOARD() : DINPUT_DEVICE(GUID_SysKeyboard, "Keyboard") { watchEvents(); }

    HRESULT GetDeviceState(DWORD size, void* state) override
    {
        if (size != KEY_COUNT)
            return E_FAIL;
        // What has happened up to now belongs to this frame, for mouse and pads too, which are read after the keyboard.
        SDL_PumpEvents();
        m_keys.read(static_cast<BYTE*>(state));
        return DI_OK;
    }

private:
    static constexpr size_t KEY_COUNT = 256;

    /// When the window loses the keyboard, SDL itself lets all keys go.
    void onEvent(const SDL_Event& event) override
    {
        if (event.type == SDL_KEYDOWN || event.type == SDL_KEYUP)
            m_keys.set(KEYS_getScanCode(event.key.keysym.scancode), event.type == SDL_KEYDOWN);
    }

    SWITCHES<KEY_COUNT> m_keys;
};

}  // namespace

IDirectInputDevice8A* DINPUT_createKeyboard()
{
    return new KEYBOARD;
}

#include <algorithm>
#include <drive.h>
#include <vector>

#include "platform/dinput/device.h"
#include "platform/window/window.h"

namespace {

class MOUSE : public DINPUT_DEVICE
{
public:
    MOUSE() : DINPUT_DEVICE(GUID_SysMouse, "Mouse") { watchEvents(); }

    HRESULT SetCooperativeLevel(HWND, DWORD level) override
    {
        // SDL lets the mouse go while another program is used. A script places a pointer, and so needs one.
        const bool capture = (level & DISCL_EXCLUSIVE) && !DRIVE_isOn();
        return SDL_SetRelativeMouseMode(capture ? SDL_TRUE : SDL_FALSE) == 0 ? DI_OK : E_FAIL;
    }

    HRESULT GetDeviceData(DWORD recordSize, DIDEVICEOBJECTDATA* records, DWORD* count, DWORD) override
    {
        if (recordSize != sizeof *records)
            return E_FAIL;
        *count = std::min(*count, static_cast<DWORD>(m_changes.size()));
        const auto rest = m_changes.begin() + *count;
        std::copy(m_changes.begin(), rest, records);
        m_changes.erase(m_changes.begin(), rest);
        return DI_OK;
    }

private:
    ~MOUSE() override { SDL_SetRelativeMouseMode(SDL_FALSE); }

    void onEvent(const SDL_Event& event) override
    {
        switch (event.type) {
        case SDL_MOUSEMOTION:
            WINDOW_noteCursor(WINDOW_toPicture(event.motion.x, event.motion.y));  // before its message comes
            move(event.motion);
            break;
        case SDL_MOUSEWHEEL:
            add(DIMOFS_Z, event.wheel.y * WHEEL_DELTA);
            break;
        case SDL_MOUSEBUTTONDOWN:
        case SDL_MOUSEBUTTONUP:
            press(event.button.button, event.type == SDL_MOUSEBUTTONDOWN);
            break;
        case SDL_WINDOWEVENT:
            if (event.window.event == SDL_WINDOWEVENT_FOCUS_GAINED)
                m_isElsewhere = false;
            if (event.window.event == SDL_WINDOWEVENT_FOCUS_LOST) {
                m_isElsewhere = true;
                for (const Uint8 button : {SDL_BUTTON_LEFT, SDL_BUTTON_MIDDLE, SDL_BUTTON_RIGHT})
                    press(button, false);
            }
            break;
        }
    }

    /// Movement counts in pixels of the picture. What is less than one waits for the next movement.
    void move(const SDL_MouseMotionEvent& motion)
    {
        if (m_isElsewhere)
            return;
        const POINT picture = WINDOW_getPictureSize();
        const RECT area = WINDOW_getPictureAreaForEvents();
        moveAxis(DIMOFS_X, m_restX, motion.xrel, picture.x, area.right - area.left);
        moveAxis(DIMOFS_Y, m_restY, motion.yrel, picture.y, area.bottom - area.top);
    }

    void moveAxis(DWORD axis, int64_t& rest, int distance, LONG pictureSize, LONG shownSize)
    {
        if (shownSize <= 0)
            return;
        rest += int64_t{distance} * pictureSize;
        const int64_t pixels = rest / shownSize;
        rest -= pixels * shownSize;
        if (pixels != 0)
            add(axis, static_cast<DWORD>(pixels));
    }

    void press(Uint8 button, bool isDown)
    {
        constexpr DWORD PLACES[] = {0, DIMOFS_BUTTON0, DIMOFS_BUTTON2, DIMOFS_BUTTON1};  // SDL: left, middle, right
        if (button == 0 || button >= std::size(PLACES) || m_isDown[button] == isDown)
            return;
        m_isDown[button] = isDown;
        m_changes.push_back({.dwOfs = PLACES[button], .dwData = isDown ? 0x80u : 0u});
    }

    /// Movements without a button between them are one, so that a long frame leaves no more than a few records.
    void add(DWORD axis, DWORD distance)
    {
        for (auto change = m_changes.rbegin(); change != m_changes.rend() && change->dwOfs < DIMOFS_BUTTON0; ++change) {
            if (change->dwOfs == axis) {
                change->dwData += distance;
                return;
            }
        }
        m_changes.push_back({.dwOfs = axis, .dwData = distance});
    }

    std::vector<DIDEVICEOBJECTDATA> m_changes;
    int64_t m_restX = 0, m_restY = 0;
    bool m_isDown[SDL_BUTTON_RIGHT + 1] = {};
    bool m_isElsewhere = false;  ///< Another program is used: its pointer may cross our window.
};

}  // namespace

IDirectInputDevice8A* DINPUT_createMouse()
{
    return new MOUSE;
}

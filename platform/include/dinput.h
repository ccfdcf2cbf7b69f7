/// The DirectInput 8 interface, as far as the program uses it. Bodies: platform/dinput, over SDL. Main thread only.
///
/// Devices are read once a frame and are always ready: the formats are the standard ones, nothing has to be acquired.
/// A key or button that goes down and up between two readings is down in the next one. While another program is used,
/// keyboard and mouse read as let go; a pad that is pulled out does so until it is plugged in again.
#pragma once
#include "windows.h"

constexpr DWORD DIRECTINPUT_VERSION = 0x800;
constexpr HRESULT DI_OK = 0;

constexpr GUID GUID_SysKeyboard{1}, GUID_SysMouse{2}, GUID_ConstantForce{3};

struct DIDEVICEINSTANCEA {
    GUID guidInstance;
    char tszProductName[260];
};

/// One change of the mouse: how far an axis moved, or 0x80 for a button that went down and 0 for one that went up.
struct DIDEVICEOBJECTDATA { DWORD dwOfs, dwData, dwTimeStamp, dwSequence, uAppData; };
constexpr DWORD DIMOFS_X = 0, DIMOFS_Y = 4, DIMOFS_Z = 8, DIMOFS_BUTTON0 = 12, DIMOFS_BUTTON1 = 13, DIMOFS_BUTTON2 = 14;
constexpr LONG WHEEL_DELTA = 120;  ///< One step of the wheel.

/// Axes go from 0 to 65535. Buttons: the four of the face from the top clockwise, left and right trigger, left and
/// right shoulder, back, start, left and right stick. The direction pad is the first point-of-view hat.
struct DIJOYSTATE2 {
    LONG lX, lY, lZ, lRx, lRy, lRz;  ///< The right stick is Z and Rz.
    LONG rglSlider[2];
    DWORD rgdwPOV[4];  ///< Hundredths of a degree from up, clockwise; DIPOV_CENTRED when let go.
    BYTE rgbButtons[128];
};
constexpr DWORD DIPOV_CENTRED = 0xFFFFFFFF;

constexpr DWORD DISCL_EXCLUSIVE = 1, DISCL_NONEXCLUSIVE = 2, DISCL_FOREGROUND = 4;

struct DIEFFECT { DWORD dwGain; };  ///< Up to 10000.
constexpr DWORD DIES_SOLO = 1;

struct IDirectInputEffect : IUnknown {
    virtual HRESULT Start(DWORD iterations, DWORD flags) = 0;  ///< Goes on until Stop, whatever is asked for.
    virtual HRESULT Stop() = 0;
};

struct IDirectInputDevice8A : IUnknown {
    /// An exclusive mouse is captured: it moves without bounds, and no pointer is seen.
    virtual HRESULT SetCooperativeLevel(HWND window, DWORD level) = 0;
    virtual HRESULT GetDeviceInfo(DIDEVICEINSTANCEA* info) = 0;
    /// Keyboard: 256 bytes, one a scan code, with bit 7 set while it is down. Pad: a DIJOYSTATE2.
    virtual HRESULT GetDeviceState(DWORD size, void* state) = 0;
    /// Mouse: the oldest changes since the last reading. `count` is the room for them, then their number.
    virtual HRESULT GetDeviceData(DWORD recordSize, DIDEVICEOBJECTDATA* records, DWORD* count, DWORD flags) = 0;
    /// Pad: fails when it has no motors.
    virtual HRESULT CreateEffect(const GUID& kind, const DIEFFECT* effect, IDirectInputEffect** result,
                                 IUnknown* outer) = 0;
};

constexpr DWORD DI8DEVCLASS_GAMECTRL = 4, DIEDFL_ATTACHEDONLY = 1;
constexpr BOOL DIENUM_STOP = 0, DIENUM_CONTINUE = 1;
using LPDIENUMDEVICESCALLBACKA = BOOL (*)(const DIDEVICEINSTANCEA* device, void* context);

struct IDirectInput8A : IUnknown {
    virtual HRESULT CreateDevice(const GUID& instance, IDirectInputDevice8A** device, IUnknown* outer) = 0;
    virtual HRESULT EnumDevices(DWORD deviceClass, LPDIENUMDEVICESCALLBACKA callback, void* context, DWORD flags) = 0;
};

HRESULT DirectInput8Create(HINSTANCE instance, DWORD version, IDirectInput8A** result);

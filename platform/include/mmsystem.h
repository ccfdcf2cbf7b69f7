/// The system's millisecond clock and one-shot timers. Bodies: platform/threads.
#pragma once
#include "windows.h"

using MMRESULT = UINT;
using LPTIMECALLBACK = void (*)(UINT id, UINT message, uintptr_t user, uintptr_t reserved1, uintptr_t reserved2);
struct TIMECAPS { UINT wPeriodMin, wPeriodMax; };
constexpr UINT TIME_ONESHOT = 0;

DWORD timeGetTime();
MMRESULT timeGetDevCaps(TIMECAPS* caps, UINT size);
MMRESULT timeBeginPeriod(UINT period);
MMRESULT timeEndPeriod(UINT period);
MMRESULT timeSetEvent(UINT delay, UINT resolution, LPTIMECALLBACK callback, uintptr_t user, UINT type);
MMRESULT timeKillEvent(UINT id);  ///< Legal inside the timer's own callback.

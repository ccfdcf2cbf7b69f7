#include <mmsystem.h>

#include <ctime>
#include <drive.h>

namespace {

constexpr int64_t TICKS_PER_SECOND = 10'000'000, TICKS_PER_MILLISECOND = 10'000;

// Both clocks count from the machine's start. An origin of the process's own would make the first frame's time wrong,
// which is measured from milliseconds to microseconds on purpose.
int64_t ticks()
{
    if (DRIVE_isOn())
        return DRIVE_getTime() * (TICKS_PER_SECOND / 1'000'000);
    timespec now;
    clock_gettime(CLOCK_MONOTONIC, &now);
    return now.tv_sec * TICKS_PER_SECOND + now.tv_nsec / 100;
}

}  // namespace

BOOL QueryPerformanceCounter(LARGE_INTEGER* count)
{
    count->QuadPart = ticks();
    return TRUE;
}

BOOL QueryPerformanceFrequency(LARGE_INTEGER* frequency)
{
    frequency->QuadPart = TICKS_PER_SECOND;
    return TRUE;
}

DWORD timeGetTime()
{
    const auto time = static_cast<DWORD>(ticks() / TICKS_PER_MILLISECOND);
    // Key timers hold the low 31 bits, and 0 there means "not pressed".
    return time & 0x7FFFFFFF ? time : time + 1;
}

MMRESULT timeGetDevCaps(TIMECAPS* caps, UINT)
{
    *caps = {.wPeriodMin = 1, .wPeriodMax = 1'000'000};
    return 0;
}

MMRESULT timeBeginPeriod(UINT)
{
    return 0;
}

MMRESULT timeEndPeriod(UINT)
{
    return 0;
}

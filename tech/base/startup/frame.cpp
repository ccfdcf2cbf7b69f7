/*
 * Drives the work of each frame: SYS_frameSync() measures the time since its last call, announces
 * the frame, delivers the queued messages and then frees removed handlers. SYS_startTiming() sets
 * the stamps that the first measurement starts from. The remaining functions read the clock or the
 * values kept here.
 */
#include <atomic>
#include <drive.h>

#include "base/debug/messageprofiler.h"
#include "base/messages/messages.h"
#include "base/startup/startup_local.h"
#include "base/threads/threads.h"

SYS_FRAMETIME_VALUES SYS_FRAMETIME;

static constinit struct {
    int64_t previous, current;  ///< Microseconds.
    uint32_t start;  ///< Milliseconds.
} s_timing{};
static std::atomic<uint32_t> s_frameCount;  ///< Any thread may ask.

static void measureFrame()
{
    s_timing.previous = s_timing.current;
    s_timing.current = TIMER_getMicroseconds();
    ++s_frameCount;

    // A frame longer than 1/15 s counts as 1/15 s. 200 ms would be 5 frames per second, is raised
    // to 15, and gives 0.0667 s, or 2 thirtieths and 4 sixtieths of a second.
    float framesPerSecond = 1.0f / TIMER_toSeconds(s_timing.current - s_timing.previous);
    if (framesPerSecond < 15.0f)
        framesPerSecond = 15.0f;
    const float seconds = 1.0f / framesPerSecond;
    SYS_FRAMETIME = {framesPerSecond, seconds, seconds * 30.0f, seconds * 60.0f};
}

static void markProfile(int32_t isEnd)
{
    DEBUG_setProfileStamp(TIMER_getMicroseconds());
    MSG_send("PROFILE_FLUSHMSG", isEnd);
}

void SYS_resetTiming()
{
    s_timing = {};
    s_frameCount = 0;
}

/// The first frame is measured from these milliseconds to a stamp in microseconds, and so always counts as a long one.
void SYS_startTiming()
{
    SYS_resetTiming();
    s_timing.start = TIMER_getMilliseconds();
    s_timing.previous = s_timing.current = s_timing.start;
}

int32_t SYS_frameSync()
{
    DRIVE_frameSync();
    // Before the messages, so that their handlers find this frame's SYS_FRAMETIME.
    measureFrame();
    MSG_send("SYSMSG_FRAMESYNC");
    markProfile(0);
    MSG_flushQueue();
    markProfile(1);
    // After the flush, whose dispatches may still stand on a handler removed meanwhile.
    MSG_freeRemovedHandlers();
    return 0;
}

uint32_t SYS_getFrameCount()
{
    return s_frameCount;
}

uint32_t SYS_getTime()
{
    return TIMER_getMilliseconds();
}

uint32_t SYS_getTimeHeld()
{
    // The stamp of the last SYS_startTiming(), not a running clock; 0 after SYS_resetTiming().
    return s_timing.start;
}

int32_t SYS_getFrameMilliseconds()
{
    const int64_t milliseconds = (s_timing.current - s_timing.previous) / 1000;
    // A span that does not fit 32 bits gives -1 instead of a cut number.
    return milliseconds == static_cast<int32_t>(milliseconds) ? static_cast<int32_t>(milliseconds) : -1;
}

/*
 * Measures the time between messages and reports it in the log, as text on the screen or as a bar.
 * DEBUG_profileHandler turns the message type into a start, a pause or a report on the
 * DEBUG_PROFILE in the user data. A start reads the clock, but a pause or stop counts up to the
 * stamp from DEBUG_setProfileStamp, which must therefore be stored after the start. The first
 * report links the timer into a list that is drawn at each SYSMSG_FRAMESYNC.
 */
#include "base/debug/messageprofiler.h"

#include "base/debug/debug.h"
#include "base/messages/messages.h"
#include "base/threads/threads.h"

namespace {
constexpr uint32_t BAR_COLOUR = 0x807F0000, MARK_COLOUR = 0xB40000C8;
constexpr int64_t LONG_TIME = 16'000;  ///< Above it, the log names seconds and milliseconds too.

constinit DEBUG_PROFILE* s_reported;
constinit int64_t s_stamp;

// A timer that already runs ignores this. A fresh start clears time and calls, while a resume adds
// to them and, with DEBUG_PROFILE_COUNT, counts as a further call.
void start(DEBUG_PROFILE& profile, bool afresh)
{
    if (profile.running)
        return;
    if (afresh) {
        profile.time = 0;
        profile.calls = 0;
    }
    profile.running = true;
    profile.startStamp = TIMER_getMicroseconds();
    if (profile.flags & DEBUG_PROFILE_COUNT)
        ++profile.calls;
}

void pause(DEBUG_PROFILE& profile)
{
    if (!profile.running)
        return;
    // Started at 5000 with a stamp of 12000, the timer gains 7000 microseconds, whatever the clock
    // says by now.
    profile.time += s_stamp - profile.startStamp;
    profile.running = false;
}

void logResult(const DEBUG_PROFILE& profile)
{
    const char* name = profile.message->name;
    const int time = static_cast<int>(profile.time);
    const double seconds = time * 0.000001, milliseconds = time * 0.001;
    const bool isLong = profile.time > LONG_TIME, isCounted = profile.flags & DEBUG_PROFILE_COUNT;
    if (isLong && isCounted)
        DEBUG_printf("%s: time = %dus, %.2f secs, %.2f ms - %d calls\n", name, time, seconds, milliseconds,
                     profile.calls);
    else if (isLong)
        DEBUG_printf("%s: time = %dus, %.2f secs, %.2f ms\n", name, time, seconds, milliseconds);
    else if (isCounted)
        DEBUG_printf("%s: time = %dus - %d calls\n", name, time, profile.calls);
    else
        DEBUG_printf("%s: time = %dus  \n", name, time);
}

// Shows the values of the last report, so the display holds steady while a new measurement runs.
void draw(const DEBUG_PROFILE& profile)
{
    const char* name = profile.message->name;
    const int time = static_cast<int>(profile.lastTime);
    if ((profile.flags & DEBUG_PROFILE_TEXT) && (profile.flags & DEBUG_PROFILE_COUNT))
        RENDSYS_printf(profile.textX, profile.textY, "%s: time = %dus - %d calls ", name, time, profile.lastCalls);
    else if (profile.flags & DEBUG_PROFILE_TEXT)
        RENDSYS_printf(profile.textX, profile.textY, "%s: time = %dus  ", name, time);

    // The target is a divisor below, so zero must not get past this.
    if (!(profile.flags & DEBUG_PROFILE_BAR) || profile.target <= 0)
        return;
    // With width 200 and target 16, a time of 8000 gives 200 * 8000 / 16000 = 100. A time above
    // the target makes the bar longer than its width.
    const int64_t length = profile.width * profile.lastTime / (int64_t{profile.target} * 1000);
    RENDSYS_drawRect(profile.x, profile.y, static_cast<int32_t>(length), profile.height, BAR_COLOUR);
    // Marks the start of each fifth: for width 200 at 0, 40, 80, 120 and 160.
    for (int32_t fifth = 0; fifth < 5; ++fifth)
        RENDSYS_drawRect(profile.x + profile.width * fifth / 5, profile.y, 1, profile.height, MARK_COLOUR);
}

uint32_t DEBUG_profileDraw(const MSG_HANDLE*)
{
    for (const DEBUG_PROFILE* profile = s_reported; profile; profile = profile->next)
        draw(*profile);
    return 0;
}

/// From its first report on, a timer is drawn every frame.
void addToDrawn(DEBUG_PROFILE& profile)
{
    // The empty list shows that the handler is not yet attached. Timers are not taken off the list
    // again, so a reported one must stay in memory.
    if (!s_reported)
        MSG_addHandler(DEBUG_profileDraw, "SYSMSG_FRAMESYNC", MSG_MESSAGE_ONLY);
    profile.next = s_reported;
    s_reported = &profile;
}

void report(DEBUG_PROFILE& profile, const MSG_HANDLE* message)
{
    // A null message stands for a timer that has not been reported, so a DEBUG_PROFILE must begin
    // with it null. It is set before logResult, which reads the name from it.
    if (!profile.message)
        addToDrawn(profile);
    profile.message = message;
    if (profile.flags & DEBUG_PROFILE_LOG)
        logResult(profile);
    profile.lastTime = profile.time;
    profile.lastCalls = profile.calls;
}
}  // namespace

uint32_t DEBUG_profileHandler(const MSG_HANDLE* message, int32_t type)
{
    auto* profile = static_cast<DEBUG_PROFILE*>(message->userData);
    if (!profile)
        return 0;
    if (type == PROFILE_START || type == PROFILE_RESUME)
        start(*profile, type == PROFILE_START);
    else
        pause(*profile);
    // A stop after a pause still reports, with the time gathered so far.
    if (type == PROFILE_STOP)
        report(*profile, message);
    return 0;
}

void DEBUG_setProfileStamp(int64_t microseconds)
{
    s_stamp = microseconds;
}

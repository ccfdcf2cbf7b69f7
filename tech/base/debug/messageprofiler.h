/// A timer driven by a message: attach DEBUG_profileHandler to a message whose record carries a DEBUG_PROFILE as its
/// user data, and send it with one of the types below.
#pragma once
#include <cstdint>

struct MSG_HANDLE;

enum DEBUG_PROFILE_TYPE : int32_t { PROFILE_START, PROFILE_STOP, PROFILE_PAUSE, PROFILE_RESUME };

constexpr uint32_t DEBUG_PROFILE_LOG = 1, DEBUG_PROFILE_TEXT = 2, DEBUG_PROFILE_BAR = 4, DEBUG_PROFILE_COUNT = 8;

struct DEBUG_PROFILE {
    uint32_t flags;
    int32_t textX, textY;
    int32_t x, y, width, height;  ///< The bar.
    int32_t target;               ///< Milliseconds that fill the bar.

    bool running;
    int64_t startStamp, time;
    uint32_t calls;
    int64_t lastTime;
    uint32_t lastCalls;
    const MSG_HANDLE* message;  ///< Set by the first report, which also lets it be drawn every frame.
    DEBUG_PROFILE* next;
};

uint32_t DEBUG_profileHandler(const MSG_HANDLE* message, int32_t type);

/// The time up to which pauses and stops count: the platform stores it around its queue flush, the renderer each frame.
void DEBUG_setProfileStamp(int64_t microseconds);

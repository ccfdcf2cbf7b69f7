/// The inner loop of the mixer: a stretch of samples that does not pass the end of its ring.
#pragma once
#include "room.h"

#include <cstdint>

struct RUN {
    const uint8_t* memory;
    uint64_t position, step;  ///< In frames, with 32 bits of fraction.
    GAIN gain, change;        ///< The change is that of one frame.
};
using RUN_MIXER = void (*)(RUN& run, float* samples, uint32_t frames);

/// What adds the next frames of this format to stereo samples, and moves the run on. It looks at one frame more.
RUN_MIXER RUN_getMixer(int channels, int bits);

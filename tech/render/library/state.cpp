/*
 * Defines the shared state and a range-checked lookup of its clocks.
 */
#include "render/library/library.h"

constinit VQ_STATE vq{};

const VQ_CLOCK& VQ_getClock(uint32_t timer)
{
    return vq.clocks[timer < VQ_TIMER_TYPES ? timer : VQ_TIMER_TYPE_RUNNING];
}

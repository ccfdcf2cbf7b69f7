#include "base/maths/random.h"

#include <atomic>
#include <immintrin.h>
#include <thread>

namespace {
/// George Marsaglia's KISS generator of 1999. The last two words are seeded but never drawn from.
struct RANDOM_STATE {
    uint32_t z, w, jsr, jcong, a, b;
};

constinit RANDOM_STATE s_state = {362436069, 521288629, 123456789, 380116160, 224466889, 7584631};
constinit std::atomic_flag s_locked;

/// Held for a few nanoseconds, so waiting threads spin; they give way when the holder was interrupted.
class STATE_LOCK
{
public:
    STATE_LOCK()
    {
        for (int spins = 0; s_locked.test_and_set(std::memory_order_acquire); ++spins) {
            if (spins < 64)
                _mm_pause();
            else
                std::this_thread::yield();
        }
    }
    ~STATE_LOCK() { s_locked.clear(std::memory_order_release); }
    STATE_LOCK(const STATE_LOCK&) = delete;
    STATE_LOCK& operator=(const STATE_LOCK&) = delete;
};

uint32_t shift(uint32_t x)
{
    x ^= x << 17;
    x ^= x >> 13;
    return x ^ (x << 5);
}
}  // namespace

uint32_t RAND_getInt()
{
    const STATE_LOCK lock;
    RANDOM_STATE& s = s_state;
    s.z = 36969 * (s.z & 0xFFFF) + (s.z >> 16);
    s.w = 18000 * (s.w & 0xFFFF) + (s.w >> 16);
    s.jsr = shift(s.jsr);
    s.jcong = 69069 * s.jcong + 1234567;
    return (((s.z << 16) + s.w) ^ s.jcong) + s.jsr;
}

void RAND_seed(uint32_t seed)
{
    uint32_t state[6];
    for (uint32_t& word : state)
        word = seed = shift(seed);
    RAND_setState(state);
}

void RAND_setState(const uint32_t state[6])
{
    const STATE_LOCK lock;
    s_state = {state[0], state[1], state[2], state[3], state[4], state[5]};
}

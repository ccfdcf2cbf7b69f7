/// The one random generator of the program; any thread may draw from it.
#pragma once
#include <cstdint>

uint32_t RAND_getInt();
inline float RAND_getFloat(float from, float to)
{
    return from + static_cast<float>(RAND_getInt()) * 0x1p-32f * (to - from);
}
void RAND_seed(uint32_t seed);
void RAND_setState(const uint32_t state[6]);

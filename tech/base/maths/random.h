/// The one random generator of the program; any thread may draw from it.
#pragma once
#include <cstdint>

uint32_t RAND_getInt();
void RAND_seed(uint32_t seed);
void RAND_setState(const uint32_t state[6]);

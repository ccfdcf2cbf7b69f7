/// Stands in for bullet holes and other marks: there are none.
#pragma once
#include <cstdint>

inline void DECAL_open(uint32_t) {}
inline void DECAL_close() {}

/// Stands in for particle systems: levels have none.
#pragma once

inline void PARTICLESYS_open(const char*) {}
inline void PARTICLESYS_close() {}

/// Stands in for the faces that heads can make.
#pragma once

inline void MORPH_MAP_open(const char*) {}
inline void MORPH_MAP_close() {}

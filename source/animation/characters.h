/// Stands in for the table of the game's characters.
#pragma once

inline void CHARS_open(int, const char*) {}
inline void CHARS_close() {}

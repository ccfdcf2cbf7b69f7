/// Stands in for the player of movies: none plays.
#pragma once

inline void FMVPLAYER_open() {}
inline bool FMVPLAYER_isFinished() { return true; }
inline void FMVPLAYER_play(const char*) {}
inline void FMVPLAYER_stop() {}

/// Cut scenes and movies: not built yet.
#pragma once

inline void CUTSCENE_MANAGER_open() {}
inline void CUTSCENE_MANAGER_update(float) {}
inline void CUTSCENE_MANAGER_close() {}
inline void FMVPLAYER_open() {}
inline bool FMVPLAYER_isFinished() { return true; }
inline void FMVPLAYER_play(const char*) {}
inline void FMVPLAYER_stop() {}

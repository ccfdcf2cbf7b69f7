/// Stands in until the real thing is there: none plays.
/// Plays movies over the whole picture. FMVPlayer::Close (startup.h) closes it.
#pragma once

inline void FMVPLAYER_open() {}
inline bool FMVPLAYER_play(const char*) { return false; }  ///< To its end, or until skipped. Without extension.
inline bool FMVPLAYER_isFinished() { return true; }
inline void FMVPLAYER_stop() {}

/// Stands in for the flash when the player is hit.
#pragma once

inline void FEEDBACK_open() {}
inline void FEEDBACK_update(float) {}
inline void FEEDBACK_close() {}

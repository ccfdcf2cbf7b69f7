/// Stands in for cut scenes: none plays.
#pragma once

inline void CUTSCENE_MANAGER_open() {}
inline void CUTSCENE_MANAGER_update(float) {}
inline void CUTSCENE_MANAGER_close() {}

/// Stands in for viewports: there is one, as large as the window.
#pragma once

inline void VIEWPORT_mainOpen() {}
inline void VIEWPORT_mainClose() {}

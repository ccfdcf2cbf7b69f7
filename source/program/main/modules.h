/// The modules that the main loop opens and closes, in their order.
#pragma once
#include <cstdint>

void MAIN_openRender();  ///< What the game draws, sounds and speaks with; the render library is open.
void MAIN_closeRender();
void MAIN_openModules();  ///< The game's own modules.
void MAIN_closeModules();
void MAIN_debugHook(int32_t point);  ///< 0: the modules have opened.

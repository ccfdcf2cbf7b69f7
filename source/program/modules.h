/// The modules that the main loop opens and closes, in their order.
#pragma once

void MAIN_openRender();  ///< What the game draws, sounds and speaks with; the render library is open.
void MAIN_closeRender();
void MAIN_openModules();  ///< The game's own modules.
void MAIN_closeModules();

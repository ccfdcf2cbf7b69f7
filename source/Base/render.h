/// The render library, as the game opens it.
#pragma once

bool MAIN_openRender();  ///< False when nothing can be drawn: the program must end.
void MAIN_closeRender();

/// What the main loop needs before and after.
#pragma once

bool MAIN_openGame();  ///< False: nothing can be drawn, and nothing is open.
void MAIN_closeGame();

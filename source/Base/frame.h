/// What the main loop repeats, and what it needs before and after.
#pragma once

bool MAIN_openGame();  ///< False: nothing can be drawn, and nothing is open.
void MAIN_updateFrame();
void MAIN_renderFrame();  ///< After each update.
void MAIN_quitIfAsked();  ///< By F12 or the close box. Also in the frames that levels show while they load.
void MAIN_closeGame();

/// What the main loop repeats.
#pragma once

void MAIN_updateFrame();
void MAIN_renderFrame();  ///< After each update.
void MAIN_quitIfAsked();  ///< By F12 or the close box. Also in the frames that levels show while they load.

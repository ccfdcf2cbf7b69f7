/// What the main loop repeats.
#pragma once

void MAIN_updateFrame();
void MAIN_renderFrame();  ///< After each update.

/// The game's sound banks, open as long as the program runs.
#pragma once

void AUDIO_open();
void AUDIO_close();

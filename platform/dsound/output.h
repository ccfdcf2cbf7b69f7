/// Where the mixed sound goes: to the sound card, or with CORVATH_SOUND to a WAV file in its place. Without a card, and
/// in a driven program, sound moves with the program's clock, so that it still ends when it should.
#pragma once
#include <cstdint>

/// Fills frames of two floats. Called from a thread of the sound card's, or from within OUTPUT_catchUp.
using OUTPUT_SOURCE = void (*)(float* samples, uint32_t frames);

void OUTPUT_open(OUTPUT_SOURCE source);
void OUTPUT_close();
void OUTPUT_catchUp();  ///< Takes what is due by now, unless the sound card does.

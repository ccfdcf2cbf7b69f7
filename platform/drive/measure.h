/// What the frames of a driven program cost in real time: a line for each minute of the program's own.
#pragma once
#include <cstdint>

void DRIVE_startMeasuring();
void DRIVE_measureFrame(uint32_t frame);  ///< Once for each; does nothing before the start.

#pragma once

/// The modules of a level, in the order of steps.cpp. Its ini file's object is there all the time.
void LEVEL_runOpenSteps();
void LEVEL_runCloseSteps();

/// The game's hooks in programs that are not the game. Tests of the start-up call WinMain with a main loop of their own.
#pragma once
#include <cstdint>

extern int32_t (*g_mainLoop)();

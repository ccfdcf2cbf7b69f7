// What the game would provide, for tests, tools and benchmarks of the libraries below it.
#include "tests/support/hooks.h"

#include "base/startup/startup.h"

void MAIN_open() {}

int32_t (*g_mainLoop)() = nullptr;

int32_t MAIN_exec()
{
    return g_mainLoop ? g_mainLoop() : 1;
}

int32_t FMVPlayer::Close()
{
    return 1;
}

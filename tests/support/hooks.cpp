// What the game would provide, for tests, tools and benchmarks of the libraries below it.
#include "base/startup/boot.h"
#include "base/startup/startup.h"

void BASE_config() { BOOTUP_setMemoryConfig(0, 64 << 20, 0); }
void MAIN_open() {}
int32_t MAIN_exec() { return 1; }
int32_t FMVPlayer::Close() { return 1; }

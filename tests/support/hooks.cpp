// What the game would provide, for tests, tools and benchmarks of the libraries below it.
#include "base/startup/boot.h"
#include "base/startup/startup.h"

namespace {

// These programs work in the folder they are started in, not in the one they lie in.
struct START_FOLDER {
    char name[4096];
    START_FOLDER() { GetCurrentDirectoryA(sizeof name, name); }
};
[[gnu::init_priority(101)]] const START_FOLDER s_startFolder;

}  // namespace

void BASE_config()
{
    SetCurrentDirectoryA(s_startFolder.name);
    BOOTUP_setMemoryConfig(0, 64 << 20, 0);
}

void MAIN_open() {}

int32_t MAIN_exec()
{
    return 1;
}

int32_t FMVPlayer::Close()
{
    return 1;
}

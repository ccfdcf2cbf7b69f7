// The configuration of tests, tools and benchmarks, in place of the game's.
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

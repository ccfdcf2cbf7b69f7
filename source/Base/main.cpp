#include "base/startup/boot.h"
#include "base/startup/startup.h"

void BASE_config()
{
    BOOTUP_setMemoryConfig(0, 64 << 20, 0x400000);
    BOOTUP_setDebugFile("DebugLog.wri");
}

void MAIN_open() {}

int32_t MAIN_exec()
{
    while (!PLATFORM_isCloseRequested())
        SYS_frameSync();
    return 1;
}

int32_t FMVPlayer::Close()
{
    return 1;
}

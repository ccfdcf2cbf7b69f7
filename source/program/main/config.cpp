#include "base/memory/memory.h"
#include "base/startup/boot.h"
#include "base/startup/startup.h"

void BASE_config()
{
    BOOTUP_setMemoryConfig(0, 64 << 20, MEM_SYS_NOAUTOVALIDATE);
    BOOTUP_setDebugFile("DebugLog.wri");
}

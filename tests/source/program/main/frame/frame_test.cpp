#include "main/frame.h"
#include "main/main.h"

#include "base/memory/pools.h"
#include "base/startup/videomode.h"
#include "tests/support/platform_test.h"

namespace {

using FrameTest = PlatformTest;

TEST_F(FrameTest, AnIdleFrameAllocatesNothing)
{
    const VIDMODE mode = {.width = 64, .height = 48, .bpp = 32, .flags = VIDMODE_WINDOWED};
    VIDMODE_setCurrent(&mode);
    ASSERT_TRUE(MAIN_openGame());
    MAIN_updateFrame();
    MAIN_renderFrame();

    constexpr uint32_t SIZE = 1 << 16;
    const MEM_PTR<char> memory(static_cast<char*>(MEM_doAlloc(SIZE, 0)));
    MEM_poolCreate(memory.get(), SIZE, 0, "frames");
    MEM_poolPushSet("frames");
    for (int i = 0; i < 20; ++i)
        MAIN_updateFrame();
    MEM_POOL_INFO info{};
    MEM_availPool("frames", &info);
    MEM_poolPop();
    MEM_poolDestroy("frames");
    EXPECT_EQ(info.peak, 0u);
    MAIN_closeGame();
}

}  // namespace

#include "base/startup/videomode.h"
#include "base/threads/threads.h"
#include "levels/level.h"
#include "program/game.h"
#include "program/main.h"
#include "tests/support/platform_test.h"
#include "tests/support/tour.h"

namespace {

using TourTest = PlatformTest;

TEST_F(TourTest, WhatThePlayerSeesOnHisWayIsLoaded)
{
    constexpr float FRAME = 1.0f / 60;
    const VIDMODE mode = {.width = 64, .height = 48, .bpp = 32, .flags = VIDMODE_WINDOWED};
    VIDMODE_setCurrent(&mode);
    ASSERT_TRUE(MAIN_openGame());
    ASSERT_TRUE(LEVEL::SetLevel("places/docks/m02", 1, LEVEL_NORMAL));
    while (!LEVEL::IsOpen())
        MAIN_getGame()->Update(FRAME);
    TOUR tour;
    for (int frame = 0; frame < 3000 && tour.GetStep() < 13; ++frame) {
        MAIN_getGame()->Update(FRAME);
        tour.Step(FRAME);
        THREAD_sleep(1);  // the thread that loads gets as much of the time as it needs
    }
    EXPECT_EQ(tour.GetStep(), 13);
    EXPECT_THAT(log(), testing::Not(testing::HasSubstr("TOUR")));
    LEVEL::Close();
    MAIN_closeGame();
}

}  // namespace

#include "base/threads/threads.h"
#include "program/game.h"
#include "tests/support/tour.h"
#include "tests/support/whole_game_test.h"

namespace {

using TourTest = WholeGameTest;

TEST_F(TourTest, WhatThePlayerSeesOnHisWayIsLoaded)
{
    constexpr float FRAME = 1.0f / 60;
    ASSERT_TRUE(LEVEL::SetLevel("places/docks/m02", 1, LEVEL_NORMAL));
    while (!LEVEL::IsOpen())
        MAIN_getGame()->Update(FRAME);
    TOUR tour;
    for (int frame = 0; frame < 3000 && tour.GetSection() < CELL_SECTION::GetCount(); ++frame) {
        MAIN_getGame()->Update(FRAME);
        tour.Step(FRAME);
        THREAD_sleep(1);  // the thread that loads gets as much of the time as it needs
    }
    EXPECT_EQ(tour.GetSection(), CELL_SECTION::GetCount());
    EXPECT_THAT(log(), testing::Not(testing::HasSubstr("TOUR")));
}

}  // namespace

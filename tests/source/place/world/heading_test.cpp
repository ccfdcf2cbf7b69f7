#include "world/heading.h"

#include <gtest/gtest.h>

#include "session/state.h"

TEST(Heading, OfVectors)
{
    const struct { float x, y, heading; } cases[] = {{0, 1, 0}, {1, 0, 90}, {0, -1, 180}, {-1, 0, 270}, {0, 0, -1}};
    for (const auto& [x, y, heading] : cases)
        EXPECT_NEAR(ANGLE_headingFromVector(x, y), heading, 0.001f) << x << ' ' << y;
}

TEST(Heading, ACharacterFacesAPointByTheVectorFromIt)
{
    const VEC3 character = {3, 4, 0}, point = {10, -2, 0};
    const VEC3 facing = ANGLE_getFacing(ANGLE_headingFromVector(character.x - point.x, character.y - point.y));
    EXPECT_NEAR(facing.x * 6, -facing.y * 7, 0.001f);
    EXPECT_GT(facing.x, 0);
}

TEST(Heading, TurnsStopAtTheirEnd)
{
    MAIN_setFrameTimeMs(100);
    const struct { ANGLE_WAY way; float from, to, rate, heading, step; } cases[] = {
        {ANGLE_WAY::SHORTER, 350, 10, 1000, 10, 20},
        {ANGLE_WAY::SHORTER, 10, 350, 50, 5, -5},
        {ANGLE_WAY::ANTICLOCKWISE, 350, 10, 1000, 330, -20},  // its size is that of the shorter way
        {ANGLE_WAY::CLOCKWISE, 10, 350, 50, 15, 5},
        {ANGLE_WAY::SHORTER, -90, 270, 50, 270, 0},
    };
    for (const auto& [way, from, to, rate, heading, expectedStep] : cases) {
        float step = 0;
        EXPECT_NEAR(ANGLE_turnTowards(way, from, to, rate, &step), heading, 0.001f) << from << " to " << to;
        EXPECT_NEAR(step, expectedStep, 0.001f) << from << " to " << to;
    }
    EXPECT_EQ(ANGLE_difference(ANGLE_NO_HEADING, 10), ANGLE_NO_HEADING);
}

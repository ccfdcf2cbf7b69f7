/*
 * Checks how raw stick values are scaled between an inner and an outer limit, and that pad or
 * stick numbers out of range are refused. The dead zone is shared state, so the first test sets it
 * back at its end.
 */
#include "base/input/pads.h"

#include "tests/support/platform_test.h"

using PadsTest = PlatformTest;

TEST_F(PadsTest, ASticksDeadZoneAndLimit)
{
    // Values between the limits are stretched to 0 to 1: (0.5 - 0.1) / (0.9 - 0.1) = 0.5. Limits
    // that are equal or swapped give 0.
    const struct {
        float inner, outer, value, expected;
    } cases[] = {
        {0.1f, 0.9f, 0.05f, 0},     {0.1f, 0.9f, 0.5f, 0.5f}, {0.1f, 0.9f, 0.95f, 1},
        {0.1f, 0.9f, -0.5f, -0.5f}, {0.5f, 0.5f, 0.7f, 0},    {0.9f, 0.1f, -1, 0},
    };
    for (const auto& [inner, outer, value, expected] : cases) {
        INPUT_padSetDeadZone(INPUT_PAD_ALL, INPUT_PAD_ALL, inner, outer);
        float x = value, y = -value;
        INPUT_padAnalogueScale(3, 1, &x, &y);
        EXPECT_NEAR(x, expected, 1e-5) << value;
        EXPECT_NEAR(y, -expected, 1e-5) << value;
    }
    INPUT_padSetDeadZone(INPUT_PAD_ALL, INPUT_PAD_ALL, 0.1f, 0.9f);
}

TEST_F(PadsTest, PadsThatCannotExistAreReported)
{
    // The 7 is a marker: a refused call must leave it in place.
    float x = 7, y = 7;
    expectAssert("INPUT_padGetStickXY(): pad index out of range");
    EXPECT_FALSE(INPUT_padGetStickXY(4, 0, &x, &y));
    expectAssert("INPUT_padGetStickXY(): stick index out of range");
    EXPECT_FALSE(INPUT_padGetStickXY(0, -1, &x, &y));
    expectAssert("NULL ypos pointer passed");
    EXPECT_FALSE(INPUT_padGetStickXY(0, 0, &x, nullptr));
    EXPECT_EQ(x, 7);
    expectAssert("INPUT_padIsRumble(): pad index out of range");
    INPUT_padRumble(9, 0, 1);
    EXPECT_EQ(INPUT_padGetButtons(4), 0u);
    EXPECT_EQ(INPUT_padGetAnalogueButton(0, 0), 0);
}

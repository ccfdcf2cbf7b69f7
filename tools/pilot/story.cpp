// The whole game, as somebody plays it who comes from the title.
#include "tools/pilot/pilot.h"
#include "tools/pilot/plans.h"

using namespace PILOT;

namespace {

/// So many rows down, and enter.
void choose(int row)
{
    for (int i = 0; i < row; ++i)
        Tap("down");
    Tap("return");
    Wait(0.3f);
}

void passTitle()
{
    Wait(1.6f);
    Tap("return");
    Wait(0.4f);
}

const PLAN begins("begins", [] {
    passTitle();
    Picture("menu");
    choose(0);
    constexpr struct { float seconds; const char* moment; } OPENING[] = {
        {5, "night"}, {5.3f, "put_out"}, {5, "arrival"}, {2.8f, "no_light"}};
    for (const auto& [seconds, moment] : OPENING) {
        Wait(seconds);
        Picture(moment);
    }
    PLANS::PlayDocks(4);
    WaitForControl();
    Tap("escape");
    Wait(0.3f);
    choose(1);  // saves it
    choose(0);
    Wait(0.5f);
});

const PLAN goesOn("goes_on", [] {
    passTitle();
    choose(1);  // what was saved
    choose(0);
    WaitForControl();
    if (GetSection() < 4)
        Fail("he comes back at the third lamp");
    PLANS::PlayDocks();
    PLANS::PlayBreakwater();
    Expect([] { return IsSomebody("dace"); }, 20, "he stands behind the title again");
    Wait(3);
    Picture("title_again");
});

}  // namespace

// The docks, from his home to the arch.
#include "tests/support/pilot/pilot.h"

using namespace PILOT;

namespace {

void lightTheFirstLamp()
{
    WaitForControl();
    TryToGo(-1.5f, 0.5f);
    LookAt({1.6f, -3.4f, 1.8f});
    Wait(0.5f);
    Picture("lamp1_dark");
    TryToGo(0.2f, -2.6f);
    for (int i = 0; i < 8; ++i) {
        Picture("lamp1_" + std::to_string(i));
        Wait(0.2f);
    }
    TryToGo(-1.5f, 0.5f);
    LookAt({1.6f, -3.4f, 1.8f});
    Picture("lamp1_lit");
    TryToGo(0, -3);
    TryToGo(0, -6);
    Picture("behind1");
    LookAt({0, -2, 1}, 3);
    Picture("behind2");
}

const PLAN lamp("lamp", lightTheFirstLamp);

}  // namespace

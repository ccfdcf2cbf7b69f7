// An hour of fights, drawn: MINUTES=60 BATTLE=1 SEEING=1 PLAN=battle build/game/pilot ... level places/test. He looks on.
#include "tests/support/battle.h"
#include "tools/pilot/pilot.h"

using namespace PILOT;

namespace {

const PLAN battle("battle", [] {
    WaitForControl();
    BATTLE::WriteScripts();
    for (int frame = 0; frame < 3600 * GetNumber("MINUTES", 1); ++frame) {
        BATTLE::UpdateFrame(frame);
        Wait(1 / 60.0f);
    }
});

}  // namespace

// The people of the wharf as one sees them from a roof, who are alone.
#include "cameras/camera.h"
#include "player/player.h"
#include "program/state.h"
#include "tests/support/pilot/pilot.h"

using namespace PILOT;

namespace {

/// The camera stays behind; he goes to a corner where nobody looks.
void leaveCamera(const VEC3& place, const VEC3& lookAt)
{
    PLAYER& player = *MAIN_getPlayer();
    player.SetPosition(place, 180);
    CAMERAS::GetPlayerCamera()->SetOrbitFromHeading(180);
    LookAt(lookAt, 1);
    Tap("f8");
    player.SetPosition({-14.6f, 25.4f, 1}, 180);
}

void watch()
{
    WaitForControl();
    Type("define CAMERA_SWITCH");
    leaveCamera({-1, 10.5f, 3.6f}, {2, 27, 0.5f});
    for (int i = 0; i < 240; ++i) {
        Wait(0.5f);
        Picture("north");
    }
}

const PLAN wharf("wharf_watch", watch);

}  // namespace

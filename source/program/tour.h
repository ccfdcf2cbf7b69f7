/// Stands in until the real thing is there.
/// "define CAMERA_TOUR" on the console: the camera flies from section to section, without end, through the doors
/// between their main cells. The log tells when it sees a cell that is not loaded. Goes with the flying camera.
#pragma once
#include "base/maths/maths.h"

class CAMERA;

void TOUR_update(CAMERA& camera, float seconds);

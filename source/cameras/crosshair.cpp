/// Stands in until the real thing is there.
#include "cameras/crosshair.h"

#include "cameras/camera.h"

bool TARGET_getAimPoint(VEC3* point, float, float)
{
    constexpr float FAR = 1000;
    const CAMERA* camera = CAMERAS::GetPlayerCamera();
    if (camera)
        *point = camera->GetPosition() + MTX_getRow(camera->GetMatrix(), 2) * FAR;
    return camera;
}

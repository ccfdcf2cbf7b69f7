/// Stands in until the real thing is there.
#include "interface/screens.h"

#include "render/cameras/cameras.h"
#include "scenery/gamecontext.h"
#include "text/language.h"

namespace {

constinit VQ_Camera* s_camera = nullptr;

}  // namespace

/// Places are those on the screen, from the top left corner.
void UI_SYSTEM_open(const char*)
{
    constexpr float FIELD_OF_VIEW = 0.7853982f, NEAR = 0, FAR = 5000, HALF_WIDTH = 320, HALF_HEIGHT = 240;
    s_camera = VQ_CAMERA_init(vqResources.cameras.New<VQ_Camera>(), FIELD_OF_VIEW, 0, NEAR, FAR, true);
    s_camera->flags &= ~(VQ_CAMERA_CLEAR_COLOUR | VQ_CAMERA_CLEAR_DEPTH);  // the world is seen behind the texts
    s_camera->mode |= VQ_CAMERA_ORTHO;
    s_camera->matrix = {{{-1, 0, 0, 0}, {0, -1, 0, 0}, {0, 0, 1, 0}, {HALF_WIDTH, HALF_HEIGHT, -1, 1}}};
    VQ_CAMERA_setOrthoSize(s_camera, HALF_WIDTH, HALF_HEIGHT);
    GAMECONTEXT_addCamera(GAMECONTEXT_INTERFACE, s_camera);
    LANGUAGE_loadDatabase("$(TEXT)/SHOWCASE_English.tdb", true);
}

void UI_SYSTEM_close()
{
    GAMECONTEXT_removeCamera(GAMECONTEXT_INTERFACE, s_camera);
    VQ_CAMERA_destroy(s_camera);
    vqResources.cameras.freeResource(s_camera);
}

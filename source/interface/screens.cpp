/// Stands in until the real thing is there: the log says what would be shown, and there is a camera to see texts by.
#include "interface/screens.h"

#include "base/debug/debug.h"
#include "render/cameras/cameras.h"
#include "scenery/gamecontext.h"
#include "text/language.h"

namespace {

constinit VQ_Camera* s_camera = nullptr;

}  // namespace

void UI::SetScreen(UI_LAYFILE*)
{
    m_screen = UI_SCREEN_NONE;
}

void UI::GotoScreen(UI_SCREEN screen)
{
    m_screen = screen;
    DEBUG_printf("UI: screen %d\n", screen);
}

/// Places are those on the screen, from the top left corner.
void UIManager::Create(const char*)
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

void UIManager::Destroy()
{
    GAMECONTEXT_removeCamera(GAMECONTEXT_INTERFACE, s_camera);
    VQ_CAMERA_destroy(s_camera);
    vqResources.cameras.freeResource(s_camera);
}

UI* UIManager::LoadUI(const char*, const char*)
{
    static constinit UI s_ui;
    return &s_ui;
}

void UIManager::Update(float) {}
void UIManager::LevelClose() {}

HASHNAME UIManager::LoadPIP(const char* layoutFile)
{
    return HASHNAME(layoutFile);
}

bool UIManager::PlayPIP(HASHNAME, UI_PIP_FINISHED finished, uintptr_t argument)
{
    DEBUG_printf("UI: a picture in picture\n");
    if (finished)
        finished(argument);
    return true;
}

void UIManager::PausePIP(bool) {}
void UIManager::StopPIP() {}

bool UIManager::IsPIPActive()
{
    return false;
}

// All cameras: those of the whole run and those of a level.
#include <utility>

#include "base/debug/debug.h"
#include "cameras/camera.h"
#include "cameras/viewport.h"
#include "developer/dbg.h"
#include "developer/gameconsole.h"
#include "render/cameras/cameras.h"
#include "scenery/fog.h"

namespace {

struct CAMERA_STATE {
    ENTITY_MANAGER* manager;
    CAMERA* player;
    bool isMakingPersistent;  ///< Those that are made now stay for the whole run.
    bool isMissingTold;
    bool hasJumped, isViewNew, isPictureOld, wasPictureKept;
};
constinit CAMERA_STATE s_cameras{};

template<class FUNCTION>
void forEach(FUNCTION&& function)
{
    if (!s_cameras.manager)
        return;
    for (LINKEDLIST<ENTITY>::PASS pass(s_cameras.manager->GetEntities()); auto* camera = static_cast<CAMERA*>(pass.Next());)
        function(*camera);
}

}  // namespace

ENTITY_MANAGER& CAMERAS::GetManager()
{
    return *s_cameras.manager;
}

bool CAMERAS::IsMakingPersistent()
{
    return s_cameras.isMakingPersistent;
}

CAMERA* CAMERAS::GetPlayerCamera()
{
    if (!s_cameras.player && !std::exchange(s_cameras.isMissingTold, true))
        DEBUG_expect(false, "m_playerCamera", "There is no camera \"player1\"\n");
    return s_cameras.player;
}

VQ_Camera* CAMERAS::GetPlayerRenderCamera()
{
    return s_cameras.player ? s_cameras.player->GetRenderCamera() : nullptr;
}

void CAMERAS::Update(float seconds)
{
    s_cameras.manager->Update(seconds, ENTITY_getStamp());
    if (GAMECONSOLE_isDefinedHash("SHOW_CAMERA_VERSION"_name))
        DBG_printAt(384, 448, "camera build: %s, %s", __DATE__, __TIME__);
}

bool CAMERAS::HaveTurned()
{
    constexpr float TWO_DEGREES = 0.9994f;  // their cosine
    bool haveTurned = false;
    forEach([&](const CAMERA& camera) {
        const VQ_Camera* const view = camera.IsDrawn() ? camera.GetRenderCamera() : nullptr;
        if (!view)
            return;
        const VEC4 before = view->frustum.GetPlane(VQ_PLANE_FAR);
        haveTurned |= dot({before.x, before.y, before.z}, MTX_getRow(view->matrix, 2)) < TWO_DEGREES;
    });
    return haveTurned;
}

void CAMERAS::NoteJump()
{
    s_cameras.hasJumped = s_cameras.isPictureOld = true;
}

void CAMERAS::NoteMove(const VEC3& from, const VEC3& to)
{
    constexpr float STEP = 1.5f;
    if (VEC3_distanceSq(&from, &to) > STEP * STEP)
        NoteJump();
}

bool CAMERAS::HasJumped()
{
    return s_cameras.hasJumped;
}

void CAMERAS::FollowJump()
{
    s_cameras.isPictureOld = false;
    if (!std::exchange(s_cameras.hasJumped, false))
        return;
    s_cameras.isViewNew = true;
    forEach([](CAMERA& camera) {
        camera.BeginAnew();
        camera.Update(0);
    });
    FOG::FollowJump();
}

bool CAMERAS::IsViewNew()
{
    return s_cameras.isViewNew;
}

bool CAMERAS::IsPictureKept()
{
    s_cameras.isViewNew = false;
    return s_cameras.wasPictureKept = std::exchange(s_cameras.isPictureOld, false) && !s_cameras.wasPictureKept;
}

void CAMERAS::ApplyGlobals()
{
    if (!g_cameraGlobals.IsUsable())
        DEBUG_printf("CAMERA:WARNING: fov must lie between 0 and 180, and nearClip between 0 and farClip\n");
    forEach([](CAMERA& camera) { camera.ResetFov(); });
}

void CAMERAS::ForgetViewport(const VIEWPORT* viewport)
{
    NoteJump();  // what frames it may be drawn already
    forEach([&](CAMERA& camera) {
        if (camera.GetViewport() != viewport)
            return;
        camera.SetViewport(nullptr);
        camera.SetActive(false);
    });
}

void CAMERA::SetFogAll(const CAMERA_FOG* fog)
{
    forEach([&](const CAMERA& camera) {
        VQ_Camera* const view = camera.IsActive() ? camera.GetRenderCamera() : nullptr;
        if (!view)
            return;
        if (!fog)
            return VQ_CAMERA_fogOff(view);
        VQ_CAMERA_setFogColour(view, fog->red, fog->green, fog->blue, fog->alpha);
        VQ_CAMERA_setFogStart(view, fog->near);
        VQ_CAMERA_setFogEnd(view, fog->far);
        VQ_CAMERA_fogOn(view);
    });
}

void CAMERA_mainOpen(const char* file)
{
    delete s_cameras.manager;
    s_cameras = {.manager = new ENTITY_MANAGER("CAMERA", sizeof(CAMERA), 30, 20), .isMakingPersistent = true};
    CAMERA_READER reader;
    INIFILE(file).Process(reader);
    s_cameras.player = static_cast<CAMERA*>(s_cameras.manager->FindEntity("player1"));
    CAMERAS::ApplyGlobals();
    GAMECONSOLE_addCommand("camera", CAMERA_runCommand);
    CAMERA_levelOpen();
}

void CAMERA_mainClose()
{
    delete s_cameras.manager;
    s_cameras = {};
}

void CAMERA_levelOpen()
{
    s_cameras.isMakingPersistent = false;
    forEach([](CAMERA& camera) { camera.Initialise(camera.m_settings); });
    if (CAMERA* player = CAMERAS::GetPlayerCamera())
        VIEWPORT_find("player1")->SetCamera(player);
}

void CAMERA_levelClose()
{
    forEach([](CAMERA& camera) {
        if (camera.m_isPersistent)
            camera.m_cell = camera.m_targetCell = nullptr;
        else
            camera.Destroy();
    });
}

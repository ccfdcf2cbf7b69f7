#include "cameras/viewport.h"

#include "base/maths/bits.h"
#include "cameras/camera.h"

namespace {

struct VIEWPORT_STATE {
    VIEWPORT* first;  ///< The newest.
    VIEWPORT* player;
    int32_t layout;
};
constinit VIEWPORT_STATE s_viewports{};

}  // namespace

VIEWPORT::VIEWPORT(HASHNAME name, const VIEWPORT_AREA& area, uint32_t renderType)
    : m_name(name),
      m_next(s_viewports.first),
      m_renderViewport(vqResources.viewports.New<VQ_Viewport>()),
      m_renderCamera(vqResources.cameras.New<VQ_Camera>()),
      m_area(area)
{
    constexpr float FIELD_OF_VIEW = 1.134464f, NEAR_CLIP = 0.5f, FAR_CLIP = 380;
    VQ_VIEWPORT_init(m_renderViewport, renderType, area.x, area.y, area.width, area.height);
    VQ_CAMERA_init(m_renderCamera.get(), FIELD_OF_VIEW, 0, NEAR_CLIP, FAR_CLIP, true);
    VQ_CAMERA_setViewport(m_renderCamera.get(), m_renderViewport);
    MTX_identity(&m_renderCamera->matrix);
    m_renderCamera->flags &= ~(VQ_CAMERA_CLEAR_COLOUR | VQ_CAMERA_CLEAR_DEPTH);
    s_viewports.first = this;
}

VIEWPORT::~VIEWPORT()
{
    CAMERAS::ForgetViewport(this);
    m_renderCamera.reset();
    vqResources.viewports.freeResource(m_renderViewport);
    VIEWPORT** link = &s_viewports.first;
    while (*link != this)
        link = &(*link)->m_next;
    *link = m_next;
    for (VIEWPORT* viewport = s_viewports.first; viewport; viewport = viewport->m_next)
        if (viewport->replacement == this)
            viewport->replacement = nullptr;
}

CAMERA* VIEWPORT::SetCamera(CAMERA* camera)
{
    CAMERA* const previous = m_camera;
    if (previous && previous->GetViewport() == this)  // else another one has taken it over
        previous->SetActive(false);
    m_camera = camera;
    if (camera) {
        camera->SetViewport(this);
        camera->SetActive(true);
        CAMERAS::NoteJump();
    }
    return previous;
}

void VIEWPORT::SetRect(const VIEWPORT_AREA& area)
{
    m_area = area;
    ShowAt(area);
}

void VIEWPORT::ShowAt(const VIEWPORT_AREA& area)
{
    m_renderViewport->x = area.x;
    m_renderViewport->y = area.y;
    m_renderViewport->width = area.width;
    m_renderViewport->height = area.height;
    m_renderCamera->flags |= VQ_CAMERA_DIRTY;
}

void VIEWPORT::SetRenderFlags(uint32_t renderType)
{
    m_renderViewport->type = renderType;
    m_renderCamera->flags |= VQ_CAMERA_DIRTY;
}

void VIEWPORT::Enable()
{
    if (!m_isEnabled)
        GAMECONTEXT_addCamera(GAMECONTEXT_WORLD, m_renderCamera.get());
    m_isEnabled = true;
}

void VIEWPORT::Disable()
{
    if (m_isEnabled)
        GAMECONTEXT_removeCamera(GAMECONTEXT_WORLD, m_renderCamera.get());
    m_isEnabled = false;
}

void VIEWPORT::SetRenderCameraFlag(uint32_t flag, bool on)
{
    VQ_Camera* const camera = GetRenderCamera();
    setBits(camera->flags, flag, on);
}

void VIEWPORT_mainOpen()
{
    constexpr VIEWPORT_AREA QUARTER = {0, 0, 0.5f, 0.5f};
    s_viewports = {};
    s_viewports.player = new VIEWPORT("player1", QUARTER, VQ_VIEWPORT_TYPE_FULL);
    VIEWPORT_setLayout(1);
}

void VIEWPORT_mainClose()
{
    while (s_viewports.first)
        delete s_viewports.first;
    s_viewports = {};
}

VIEWPORT* VIEWPORT_find(HASHNAME name)
{
    VIEWPORT* viewport = s_viewports.first;
    while (viewport && viewport->m_name != name)
        viewport = viewport->m_next;
    return viewport;
}

void VIEWPORT_forgetCamera(const CAMERA* camera)
{
    for (VIEWPORT* viewport = s_viewports.first; viewport; viewport = viewport->m_next)
        if (viewport->m_camera == camera)
            viewport->m_camera = nullptr;
}

void VIEWPORT_setLayout(int32_t layout)
{
    if (layout == s_viewports.layout)
        return;
    s_viewports.layout = layout;
    VIEWPORT_resetPlayer();
    s_viewports.player->Enable();
}

void VIEWPORT_resetPlayer()
{
    if (s_viewports.player)
        s_viewports.player->SetRect({});
}

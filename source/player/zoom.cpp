// Looking along the gun, or through its scope.
#include <algorithm>

#include "cameras/camera.h"
#include "controls/control.h"
#include "furniture/furniture.h"
#include "player/player.h"
#include "scenery/gamecontext.h"
#include "weapons/arsenal.h"

void PLAYER::UpdateZoom()
{
    constexpr float IN_SECONDS = 0.3f, OUT_SECONDS = 0.1f;
    const GunWeapon* const gun = GetGun();
    if (!gun || gun->isEmpty || m_mode == PLAYER_MODE::MOUNTED || m_action.IsReloading())
        return ResetView();
    if (CONTROL_readAction(CONTROL_getCurrent(), CONTROL_ACTION::ZOOM, CONTROL_PRESSED) != 0)
        m_zoom.isOn = !m_zoom.isOn;
    if (!m_zoom.isOn && m_zoom.share <= 0)
        return;
    const float step = m_zoom.isOn ? m_frameTime / IN_SECONDS : -m_frameTime / OUT_SECONDS;
    m_zoom.share = std::clamp(m_zoom.share + step, 0.0f, 1.0f);
    ShowScope(m_zoom.share == 1 && HoldsSniperRifle());

    const GunSpec::ZOOM& view = m_mode == PLAYER_MODE::COVER ? gun->coverZoom : gun->zoom;
    m_view.zoomOffset = view.offset * m_zoom.share;
    if (CAMERA* camera = CAMERAS::GetPlayerCamera())
        camera->SetFov(std::lerp(g_cameraGlobals.fov, view.fieldOfView, m_zoom.share) * (MATH_PI / 180));
}

void PLAYER::ResetView()
{
    if (!m_zoom.isOn && m_zoom.share == 0)
        return;
    ShowScope(false);
    m_zoom = {};
    m_view.zoomOffset = {};
    if (CAMERA* camera = CAMERAS::GetPlayerCamera())
        camera->ResetFov();
}

/// Through the scope he sees neither himself nor the rifle.
void PLAYER::ShowScope(bool on)
{
    if (m_zoom.isScopeShown == on)
        return;
    m_zoom.isScopeShown = on;
    ShowFigure(!on);
}

void PLAYER::ShowFigure(bool on)
{
    VQ_MODEL* const figure = m_anim.model.GetRenderModel();
    if (!figure)
        return;
    if (on)
        GAMECONTEXT_addModel(GAMECONTEXT_WORLD, figure);
    else
        GAMECONTEXT_removeModel(GAMECONTEXT_WORLD, figure);
    for (const Arsenal::HAND hand : {Arsenal::LEFT, Arsenal::RIGHT})
        if (FURNITURE* model = m_arsenal->GetHandModel(hand))
            model->SetVisible(on);
}

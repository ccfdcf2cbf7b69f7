#include "player/zoom.h"

#include <algorithm>
#include <cmath>

#include "base/maths/angles.h"
#include "cameras/camera.h"
#include "player/player.h"

void PLAYER_ZOOM::Update(const GunSpec::ZOOM& view, bool hasScope, float seconds)
{
    constexpr float IN_SECONDS = 0.3f, OUT_SECONDS = 0.1f;
    m_view = view;
    m_share = std::clamp(m_share + (m_isOn ? seconds / IN_SECONDS : -seconds / OUT_SECONDS), 0.0f, 1.0f);
    m_isScopeShown = hasScope && m_share == 1;
}

float PLAYER_ZOOM::GetFov() const
{
    return std::lerp(g_cameraGlobals.fov, m_view.fieldOfView, m_share) * TO_RADIANS;
}

/// It waits while he loads, and ends when he takes something else in his hand.
void PLAYER::UpdateZoom()
{
    const GunWeapon* const gun = GetGun();
    if (!gun || gun->isEmpty || m_mode == PLAYER_MODE::MOUNTED)
        return ResetView();
    if (m_hands.IsLoading())
        return;
    if (TakePress(CONTROL_ACTION::ZOOM))
        m_zoom.Toggle();
    if (!m_zoom.IsSeen())
        return;
    m_zoom.Update(m_mode == PLAYER_MODE::COVER ? gun->coverZoom : gun->zoom, HoldsSniperRifle(), m_frameTime);
    if (CAMERA* camera = CAMERAS::GetPlayerCamera())
        camera->SetFov(m_zoom.GetFov());
}

void PLAYER::ResetView()
{
    if (!m_zoom.IsSeen())
        return;
    m_zoom.End();
    if (CAMERA* camera = CAMERAS::GetPlayerCamera())
        camera->ResetFov();
}

#include "player/zoom.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "base/maths/angles.h"
#include "cameras/camera.h"
#include "player/player.h"

void PLAYER_ZOOM::Update(const GunSpec::ZOOM& view, bool hasScope, float seconds)
{
    constexpr float IN_SECONDS = 0.3f, OUT_SECONDS = 0.1f;
    m_view = view;
    m_share = std::clamp(m_share + (m_isOn ? seconds / IN_SECONDS : -seconds / OUT_SECONDS), 0.0f, 1.0f);
    ShowScope(hasScope && m_share == 1);
}

void PLAYER_ZOOM::End()
{
    ShowScope(false);
    *this = {};
}

/// The HUD draws the black round it, or takes it away, in the next frame: until then the last picture stays.
void PLAYER_ZOOM::ShowScope(bool on)
{
    if (std::exchange(m_isScopeShown, on) != on)
        CAMERAS::NoteJump();
}

/// A gun whose section says nothing of it leaves the view as wide as it is.
float PLAYER_ZOOM::GetFov() const
{
    const float wide = g_cameraGlobals.fov;
    return std::lerp(wide, m_view.fieldOfView > 0 ? m_view.fieldOfView : wide, m_share) * TO_RADIANS;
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

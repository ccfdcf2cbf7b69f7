// Looking along the gun, or through its scope.
#include <algorithm>
#include <cmath>

#include "base/maths/angles.h"
#include "cameras/camera.h"
#include "controls/control.h"
#include "player/player.h"
#include "render/models/models.h"
#include "weapons/arsenal.h"


/// A step aside is not yet running away.
bool PLAYER::HasRunAway() const
{
    constexpr float SECONDS = 0.5f;
    return m_movement.state == STATE_MOVE_RUN && GetMoveStateTime() > SECONDS;
}

/// Who has let go of the button and pushes the stick fully means to run. Half-way he walks on aiming; keys have no half.
bool PLAYER::WantsToRunOff() const
{
    constexpr float FULLY = 0.98f, SECONDS = 0.2f;
    const auto& [x, y, deflection, heading] = m_movement.stick;
    return m_mode == PLAYER_MODE::STANDARD && !CONTROL_isKeyboardPlay() && !m_buttons.IsDown(CONTROL_ACTION::ZOOM) &&
           x * x + y * y > FULLY && m_movement.state != STATE_MOVE_STOP && GetMoveStateTime() > SECONDS;
}

/// A short press switches what he sees. After loading he goes on, unless he has gone elsewhere meanwhile, or is safe behind a
/// wall.
void PLAYER::ReadZoom(bool isLoading)
{
    if (TakePress(CONTROL_ACTION::ZOOM)) {
        m_zoom.isWanted = !m_zoom.isNear;
        m_zoom.isAskedFor = m_zoom.isWanted && isLoading;
    } else if (WantsToRunOff() || (isLoading && !m_zoom.isAskedFor && (m_mode == PLAYER_MODE::COVER || HasRunAway()))) {
        m_zoom.isWanted = false;
    }
    m_zoom.isAskedFor &= isLoading;
}

void PLAYER::UpdateZoom()
{
    constexpr float IN_SECONDS = 0.3f, OUT_SECONDS = 0.1f;
    if (m_action.kind == ACTION_THROW)
        return;  // his gun comes back
    const GunWeapon* const gun = GetGun();
    if (!gun || gun->isEmpty || m_mode == PLAYER_MODE::MOUNTED)
        return ResetView();
    const bool isLoading = m_action.IsUnloaded();
    ReadZoom(isLoading);
    const bool isFree = m_melee.state == PLAYER_MELEE::NONE && !IsMovementLocked();
    m_zoom.isOn = m_zoom.isWanted && isFree && !isLoading;
    m_zoom.isNear = m_zoom.isOn || (m_zoom.isWanted && isFree && !HoldsSniperRifle());
    if (!m_zoom.isNear && m_zoom.share <= 0)
        return;
    const float step = m_zoom.isNear ? m_frameTime / IN_SECONDS : -m_frameTime / OUT_SECONDS;
    m_zoom.share = std::clamp(m_zoom.share + step, 0.0f, 1.0f);
    m_zoom.isScopeShown = m_zoom.share == 1 && HoldsSniperRifle();

    const GunSpec::ZOOM& view = m_mode == PLAYER_MODE::COVER ? gun->coverZoom : gun->zoom;
    m_view.zoomOffset = view.offset * m_zoom.share;
    if (CAMERA* camera = CAMERAS::GetPlayerCamera())
        camera->SetFov(std::lerp(g_cameraGlobals.fov, view.fieldOfView, m_zoom.share) * TO_RADIANS);
}

void PLAYER::ResetView()
{
    if (!m_zoom.isWanted && m_zoom.share == 0)
        return;
    m_zoom = {};
    m_view.zoomOffset = {};
    if (CAMERA* camera = CAMERAS::GetPlayerCamera())
        camera->ResetFov();
}

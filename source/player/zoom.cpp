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

/// A short press switches it. After loading he goes on, unless he has gone elsewhere meanwhile, or is safe behind a wall.
void PLAYER::ReadZoom(bool isLoading)
{
    if (TakePress(CONTROL_ACTION::ZOOM)) {
        m_zoom.isAskedFor = isLoading;  // the view is wide meanwhile: he means to aim
        m_zoom.isWanted = isLoading || !m_zoom.isWanted;
    } else if (isLoading && !m_zoom.isAskedFor && (m_mode == PLAYER_MODE::COVER || HasRunAway())) {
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
    m_zoom.isOn = m_zoom.isWanted && !isLoading && m_melee.state == PLAYER_MELEE::NONE && !IsMovementLocked();
    if (!m_zoom.isOn && m_zoom.share <= 0)
        return;
    const float step = m_zoom.isOn ? m_frameTime / IN_SECONDS : -m_frameTime / OUT_SECONDS;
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

void PLAYER::SetTransparency(float share)
{
    m_view.transparency = share;
    if (VQ_MODEL* const figure = m_anim.model.GetRenderModel())
        figure->transparency = share;
}

/// Through a scope, behind a mounted gun, or with the eye in his head he is not in the picture, nor is what he holds. Close
/// before the eye one sees through him, and while his head passes before the crosshair.
void PLAYER::ShowFigure(const CAMERA& camera)
{
    constexpr float FAR = 1.15f, FAR_AIMING = 0.95f, NEAR = 0.6f, NEAREST = 0.2f, CLOSE = 1.1f, WIDTH = 0.16f, PACE = 5;
    constexpr float MOST = 0.7f, MOST_AIMING = 0.88f;  // then the others matter more
    const VEC3 way = m_anim.GetBoneWorldPosition(ANIM_BONE_SKEL_HEAD) - camera.GetPosition();
    const float distance = VEC3_length(&way), ahead = dot(way, MTX_getRow(camera.GetMatrix(), 2));
    const float aside = std::sqrt(std::max(distance * distance - ahead * ahead, 0.0f));
    const bool isInTheWay = distance < CLOSE && ahead > 0 && aside < WIDTH;
    const float far = std::lerp(FAR, FAR_AIMING, m_zoom.share), most = std::lerp(MOST, MOST_AIMING, m_zoom.share);
    const float wanted = (isInTheWay ? 1 : std::clamp((far - distance) / (far - NEAR), 0.0f, 1.0f)) * most,
                step = PACE * m_realTime;
    SetTransparency(m_view.transparency + std::clamp(wanted - m_view.transparency, -step, step));
    const bool isSeen = !m_zoom.isScopeShown && m_mode != PLAYER_MODE::MOUNTED && distance > NEAREST;
    if (isSeen == ((m_anim.model.flags & MODEL_HIDDEN) != 0))
        m_anim.model.SetVisible(isSeen);
}

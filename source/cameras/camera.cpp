/// Stands in until the real thing is there.
#include "cameras/camera.h"

#include <algorithm>
#include <cmath>

#include "base/input/keyboard.h"
#include "base/input/mouse.h"
#include "cameras/viewport.h"
#include "developer/gameconsole.h"
#include "program/tour.h"
#include "render/cameras/cameras.h"
#include "world/cell.h"

namespace {

// Owned here, from CAMERA_mainOpen to CAMERA_mainClose. Outside of that span it is null, and so is
// the answer of GetPlayerCamera.
constinit ENTITY_MANAGER* s_cameras = nullptr;

/// 1 for the first key, -1 for the second.
float readKeys(uint32_t plus, uint32_t minus)
{
    return static_cast<float>(KEYBOARD_isKeyDown(plus)) - static_cast<float>(KEYBOARD_isKeyDown(minus));
}

}  // namespace

CAMERA::CAMERA(ENTITY_MANAGER& manager) : ENTITY(manager, "player1")
{
    // Gives m_matrix its first value. There is no viewport yet, so no render camera is touched.
    Aim();
}

CAMERA::~CAMERA()
{
    // Otherwise the viewport would keep a pointer to a camera that is gone.
    if (m_viewport)
        m_viewport->SetCamera(nullptr);
}

void CAMERA::SetViewport(VIEWPORT* viewport)
{
    constexpr float FIELD_OF_VIEW = 1.15f, NEAR = 0.1f, FAR = 400;
    // Has to come first, as GetRenderCamera goes through it. Null unbinds the camera, and the lens
    // below is then left alone.
    m_viewport = viewport;
    VQ_Camera* const camera = GetRenderCamera();
    if (!camera)
        return;
    VQ_CAMERA_setFovX(camera, FIELD_OF_VIEW);
    VQ_CAMERA_setNearClip(camera, NEAR);
    VQ_CAMERA_setFarClip(camera, FAR);
}

VQ_Camera* CAMERA::GetRenderCamera() const
{
    return m_viewport ? m_viewport->GetRenderCamera() : nullptr;
}

void CAMERA::Place(const VEC3& position, float heading)
{
    m_position = position;
    m_heading = heading;
    m_pitch = 0;
    Aim();
}

void CAMERA::Update(float seconds)
{
    constexpr float SPEED = 4, FAST = 4, TURN = 90, MOUSE = 0.2f, STEEPEST = 85;
    int32_t x = 0, y = 0;
    PLATFORM_mouseGetMovement(&x, &y);
    // Keys give a speed and are scaled by the time; the mouse gives a way already covered and is
    // not. A movement of 100 turns by 20 degrees, however long the frame.
    m_heading += readKeys(KEY_RIGHT, KEY_LEFT) * TURN * seconds + static_cast<float>(x) * MOUSE;
    m_pitch += readKeys(KEY_UP, KEY_DOWN) * TURN * seconds - static_cast<float>(y) * MOUSE;
    // Straight up or down the cosine of the pitch is 0, and the heading would no longer show in
    // the direction.
    m_pitch = std::clamp(m_pitch, -STEEPEST, STEEPEST);
    const float way = SPEED * (KEYBOARD_isKeyDown(KEY_LEFT_SHIFT) ? FAST : 1) * seconds;
    // These axes are from the last Aim, so the move follows the view of the frame before; the new
    // angles take effect with the Aim below.
    const VEC3 left = MTX_getRow(m_matrix, 0), forward = MTX_getRow(m_matrix, 2);
    m_position += forward * (readKeys('w', 's') * way) + left * (readKeys('a', 'd') * way);
    Aim();
}

void CAMERA::Aim()
{
    constexpr float TO_RADIANS = MATH_PI / 180;
    const float heading = m_heading * TO_RADIANS, pitch = m_pitch * TO_RADIANS;
    // A unit vector with z up: heading 90 and pitch 0 give (1, 0, 0), which is east.
    const VEC3 forward = {std::sin(heading) * std::cos(pitch), std::cos(heading) * std::cos(pitch), std::sin(pitch)};
    MTX_lookAlong(&m_matrix, m_position, forward);
    if (VQ_Camera* camera = GetRenderCamera())
        camera->matrix = m_matrix;
}

bool CAMERA::IsDrawn() const
{
    return m_isActive && m_viewport && m_viewport->IsEnabled();
}

void CAMERA::UpdateCells()
{
    // Outside of all cells it still sees what it saw from the last one.
    CELL* found = m_cell && m_cell->ContainsPoint(m_position) ? m_cell : CELL::FindByPosition(m_position);
    m_cell = found ? found : m_cell;
    VQ_CAMERA_update(GetRenderCamera());
}

void CAMERA::SetFogAll(const CAMERA_FOG* fog)
{
    VQ_Camera* const camera = CAMERAS::GetPlayerRenderCamera();
    if (!camera)
        return;
    if (!fog)
        return VQ_CAMERA_fogOff(camera);
    VQ_CAMERA_setFogColour(camera, fog->red, fog->green, fog->blue, fog->alpha);
    VQ_CAMERA_setFogStart(camera, fog->near);
    VQ_CAMERA_setFogEnd(camera, fog->far);
    VQ_CAMERA_fogOn(camera);
}

CAMERA* CAMERAS::GetPlayerCamera()
{
    return s_cameras ? static_cast<CAMERA*>(s_cameras->FindEntity("player1")) : nullptr;
}

VQ_Camera* CAMERAS::GetPlayerRenderCamera()
{
    const CAMERA* camera = GetPlayerCamera();
    return camera ? camera->GetRenderCamera() : nullptr;
}

void CAMERAS::Update(float seconds)
{
    // Runs ahead of the cameras' own Update, so keys and mouse act on whatever the tour has left.
    if (GAMECONSOLE_isDefinedHash("CAMERA_TOUR"_name))
        TOUR_update(*GetPlayerCamera(), seconds);
    s_cameras->Update(seconds, ENTITY_getStamp());
}

void CAMERA_mainOpen(const char*)
{
    s_cameras = new ENTITY_MANAGER("CAMERA", sizeof(CAMERA), 30, 20);
    VIEWPORT_find("player1")->SetCamera(s_cameras->CreateEntity<CAMERA>());
}

void CAMERA_mainClose()
{
    delete s_cameras;
    s_cameras = nullptr;
}

void CAMERA_levelOpen() {}
void CAMERA_levelClose()
{
    // The cameras outlive the level, its cells don't: a pointer kept here would be asked by the
    // next UpdateCells whether it contains the camera.
    LINKEDLIST<ENTITY>& cameras = ENTITY_MANAGER::FindManager("CAMERA"_name)->GetEntities();
    for (LINKEDLIST<ENTITY>::PASS pass(cameras); auto* camera = static_cast<CAMERA*>(pass.Next());)
        camera->ForgetCell();
}
void CAMERA_adjustCallback(bool, INIFILE_LINE_DATA*) {}

/// Stands in until the real thing is there.
#include "cameras/camera.h"

#include <algorithm>
#include <cmath>

#include "base/input/keyboard.h"
#include "base/input/mouse.h"
#include "developer/gameconsole.h"
#include "player/player.h"
#include "program/tour.h"
#include "render/cameras/cameras.h"
#include "scenery/gamecontext.h"
#include "world/cell.h"

namespace {

constinit ENTITY_MANAGER* s_cameras = nullptr;

/// 1 for the first key, -1 for the second.
float readKeys(uint32_t plus, uint32_t minus)
{
    return static_cast<float>(KEYBOARD_isKeyDown(plus)) - static_cast<float>(KEYBOARD_isKeyDown(minus));
}

}  // namespace

CAMERA::CAMERA(ENTITY_MANAGER& manager)
    : ENTITY(manager, "player1"),
      m_camera(VQ_CAMERA_init(vqResources.cameras.New<VQ_Camera>(), 1.15f, 0, 0.1f, 400, true))
{
    GAMECONTEXT_addCamera(GAMECONTEXT_WORLD, m_camera);
}

CAMERA::~CAMERA()
{
    GAMECONTEXT_removeCamera(GAMECONTEXT_WORLD, m_camera);
    VQ_CAMERA_destroy(m_camera);
    vqResources.cameras.freeResource(m_camera);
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
    m_heading += readKeys(KEY_RIGHT, KEY_LEFT) * TURN * seconds + static_cast<float>(x) * MOUSE;
    m_pitch += readKeys(KEY_UP, KEY_DOWN) * TURN * seconds - static_cast<float>(y) * MOUSE;
    m_pitch = std::clamp(m_pitch, -STEEPEST, STEEPEST);
    const float way = SPEED * (KEYBOARD_isKeyDown(KEY_LEFT_SHIFT) ? FAST : 1) * seconds;
    const VEC3 left = MTX_getRow(m_camera->matrix, 0), forward = MTX_getRow(m_camera->matrix, 2);
    m_position += forward * (readKeys('w', 's') * way) + left * (readKeys('a', 'd') * way);
    Aim();
}

void CAMERA::Aim()
{
    constexpr float TO_RADIANS = MATH_PI / 180;
    const float heading = m_heading * TO_RADIANS, pitch = m_pitch * TO_RADIANS;
    const VEC3 forward = {std::sin(heading) * std::cos(pitch), std::cos(heading) * std::cos(pitch), std::sin(pitch)};
    MTX_lookAlong(&m_camera->matrix, m_position, forward);
}

void CAMERA::UpdateCells()
{
    // Outside of all cells it still sees what it saw from the last one.
    CELL* found = m_cell && m_cell->ContainsPoint(m_position) ? m_cell : CELL::FindByPosition(m_position);
    if (found && found != m_cell) {
        m_cell = found;
        PLAYER::EnterCell(*found);
    }
    VQ_CAMERA_update(m_camera);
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
    if (GAMECONSOLE_isDefinedHash("CAMERA_TOUR"_name))
        TOUR_update(*GetPlayerCamera(), seconds);
    s_cameras->Update(seconds, ENTITY_getStamp());
}

void CAMERA_levelOpen()
{
    s_cameras = new ENTITY_MANAGER("CAMERA", sizeof(CAMERA), 30, 20);
    s_cameras->CreateEntity<CAMERA>();
}

void CAMERA_levelClose()
{
    delete s_cameras;
    s_cameras = nullptr;
}

// Doors beside him: a short press of the action pushes one open, a long one kicks it in.
#include "player/player.h"

#include <algorithm>
#include <cmath>

#include "ai/brain.h"
#include "cameras/camera.h"
#include "controls/control.h"
#include "developer/constants.h"
#include "world/portal.h"

namespace {

PORTAL* findDoor(const CELL* cell, const VEC3& place)
{
    constexpr float REACH = 2;
    float nearest = REACH * REACH;
    PORTAL* found = nullptr;
    for (PORTAL* portal : cell->portals) {
        const float distance = portal && portal->doorCount ? VEC3_distanceSq(&portal->box.centre, &place) : nearest;
        if (distance < nearest)
            nearest = distance, found = portal;
    }
    return found;
}

/// Who has turned away from a door reads nothing about it.
bool isInView(const PORTAL& door, const VEC3& place)
{
    constexpr float WIDEST = -0.2f;
    const CAMERA* const camera = CAMERAS::GetPlayerCamera();
    VEC3 way = door.box.centre - place;
    return !camera || VEC3_normalise(&way, &way) == 0 || dot(MTX_getRow(camera->GetMatrix(), 2), way) > WIDEST;
}

/// It does not shut in the picture, between him and the eye.
void keepDoorFromView(const CELL* cell)
{
    const CAMERA* const camera = CAMERAS::GetPlayerCamera();
    PORTAL* const door = cell && camera ? findDoor(cell, camera->GetPosition()) : nullptr;
    if (door && door->flags & PORTAL_OPEN)
        door->Open(cell, false, 1);
}

}  // namespace

/// Not while he lies there, or a script moves him.
bool PLAYER::CanOpenDoors() const
{
    return m_mode == PLAYER_MODE::STANDARD || m_mode == PLAYER_MODE::COVER || m_script.action == PLAYER_SCRIPT::FREE_WALK;
}

void PLAYER::UpdateDoors(float seconds)
{
    constexpr float KICK = 0.5f;
    prompts.isDoorLocked = prompts.isDoorOpenable = prompts.isDoorInView = false;
    UpdateCell(GetPosition());
    keepDoorFromView(cell);
    PORTAL* const door = cell ? findDoor(cell, GetPosition()) : nullptr;
    if (!door) {
        m_doors = {};
        return;
    }
    prompts.isDoorInView = isInView(*door, GetPosition());
    if (door->flags & PORTAL_OPEN) {
        door->Open(cell, false, 1);  // so it stays open
        m_doors.holdTime = 0;
    } else if (door->flags & PORTAL_LOCKED) {
        prompts.isDoorLocked = true;
    } else if (!CanOpenDoors()) {
        m_doors.holdTime = 0;
    } else {
        prompts.isDoorOpenable = true;
        const CONTROL_RECORD& record = CONTROL_getCurrent();
        if (m_doors.holdTime == 0) {
            if (CONTROL_readAction(record, CONTROL_ACTION::ACTION, CONTROL_PRESSED))
                m_doors.holdTime = seconds;
        } else if (!CONTROL_readAction(record, CONTROL_ACTION::ACTION, CONTROL_HELD)) {
            LeaveCover();
            PushDoor();
            door->Open(cell, false, 1);
            m_doors.holdTime = 0;
        } else if ((m_doors.holdTime += seconds) > KICK) {
            LeaveCover();
            KickDoor(*door);
            m_doors.holdTime = 0;
        }
    }
    if (m_doors.isStruck)
        BurstDoor(*door);
}

void PLAYER::PushDoor()
{
    constexpr float BLEND = 0.15f;
    if (m_melee.state != PLAYER_MELEE::NONE || m_movement.isCrouched)
        return;
    StopAction();
    m_anim.Play(PLAYER_PUSHES_DOOR, {.flags = ANIM_PLAY_RESTART, .blendSeconds = BLEND});
}

/// From beside it he steps before it, or he would kick the wall.
void PLAYER::KickDoor(const PORTAL& door)
{
    constexpr float MARGIN = 0.4f;
    if (m_melee.state != PLAYER_MELEE::NONE)
        return;
    const CELL_BOX& box = door.box;
    const VEC3 way = box.centre - GetPosition();
    const bool liesAlongX = box.extents.x > box.extents.y;
    const VEC3 ahead = liesAlongX ? VEC3{0, std::copysign(1.0f, way.y), 0} : VEC3{std::copysign(1.0f, way.x), 0, 0};
    StartDoorKick();
    AimBlow(ahead, dot(way, ahead));
    const auto findStep = [](float here, float low, float high) {
        return std::clamp(here, low + MARGIN, high - MARGIN) - here;
    };
    m_melee.stepsAhead += liesAlongX ? VEC3{findStep(GetPosition().x, box.minimum.x, box.maximum.x), 0, 0}
                                     : VEC3{0, findStep(GetPosition().y, box.minimum.y, box.maximum.y), 0};
}

/// His blow has hit it. Some doors slow the world down for whoever has earned it.
void PLAYER::BurstDoor(PORTAL& door)
{
    constexpr float SPEED = 3;
    const auto& constants = g_constants.killrack;
    m_doors = {};
    if (door.flags & PORTAL_BULLET_TIME && slowMotion.GetMeter() >= constants.secondaryCount && constants.secondaryCount > 0)
        slowMotion.Start(constants.secondaryTimer);
    door.flags &= ~PORTAL_BULLET_TIME;
    door.Open(cell, false, SPEED);
}

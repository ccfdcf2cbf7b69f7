// Doors beside the player: a short press of the action pushes one open, a long one kicks it in.
#include <utility>

#include "animation/clips.h"
#include "developer/constants.h"
#include "player/player.h"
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

/// One sees the sky in its place, and wonders why.
bool isMissing(const CELL* room)
{
    return room && !(room->flags & (CELL_NEEDED | CELL_PRESENT));
}

void reportMissingRoom(const PORTAL& door, const CELL* from)
{
    const CELL* const room = door.GetOther(from);
    if (isMissing(room))
        DEBUG_printf("PLAYER > '%s' leads into '%s', which neither this section nor the next one loads\n", door.name,
                     room->name);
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
    prompts.isDoorLocked = prompts.isDoorOpenable = false;
    UpdateCell(GetPosition());
    if (isMissing(cell) && std::exchange(m_missingRoom, cell) != cell)
        DEBUG_printf("PLAYER > he is in '%s', which neither this section nor the next one loads\n", cell->name);
    PORTAL* const door = cell ? findDoor(cell, GetPosition()) : nullptr;
    if (!door) {
        m_doors = {};
        return;
    }
    if (door->flags & PORTAL_OPEN) {
        door->Open(cell, false, 1);  // so it stays open
        m_doors.holdTime = 0;
    } else if (door->flags & PORTAL_LOCKED) {
        prompts.isDoorLocked = true;
    } else if (!CanOpenDoors()) {
        m_doors.holdTime = 0;
    } else {
        prompts.isDoorOpenable = true;
        if (m_doors.holdTime == 0) {
            if (TakePress(CONTROL_ACTION::ACTION))
                m_doors.holdTime = seconds;
        } else if (!m_buttons.IsDown(CONTROL_ACTION::ACTION)) {
            LeaveCover();
            PushDoor();
            reportMissingRoom(*door, cell);
            door->Open(cell, false, 1);
            m_doors.holdTime = 0;
        } else if ((m_doors.holdTime += seconds) > KICK) {
            LeaveCover();
            StartDoorKick();
            m_doors.holdTime = 0;
        }
    }
    if (m_doors.isStruck)
        BurstDoor(*door);
}

void PLAYER::PushDoor()
{
    constexpr float BLEND = 0.15f;
    if (m_melee.IsActive())
        return;
    if (m_movement.isCrouched)
        return ResetView();
    StopAction();
    m_anim.Play(CLIP::PUSH_DOOR, {.flags = ANIM_PLAY_RESTART, .blendSeconds = BLEND});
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
    reportMissingRoom(door, cell);
    door.Open(cell, false, SPEED);
}

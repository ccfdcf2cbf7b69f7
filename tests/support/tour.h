/// Carries the player through all sections of the level that is open, through the doors between their main cells, and
/// again from the start. Call Step once a frame. The log tells what is seen before it is loaded ("TOUR: ...").
#pragma once
#include <algorithm>

#include "base/debug/debug.h"
#include "player/player.h"
#include "program/state.h"
#include "world/cell.h"
#include "world/cell_section.h"
#include "world/portal.h"

class TOUR
{
public:
    void Step(float seconds)
    {
        constexpr float SPEED = 4;
        PLAYER& player = *MAIN_getPlayer();
        ReportHoles();
        VEC3 way = GetPoint() - player.GetPosition();
        const float distance = VEC3_normalise(&way, &way), moved = std::min(distance, SPEED * seconds);
        player.SetPosition(player.GetPosition() + way * moved, ANGLE_headingFromVector(-way.x, -way.y));
        if (moved == distance)
            m_step = (m_step + 1) % (2 * CELL_SECTION::GetCount());
    }
    int GetStep() const { return m_step; }

private:
    /// At even steps that is a section's start, at odd ones the door to the next section.
    VEC3 GetPoint() const
    {
        const CELL_SECTION *section = CELL_SECTION::FindSection(m_step / 2 + 1),
                           *next = CELL_SECTION::FindSection(m_step / 2 + 2);
        const PORTAL* door = m_step % 2 ? FindDoor(*section, next ? *next : *CELL_SECTION::FindSection(1)) : nullptr;
        return door ? VEC3{door->box.centre.x, door->box.centre.y, door->box.minimum.z + 1} : section->GetStartPosition();
    }
    static const PORTAL* FindDoor(const CELL_SECTION& from, const CELL_SECTION& to)
    {
        const CELL *a = CELL::FindByNameHash(from.GetMainCell()), *b = CELL::FindByNameHash(to.GetMainCell());
        for (const PORTAL& portal : PORTAL::GetAll())
            if ((portal.cells[0] == a && portal.cells[1] == b) || (portal.cells[0] == b && portal.cells[1] == a))
                return &portal;
        return nullptr;
    }
    void ReportHoles() const
    {
        for (const CELL& cell : CELL::GetAll())
            if (cell.flags & CELL_DRAWN && !(cell.flags & CELL_PRESENT))
                DEBUG_printf("TOUR: '%s' is seen from section %d, but not loaded\n", cell.name, m_step / 2 + 1);
    }

    int m_step = 0;
};

/// Carries the player through all sections of the level that is open, on the shortest way through rooms and doors, and
/// again from the start. Call Step once a frame. The log tells what is seen before it is loaded ("TOUR: ...").
#pragma once
#include <algorithm>
#include <map>
#include <vector>

#include "base/debug/debug.h"
#include "player/player.h"
#include "sections/section.h"
#include "session/state.h"
#include "world/cell.h"
#include "world/portal.h"

class TOUR
{
public:
    void Step(float seconds)
    {
        constexpr float SPEED = 4;
        PLAYER& player = *MAIN_getPlayer();
        ReportHoles();
        if (m_way.empty())
            FindWay();
        VEC3 way = m_way.back() - player.GetPosition();
        const float distance = VEC3_normalise(&way, &way), moved = std::min(distance, SPEED * seconds);
        player.SetPosition(player.GetPosition() + way * moved, ANGLE_headingFromVector(-way.x, -way.y));
        if (moved == distance)
            m_way.pop_back();
    }
    /// The one whose start was reached last.
    int GetSection() const { return m_way.empty() ? m_next : m_section; }

private:
    /// The start of the next section, and before it the doors on the way there.
    void FindWay()
    {
        m_section = m_next;
        m_next = m_section % CELL_SECTION::GetCount() + 1;
        const CELL_SECTION& next = *CELL_SECTION::FindSection(m_next);
        m_way = {next.GetStartPosition()};
        const CELL *start = CELL::FindByPosition(MAIN_getPlayer()->GetPosition()),
                   *end = CELL::FindByNameHash(next.GetMainCell());
        std::map<const CELL*, const PORTAL*> doors = {{end, nullptr}};  // from each cell towards the end
        std::vector<const CELL*> cells = {end};
        for (size_t i = 0; i < cells.size(); ++i)
            for (const PORTAL* portal : cells[i]->portals)
                if (const CELL* other = portal ? portal->GetOther(cells[i]) : nullptr;
                    other && doors.emplace(other, portal).second)
                    cells.push_back(other);
        for (const CELL* cell = start; const PORTAL* door = doors[cell]; cell = door->GetOther(cell))
            m_way.insert(m_way.begin() + 1, {door->box.centre.x, door->box.centre.y, door->box.minimum.z + 1});
    }
    void ReportHoles() const
    {
        for (const CELL& cell : CELL::GetAll())
            if (cell.flags & CELL_DRAWN && !(cell.flags & CELL_PRESENT))
                DEBUG_printf("TOUR: '%s' is seen from section %d, but not loaded\n", cell.name, m_section);
    }

    int m_section = 1, m_next = 1;
    std::vector<VEC3> m_way;  ///< The nearest point last.
};

#include "world/iterate.h"

#include <algorithm>

#include "world/cell.h"
#include "world/portal.h"

CELLENTITY_ITERATE::CELLENTITY_ITERATE(CELL* cell, uint32_t options, int32_t value, int32_t value2)
    : m_cell(cell), m_options(options), m_values{value, value2}
{
    if (!DEBUG_require(cell, "cell", "CELLENTITY_ITERATE > Cell pointer is NULL\n"))
        m_options = 0;
    else if (!(options & ITERATE_SKIP_OWN))
        SetList(*cell);
}

CELLENTITY* CELLENTITY_ITERATE::Next()
{
    do {
        while (ENTITY* entity = m_pass ? ENTITY::SkipMark(m_pass->Next()) : nullptr)
            if (auto* const found = static_cast<CELLENTITY*>(entity); IsWanted(*found))
                return found;
    } while (NextCell());
    return nullptr;
}

bool CELLENTITY_ITERATE::NextCell()
{
    if (!(m_options & ITERATE_NEIGHBOURS))
        return false;
    const std::vector<PORTAL*>& portals = m_cell->portals;
    const auto getNeighbour = [&](const PORTAL* portal) { return portal ? portal->GetOther(m_cell) : nullptr; };
    while (m_neighbour < portals.size()) {
        const auto portal = portals.begin() + static_cast<std::ptrdiff_t>(m_neighbour++);
        CELL* neighbour = getNeighbour(*portal);
        if (!neighbour || std::ranges::find(portals.begin(), portal, neighbour, getNeighbour) != portal)
            continue;
        SetList(*neighbour);
        return true;
    }
    return false;
}

void CELLENTITY_ITERATE::SetList(CELL& cell)
{
    m_pass.reset();
    m_pass.emplace(cell.contents.m_entities);
}

bool CELLENTITY_ITERATE::IsWanted(const CELLENTITY& entity) const
{
    const auto isOne = [&](int32_t value) { return value == m_values[0] || value == m_values[1]; };
    if (m_options & ITERATE_TYPE)
        return isOne(entity.type);
    return !(m_options & ITERATE_SECOND_TYPE) || isOne(entity.secondType);
}

#include "navigation/path.h"

#include <algorithm>

#include "developer/dbg.h"
#include "navigation/node.h"

void NAVPATH::Clear()
{
    m_nodes.clear();
    progress = 0;
}

/// Nodes that were seen wait in a list, the most promising first. Each keeps the way by which it was first reached.
void NAVPATH::FindPath(NAVNODE* start, NAVNODE* end, bool followsOthers)
{
    static constinit uint32_t s_search = 0;
    Clear();
    if (!start || !end)
        return;
    const uint32_t search = ++s_search;
    start->m_search = search;
    start->m_cost = 0;
    start->m_parent = nullptr;
    NAVNODE* open = nullptr;
    bool isReached = start == end;
    for (NAVNODE* current = start; !isReached;) {
        const NAVNODE* best = nullptr;
        for (const NAVNODE::LINK& link : current->links) {
            NAVNODE* const node = link.target;
            if (!node || node->m_search == search || !(followsOthers ? node->IsCoverFree() : node->IsFree()))
                continue;
            node->m_search = search;
            node->m_parent = current;
            node->m_cost = current->m_cost + link.cost;
            const VEC3 way = end->position - node->position;
            node->m_total = node->m_cost + VEC3_length(&way);
            if (!best || node->m_total < best->m_total)
                best = node;
            NAVNODE** place = &open;
            while (*place && (*place)->m_total < node->m_total)
                place = &(*place)->m_nextOpen;
            node->m_nextOpen = *place;
            *place = node;
        }
        isReached = best == end;
        if (!isReached) {
            current = open;
            if (!current)
                return;
            open = current->m_nextOpen;
            isReached = current == end;
        }
    }
    for (NAVNODE* node = end; node; node = node->m_parent)
        m_nodes.push_back(node);
    std::ranges::reverse(m_nodes);
}

void NAVPATH::Draw(const VEC3& from) const
{
    constexpr VEC3 ABOVE = {0, 0, 0.75f};
    VEC3 last = from;
    for (const NAVNODE* node : m_nodes) {
        DBG_drawLine({255, 255, 255}, last, node->position + ABOVE);
        last = node->position + ABOVE;
    }
}

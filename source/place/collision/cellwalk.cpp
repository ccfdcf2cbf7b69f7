#include "collision/cellwalk.h"

#include <algorithm>
#include <span>

#include "world/cell.h"
#include "world/portal.h"

/// Finite, so that a start in a face's plane gives 0.
static float invert(float way)
{
    constexpr float SMALLEST = 1e-20f;
    return std::copysign(1 / std::max(std::fabs(way), SMALLEST), way);
}

CELL_WALK::CELL_WALK(const VEC3& start, const VEC3& end, CELL* cell, int32_t limit)
    : m_start(start),
      m_perWay{invert(end.x - start.x), invert(end.y - start.y), invert(end.z - start.z)},
      m_limit(limit),
      m_first{cell, 0, 1}
{
    if (!cell || cell->ContainsPoint(start))
        return;
    if (CELL* const neighbour = cell->FindNeighbourContaining(start))
        m_first.cell = neighbour;
}

bool CELL_WALK::Touches(const CELL_BOX& doorway, float* enter) const
{
    constexpr float DOORWAY_MARGIN = 0.5f;
    float leave = 1;
    *enter = 0;
    for (const auto axis : {&VEC3::x, &VEC3::y, &VEC3::z}) {
        const float low = (doorway.minimum.*axis - DOORWAY_MARGIN - m_start.*axis) * m_perWay.*axis;
        const float high = (doorway.maximum.*axis + DOORWAY_MARGIN - m_start.*axis) * m_perWay.*axis;
        *enter = std::max(*enter, std::min(low, high));
        leave = std::min(leave, std::max(low, high));
    }
    return *enter <= leave;
}

bool CELL_WALK::WasVisited(const CELL* cell) const
{
    const std::span visited(m_visited, static_cast<size_t>(m_visitedCount));
    return std::ranges::find(visited, cell) != visited.end();
}

void CELL_WALK::Visit(CELL* cell, int32_t step)
{
    m_visited[m_visitedCount++] = cell;
    for (const PORTAL* portal : cell->portals) {
        WAY way = {portal ? portal->GetOther(cell) : nullptr, 0, step + 1};
        if (way.cell && m_wayCount < MOST && Touches(portal->box, &way.enter) && !WasVisited(way.cell))
            m_ways[m_wayCount++] = way;
    }
}

const CELL_WALK::WAY* CELL_WALK::FindNearest(float nearestHit, bool isBeyondLimit) const
{
    const WAY* nearest = nullptr;
    for (const WAY& way : std::span(m_ways, static_cast<size_t>(m_wayCount)))
        if (way.enter <= nearestHit && (way.step > m_limit) == isBeyondLimit && !WasVisited(way.cell) &&
            (!nearest || way.enter < nearest->enter))
            nearest = &way;
    return nearest;
}

CELL* CELL_WALK::GetNext(float nearestHit)
{
    const WAY* const way = m_visitedCount ? FindNearest(nearestHit, false) : &m_first;
    if (!way || !way->cell || m_visitedCount == MOST)
        return nullptr;
    CELL* const cell = way->cell;
    Visit(cell, way->step);
    return cell;
}

bool CELL_WALK::IsCutBefore(float nearestHit) const
{
    return FindNearest(nearestHit, true);
}

bool CELL_WALK::HasNewDoors(const PORTAL& portal) const
{
    const CELL* const current = m_visited[m_visitedCount - 1];
    return !WasVisited(portal.GetOther(current));
}

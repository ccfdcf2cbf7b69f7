/// Whoever is near a doorway can touch what belongs to the room behind it.
#pragma once
#include <algorithm>

#include "collision/looseobject.h"
#include "world/cell.h"
#include "world/portal.h"

/// Calls for the cells behind the doorways that a ball reaches, each once.
template<class VISIT>
void COLLIS_visitNeighbours(const CELL& cell, const BALL& ball, VISIT visit)
{
    const auto isReached = [&](const PORTAL* portal, const CELL* behind) {
        if (!portal || portal->GetOther(&cell) != behind)
            return false;
        const auto& [x, y, z] = ball.centre;
        const auto& [low, high] = std::tie(portal->box.minimum, portal->box.maximum);
        const VEC3 way = {std::clamp(x, low.x, high.x) - x, std::clamp(y, low.y, high.y) - y,
                          std::clamp(z, low.z, high.z) - z};
        return dot(way, way) <= ball.radius * ball.radius;
    };
    for (auto portal = cell.portals.begin(); portal != cell.portals.end(); ++portal) {
        CELL* const behind = *portal ? (*portal)->GetOther(&cell) : nullptr;
        const auto leadsThere = [&](const PORTAL* other) { return isReached(other, behind); };
        if (behind && leadsThere(*portal) && std::none_of(cell.portals.begin(), portal, leadsThere))
            visit(*behind);
    }
}

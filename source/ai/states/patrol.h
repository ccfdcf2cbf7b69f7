/// Stands in for rounds along a route.
#pragma once
#include "base/containers/hashname.h"

class AI_STATE_PATROL
{
public:
    void WarpToWaypoint(int32_t /*index*/) {}
    void WarpToWaypointNamed(HASHNAME /*name*/) {}
};

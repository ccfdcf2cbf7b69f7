/// Stands in for rounds along a route.
#pragma once
#include "ai/state.h"
#include "base/containers/hashname.h"

class AI_STATE_PATROL : public AI_STATE
{
public:
    using AI_STATE::AI_STATE;
    void WarpToWaypoint(int32_t /*index*/) {}
    void WarpToWaypointNamed(HASHNAME /*name*/) {}
};

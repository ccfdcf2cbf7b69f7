/// Stands in for the named points of routes: what the level's entity file says of them is dropped.
#pragma once
#include "levels/entitylines.h"
#include "world/entity.h"

/// Those of one group make a route (spline.h).
class WAYPOINT : public CELLENTITY
{
public:
    static void LevelOpen() {}
    static void LevelClose() {}
    static WAYPOINT* Create(const WAYPOINT_LINES&) { return nullptr; }
    static WAYPOINT* Find(HASHNAME /*name*/) { return nullptr; }

    using CELLENTITY::CELLENTITY;
    void Update(float) override {}
    VEC3 GetPosition() const override { return position; }

    ENTITY_TEXT groupName = "";
    HASHNAME group, npcGroup;
    VEC3 position = {};
    float order = 0, velocity = 0, delay = 0;
    bool isLooped = false;
};

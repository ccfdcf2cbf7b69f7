/// What bullets may hit in a frame: all that is in a cell, with a ball round each, gathered when the first one comes
/// through. So a hundred of them can fly among hundreds of things.
///
///     targets.Forget();                                             // a new frame
///     for (CELLENTITY* entity : targets.FindNear(cell, start, end)) // then ask each whether it is hit
///
/// Nothing may be destroyed in between.
#pragma once
#include <span>
#include <vector>

#include "velomat/wide.h"

class CELL;
class CELLENTITY;

class BULLET_TARGETS
{
public:
    void Forget() { m_roomCount = 0; }
    std::span<CELLENTITY* const> FindNear(const CELL& cell, const VEC3& start, const VEC3& end);

private:
    struct FOUR {
        WIDE_VECTOR centres;
        FLOAT4 squaredRadii;
        CELLENTITY* entities[4];
    };
    struct ROOM {
        const CELL* cell;
        std::vector<FOUR> fours;
    };

    const ROOM& Gather(const CELL& cell);

    std::vector<ROOM> m_rooms;  ///< The first ones are of this frame; the others only keep their memory.
    size_t m_roomCount = 0;
    std::vector<CELLENTITY*> m_near;
};

/// The cells that a segment comes to, in the order in which it enters their doorways: for casts and for bullets.
///
///     CELL_WALK walk(start, end, cell, limit);
///     while (CELL* next = walk.GetNext(nearestHit)) ...  // test what is in it, always from the segment's very start
///
/// Doorways count as half a metre larger than they are. So nobody is missed who still belongs to the room behind him.
#pragma once
#include "base/maths/maths.h"

class CELL;
class PORTAL;
struct CELL_BOX;

class CELL_WALK
{
public:
    /// Begins in the cell, or beside it when a neighbour holds the start. Goes through `limit` cells, one behind the
    /// other, at most.
    CELL_WALK(const VEC3& start, const VEC3& end, CELL* cell, int32_t limit);

    /// Null at the end: the segment enters no other cell before the nearest hit, which is a part of it from 0 to 1.
    CELL* GetNext(float nearestHit = 1);
    bool IsCutBefore(float nearestHit) const;  ///< At the end: whether only the limit kept it from going on.
    /// Doors belong to both their cells. They count in the one that the walk came to first.
    bool HasNewDoors(const PORTAL& portal) const;

private:
    static constexpr int32_t MOST = 64;
    struct WAY {
        CELL* cell;
        float enter;   ///< The part of the segment before the doorway.
        int32_t step;  ///< How many cells it takes to get there.
    };

    bool Touches(const CELL_BOX& doorway, float* enter) const;
    void Visit(CELL* cell, int32_t step);
    bool WasVisited(const CELL* cell) const;
    const WAY* FindNearest(float nearestHit, bool isBeyondLimit) const;

    VEC3 m_start, m_perWay;  ///< 1 / its way along each axis.
    int32_t m_limit;
    WAY m_first;
    CELL* m_visited[MOST];
    WAY m_ways[MOST];
    int32_t m_visitedCount = 0, m_wayCount = 0;
};

/// Casts a segment through the level: what does it hit first, or is there anything at all on it?
///
///     SEGMENTCOLLIDER cast;
///     if (cast.CollideSegment({.start = eyes, .end = aim, .cell = cell, .seenBy = SEEN_BY_ALL})) use(cast.hitPoint);
///     if (COLLIS_isClear(eyes, aim, cell, SEEN_BY_EYES)) shoot();
///
/// Main thread. Make one where you need it.
#pragma once
#include "collision/collismaterial.h"
#include "world/entity.h"

class CPrimitive;
struct CELL_BOX;

struct CAST {
    VEC3 start, end;
    CELL* cell;           ///< Of the start, or beside it. Null: nothing is hit.
    uint32_t kinds = 0;   ///< Bit t for entities of type t. Only furniture, people (3) and cars can be hit.
    uint32_t seenBy = 0;  ///< COLLIS_SEEN_BY.
};

class SEGMENTCOLLIDER
{
public:
    bool CollideSegment(const CAST& cast);    ///< Finds the nearest hit, which stands below.
    bool IntersectSegment(const CAST& cast);  ///< Only whether there is any.

    /// Whether the segment touches the box, and where: at its start if that is in the box, else at its end if that is,
    /// else where it enters.
    static bool ClipToBox(const CELL_BOX& box, const VEC3& start, const VEC3& end, VEC3* point);
    // After CollideSegment.
    void GetResult(VEC3* point, VEC3* normal, float* squaredDistance) const;
    const COLLISMATERIAL* GetHitMaterial() const;  ///< Null: of a person. DEFAULT without a hit.

    int32_t cellLimit = 5;  ///< How many cells it may cross, one behind the other. Bullets need 20.

    VEC3 hitPoint = {}, hitNormal = {};
    float hitSquaredDistance = NO_HIT;         ///< From the start.
    CELLENTITY* hitEntity = nullptr;           ///< Null: a part of the cell.
    const CPrimitive* hitPrimitive = nullptr;  ///< A shape of the cell; null for its mesh.
    CELL* hitCell = nullptr;                   ///< Where it was found.

    static constexpr float NO_HIT = 1e38f;

private:
    friend class CONTACT_SEARCH;

    bool m_valid = false;
    const COLLISMATERIAL* m_hitMaterial = nullptr;
};

// ---- Between two points. The cell is that of the first one ----
bool COLLIS_isClear(const VEC3& from, const VEC3& to, CELL* cell, uint32_t seenBy);        ///< No wall, and no furniture.
bool COLLIS_isWallBetween(const VEC3& from, const VEC3& to, CELL* cell, uint32_t seenBy);  ///< Or a door.

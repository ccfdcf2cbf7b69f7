/// The boxes of cells and portals. They lie along the world's axes: right-angled turns are folded in, others ignored.
#pragma once
#include "base/maths/maths.h"

struct CELL_BOX {
    VEC3 centre, rotation;  ///< Degrees.
    VEC3 extents;           ///< Half sizes.
    float radius, squaredRadius;
    VEC3 minimum, maximum;

    void SetupBox();           ///< From centre, rotation and extents.
    void SetBoxFromCorners();  ///< From minimum and maximum.
    bool Contains(const VEC3& point) const  ///< Its faces belong to it.
    {
        return point.x >= minimum.x && point.x <= maximum.x && point.y >= minimum.y && point.y <= maximum.y &&
               point.z >= minimum.z && point.z <= maximum.z;
    }
};

/// The saved form of collision models, in 32-bit words: the tag; a count and so many triangles; a count and, unless it
/// is 1, so many leaves; the flags. With a tree follow the number of its nodes, the scales of 16-bit boxes, and the
/// nodes, with the root first.
#pragma once
#include <cstdint>

#include "base/maths/maths.h"

constexpr uint32_t TAG_OPC_HYBRIDMODEL = 'B' | 'Y' << 8 | 'H' << 16 | 'O' << 24;

/// The last words of a node are its links. An odd one names a leaf, number x 2 + 1; an even one a node, by its distance
/// from the first in bytes.
struct CollisionTreeNoLeaf {
    struct NODE {
        VEC3 centre, extents;
        uint32_t positive, negative;
    };
};
struct CollisionTreeQuantizedNoLeaf {
    struct SCALES { VEC3 centre, extents; };  ///< A stored number times its scale is a coordinate.
    struct NODE {
        int16_t centre[3];
        uint16_t extents[3];
        uint32_t positive, negative;
    };
};
static_assert(sizeof(CollisionTreeNoLeaf::NODE) == 32 && sizeof(CollisionTreeQuantizedNoLeaf::NODE) == 20);

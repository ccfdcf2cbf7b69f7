/// Contacts between one shape and the few triangles of the ground near it. Main thread only: all calls share one pool.
#pragma once
#include <array>
#include <span>

#include "velomat/collision/primitives.h"

/// At most 32 triangles, with each vertex once.
struct TERRAIN {
    std::span<const CVector3> vertices;
    std::span<const std::array<int32_t, 3>> triangles;  ///< Indices of the vertices; see `normals`.
    std::span<const CVector3> normals;  ///< One a triangle, towards (vertex 2 - vertex 0) x (vertex 1 - vertex 0).
};

/// `count` is the room for contacts, then how many were written. Body A is the shape's, body B the fixed world. False
/// when the room or the pool came to its end before the search did; what was found until then is good. An edge counts
/// as flat when its triangles bend by less than the tolerance.
struct SphereTerrainCD {
    static bool Collide(const CSphere& sphere, const TERRAIN& terrain, float flatTolerance, CContact* contacts,
                        int32_t* count);
};
struct CapsuleTerrainCD {
    static bool Collide(const CCapsule& capsule, const TERRAIN& terrain, float flatTolerance, CContact* contacts,
                        int32_t* count);
};
struct BoxTerrainCD {
    /// The end tolerance lets an edge reach a little past a vertex where it goes on almost straight.
    static bool Collide(const CBox& box, const TERRAIN& terrain, float endTolerance, float flatTolerance,
                        CContact* contacts, int32_t* count);
};

/// Where these calls take their memory from; each starts anew.
struct CollisionDetection {
    static void* allocate(uint32_t size);  ///< Null when the pool is used up.
    static void reset();
};

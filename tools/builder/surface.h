/// The surface that a cell collides with, from its objects. What people see is made of boxes that stand in each other
/// and of fine meshes; bodies need one closed surface of a few triangles, or they catch on hidden edges:
/// - walls, floors and blocks end where another one begins, and neighbours share all corners;
/// - a part of a mesh with many triangles becomes the upright prism around it, unless it is more than 2 metres long,
///   wide or high;
/// - sheets that are seen from both sides get some thickness.
#pragma once
#include <span>
#include <string>
#include <vector>

#include "tools/builder/model.h"

struct SURFACE_TRIANGLE {
    VEC3 corners[3];  ///< Counter-clockwise, seen from the front.
    uint16_t material;
};

/// `materials` as for BUILD_collision.
std::vector<SURFACE_TRIANGLE> BUILD_makeSurface(std::span<const MODEL_OBJECT> objects,
                                                std::span<const std::string> materials);

/// What people may stand on of an object's long parts; mostly there are none.
std::vector<SURFACE_TRIANGLE> BUILD_findGround(const MODEL_OBJECT& object);

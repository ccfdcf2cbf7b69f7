/// What a camera does not see because something large stands in front of it. Walls and the sides of crates are
/// rectangles: each of them hides a space of straight sides, and what lies wholly in it is left out of the picture.
///
///     const std::vector<VQ_OCCLUDER> occluders = VQ_SM_findOccluders(scene);   // once
///     camera.hidden = {};
///     camera.hidden.Add(occluders, camera);
///     if (!camera.hidden.Hide(centre, radius))
///         draw();
#pragma once
#include <cstdint>
#include <span>
#include <vector>

#include "base/maths/maths.h"

struct VQ_Camera;
struct VQ_MODEL;

/// A rectangle along the axes that nothing shines through, seen from one side.
struct VQ_OCCLUDER {
    VEC3 corners[4];  ///< Counter-clockwise.
    VEC3 normal;
    float area;
};
std::vector<VQ_OCCLUDER> VQ_SM_findOccluders(const VQ_MODEL& scene);

/// What lies behind a rectangle: below all planes.
struct VQ_HIDDEN_SPACE {
    float size;  ///< How much of the view the rectangle fills.
    VEC4 planes[5];
};
struct VQ_HIDDEN_SPACES {
    uint32_t count;
    VQ_HIDDEN_SPACE spaces[16];

    void Add(std::span<const VQ_OCCLUDER> occluders, const VQ_Camera& camera);  ///< The largest ones stay.
    bool Hide(const VEC3& centre, float radius) const;
    bool Hide(const VEC3 (&corners)[8]) const;
};

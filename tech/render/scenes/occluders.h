/// What a camera does not see because something large stands in front of it. Walls and crates are boxes: each of them
/// hides a space of straight sides, and what lies wholly in it is left out of the picture.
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

/// A box. Its sides are bits: low x, high x, low y and so on.
struct VQ_OCCLUDER {
    VEC3 minimum, maximum;
    uint32_t solidSides;  ///< Nothing shines through these.
};
std::vector<VQ_OCCLUDER> VQ_SM_findOccluders(const VQ_MODEL& scene);

/// What lies behind a box: below all planes.
struct VQ_HIDDEN_SPACE {
    float size;  ///< How much of the view the box fills.
    uint32_t count;
    VEC4 planes[3 + 6];  ///< One sees at most three sides of a box, and six edges around them.
};
struct VQ_HIDDEN_SPACES {
    uint32_t count;
    VQ_HIDDEN_SPACE spaces[16];

    void Add(std::span<const VQ_OCCLUDER> occluders, const VQ_Camera& camera);  ///< The largest ones stay.
    bool Hide(const VEC3& centre, float radius) const;
    bool Hide(const VEC3 (&corners)[8]) const;
};

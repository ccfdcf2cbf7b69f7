/// A box along the axes that grows around what is added.
#pragma once
#include <algorithm>
#include <cfloat>

#include "base/maths/maths.h"

// Starts inside out, so the first thing added sets both corners, and adding an empty box changes
// nothing.
struct TREE_BOX {
    VEC3 minimum = {FLT_MAX, FLT_MAX, FLT_MAX}, maximum = {-FLT_MAX, -FLT_MAX, -FLT_MAX};

    void Add(const TREE_BOX& other)
    {
        const auto& [low, high] = other;
        minimum = {std::min(minimum.x, low.x), std::min(minimum.y, low.y), std::min(minimum.z, low.z)};
        maximum = {std::max(maximum.x, high.x), std::max(maximum.y, high.y), std::max(maximum.z, high.z)};
    }
    void Add(const VEC3& point) { Add({point, point}); }

    // For (0, 0, 0) to (4, 2, 2) this is (2, 1, 1).
    VEC3 GetCentre() const { return (minimum + maximum) * 0.5f; }
    // Needs something added first: an empty box gives negative extents.
    VEC3 GetExtents() const { return (maximum - minimum) * 0.5f; }
};

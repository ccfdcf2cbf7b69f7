/// What light and people do not pass: the triangles of all objects, found quickly by a line.
#pragma once
#include <limits>
#include <span>
#include <vector>

#include "tools/builder/model.h"

struct BUILD_RAY { VEC3 origin, direction; };

struct BUILD_TRIANGLE {
    VEC3 corner, sideA, sideB;

    VEC3 GetCentre() const { return corner + (sideA + sideB) * (1.0f / 3); }
};

class BUILD_OBSTACLES
{
public:
    static constexpr float NOTHING = std::numeric_limits<float>::infinity();

    explicit BUILD_OBSTACLES(const std::vector<MODEL_OBJECT>& objects);

    /// How far one sees from a point, up to `farthest`; further than that, NOTHING.
    float Look(const BUILD_RAY& ray, float farthest) const;
    bool IsFree(const BUILD_RAY& ray, float length) const { return Look(ray, length) == NOTHING; }

private:
    /// A box around triangles, which lie in two smaller boxes unless they are few.
    struct PART {
        MODEL_BOX box;
        std::span<BUILD_TRIANGLE> triangles;
        std::vector<PART> halves;
    };
    static PART MakePart(std::span<BUILD_TRIANGLE> triangles);
    static void Look(const PART& part, const BUILD_RAY& ray, float* nearest);

    std::vector<BUILD_TRIANGLE> m_triangles;
    PART m_whole;
};

/// How queries walk a model's tree. Their tests answer for both boxes of a pair at once, in bits 0 and 1.
#pragma once
#include <algorithm>

#include "meshtrees/colliders.h"
#include "velomat/collision/geometry.h"
#include "velomat/wide.h"

/// A ray against boxes that are enlarged by a margin.
class RAY_BOX_TEST
{
public:
    RAY_BOX_TEST(const RAY& ray, float end, float margin) : m_end(end)
    {
        constexpr float SMALLEST = 1e-20f;  // keeps all that follows finite
        const COORDINATES origin = ByAxis(ray.origin), direction = ByAxis(ray.direction);
        for (const int axis : {0, 1, 2}) {
            const float inverse = std::copysign(1 / std::max(std::fabs(direction[axis]), SMALLEST), direction[axis]);
            const float low = margin + origin[axis], high = margin - origin[axis];
            m_origin[axis] = FLOAT4{low, low, high, high};
            m_inverse[axis] = FLOAT4{inverse, inverse, -inverse, -inverse};
        }
    }

    /// Whether the ray meets the boxes before `end`; the first two numbers of `enter` say where.
    int Enter(const BOX_PAIR& pair, float end, FLOAT4& enter) const
    {
        enter = ZERO;
        FLOAT4 leave = All(end);
        for (const int axis : {0, 1, 2}) {
            const FLOAT4 low = (_mm_load_ps(pair.bounds[axis]) - m_origin[axis]) * m_inverse[axis];
            const FLOAT4 high = _mm_movehl_ps(low, low);
            enter = _mm_max_ps(enter, _mm_min_ps(low, high));
            leave = _mm_min_ps(leave, _mm_max_ps(low, high));
        }
        return _mm_movemask_ps(enter <= leave) & 3;
    }
    int operator()(const BOX_PAIR& pair) const
    {
        FLOAT4 enter;
        return Enter(pair, m_end, enter);
    }

private:
    FLOAT4 m_origin[3], m_inverse[3];
    float m_end;
};

/// Calls `visit` for the leaves whose boxes pass the test, in the tree's order, until it returns false.
template<class TEST, class VISIT>
void VisitLeaves(const HybridModel& model, const TEST& passes, VISIT visit)
{
    uint32_t later[HybridModel::MAX_DEPTH], laterCount = 0, child = 0;
    for (;;) {
        if (child & 1) {
            if (!visit(model.GetLeaf(child / 2)))
                return;
        } else {
            const BOX_PAIR& pair = model.GetTree()[child / 2];
            const int passed = passes(pair);
            if (passed & 2)
                later[laterCount++] = pair.children[1];
            if (passed & 1) {
                child = pair.children[0];
                continue;
            }
        }
        if (laterCount == 0)
            return;
        child = later[--laterCount];
    }
}

/// Calls `visit` for the numbers of the triangles in a leaf, until it returns false; so does this then.
template<class VISIT>
bool VisitTriangles(const HybridModel& model, LeafRange leaf, VISIT visit)
{
    const uint32_t* list = model.GetTriangleList();
    for (uint32_t i = leaf.GetFirst(), end = i + leaf.GetCount(); i < end; ++i)
        if (!visit(list ? list[i] : i))
            return false;
    return true;
}

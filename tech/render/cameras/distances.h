/// How far a point lies outside each plane of a view. Inline, for tests of thousands of objects in a frame.
#pragma once
#include <immintrin.h>

#include "render/cameras/cameras.h"

// Measures one point against eight plane slots, four to a register, and turns comparisons with a
// limit into the bits of VQ_FRUSTUM_PLANE.
class VQ_DISTANCES
{
public:
    VQ_DISTANCES(const VQ_FRUSTUM& planes, const VEC3& point)
        : m_first(measure(planes, point, 0)), m_last(measure(planes, point, 4))
    {
    }

    uint32_t Above(float limit) const
    {
        return toBits(_mm_cmpgt_ps(m_first, _mm_set1_ps(limit)), _mm_cmpgt_ps(m_last, _mm_set1_ps(limit)));
    }
    uint32_t AtLeast(float limit) const
    {
        return toBits(_mm_cmpge_ps(m_first, _mm_set1_ps(limit)), _mm_cmpge_ps(m_last, _mm_set1_ps(limit)));
    }

private:
    static __m128 measure(const VQ_FRUSTUM& planes, const VEC3& point, int first)
    {
        __m128 sum = _mm_mul_ps(_mm_loadu_ps(planes.x + first), _mm_set1_ps(point.x));
        sum = _mm_add_ps(sum, _mm_mul_ps(_mm_loadu_ps(planes.y + first), _mm_set1_ps(point.y)));
        sum = _mm_add_ps(sum, _mm_mul_ps(_mm_loadu_ps(planes.z + first), _mm_set1_ps(point.z)));
        return _mm_add_ps(sum, _mm_loadu_ps(planes.w + first));
    }
    // The first register gives bits 0 to 3, the last bits 4 to 7. The mask drops the fog plane in
    // slot 6 and slot 7, which has no plane.
    static uint32_t toBits(__m128 first, __m128 last)
    {
        return (_mm_movemask_ps(first) | _mm_movemask_ps(last) << 4) & VQ_SIDES_OF_VIEW;
    }

    __m128 m_first, m_last;
};

// With radius 2, a distance of 3 from one plane means outside. If none is above 2, a distance of
// -1 means crossing, and -5 from all six means inside.
inline VQ_VISIBLE VQ_CAMERA_testSphere(const VEC3* centre, const VQ_Camera* camera, float radius)
{
    const VQ_DISTANCES distances(camera->frustum, *centre);
    if (distances.Above(radius))
        return VQ_OUTSIDE;
    return distances.AtLeast(-radius) ? VQ_CROSSING : VQ_INSIDE;
}

#include "world/opening.h"

#include <cfloat>
#include <cmath>

#include "render/cameras/cameras.h"
#include "world/box.h"

namespace {

/// A bit for each side of the camera's view that the point is outside of.
uint32_t getViewOutcode(const VQ_Camera& camera, const VEC3& point)
{
    constexpr uint32_t NEAR_SIDE = 1 << VQ_PLANE_NEAR;
    const uint32_t outcode = VQ_FRUSTUM_outcode(&camera, &point) & VQ_SIDES_OF_VIEW & ~NEAR_SIDE;
    // The eye may be nearer to a doorway than the near plane, and still looks through.
    const VEC4 near = camera.frustum.GetPlane(VQ_PLANE_NEAR);
    const bool isBehind = dot(VEC3{near.x, near.y, near.z}, point) + near.w > camera.nearClip;
    return isBehind ? outcode | NEAR_SIDE : outcode;
}

/// Of the next corner.
FLOAT4 next(FLOAT4 v)
{
    return _mm_shuffle_ps(v, v, _MM_SHUFFLE(0, 3, 2, 1));
}
WIDE_VECTOR next(const WIDE_VECTOR& v)
{
    return {next(v.x), next(v.y), next(v.z)};
}

}  // namespace

void PORTAL_OPENING::Setup(const CELL_BOX& box)
{
    const VEC3 &low = box.minimum, &high = box.maximum, &middle = box.centre, size = high - low;
    // Around the rectangle: one coordinate changes after two corners, the other one before and after.
    const auto once = [&](float VEC3::*axis) { return FLOAT4{low.*axis, low.*axis, high.*axis, high.*axis}; };
    const auto twice = [&](float VEC3::*axis) { return FLOAT4{low.*axis, high.*axis, high.*axis, low.*axis}; };
    if (size.x < size.y && size.x < size.z) {
        m_normal = {-1, 0, 0};
        m_corners = {All(middle.x), once(&VEC3::y), twice(&VEC3::z)};
    } else if (size.y < size.z) {
        m_normal = {0, 1, 0};
        m_corners = {once(&VEC3::x), All(middle.y), twice(&VEC3::z)};
    } else {
        m_normal = {0, 0, -1};
        m_corners = {once(&VEC3::x), twice(&VEC3::y), All(middle.z)};
    }
    m_offset = -dot(m_normal, GetCorner(0));
}

void PORTAL_OPENING::SetEye(const VQ_Camera& camera)
{
    constexpr float THICKNESS = 0.001f, HAIR = 0.0001f, SMALLEST = 1e-20f;
    const VEC3 eye = MTX_getRow(camera.matrix, 3);
    const float distance = dot(m_normal, eye) + m_offset;
    m_eyeSide = std::abs(distance) < THICKNESS ? 0 : std::copysign(1.0f, distance);

    const WIDE_VECTOR corners = m_corners - All(eye);
    const WIDE_VECTOR normals = cross(corners, next(corners)) * All(m_eyeSide);
    // An eye on an edge gives no normal, and the plane 0, which has nothing outside.
    m_sides = normals * (1 / _mm_sqrt_ps(_mm_max_ps(dot(normals, normals), All(SMALLEST))));
    // Where cells meet at a corner, their openings touch without showing anything through both: the wedge is narrower
    // by a hair, so that no walk follows such ways. In open yards there are thousands.
    m_sideOffsets = -dot(m_sides, All(eye) - m_sides * All(HAIR));

    uint32_t common = VQ_SIDES_OF_VIEW;
    for (int i = 0; i < 4; ++i)
        common &= getViewOutcode(camera, GetCorner(i));
    m_isInView = common == 0;
}

/// Whether one side of the other's wedge has all corners beyond it.
bool PORTAL_OPENING::IsBeside(const PORTAL_OPENING& other) const
{
    FLOAT4 nearest = All(FLT_MAX);
    for (int i = 0; i < 4; ++i)
        nearest = _mm_min_ps(nearest, dot(other.m_sides, All(GetCorner(i))) + other.m_sideOffsets);
    return _mm_movemask_ps(FLOAT4(nearest > ZERO));
}

/// Whether all corners lie on the eye's side of the other.
bool PORTAL_OPENING::IsBefore(const PORTAL_OPENING& other) const
{
    const FLOAT4 distances = dot(All(other.m_normal), m_corners) + All(other.m_offset);
    return _mm_movemask_ps(FLOAT4(distances * All(other.m_eyeSide) > ZERO)) == 15;
}

bool PORTAL_OPENING::Overlaps(const PORTAL_OPENING& other) const
{
    // An eye in the opening itself sees everything on either side.
    const bool isInside = m_eyeSide == 0 || other.m_eyeSide == 0;
    return isInside || (!IsBefore(other) && !IsBeside(other) && !other.IsBeside(*this));
}

bool PORTAL_OPENING::Shows(const VEC3& centre, float radius) const
{
    const FLOAT4 distances = dot(m_sides, All(centre)) + m_sideOffsets;
    return _mm_movemask_ps(FLOAT4(distances > All(radius))) == 0;
}

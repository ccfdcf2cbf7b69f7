#include "Game/Engine/opening.h"

#include <algorithm>

#include "Game/Engine/box.h"
#include "render/cameras/cameras.h"

namespace {

float getDistance(const VEC4& plane, const VEC3& point)
{
    return plane.x * point.x + plane.y * point.y + plane.z * point.z + plane.w;
}

VEC4 makePlane(VEC3 normal, const VEC3& point)
{
    // An eye on the edge gives no normal, and the plane 0, which has nothing outside.
    VEC3_normalise(&normal, &normal);
    return {normal.x, normal.y, normal.z, -dot(normal, point)};
}

/// A bit for each side of the camera's view that the point is outside of.
uint32_t getViewOutcode(const VQ_Camera& camera, const VEC3& point)
{
    constexpr uint32_t NEAR_SIDE = 1 << VQ_PLANE_NEAR;
    const uint32_t outcode = VQ_FRUSTUM_outcode(&camera, &point) & VQ_SIDES_OF_VIEW & ~NEAR_SIDE;
    // The eye may be nearer to a doorway than the near plane, and still looks through.
    const bool isBehind = getDistance(camera.frustum.GetPlane(VQ_PLANE_NEAR), point) > camera.nearClip;
    return isBehind ? outcode | NEAR_SIDE : outcode;
}

}  // namespace

void PORTAL_OPENING::Setup(const CELL_BOX& box)
{
    const VEC3 &low = box.minimum, &high = box.maximum, &middle = box.centre, size = high - low;
    if (size.x < size.y && size.x < size.z) {
        m_normal = {-1, 0, 0};
        const float x = middle.x;
        const VEC3 corners[] = {{x, low.y, low.z}, {x, low.y, high.z}, {x, high.y, high.z}, {x, high.y, low.z}};
        std::copy_n(corners, 4, m_corners);
    } else if (size.y < size.z) {
        m_normal = {0, 1, 0};
        const float y = middle.y;
        const VEC3 corners[] = {{low.x, y, low.z}, {low.x, y, high.z}, {high.x, y, high.z}, {high.x, y, low.z}};
        std::copy_n(corners, 4, m_corners);
    } else {
        m_normal = {0, 0, -1};
        const float z = middle.z;
        const VEC3 corners[] = {{low.x, low.y, z}, {low.x, high.y, z}, {high.x, high.y, z}, {high.x, low.y, z}};
        std::copy_n(corners, 4, m_corners);
    }
    m_offset = -dot(m_normal, m_corners[0]);
}

void PORTAL_OPENING::SetEye(const VQ_Camera& camera)
{
    constexpr float THICKNESS = 0.001f;
    const auto& place = camera.matrix.m[3];
    const VEC3 eye = {place[0], place[1], place[2]};
    const float distance = dot(m_normal, eye) + m_offset;
    m_eye = std::abs(distance) < THICKNESS ? Eye::Inside : distance < 0 ? Eye::Back : Eye::Front;

    uint32_t common = VQ_SIDES_OF_VIEW;
    for (int i = 0; i < 4; ++i) {
        const VEC3 from = m_corners[i] - eye, to = m_corners[(i + 1) % 4] - eye;
        m_sides[i] = makePlane(m_eye == Eye::Back ? cross(to, from) : cross(from, to), eye);
        common &= getViewOutcode(camera, m_corners[i]);
    }
    m_isInView = common == 0;
}

/// Bit 0: on the eye's side of the opening. The others: outside of the wedge's sides.
uint32_t PORTAL_OPENING::GetOutcode(const VEC3& point) const
{
    const float distance = dot(m_normal, point) + m_offset;
    const uint32_t isBefore = m_eye == Eye::Back ? distance < 0 : distance > 0;
    const auto isOutside = [&](int side) { return uint32_t{getDistance(m_sides[side], point) > 0}; };
    return isBefore | isOutside(0) << 1 | isOutside(1) << 2 | isOutside(2) << 3 | isOutside(3) << 4;
}

bool PORTAL_OPENING::Overlaps(const PORTAL_OPENING& other) const
{
    // An eye in the opening itself sees everything on either side.
    if (m_eye == Eye::Inside || other.m_eye == Eye::Inside)
        return true;
    // Apart: one side of the wedge, or the opening itself, has all corners beyond it.
    const auto isApart = [](const PORTAL_OPENING& opening, const PORTAL_OPENING& from, uint32_t common) {
        for (int i = 0; i < 4 && common; ++i)
            common &= from.GetOutcode(opening.m_corners[i]);
        return common != 0;
    };
    constexpr uint32_t ALL = 0x1F, SIDES = 0x1E;
    return !isApart(*this, other, ALL) && !isApart(other, *this, SIDES);
}

bool PORTAL_OPENING::Shows(const VEC3& centre, float radius) const
{
    const auto isOutside = [&](const VEC4& side) { return getDistance(side, centre) > radius; };
    return m_eye == Eye::Inside || std::ranges::none_of(m_sides, isOutside);
}

#include "render/scenes/occluders.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <unordered_map>

#include "render/batches/triangles.h"
#include "render/cameras/cameras.h"
#include "render/materials/materials.h"
#include "render/models/models.h"
#include "render/state/renderstate.h"

namespace {

constexpr int AXES = 3;
constexpr float VEC3::*AXIS[2 * AXES] = {&VEC3::x, &VEC3::y, &VEC3::z, &VEC3::x, &VEC3::y, &VEC3::z};

using TRIANGLE = VQ_TRIANGLES::TRIANGLE;

/// A side of a box.
struct SIDE {
    int axis;
    bool isHigh;

    uint32_t GetBit() const { return 1u << (2 * axis + isHigh); }
    float GetPlace(const VQ_OCCLUDER& box) const { return (isHigh ? box.maximum : box.minimum).*AXIS[axis]; }
    float GetArea(const VQ_OCCLUDER& box) const
    {
        const VEC3 size = box.maximum - box.minimum;
        return size.*AXIS[axis + 1] * size.*AXIS[axis + 2];
    }
    /// How far a point is in front of it.
    float GetDistance(const VQ_OCCLUDER& box, const VEC3& point) const
    {
        const float distance = point.*AXIS[axis] - GetPlace(box);
        return isHigh ? distance : -distance;
    }
};
constexpr SIDE SIDES[] = {{0, false}, {0, true}, {1, false}, {1, true}, {2, false}, {2, true}};

// ---- Boxes of a scene -----------------------------------------------------------------------------------------------

bool isSolid(const VQ_PBATCH& batch)
{
    constexpr uint32_t NEEDED = VQ_RPASS_ZTEST | VQ_RPASS_ZWRITE, WRONG = VQ_RPASS_OFF | VQ_RPASS_ALPHATEST;
    if (!batch.material || !batch.material->n_passes || batch.badPasses)
        return false;
    const VQ_MATERIAL_RPASS& pass = *batch.material->passes[0];
    return (pass.flags & (NEEDED | WRONG)) == NEEDED && pass.blendMode == VQ_BLEND_OFF && pass.cullMode != VQ_CULL_CCW;
}

/// Triangles that hang together.
struct PART {
    VQ_OCCLUDER box;
    float covered[std::size(SIDES)];  ///< How much of each side, seen from outside.
};

/// What only touches with a corner, such as a crate and the floor, is not one part.
class PARTS
{
public:
    void Add(const VQ_PBATCH& batch);
    std::vector<PART> Find();

private:
    uint32_t FindCorner(const VEC3& position);
    size_t FindLeader(size_t triangle);

    std::vector<TRIANGLE> m_triangles;
    std::vector<size_t> m_leaders;  ///< For each triangle, one of its part.
    std::unordered_map<uint64_t, uint32_t> m_corners;
    std::unordered_map<uint64_t, size_t> m_atEdge;
};

bool isAlongAxes(const TRIANGLE& triangle)
{
    const auto& [a, b, c] = triangle.corners;
    return (a.x == b.x && b.x == c.x) || (a.y == b.y && b.y == c.y) || (a.z == b.z && b.z == c.z);
}

/// Its number. Corners within a millimetre are one; those two kilometres apart may be, too.
uint32_t PARTS::FindCorner(const VEC3& position)
{
    uint64_t place = 0;
    for (const float coordinate : {position.x, position.y, position.z})
        place = place << 21 | (static_cast<uint64_t>(std::lround(coordinate * 1000)) & 0x1FFFFF);
    return m_corners.try_emplace(place, m_corners.size()).first->second;
}

size_t PARTS::FindLeader(size_t triangle)
{
    while (m_leaders[triangle] != triangle)
        triangle = m_leaders[triangle] = m_leaders[m_leaders[triangle]];
    return triangle;
}

void PARTS::Add(const VQ_PBATCH& batch)
{
    const VQ_TRIANGLES triangles(batch);
    for (uint32_t i = 0; i < triangles.GetCount(); ++i) {
        const TRIANGLE triangle = triangles.Get(i);
        if (!isAlongAxes(triangle))
            continue;
        const size_t number = m_triangles.size();
        m_triangles.push_back(triangle);
        m_leaders.push_back(number);
        uint64_t corners[3];
        std::ranges::transform(triangle.corners, corners, [&](const VEC3& corner) { return FindCorner(corner); });
        for (int side = 0; side < 3; ++side) {
            const auto [low, high] = std::minmax(corners[side], corners[(side + 1) % 3]);
            m_leaders[FindLeader(number)] = FindLeader(m_atEdge.try_emplace(high << 32 | low, number).first->second);
        }
    }
}

void addPoint(const VEC3& point, VQ_OCCLUDER& box)
{
    for (const auto axis : std::span(AXIS, AXES)) {
        box.minimum.*axis = std::min(box.minimum.*axis, point.*axis);
        box.maximum.*axis = std::max(box.maximum.*axis, point.*axis);
    }
}

void addArea(const TRIANGLE& triangle, PART& part)
{
    const auto& [a, b, c] = triangle.corners;
    const VEC3 normal = cross(b - a, c - a);
    for (size_t i = 0; i < std::size(SIDES); ++i) {
        const float length = normal.*AXIS[SIDES[i].axis];
        const auto isOn = [&](const VEC3& corner) { return SIDES[i].GetDistance(part.box, corner) == 0; };
        if ((SIDES[i].isHigh ? length > 0 : length < 0) && isOn(a) && isOn(b) && isOn(c))
            part.covered[i] += std::abs(length) / 2;
    }
}

std::vector<PART> PARTS::Find()
{
    std::map<size_t, PART> parts;
    for (size_t i = 0; i < m_triangles.size(); ++i) {
        const VEC3& first = m_triangles[i].corners[0];
        PART& part = parts.try_emplace(FindLeader(i), PART{{first, first, 0}, {}}).first->second;
        for (const VEC3& corner : m_triangles[i].corners)
            addPoint(corner, part.box);
    }
    for (size_t i = 0; i < m_triangles.size(); ++i)
        addArea(m_triangles[i], parts.at(FindLeader(i)));
    std::vector<PART> list;
    for (const auto& [leader, part] : parts)
        list.push_back(part);
    return list;
}

// ---- What they hide -------------------------------------------------------------------------------------------------

/// None when the eye is inside, or so near that a part of the box may be cut off.
uint32_t findSeenSides(const VQ_OCCLUDER& box, const VEC3& eye, float nearest)
{
    uint32_t seen = 0;
    float farthest = 0;
    for (const SIDE& side : SIDES) {
        const float distance = side.GetDistance(box, eye);
        seen |= distance > 0 ? side.GetBit() : 0;
        farthest = std::max(farthest, distance);
    }
    return farthest > nearest ? seen : 0;
}

/// How much of the view the seen sides fill: about 1 for a square that is as wide as it is far away.
float getSize(const VQ_OCCLUDER& box, uint32_t seen, const VEC3& eye)
{
    const VEC3 middle = (box.minimum + box.maximum) * 0.5f;
    float size = 0;
    for (const SIDE& side : SIDES)
        if (seen & side.GetBit())
            size += side.GetArea(box) * side.GetDistance(box, eye);
    return size / std::pow(VEC3_distanceSq(&middle, &eye), 1.5f);
}

bool isInView(const VQ_OCCLUDER& box, const VQ_Camera& camera)
{
    const auto& [low, high, sides] = box;
    const VEC3 corners[] = {low,  {high.x, low.y, low.z},  {low.x, high.y, low.z},  {high.x, high.y, low.z},
                            high, {low.x, high.y, high.z}, {high.x, low.y, high.z}, {low.x, low.y, high.z}};
    return VQ_FRUSTUM_testBox(&camera, corners);
}

void addPlane(const VEC3& point, const VEC3& normal, VQ_HIDDEN_SPACE& space)
{
    constexpr float HAIR = 0.01f;  // so that a box does not hide itself, nor what touches its edge in the picture
    space.planes[space.count++] = {normal.x, normal.y, normal.z, HAIR - dot(normal, point)};
}

/// Through the eye and the edge between two sides.
void addEdge(const VQ_OCCLUDER& box, const VEC3& eye, const SIDE& a, const SIDE& b, VQ_HIDDEN_SPACE& space)
{
    VEC3 corner = box.minimum, along = {};
    corner.*AXIS[a.axis] = a.GetPlace(box);
    corner.*AXIS[b.axis] = b.GetPlace(box);
    along.*AXIS[AXES - a.axis - b.axis] = 1;
    VEC3 normal = cross(along, corner - eye);
    if (dot(normal, (box.minimum + box.maximum) * 0.5f - eye) > 0)
        normal = -normal;
    VEC3_normalise(&normal, &normal);
    addPlane(eye, normal, space);
}

VQ_HIDDEN_SPACE makeSpace(const VQ_OCCLUDER& box, uint32_t seen, const VEC3& eye)
{
    VQ_HIDDEN_SPACE space = {};
    for (const SIDE& side : SIDES) {
        if (!(seen & side.GetBit()))
            continue;
        VEC3 normal = {};
        normal.*AXIS[side.axis] = side.isHigh ? 1.0f : -1.0f;
        addPlane(side.isHigh ? box.maximum : box.minimum, normal, space);
        for (const SIDE& other : SIDES)
            if (other.axis != side.axis && !(seen & other.GetBit()))
                addEdge(box, eye, side, other, space);
    }
    return space;
}

}  // namespace

std::vector<VQ_OCCLUDER> VQ_SM_findOccluders(const VQ_MODEL& scene)
{
    constexpr float WHOLE = 0.999f, SMALLEST = 1.5f;  // square metres
    PARTS parts;
    for (const VQ_OBJECT* object : scene.getObjects())
        for (const VQ_PBATCH& batch : std::span(object->batches, object->batchCount))
            if (isSolid(batch))
                parts.Add(batch);
    std::vector<VQ_OCCLUDER> occluders;
    for (auto& [box, covered] : parts.Find()) {
        float largest = 0;
        for (size_t i = 0; i < std::size(SIDES); ++i) {
            const float area = SIDES[i].GetArea(box);
            if (covered[i] < WHOLE * area)
                continue;
            box.solidSides |= SIDES[i].GetBit();
            largest = std::max(largest, area);
        }
        if (largest >= SMALLEST)
            occluders.push_back(box);
    }
    return occluders;
}

void VQ_HIDDEN_SPACES::Add(std::span<const VQ_OCCLUDER> occluders, const VQ_Camera& camera)
{
    constexpr float SMALLEST = 0.02f;
    const VEC3 eye = MTX_getRow(camera.matrix, 3);
    for (const VQ_OCCLUDER& box : occluders) {
        const uint32_t seen = findSeenSides(box, eye, 2 * camera.nearClip);
        const float size = seen && !(seen & ~box.solidSides) ? getSize(box, seen, eye) : 0;
        if (size < SMALLEST || !isInView(box, camera))
            continue;
        VQ_HIDDEN_SPACE* const place =
            count < std::size(spaces) ? &spaces[count++] : std::ranges::min_element(spaces, {}, &VQ_HIDDEN_SPACE::size);
        if (place->size < size) {
            *place = makeSpace(box, seen, eye);
            place->size = size;
        }
    }
}

bool VQ_HIDDEN_SPACES::Hide(const VEC3& centre, float radius) const
{
    return std::ranges::any_of(std::span(spaces, count), [&](const VQ_HIDDEN_SPACE& space) {
        return std::ranges::all_of(std::span(space.planes, space.count), [&](const VEC4& plane) {
            return dot({plane.x, plane.y, plane.z}, centre) + plane.w <= -radius;
        });
    });
}

bool VQ_HIDDEN_SPACES::Hide(const VEC3 (&corners)[8]) const
{
    return std::ranges::any_of(std::span(spaces, count), [&](const VQ_HIDDEN_SPACE& space) {
        return std::ranges::all_of(std::span(space.planes, space.count), [&](const VEC4& plane) {
            return std::ranges::all_of(corners, [&](const VEC3& corner) {
                return dot({plane.x, plane.y, plane.z}, corner) + plane.w <= 0;
            });
        });
    });
}

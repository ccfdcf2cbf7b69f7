#include "tools/builder/obstacles.h"

#include <algorithm>
#include <cmath>

namespace {

std::vector<BUILD_TRIANGLE> findTriangles(const std::vector<MODEL_OBJECT>& objects)
{
    std::vector<BUILD_TRIANGLE> triangles;
    for (const MODEL_OBJECT& object : objects) {
        for (const MODEL_BATCH& batch : object.batches) {
            for (size_t i = 0; i < batch.indices.size(); i += 3) {
                const auto corner = [&](size_t n) { return batch.vertices[batch.indices[i + n]].position; };
                triangles.push_back({corner(0), corner(1) - corner(0), corner(2) - corner(0)});
            }
        }
    }
    return triangles;
}

bool mayHit(const MODEL_BOX& box, const BUILD_RAY& ray, float farthest)
{
    float entry = 0, exit = farthest;
    for (const auto axis : {&VEC3::x, &VEC3::y, &VEC3::z}) {
        const float scale = 1 / ray.direction.*axis;
        const float a = (box.minimum.*axis - ray.origin.*axis) * scale, b = (box.maximum.*axis - ray.origin.*axis) * scale;
        entry = std::max(entry, std::min(a, b));
        exit = std::min(exit, std::max(a, b));
    }
    return entry <= exit + 0.001f;
}

float findHit(const BUILD_TRIANGLE& triangle, const BUILD_RAY& ray)
{
    constexpr float NOTHING = BUILD_OBSTACLES::NOTHING;
    const VEC3 p = cross(ray.direction, triangle.sideB);
    const float determinant = dot(triangle.sideA, p);
    if (std::abs(determinant) < 1e-9f)
        return NOTHING;
    const VEC3 t = ray.origin - triangle.corner, q = cross(t, triangle.sideA);
    const float u = dot(t, p) / determinant, v = dot(ray.direction, q) / determinant;
    const float distance = dot(triangle.sideB, q) / determinant;
    return u >= 0 && v >= 0 && u + v <= 1 && distance > 0 ? distance : NOTHING;
}

}  // namespace

BUILD_OBSTACLES::BUILD_OBSTACLES(const std::vector<MODEL_OBJECT>& objects)
    : m_triangles(findTriangles(objects)), m_whole(MakePart(m_triangles))
{
}

BUILD_OBSTACLES::PART BUILD_OBSTACLES::MakePart(std::span<BUILD_TRIANGLE> triangles)
{
    constexpr size_t FEW = 6;
    if (triangles.empty())
        return {};
    PART part = {.box = {triangles[0].corner, triangles[0].corner}, .triangles = triangles};
    for (const auto& [corner, sideA, sideB] : triangles)
        for (const VEC3& point : {corner, corner + sideA, corner + sideB})
            part.box.Add({point, point});
    if (triangles.size() <= FEW)
        return part;
    const AXIS axis = part.box.FindLongestSide();
    const size_t half = triangles.size() / 2;
    std::ranges::nth_element(triangles, triangles.begin() + half, {},
                             [=](const BUILD_TRIANGLE& triangle) { return triangle.GetCentre().*axis; });
    part.halves = {MakePart(triangles.first(half)), MakePart(triangles.subspan(half))};
    return part;
}

void BUILD_OBSTACLES::Look(const PART& part, const BUILD_RAY& ray, float* nearest)
{
    if (!mayHit(part.box, ray, *nearest))
        return;
    for (const PART& half : part.halves)
        Look(half, ray, nearest);
    if (part.halves.empty())
        for (const BUILD_TRIANGLE& triangle : part.triangles)
            *nearest = std::min(*nearest, findHit(triangle, ray));
}

float BUILD_OBSTACLES::Look(const BUILD_RAY& ray, float farthest) const
{
    float nearest = farthest;
    Look(m_whole, ray, &nearest);
    return nearest < farthest ? nearest : NOTHING;
}

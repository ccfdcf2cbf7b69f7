#include "tools/builder/lighting.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <limits>
#include <span>
#include <thread>

#include "render/state/renderstate.h"
#include "tools/builder/mesh.h"
#include "tools/builder/report.h"

namespace {

constexpr float NOTHING = std::numeric_limits<float>::infinity();

struct TRIANGLE {
    VEC3 corner, sideA, sideB;

    VEC3 GetCentre() const { return corner + (sideA + sideB) * (1.0f / 3); }
};

/// What light does not pass: a box around triangles, which lie in two smaller boxes unless they are few.
struct OBSTACLE {
    MODEL_BOX box;
    std::span<TRIANGLE> triangles;
    std::vector<OBSTACLE> halves;
};

std::vector<TRIANGLE> findTriangles(const std::vector<MODEL_OBJECT>& objects)
{
    std::vector<TRIANGLE> triangles;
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

OBSTACLE makeObstacle(std::span<TRIANGLE> triangles)
{
    constexpr size_t FEW = 6;
    OBSTACLE obstacle = {.box = {triangles[0].corner, triangles[0].corner}, .triangles = triangles};
    for (const auto& [corner, sideA, sideB] : triangles)
        for (const VEC3& point : {corner, corner + sideA, corner + sideB})
            obstacle.box.Add({point, point});
    if (triangles.size() <= FEW)
        return obstacle;
    const AXIS axis = obstacle.box.FindLongestSide();
    const size_t half = triangles.size() / 2;
    std::ranges::nth_element(triangles, triangles.begin() + half, {},
                             [=](const TRIANGLE& triangle) { return triangle.GetCentre().*axis; });
    obstacle.halves = {makeObstacle(triangles.first(half)), makeObstacle(triangles.subspan(half))};
    return obstacle;
}

struct RAY { VEC3 origin, direction; };

bool mayHit(const MODEL_BOX& box, const RAY& ray, float farthest)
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

float findHit(const TRIANGLE& triangle, const RAY& ray)
{
    const VEC3 p = cross(ray.direction, triangle.sideB);
    const float determinant = dot(triangle.sideA, p);
    if (std::abs(determinant) < 1e-9f)
        return NOTHING;
    const VEC3 t = ray.origin - triangle.corner, q = cross(t, triangle.sideA);
    const float u = dot(t, p) / determinant, v = dot(ray.direction, q) / determinant;
    const float distance = dot(triangle.sideB, q) / determinant;
    return u >= 0 && v >= 0 && u + v <= 1 && distance > 0 ? distance : NOTHING;
}

void look(const OBSTACLE& obstacle, const RAY& ray, float* nearest)
{
    if (!mayHit(obstacle.box, ray, *nearest))
        return;
    for (const OBSTACLE& half : obstacle.halves)
        look(half, ray, nearest);
    if (obstacle.halves.empty())
        for (const TRIANGLE& triangle : obstacle.triangles)
            *nearest = std::min(*nearest, findHit(triangle, ray));
}

/// How far one sees from a point, up to `farthest`; further than that, NOTHING.
float look(const OBSTACLE& obstacle, const RAY& ray, float farthest)
{
    float nearest = farthest;
    look(obstacle, ray, &nearest);
    return nearest < farthest ? nearest : NOTHING;
}

/// Evenly spread over the half of all directions that a surface sees, more of them the straighter they fall.
VEC3 makeDirection(const VEC3& normal, int number, int count)
{
    constexpr float GOLDEN_ANGLE = 2.3999632f;
    const float height = std::sqrt(1 - (static_cast<float>(number) + 0.5f) / static_cast<float>(count));
    const float radius = std::sqrt(1 - height * height), angle = GOLDEN_ANGLE * static_cast<float>(number);
    VEC3 side = cross(normal, std::abs(normal.z) > 0.9f ? VEC3{1, 0, 0} : VEC3{0, 0, 1});
    VEC3_normalise(&side, &side);
    return normal * height + side * (radius * std::cos(angle)) + cross(normal, side) * (radius * std::sin(angle));
}

/// What comes from all around: the sky where it can be seen, and less from surfaces that are close.
VEC3 gatherAround(const OBSTACLE& obstacles, const BUILD_LIGHTS& lights, const RAY& surface)
{
    constexpr int RAYS = 100;
    constexpr float CLOSE = 1.6f, FARTHEST = 50;
    VEC3 light{};
    for (int i = 0; i < RAYS; ++i) {
        const float distance = look(obstacles, {surface.origin, makeDirection(surface.direction, i, RAYS)}, FARTHEST);
        light += distance == NOTHING ? lights.sky : lights.ambient * std::min(1.0f, 0.25f + distance / CLOSE);
    }
    return light * (1.0f / RAYS);
}

/// A lamp is a small ball, so its shadows have soft edges.
VEC3 gatherFromLamp(const OBSTACLE& obstacles, const BUILD_LAMP& lamp, const RAY& surface)
{
    constexpr int RAYS = 8;
    constexpr float RADIUS = 0.12f;
    VEC3 direction = lamp.position - surface.origin;
    const float distance = VEC3_normalise(&direction, &direction), facing = dot(direction, surface.direction);
    const float rest = 1 - distance / lamp.reach;
    if (facing <= 0 || rest <= 0)
        return {};
    int seen = 0;
    for (int i = 0; i < RAYS; ++i) {
        VEC3 way = lamp.position + makeDirection(-direction, i, RAYS) * RADIUS - surface.origin;
        const float length = VEC3_normalise(&way, &way);
        seen += look(obstacles, {surface.origin, way}, length - 2 * RADIUS) == NOTHING;
    }
    return lamp.colour * (facing * rest * rest * static_cast<float>(seen) / RAYS);
}

VEC3 gatherFromSun(const OBSTACLE& obstacles, const BUILD_LIGHTS& lights, const RAY& surface)
{
    const float facing = dot(lights.sunDirection, surface.direction);
    if (facing <= 0 || look(obstacles, {surface.origin, lights.sunDirection}, 100) != NOTHING)
        return {};
    return lights.sun * facing;
}

VEC3 gather(const OBSTACLE& obstacles, const BUILD_LIGHTS& lights, const RAY& surface)
{
    VEC3 light = gatherAround(obstacles, lights, surface) + gatherFromSun(obstacles, lights, surface);
    for (const BUILD_LAMP& lamp : lights.lamps)
        light += gatherFromLamp(obstacles, lamp, surface);
    return light;
}

/// Where the light of each vertex is measured: a little off its edges, which may touch other surfaces.
std::vector<VEC3> findPlaces(const MODEL_BATCH& batch)
{
    constexpr float TOWARDS_THE_MIDDLE = 0.1f, ABOVE = 0.01f;
    struct SUM { VEC3 middles; int count; };
    std::vector<SUM> sums(batch.vertices.size());
    for (size_t i = 0; i < batch.indices.size(); i += 3) {
        VEC3 middle{};
        for (size_t corner = i; corner < i + 3; ++corner)
            middle += batch.vertices[batch.indices[corner]].position * (1.0f / 3);
        for (size_t corner = i; corner < i + 3; ++corner) {
            sums[batch.indices[corner]].middles += middle;
            ++sums[batch.indices[corner]].count;
        }
    }
    std::vector<VEC3> places;
    for (size_t i = 0; i < sums.size(); ++i) {
        const auto& [position, normal, colour, u, v] = batch.vertices[i];
        const VEC3 middle = sums[i].middles * (1.0f / static_cast<float>(std::max(sums[i].count, 1)));
        places.push_back(position + (middle - position) * TOWARDS_THE_MIDDLE + normal * ABOVE);
    }
    return places;
}

/// Bright light keeps its colour and never becomes flat white.
uint32_t packLight(const VEC3& light)
{
    const auto soften = [](float value) { return 1 - std::exp(-value); };
    return VQ_packColour(soften(light.x), soften(light.y), soften(light.z), 1);
}

/// Calls the function for each number below `count`, on all processors.
template<class FUNCTION>
void forEach(size_t count, const FUNCTION& function)
{
    std::atomic<size_t> next = 0;
    const auto work = [&] {
        for (size_t i; (i = next++) < count;)
            function(i);
    };
    std::vector<std::jthread> helpers;
    for (unsigned i = 1; i < std::thread::hardware_concurrency(); ++i)
        helpers.emplace_back(work);
    work();
}

}  // namespace

bool BUILD_light(std::vector<MODEL_OBJECT>& objects, const BUILD_LIGHTS& lights, std::span<BUILD_LIGHT_PROBE> probes)
{
    constexpr float LONGEST_SIDE = 0.45f;
    std::vector<TRIANGLE> triangles = findTriangles(objects);
    if (triangles.empty())
        return true;
    const OBSTACLE obstacles = makeObstacle(triangles);
    const auto light = [&](const RAY& surface) { return packLight(gather(obstacles, lights, surface)); };
    for (MODEL_OBJECT& object : objects) {
        for (MODEL_BATCH& batch : object.batches) {
            if (!BUILD_divide(batch, LONGEST_SIDE))
                return BUILD_fail("\"%s\" is too large for its light: make several objects of it.",
                                  object.name.c_str());
            const std::vector<VEC3> places = findPlaces(batch);
            forEach(places.size(), [&](size_t i) { batch.vertices[i].colour = light({places[i], batch.vertices[i].normal}); });
        }
    }
    std::vector<MODEL_BATCH*> batches;
    for (MODEL_OBJECT& object : objects)
        for (MODEL_BATCH& batch : object.batches)
            batches.push_back(&batch);
    forEach(batches.size(), [&](size_t i) { BUILD_join(*batches[i]); });
    forEach(probes.size(), [&](size_t i) { probes[i].colour = light({probes[i].place, {0, 0, 1}}); });
    return true;
}

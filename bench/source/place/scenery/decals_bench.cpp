// Cuts the triangles of a floor to the box of a scorch mark, over the same six planes.
#include <random>
#include <vector>

#include "bench/support/comparison.h"
#include "scenery/decals_local.h"

#if __has_include(<btBulletCollisionCommon.h>)
#include <btBulletCollisionCommon.h>
#include <BulletCollision/NarrowPhaseCollision/btPolyhedralContactClipping.h>
#endif

namespace {

constexpr MARK_BOX BOX = {.half = 1, .depth = 0.2f};

struct TRIANGLE {
    VEC3 corners[3];
};

/// Half a metre wide; about a half of them reach the box.
const std::vector<TRIANGLE>& getFloor()
{
    static const std::vector<TRIANGLE> s_floor = [] {
        std::vector<TRIANGLE> floor;
        std::minstd_rand random(1);
        const auto draw = [&](float most) { return std::uniform_real_distribution<float>(-most, most)(random); };
        for (int i = 0; i < 1000; ++i) {
            const VEC3 place = {draw(1.6f), draw(1.6f), draw(0.1f)};
            floor.push_back({place, place + VEC3{0.5f, draw(0.1f), draw(0.05f)}, place + VEC3{draw(0.1f), 0.5f, 0}});
        }
        return floor;
    }();
    return s_floor;
}

void cutOurs(benchmark::State& state)
{
    for (auto _ : state) {
        uint32_t corners = 0;
        for (const TRIANGLE& triangle : getFloor()) {
            MARK_POLYGON polygon;
            for (const VEC3& corner : triangle.corners)
                polygon.Add(corner);
            corners += BOX.Cut(polygon) ? polygon.count : 0;
        }
        benchmark::DoNotOptimize(corners);
    }
}

#if __has_include(<btBulletCollisionCommon.h>)
void cutBullets(benchmark::State& state)
{
    const struct {
        btVector3 normal;
        btScalar distance;
    } planes[] = {
        {{1, 0, 0}, -BOX.half}, {{-1, 0, 0}, -BOX.half}, {{0, 1, 0}, -BOX.half},
        {{0, -1, 0}, -BOX.half}, {{0, 0, 1}, -BOX.depth}, {{0, 0, -1}, -BOX.depth},
    };
    btVertexArray polygon, rest;
    for (auto _ : state) {
        int corners = 0;
        for (const TRIANGLE& triangle : getFloor()) {
            polygon.resize(0);
            for (const VEC3& corner : triangle.corners)
                polygon.push_back({corner.x, corner.y, corner.z});
            for (const auto& [normal, distance] : planes) {
                rest.resize(0);
                btPolyhedralContactClipping::clipFace(polygon, rest, normal, distance);
                polygon.copyFromArray(rest);
            }
            corners += polygon.size();
        }
        benchmark::DoNotOptimize(corners);
    }
}
#else
constexpr void (*cutBullets)(benchmark::State&) = nullptr;
#endif

const COMPARISON s_cut("cut 1,000 triangles to a mark's box",
                       {{"MARK_BOX::Cut", cutOurs}, {"btPolyhedralContactClipping", cutBullets}});

}  // namespace

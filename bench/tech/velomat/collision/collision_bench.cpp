// Contacts between random pairs of shapes, about half of which touch, and between a box and 32 triangles of ground.
#include <array>
#include <cstdio>
#include <memory>
#include <random>
#include <vector>

#include "bench/support/comparison.h"
#include "velomat/body.h"
#include "velomat/collision/terrain.h"
#if __has_include(<ode/ode.h>)
#include <ode/ode.h>
#define HAS_ODE 1
#else
using dGeomID = void*;
// With dGeomID declared as a plain pointer, SHAPE keeps the same members whether or not the
// library is present.
#define HAS_ODE 0
#endif

namespace {

constexpr int PAIR_COUNT = 4096, ROOM = 16;
using enum PrimitiveKind;

float number(float from, float to)
{
    // The fixed seed repeats the same sequence in each run. All shapes and the ground draw from
    // this one generator, so their values also depend on which tables were built earlier.
    static std::minstd_rand s_random(1);
    return std::uniform_real_distribution<float>(from, to)(s_random);
}

/// One shape, as we and as ODE know it.
struct SHAPE {
    std::unique_ptr<CPrimitive> ours;
    dGeomID ode = nullptr;

    SHAPE(PrimitiveKind kind, float range);
};

#if HAS_ODE
dGeomID makeOde(const CPrimitive& shape, const CVector3& size, const CVector3& centre, const CMatrix33& axes)
{
    dInitODE2(0);
    const auto& [x, y, z] = axes.row;
    // A ray has its start and direction set directly, so it needs no rotation. It begins at the
    // centre and runs size.z along the third axis, the same direction and length that SHAPE gives
    // to CLineSegment.
    if (shape.kind == Segment) {
        const dGeomID ray = dCreateRay(nullptr, size.z);
        dGeomRaySet(ray, centre.x, centre.y, centre.z, z.x, z.y, z.z);
        return ray;
    }
    // ODE takes full side lengths for a box, and a radius and then the length without the caps for
    // a capsule. A kind that is none of those tested becomes a sphere.
    const dGeomID geometry = shape.kind == Box       ? dCreateBox(nullptr, size.x, size.y, size.z)
                             : shape.kind == Capsule ? dCreateCapsule(nullptr, size.x, size.z)
                                                     : dCreateSphere(nullptr, size.x);
    // dMatrix3 is three rows of four with an unused last column. The axes are rows on our side and
    // columns in ODE, hence the transposed order.
    const dMatrix3 rotation = {x.x, y.x, z.x, 0, x.y, y.y, z.y, 0, x.z, y.z, z.z, 0};
    dGeomSetPosition(geometry, centre.x, centre.y, centre.z);
    dGeomSetRotation(geometry, rotation);
    return geometry;
}
#else
dGeomID makeOde(const CPrimitive&, const CVector3&, const CVector3&, const CMatrix33&)
{
    return nullptr;
}
#endif

SHAPE::SHAPE(PrimitiveKind kind, float range)
{
    CRigidBody place;
    // Braces fix the evaluation order from left to right, so the numbers drawn go to the same
    // components with any compiler.
    place.position = {number(-range, range), number(-range, range), number(-range, range)};
    place.orientation = {number(-1, 1), number(-1, 1), number(-1, 1), number(-1, 1)};
    place.Refresh();
    // All three numbers are drawn whatever the kind, though a sphere uses only x and a capsule x
    // and z. Each shape thus makes ten calls to number, and changing a kind does not shift the
    // values of later shapes.
    const CVector3 size = {number(0.3f, 1), number(0.3f, 2), number(0.3f, 2)};
    // Boxes, spheres and capsules are made at the origin without a turn, and TakeBodyPosition then
    // gives them their place.
    if (kind == Box)
        ours = std::make_unique<CBox>(CVector3{}, size);
    else if (kind == Sphere)
        ours = std::make_unique<CSphere>(CVector3{}, size.x, nullptr);
    else if (kind == Capsule)
        ours = std::make_unique<CCapsule>(CVector3{}, size.x, size.z, nullptr);
    else
        ours = std::make_unique<CLineSegment>(CVector3{}, place.rotation.row[2], size.z);
    ours->TakeBodyPosition(place);
    ode = makeOde(*ours, size, place.position, place.rotation);
}

using PAIRS = std::vector<std::array<SHAPE, 2>>;

template<PrimitiveKind A, PrimitiveKind B>
const PAIRS& pairs()
{
    // Built at the first call for each A and B and kept until exit. Both libraries are therefore
    // timed on the same pairs, and building them stays outside the timed loops.
    static const PAIRS s_pairs = [] {
        PAIRS result;
        for (int i = 0; i < PAIR_COUNT; ++i)
            result.push_back({SHAPE(A, 1.2f), SHAPE(B, 1.2f)});
        return result;
    }();
    return s_pairs;
}

template<PrimitiveKind A, PrimitiveKind B>
void collide(benchmark::State& state)
{
    const PAIRS& all = pairs<A, B>();
    CContact contacts[ROOM];
    size_t i = 0;
    for (auto _ : state) {
        const auto& [a, b] = all[i++ % PAIR_COUNT];
        // Collide gets a pointer to the count, so it is set to the full room again in each round.
        int32_t count = ROOM;
        benchmark::DoNotOptimize(a.ours->Collide(*b.ours, contacts, &count));
    }
}

#if HAS_ODE
/// Says how often we miss an overlap that ODE finds.
template<PrimitiveKind A, PrimitiveKind B>
bool compareAnswers()
{
    int touching = 0, missed = 0;
    for (const auto& [a, b] : pairs<A, B>()) {
        CContact contacts[ROOM];
        dContactGeom others[ROOM];
        int32_t count = ROOM;
        const int found = dCollide(a.ode, b.ode, ROOM, others, sizeof(dContactGeom));
        touching += found > 0;
        // Our side is asked only where ODE found a contact. Overlaps no deeper than 1e-4 are not
        // counted as missed: a depth of 5e-5 adds to touching alone. With a segment the depth is
        // ignored, because for a ray ODE stores the distance along it there.
        missed += found > 0 && !a.ours->Collide(*b.ours, contacts, &count) && (B == Segment || others[0].depth > 1e-4);
    }
    std::printf("of %d pairs %d touch, and %d of these are missed\n", PAIR_COUNT, touching, missed);
    return true;
}

template<PrimitiveKind A, PrimitiveKind B>
void collideOde(benchmark::State& state)
{
    // The benchmark function can be entered several times while the number of rounds is being
    // settled. The static makes the comparison run and print once for each A and B, before timing
    // begins.
    [[maybe_unused]] static const bool s_compared = compareAnswers<A, B>();
    const PAIRS& all = pairs<A, B>();
    dContactGeom contacts[ROOM];
    size_t i = 0;
    for (auto _ : state) {
        const auto& [a, b] = all[i++ % PAIR_COUNT];
        benchmark::DoNotOptimize(dCollide(a.ode, b.ode, ROOM, contacts, sizeof(dContactGeom)));
    }
}
#else
template<PrimitiveKind, PrimitiveKind>
constexpr void (*collideOde)(benchmark::State&) = nullptr;
#endif

/// Four by four squares of uneven ground.
struct GROUND {
    std::vector<CVector3> vertices, normals;
    std::vector<std::array<int32_t, 3>> triangles;

    GROUND()
    {
        // A grid of five by five points, 0.5 apart, from -1 to 1 on both axes. Point 7, for
        // example, lies at x 0 and y -0.5.
        for (int i = 0; i < 25; ++i)
            vertices.push_back({float(i % 5) * 0.5f - 1, float(i / 5) * 0.5f - 1, number(-0.1f, 0.1f)});
        for (int i = 0; i < 16; ++i) {
            // Each row has five points but four squares, hence the two factors. Square 5 has
            // corner 6 and gives the triangles 6, 7, 12 and 6, 12, 11.
            const int corner = i / 4 * 5 + i % 4;
            Add(corner, corner + 1, corner + 6);
            Add(corner, corner + 6, corner + 5);
        }
    }
    void Add(int a, int b, int c)
    {
        // The indices are stored as a, c, b, while the normal comes from the order a, b, c, which
        // runs anticlockwise seen from above and so points up. Code that reads the triangles has
        // to know of this swap.
        triangles.push_back({a, c, b});
        normals.push_back(Unit(cross(vertices[b] - vertices[a], vertices[c] - vertices[a])));
    }
};

const GROUND& ground()
{
    static const GROUND s_ground;
    return s_ground;
}

template<PrimitiveKind KIND>
const std::vector<SHAPE>& shapes()
{
    static const std::vector<SHAPE> s_shapes = [] {
        std::vector<SHAPE> result;
        for (int i = 0; i < PAIR_COUNT; ++i)
            result.emplace_back(KIND, 0.6f);
        return result;
    }();
    return s_shapes;
}

template<PrimitiveKind KIND>
void collideGround(benchmark::State& state)
{
    const TERRAIN terrain = {ground().vertices, ground().triangles, ground().normals};
    CContact contacts[80];
    size_t i = 0;
    for (auto _ : state) {
        const CPrimitive& shape = *shapes<KIND>()[i++ % PAIR_COUNT].ours;
        int32_t count = 80;
        // The branch not taken is discarded at compile time. Any KIND other than Box is cast to
        // CCapsule without a check, so this may be used only with Box and Capsule.
        if constexpr (KIND == Box)
            BoxTerrainCD::Collide(static_cast<const CBox&>(shape), terrain, 0.01f, 0.2f, contacts, &count);
        else
            CapsuleTerrainCD::Collide(static_cast<const CCapsule&>(shape), terrain, 0.08f, contacts, &count);
        benchmark::DoNotOptimize(count);
    }
}

#if HAS_ODE
dGeomID groundOde()
{
    // ODE keeps pointers to the indices and vertices instead of copying them, so both must outlive
    // the mesh. The caller holds the mesh in a static, so this vector is filled only once.
    static std::vector<uint32_t> s_indices;
    // The names undo the swap made by GROUND::Add, so ODE gets the winding that agrees with the
    // upward normals.
    for (const auto& [a, c, b] : ground().triangles)
        s_indices.insert(s_indices.end(), {uint32_t(a), uint32_t(b), uint32_t(c)});
    const dTriMeshDataID data = dGeomTriMeshDataCreate();
    dGeomTriMeshDataBuildSingle(data, ground().vertices.data(), sizeof(CVector3), int(ground().vertices.size()),
                                s_indices.data(), int(s_indices.size()), 3 * sizeof(uint32_t));
    return dCreateTriMesh(nullptr, data, nullptr, nullptr, nullptr);
}

template<PrimitiveKind KIND>
void collideGroundOde(benchmark::State& state)
{
    // Called only to build the shapes before timing starts; inside the loop the call then just
    // returns the finished table.
    shapes<KIND>();
    static const dGeomID s_mesh = groundOde();
    dContactGeom contacts[80];
    size_t i = 0;
    for (auto _ : state)
        benchmark::DoNotOptimize(
            dCollide(s_mesh, shapes<KIND>()[i++ % PAIR_COUNT].ode, 80, contacts, sizeof(dContactGeom)));
}
#else
template<PrimitiveKind>
constexpr void (*collideGroundOde)(benchmark::State&) = nullptr;
#endif

template<PrimitiveKind A, PrimitiveKind B>
struct PAIR_COMPARISON : COMPARISON {
    explicit PAIR_COMPARISON(const char* title)
        : COMPARISON(title, {{"Collide", collide<A, B>}, {"ODE", collideOde<A, B>}})
    {
    }
};

const PAIR_COMPARISON<Box, Box> s_boxes("two boxes");
const PAIR_COMPARISON<Box, Sphere> s_boxSphere("box and sphere");
const PAIR_COMPARISON<Box, Capsule> s_boxCapsule("box and capsule");
// The segment has to be the second kind in a pair, because compareAnswers tests only B for it.
const PAIR_COMPARISON<Box, Segment> s_boxSegment("box and segment");
const PAIR_COMPARISON<Sphere, Sphere> s_spheres("two spheres");
const PAIR_COMPARISON<Capsule, Sphere> s_capsuleSphere("capsule and sphere");
const PAIR_COMPARISON<Capsule, Capsule> s_capsules("two capsules");
const PAIR_COMPARISON<Sphere, Segment> s_sphereSegment("sphere and segment");
const PAIR_COMPARISON<Capsule, Segment> s_capsuleSegment("capsule and segment");

const COMPARISON s_boxGround("box and 32 triangles",
                             {{"BoxTerrainCD", collideGround<Box>}, {"ODE", collideGroundOde<Box>}});
const COMPARISON s_capsuleGround("capsule and 32 triangles",
                                 {{"CapsuleTerrainCD", collideGround<Capsule>}, {"ODE", collideGroundOde<Capsule>}});

}  // namespace

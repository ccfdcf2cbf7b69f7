/*
 * Checks rays, spheres, capsules and boxes against triangle meshes. Small hand-made meshes give
 * distances and contacts that can be worked out on paper. Larger ones are queried through a plain
 * tree, a quantized tree and no tree at all, and the treeless answer serves as the reference. A
 * model must be built or loaded and then given its mesh before a collider can use it; results
 * arrive in a hit list for rays and in a cache for volumes.
 */
#include "meshtrees/colliders.h"

#include "base/files/bytereader.h"

#include "meshtrees/savedmodel.h"
#include "tests/support/platform_test.h"
#include "tests/tech/meshtrees/samplemesh.h"
#include "velomat/body.h"

using ColliderTest = PlatformTest;
using testing::ElementsAre;

TEST(IndexContainerTest, GrowsByTwo)
{
    IndexContainer list;
    std::vector<uint32_t> capacities;
    // Memory is first taken for two entries and then doubled when full: 2, 4, 8.
    for (uint32_t i = 0; i < 5; ++i)
        capacities.push_back(list.Add(i).GetCapacity());
    EXPECT_THAT(capacities, ElementsAre(2, 2, 4, 4, 8));
    EXPECT_THAT(list.GetEntries(), ElementsAre(0, 1, 2, 3, 4));
    // Reset keeps the memory for reuse, while Empty gives it up.
    list.Reset();
    EXPECT_EQ(list.GetCapacity(), 8u);
    list.Resize(50);
    EXPECT_EQ(list.GetCapacity(), 50u);
    list.Empty();
    EXPECT_EQ(list.GetCapacity(), 0u);
}

/// A floor of two triangles, and another one 2 m above it: once as it is, once among so many others that it has a tree.
static SAMPLE_MESH makeFloors(uint32_t otherCount)
{
    // Triangles 0 and 1 form the lower floor, 2 and 3 the upper. They are wound counterclockwise
    // seen from above, so their front sides face up.
    std::vector<IndexedTriangle> triangles = {{{0, 1, 2}}, {{0, 2, 3}}, {{4, 5, 6}}, {{4, 6, 7}}};
    std::vector<VEC3> vertices = {{0, 0, 0}, {4, 0, 0}, {4, 4, 0}, {0, 4, 0},
                                  {0, 0, 2}, {4, 0, 2}, {4, 4, 2}, {0, 4, 2}};
    for (uint32_t i = 0; i < otherCount; ++i) {
        // These triangles stand upright in the plane y = 0, so they enlarge the mesh without
        // meeting the rays of the tests, which run at y = 1.
        triangles.push_back({{i + 8, 4, 5}});
        vertices.push_back({float(i), 0, 90});
    }
    return {std::move(triangles), std::move(vertices)};
}

TEST_F(ColliderTest, RaysReportWhatTheirSettingsAskFor)
{
    // The downward ray starts at height 5 and meets the floors after 3 and 5 m. The upward one
    // starts at -5 and meets the lower floor after 5 m, from behind. The third passes the edge at
    // x = 4.
    const RAY down = {{3, 1, 5}, {0, 0, -1}}, up = {{3, 1, -5}, {0, 0, 1}}, beside = {{5, 1, 5}, {0, 0, -1}};
    const struct {
        const char* what;
        RAY ray;
        float length;
        bool closest, culling, first;
        std::vector<float> distances;
    } cases[] = {
        {"the upper floor hides the lower", down, FLT_MAX, true, true, false, {3}},
        {"all floors, upwards in the order of the tree", down, FLT_MAX, false, true, false, {5, 3}},
        {"any floor", down, FLT_MAX, false, true, true, {5}},
        {"a segment that ends above the floors", down, 3, true, true, false, {}},
        {"one that just reaches", down, 3.001f, false, true, false, {3}},
        {"from below there is nothing to hit", up, FLT_MAX, true, true, false, {}},
        {"unless back sides count", up, FLT_MAX, true, false, false, {5}},
        {"past the edge", beside, FLT_MAX, true, false, false, {}},
    };
    for (const uint32_t otherCount : {0, 40}) {
        const SAMPLE_MESH mesh = makeFloors(otherCount);
        HybridModel model;
        ASSERT_TRUE(model.Build(mesh) && model.SetMesh(&mesh, "floors"));
        HitFaceList hits;
        HybridRayCollider collider;
        for (const auto& [what, ray, length, closest, culling, first, distances] : cases) {
            SCOPED_TRACE(what);
            collider.flags = first * COLLIDER_FIRST_CONTACT;
            collider.closestHit = closest;
            collider.culling = culling;
            collider.maximumDistance = length;
            collider.destination = &hits;
            // A value that no hit can give. It must still be there after a miss, and also for a
            // model without a tree, which does not write the cache.
            uint32_t cache = 99;
            ASSERT_TRUE(collider.Collide(ray, &model, nullptr, &cache));
            std::vector<float> found;
            for (uint32_t i = 0; i < hits.GetFaceCount(); ++i)
                found.push_back(hits.GetFace(i).distance);
            EXPECT_EQ(found, distances);
            EXPECT_EQ(collider.HasContact(), !distances.empty());
            EXPECT_EQ(cache, distances.empty() || !model.GetTree() ? 99 : hits.GetFace(0).face);

            // Without a list the query must still succeed and report the contact.
            collider.destination = nullptr;
            EXPECT_TRUE(collider.Collide(ray, &model));
            EXPECT_EQ(collider.HasContact(), !distances.empty()) << "without a list";
        }
    }
}

TEST_F(ColliderTest, RaysFindAMovedModelAndTheirLastTriangle)
{
    const SAMPLE_MESH mesh = makeFloors(40);
    HybridModel model;
    ASSERT_TRUE(model.Build(mesh) && model.SetMesh(&mesh, "floors"));
    // The rows are the images of the axes, followed by the place. The ray at (9, 23, 31) is at (3,
    // 1, 1) in the model, since 23 - 20 = 3 and 10 - 9 = 1. That is between the floors, so it
    // meets triangle 0 of the lower one after 1 m.
    const MTX world = {{{0, 1, 0, 0}, {-1, 0, 0, 0}, {0, 0, 1, 0}, {10, 20, 30, 1}}};  // a quarter to the left
    HitFaceList hits;
    HybridRayCollider collider;
    collider.destination = &hits;
    collider.flags = COLLIDER_FIRST_CONTACT | COLLIDER_TEMPORAL_COHERENCE;
    // No triangle is remembered at first. The first query stores 0 here, and the second tries that
    // triangle before the tree and sets COLLIDER_TEMPORAL_HIT.
    uint32_t last = UINT32_MAX;
    for (const bool isAgain : {false, true}) {
        ASSERT_TRUE(collider.Collide({{9, 23, 31}, {0, 0, -1}}, &model, &world, &last));
        EXPECT_EQ(hits.GetFace(0).distance, 1);
        EXPECT_EQ(last, 0u);
        EXPECT_EQ((collider.flags & COLLIDER_TEMPORAL_HIT) != 0, isAgain);
    }
}

TEST_F(ColliderTest, WithoutAMeshThereIsNothingToAsk)
{
    const SAMPLE_MESH mesh = makeFloors(0);
    HybridModel good, empty;
    // The model called empty is built but never given its mesh, so its queries must fail just like
    // those on a null model.
    ASSERT_TRUE(good.Build(mesh) && good.SetMesh(&mesh, "floors") && empty.Build(mesh));
    HitFaceList hits;
    VolumeCache cache;
    HybridRayCollider ray;
    HybridSphereCollider sphere;
    ray.destination = &hits;
    // The ray passes both floors. The sphere lies on the diagonal of the lower floor and touches
    // its two triangles, while the upper floor is out of reach.
    EXPECT_TRUE(ray.Collide({{3, 1, 5}, {0, 0, -1}}, &good) && sphere.Collide(cache, {{2, 2, 0}, 1, nullptr}, &good));
    for (const HybridModel* model : {static_cast<const HybridModel*>(nullptr), static_cast<const HybridModel*>(&empty)})
    {
        EXPECT_FALSE(ray.Collide({{3, 1, 5}, {0, 0, -1}}, model));
        EXPECT_FALSE(sphere.Collide(cache, {{2, 2, 0}, 1, nullptr}, model));
    }
    // A refused query leaves the earlier results alone, so both counts are still those of the good
    // model.
    EXPECT_EQ(hits.GetFaceCount(), 2u) << "of the query before";
    EXPECT_EQ(cache.touchedTriangles.GetCount(), 2u);
}

TEST(ColliderSettingsTest, AreChecked)
{
    constexpr uint32_t FIRST = COLLIDER_FIRST_CONTACT, COHERENT = COLLIDER_TEMPORAL_COHERENCE;
    // The third row breaks two rules at once, and its message shows that the distance is checked
    // before the flags.
    const struct { uint32_t flags; bool closest; float length; std::string message; } cases[] = {
        {0, true, 5, ""},
        {FIRST | COHERENT, false, 5, ""},
        {COHERENT, true, -1, "Higher distance bound must be positive!"},
        {COHERENT, true, 5, "Temporal coherence only works with First contact mode!"},
        {FIRST | COHERENT, true, 5, "Closest hit doesn't work with First contact mode!"},
        {COLLIDER_NO_PRIMITIVE_TESTS, false, 5, "SkipPrimitiveTests not possible for RayCollider ! (not implemented)"},
    };
    for (const auto& [flags, closest, length, message] : cases) {
        HybridRayCollider collider;
        collider.flags = flags;
        collider.closestHit = closest;
        collider.maximumDistance = length;
        const char* found = collider.ValidateSettings();
        // Valid settings give null, which is turned into the empty message of the table.
        EXPECT_EQ(found ? found : "", message);
    }
    HybridBoxCollider box;
    EXPECT_EQ(box.ValidateSettings(), nullptr);
    box.flags = COHERENT;
    EXPECT_STREQ(box.ValidateSettings(), "Temporal coherence only works with First contact mode!");
}

// ---- Volumes --------------------------------------------------------------------------------------------------------

/// One collider of each kind, behind one call.
struct VOLUME_COLLIDERS {
    HybridSphereCollider sphere;
    HybridCapsuleCollider capsule;
    HybridBoxCollider box;
    VolumeCache cache;

    std::vector<uint32_t> Collide(const CPrimitive& shape, const HybridModel& model, uint32_t flags = 0)
    {
        // Setting the flags of all three also clears what an earlier query left in the idle ones.
        // The contact check below relies on that, as it asks all three together.
        sphere.flags = capsule.flags = box.flags = flags;
        EXPECT_TRUE(
            shape.kind == PrimitiveKind::Sphere ? sphere.Collide(cache, static_cast<const CSphere&>(shape), &model)
            : shape.kind == PrimitiveKind::Box  ? box.Collide(cache, static_cast<const CBox&>(shape), &model)
                                                : capsule.Collide(cache, static_cast<const CCapsule&>(shape), &model));
        const auto touched = cache.touchedTriangles.GetEntries();
        EXPECT_EQ(sphere.HasContact() || capsule.HasContact() || box.HasContact(), !touched.empty());
        // Copied, because the next query reuses the cache.
        return {touched.begin(), touched.end()};
    }
};

static CCapsule makeCapsule(const VEC3& start, float radius, float length, const VEC3& axis)
{
    CCapsule capsule(start, radius, length, nullptr);
    // The core of the capsule runs from start along this axis for the given length, so start is
    // one end and not the middle.
    capsule.axis = axis;
    return capsule;
}

static CBox makeBox(const VEC3& centre, const VEC3& halfExtents, const CMatrix33& axes)
{
    // The constructor takes full sizes, hence the doubling.
    CBox box(centre, halfExtents * 2);
    box.orientation = axes;
    return box;
}

TEST_F(ColliderTest, VolumesTouchWhatIsWithinTheirReach)
{
    // Half the square root of 2, the sine and cosine of 45 degrees. TILTED turns a box about the x
    // axis so that it stands on an edge; with half extents of 1 that edge lies 2 * R below the
    // centre.
    constexpr float R = 0.70710678f;
    constexpr CMatrix33 TILTED = {{{1, 0, 0}, {0, R, R}, {0, -R, R}}};
    // A floor, and a wall whose upper edge runs along the y axis.
    const SAMPLE_MESH mesh({{{0, 1, 2}}, {{3, 4, 5}}},
                           {{0, 0, 0}, {4, 0, 0}, {0, 4, 0}, {-9, -2, 0}, {-9, 2, 0}, {-9, 0, -3}});
    HybridModel model;
    ASSERT_TRUE(model.Build(mesh) && model.SetMesh(&mesh, "mesh"));

    // Each sphere is exactly its radius away from the mesh. The one at the corner (4, 0, 0) is off
    // by 0.6 and -0.8, which makes a distance of 1.
    CSphere onFace({1, 1, 1}, 1, nullptr), besideEdge({2, -1, 0}, 1, nullptr), atCorner({4.6f, -0.8f, 0}, 1, nullptr);
    CCapsule standing = makeCapsule({1, 1, 0.5f}, 0.5f, 2, {0, 0, 1}),
             lying = makeCapsule({1, 1, 0.5f}, 0.5f, 1, {1, 0, 0});
    // The core crosses the plane of the floor outside the triangle. Its x and y each exceed the
    // slanted edge x + y = 4 by R / 2, which is a distance of 0.5, the radius.
    CCapsule across = makeCapsule({2 + R / 2, 2 + R / 2, -1}, 0.5f, 2, {0, 0, 1});
    CCapsule alongEdge = makeCapsule({1, -0.5f, 0}, 0.5f, 9, {1, 0, 0});
    CBox flat = makeBox({1, 1, 0.25f}, {0.5f, 0.5f, 0.25f}, kIdentityMatrix33);
    CBox edgeOnFace = makeBox({1, 1, 2 * R}, {0.2f, 1, 1}, TILTED),
         edgeOnEdge = makeBox({-9, 0, 2 * R}, {1, 1, 1}, TILTED);
    const struct {
        const char* what;
        CPrimitive& shape;  ///< Just touching.
        VEC3 away;
    } cases[] = {
        {"a sphere on a face", onFace, {0, 0, 1}},
        {"a sphere beside an edge", besideEdge, {0, -1, 0}},
        {"a sphere at a corner", atCorner, {0.6f, -0.8f, 0}},
        {"a standing capsule", standing, {0, 0, 1}},
        {"a lying capsule", lying, {0, 0, 1}},
        {"a capsule through the plane, beside an edge", across, {R, R, 0}},
        {"a capsule along an edge", alongEdge, {0, -1, 0}},
        {"a box on a face", flat, {0, 0, 1}},
        {"a box with an edge on a face", edgeOnFace, {0, 0, 1}},
        {"a box with an edge across another", edgeOnEdge, {0, 0, 1}},
    };
    VOLUME_COLLIDERS colliders;
    for (const auto& [what, shape, away] : cases) {
        SCOPED_TRACE(what);
        const VEC3 place = shape.position;
        // A millimetre towards the mesh has to touch exactly one triangle, and a millimetre away
        // from it none. This catches a reach that is too long as well as one that is too short.
        shape.position = place - away * 0.001f;
        EXPECT_EQ(colliders.Collide(shape, model).size(), 1u);
        shape.position = place + away * 0.001f;
        EXPECT_EQ(colliders.Collide(shape, model).size(), 0u);
    }
    // The core now runs from -1 to 1, so both its ends are well away from the triangle although it
    // passes through it.
    standing.position.z = -1;
    EXPECT_EQ(colliders.Collide(standing, model).size(), 1u) << "with its core through the triangle";
}

// ---- With and without a tree ----------------------------------------------------------------------------------------

/// The same mesh, once with each kind of tree and once without.
struct MODELS {
    explicit MODELS(const SAMPLE_MESH& mesh)
    {
        // Build would give a mesh of this size a tree, so the treeless model is loaded from a
        // handwritten header instead.
        constexpr uint32_t WITHOUT_TREE[] = {TAG_OPC_HYBRIDMODEL, 0, 1, MODEL_SINGLE_NODE};
        ByteReader in(WITHOUT_TREE, sizeof WITHOUT_TREE);
        EXPECT_TRUE(single.Load(in, "single") && single.SetMesh(&mesh, "single"));
        // Index 0 is the plain tree and index 1 the quantized one. GetTree is checked because a
        // model that fell back to no tree would make the comparison worthless.
        for (const bool isQuantized : {false, true})
            EXPECT_TRUE(trees[isQuantized].Build(mesh, {.isQuantized = isQuantized}) &&
                        trees[isQuantized].SetMesh(&mesh, "tree") && trees[isQuantized].GetTree());
    }
    HybridModel single, trees[2];
};

struct RANDOM_PLACES {
    // The fixed seed repeats the same places on each run, so a failure can be reproduced.
    std::minstd_rand random{2};

    VEC3 operator()(float reach)
    {
        std::uniform_real_distribution<float> number(-reach, reach);
        // Braces evaluate the three calls from left to right; with parentheses their order would
        // be left open.
        return VEC3{number(random), number(random), number(random)};
    }
};

constexpr uint32_t NOTHING = UINT32_MAX;

/// Asks for the nearest hit, or for all and picks the first of the nearest.
static uint32_t findNearest(const RAY& ray, float length, const HybridModel& model, bool listsAll = false)
{
    HitFaceList hits;
    HybridRayCollider collider;
    collider.closestHit = !listsAll;
    collider.destination = &hits;
    collider.maximumDistance = length;
    EXPECT_TRUE(collider.Collide(ray, &model));
    // Only hits nearer than this count. Because the comparison below is strict, the first of
    // several equally near faces is kept.
    HitFace nearest = {.face = NOTHING, .distance = length};
    for (uint32_t i = 0; i < hits.GetFaceCount(); ++i)
        if (hits.GetFace(i).distance < nearest.distance)
            nearest = hits.GetFace(i);
    return nearest.face;
}

TEST_F(ColliderTest, TreesLeaveNothingOut)
{
    const SAMPLE_MESH mesh = scatterTriangles(2000);
    const MODELS models(mesh);
    RANDOM_PLACES place;
    VOLUME_COLLIDERS colliders;
    int hitCount = 0;
    size_t touchedCount = 0;
    for (int i = 0; i < 300; ++i) {
        CRigidBody body;
        body.position = place(12);
        body.orientation = {place(1).x, place(1).y, place(1).z, 1};
        // Derives the rotation from the orientation, so it must run before the axis and the box
        // read it.
        body.Refresh();
        const VEC3& axis = body.rotation.row[2];
        const CSphere sphere(body.position, 1.5f, nullptr);
        const CCapsule capsule = makeCapsule(body.position, 0.5f, 3, axis);
        const CBox box = makeBox(body.position, {0.3f, 1, 2}, body.rotation);
        const uint32_t nearest = findNearest({body.position, axis}, 10, models.single);
        hitCount += nearest != NOTHING;
        for (const HybridModel& tree : models.trees) {
            EXPECT_EQ(findNearest({body.position, axis}, 10, tree), nearest);
            for (const CPrimitive* shape : std::initializer_list<const CPrimitive*>{&sphere, &capsule, &box}) {
                const std::vector<uint32_t> touched = colliders.Collide(*shape, models.single);
                // A tree visits the triangles in another order, so only the set of them is
                // compared.
                EXPECT_THAT(colliders.Collide(*shape, tree), testing::UnorderedElementsAreArray(touched));
                // With first contact the list holds one triangle if anything is touched and none
                // otherwise; which one is left open.
                EXPECT_EQ(colliders.Collide(*shape, tree, COLLIDER_FIRST_CONTACT).size(), !touched.empty());
                touchedCount += touched.size();
            }
        }
    }
    // Guards against a run in which hardly anything is hit and the comparisons above agree on
    // nothing.
    EXPECT_GT(hitCount, 50);
    EXPECT_GT(touchedCount, 1000u);
}

/// Where the tiles of a floor meet, several are hit at one distance.
TEST_F(ColliderTest, FloorsHaveNoGapsBetweenTheirTiles)
{
    // 21 vertices a side make 20 by 20 tiles of two triangles each.
    constexpr uint32_t SIDE = 21;
    std::vector<IndexedTriangle> triangles;
    std::vector<VEC3> vertices;
    for (uint32_t i = 0; i < SIDE * SIDE; ++i) {
        // Near 1000 neighbouring floats are about 0.00006 apart, so these coordinates are rounded
        // and put the edge tests under strain.
        vertices.push_back({1000.3f + float(i % SIDE) * 0.7f, float(i / SIDE) * 0.7f, 0.1f});
        // The first row and column have no tile behind them. Vertex 22 is the first with one: it
        // gives the triangles 0, 1, 22 and 0, 22, 21.
        if (i % SIDE && i / SIDE) {
            triangles.push_back({{i - SIDE - 1, i - SIDE, i}});
            triangles.push_back({{i - SIDE - 1, i, i - 1}});
        }
    }
    const SAMPLE_MESH mesh(std::move(triangles), std::move(vertices));
    const MODELS models(mesh);
    RANDOM_PLACES place;
    for (const VEC3& corner : mesh.ownVertices)
        for (int i = 0; i < 10; ++i) {
            // The height part lies between -2.5 and -0.5, so the ray points down onto the front
            // sides and its length is never zero.
            VEC3 way = place(1) - VEC3{0, 0, 1.5f};
            VEC3_normalise(&way, &way);
            // Aims straight at a vertex, 5 m away and half the length of the ray. Inside the floor
            // six triangles meet there.
            const RAY ray = {corner - way * 5, way};
            const bool isHit = findNearest(ray, 10, models.single) != NOTHING;
            for (const HybridModel& tree : models.trees) {
                const uint32_t nearest = findNearest(ray, 10, tree);
                // At the rim a ray may hit or miss through rounding, so the trees only have to
                // agree with the treeless model.
                EXPECT_EQ(nearest != NOTHING, isHit);
                // Compared within one tree, because the treeless model goes through equally near
                // faces in another order and may name a different one.
                EXPECT_EQ(nearest, findNearest(ray, 10, tree, true)) << "the first in the tree's order";
            }
        }
}

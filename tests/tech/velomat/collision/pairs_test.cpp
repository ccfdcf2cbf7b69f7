/*
 * Tests contacts between pairs of solids. Random pairs are checked against gapBetween, which
 * measures the distance without using the collision code; the fixed cases pin contact counts,
 * depths, normals and the behaviour at edges, shared centres and full buffers. CONTACTS makes the
 * Collide call and keeps its result for the checks. Which shape is asked matters throughout,
 * because it can decide which one is body A and whether Overlaps answers at all.
 */
#include "velomat/collision/pairs.h"

#include "tests/tech/velomat/collision/shapes.h"
#include "velomat/body.h"

using enum PrimitiveKind;

// Collide takes count as the room in the array and gives it back as the number of contacts found.
// The capacity must therefore not exceed the 32 entries of the array.
struct CONTACTS {
    CContact all[32];
    int32_t count = 32;
    bool touching;

    CONTACTS(const CPrimitive& asked, const CPrimitive& other, int32_t capacity = 32) : count(capacity)
    {
        touching = asked.Collide(other, all, &count);
    }
    // Needs at least one contact: with a count of 0 this would return the first entry, which then
    // stands for no contact.
    const CContact& deepest() const
    {
        return *std::max_element(all, all + count, [](const auto& a, const auto& b) { return a.depth < b.depth; });
    }
};

TEST(Pairs, TouchWhenTheyOverlapAndPartAlongTheNormal)
{
    ANY_SHAPE any;
    // The second of each pair is round, because gapBetween can only search along a round shape's
    // core.
    const PrimitiveKind pairs[][2] = {
        {Box, Sphere}, {Box, Capsule}, {Sphere, Sphere}, {Capsule, Sphere}, {Capsule, Capsule}};
    for (const auto& [first, second] : pairs)
        for (int i = 0; i < 20000; ++i) {
            // Every other pair shares its axes, so that parallel faces and cores are tried as well
            // as skewed ones.
            const CMatrix33 axes = any.orientation();
            const auto a = any.make(first, {}, axes),
                       b = any.make(second, any.point(1.5f), i % 2 ? any.orientation() : axes);
            SCOPED_TRACE(testing::Message() << "kinds " << int(first) << int(second) << " try " << i);

            const float gap = gapBetween(*a, *b);
            const CONTACTS contacts(*b, *a);
            // Closer to touching than this, rounding may decide either way.
            if (std::fabs(gap) > 1e-4f) {
                ASSERT_EQ(contacts.touching, gap < 0) << gap;
                // The round shape has to be the one asked; a box asked about a sphere says no.
                ASSERT_EQ(b->Overlaps(*a), gap < 0);
            }
            if (contacts.count == 0)
                continue;
            for (int32_t k = 0; k < contacts.count; ++k)
                ASSERT_NEAR(VEC3_length(&contacts.all[k].normal), 1, 1e-4f);

            // Two equal kinds: the capsule that is asked is body B, the sphere is body A.
            const float side = first == Sphere ? -1.0f : 1.0f;
            // Moving body A along the normal by the depth must part the shapes. If the sphere
            // asked is body A, then a is body B and goes the other way.
            a->position += contacts.deepest().normal * (side * (contacts.deepest().depth + 1e-3f));
            const float slope =
                second == Capsule && first == Box ? 0.1f : 0;  // a capsule may lie on a face at an angle
            ASSERT_GT(gapBetween(*a, *b), -1e-3f - slope);
        }
}

TEST(Pairs, BoxesOnEachOther)
{
    const float overlap = 0.01f, diagonal = std::sqrt(0.5f);
    const CMatrix33 turned = {{{diagonal, diagonal, 0}, {-diagonal, diagonal, 0}, {0, 0, 1}}};
    // The half heights add up to 1, so a centre at 0.99 leaves an overlap of 0.01. Two equal
    // squares turned by 45 degrees share an octagon, hence 8 contacts. These are found with room
    // for 9, while room for 8 gives none at all and not a shortened list.
    const struct {
        const char* name;
        CVector3 lowerSize, upperSize, upperCentre;
        CMatrix33 upperAxes;
        int32_t capacity, count;
        float depth;
    } cases[] = {
        {"a crate on a table", {2, 2, 1}, {1, 1, 1}, {0, 0, 1 - overlap}, kIdentityMatrix33, 32, 4, overlap},
        {"equal crates", {1, 1, 1}, {1, 1, 1}, {0, 0, 1 - overlap}, kIdentityMatrix33, 32, 1, overlap},
        {"turned by 45 degrees", {1, 1, 1}, {1, 1, 1}, {0, 0, 1 - overlap}, turned, 9, 8, overlap},
        {"no room for all", {1, 1, 1}, {1, 1, 1}, {0, 0, 1 - overlap}, turned, 8, 0, 0},
        {"touching", {2, 2, 1}, {1, 1, 1}, {0, 0, 1}, kIdentityMatrix33, 32, 1, 0},
    };
    for (const auto& [name, lowerSize, upperSize, upperCentre, upperAxes, capacity, count, depth] : cases) {
        SCOPED_TRACE(name);
        CBox lower({}, lowerSize), upper(upperCentre, upperSize);
        // Set by hand, because a new box does not start out along the world's axes.
        lower.orientation = kIdentityMatrix33;
        upper.orientation = upperAxes;
        const CONTACTS contacts(lower, upper, capacity);
        EXPECT_EQ(contacts.touching, count > 0);
        ASSERT_EQ(contacts.count, count);
        for (int32_t i = 0; i < count; ++i) {
            expectNear(contacts.all[i].normal, {0, 0, -1});
            EXPECT_NEAR(contacts.all[i].depth, depth, 1e-5f);
        }
        // The plain overlap test needs no room for contacts, so it says yes even where Collide
        // gave up.
        EXPECT_TRUE(BoxBoxOverlap(lower, upper));
    }
}

// Rounding gives such boxes edges that are not quite parallel, and these must not seem to part them.
TEST(Pairs, BoxesOfOneOrientationUpToRounding)
{
    ANY_SHAPE any;
    for (int i = 0; i < 20000; ++i) {
        CMatrix33 axes = any.orientation();
        CBox a({}, {1, 1, 1}), b({}, {1, 1, 1});
        a.orientation = axes;
        b.orientation = QuaternionToMatrix(MatrixToQuaternion(axes));
        // The boxes overlap by 0.01 along the first axis and by at least 0.1 along the second, so
        // the first must supply the normal.
        b.position = axes.row[0] * 0.99f + axes.row[1] * any.number(-0.9f, 0.9f);
        const CONTACTS contacts(a, b);
        ASSERT_TRUE(contacts.touching) << i;
        ASSERT_LT(dot(contacts.all[0].normal, axes.row[0]), -0.99f);
    }
}

TEST(Pairs, BoxEdgesCross)
{
    const float diagonal = std::sqrt(0.5f);
    // Both boxes stand on edge, with edges 0.707 from their centres. Centres 2 * 0.707 - 0.05
    // apart make the edges cross 0.05 deep, above x = 0.2.
    CBox lower({}, {4, 1, 1}), upper({0.2f, 0, 2 * diagonal - 0.05f}, {1, 4, 1});
    lower.orientation = {{{1, 0, 0}, {0, diagonal, diagonal}, {0, -diagonal, diagonal}}};
    upper.orientation = {{{diagonal, 0, diagonal}, {0, 1, 0}, {-diagonal, 0, diagonal}}};
    const CONTACTS contacts(upper, lower);
    ASSERT_EQ(contacts.count, 1);
    expectNear(contacts.all[0].normal, {0, 0, 1});
    EXPECT_NEAR(contacts.all[0].depth, 0.05f, 1e-5f);
    EXPECT_NEAR(contacts.all[0].point.x, 0.2f, 1e-5f);
}

// A capsule whose core has sunk into an edge still leaves on its own side.
TEST(Pairs, CapsuleAcrossABoxEdge)
{
    CBox box({}, {2, 2, 2});
    box.orientation = kIdentityMatrix33;
    CCapsule capsule({}, 0.3f, 2, nullptr);
    capsule.axis = Unit({1, -1, 1});
    for (const float height : {1.1f, 0.9f}) {
        // The position is the start of the core, so one unit axis back puts the middle at (height,
        // height, 0). The box's edge is at (1, 1): at 1.1 the core passes outside it, at 0.9
        // inside.
        capsule.position = CVector3{height, height, 0} - capsule.axis;
        const CONTACTS contacts(capsule, box);
        ASSERT_EQ(contacts.count, 1);
        EXPECT_LT(dot(contacts.all[0].normal, {1, 1, 0}), -0.5f) << height;
    }
}

TEST(Pairs, CapsulesOnABox)
{
    CBox box({}, {2, 2, 2});
    box.orientation = kIdentityMatrix33;
    // The box's top is at 1 and the radius is 0.25. Core ends at 1.01 and 1.19 still give two
    // contacts, ends at 0.99 and 1.21 only one. Beside the edge each axis is just 0.2 away, but
    // the true distance is sqrt(0.08) = 0.283, more than the radius.
    const struct {
        const char* name;
        CVector3 middle, half;
        int32_t count;
    } cases[] = {
        {"lying", {0, 0, 1.2f}, {0.5f, 0, 0}, 2},
        {"lying, a little raised", {0, 0, 1.1f}, {0.5f, 0, 0.09f}, 2},
        {"steeper", {0, 0, 1.1f}, {0.5f, 0, 0.11f}, 1},
        {"standing", {0, 0, 1.7f}, {0, 0, 0.5f}, 1},
        {"sticking out", {0.8f, 0, 1.2f}, {0.5f, 0, 0}, 2},
        {"beside an upright edge, near on each axis", {1.2f, 1.2f, 0}, {0, 0, 2}, 0},
    };
    for (const auto& [name, middle, half, count] : cases) {
        SCOPED_TRACE(name);
        CCapsule capsule(middle - half, 0.25f, 2 * VEC3_length(&half), nullptr);
        capsule.axis = Unit(half);
        const CONTACTS contacts(capsule, box);
        EXPECT_EQ(contacts.count, count);
        EXPECT_EQ(contacts.touching, count > 0);
        for (int32_t i = 0; i < contacts.count; ++i)
            expectNear(contacts.all[i].normal, {0, 0, -1});
    }
}

TEST(Pairs, DeepSpheresLeaveABoxByTheNearestFace)
{
    CBox box({}, {2, 2, 4});
    box.orientation = kIdentityMatrix33;
    // The depth is the way to the face plus the radius: 0.1 + 0.25 = 0.35, and through the far end
    // 2 + 0.25 = 2.25. A sphere that just touches still gives a contact, with depth 0.
    const struct {
        CVector3 centre, normal;
        float depth;
    } cases[] = {
        {{0.9f, 0.5f, 0}, {-1, 0, 0}, 0.35f},
        {{-0.9f, 0.5f, 0}, {1, 0, 0}, 0.35f},
        {{0.5f, 0.5f, 0}, {0, 0, 1}, 2.25f},  // of two nearest faces neither is taken
        {{1.25f, 0, 0}, {-1, 0, 0}, 0},
    };
    for (const auto& [centre, normal, depth] : cases) {
        const CONTACTS contacts(CSphere(centre, 0.25f, nullptr), box);
        ASSERT_EQ(contacts.count, 1);
        expectNear(contacts.all[0].normal, normal);
        EXPECT_NEAR(contacts.all[0].depth, depth, 1e-5f);
    }
}

TEST(Pairs, ShapesWithOneCentreStillPart)
{
    // The middle of each of the three is (1, 1, 1), so the offset between them has no direction.
    // The normal falls back to z, and the depth is the sum of the radii.
    const CSphere sphere({1, 1, 1}, 0.5f, nullptr);
    CCapsule capsule({1, 1, 0}, 0.5f, 2, nullptr), across({0, 1, 1}, 0.5f, 2, nullptr);
    across.axis = {1, 0, 0};
    for (const auto& [a, b] : std::initializer_list<std::pair<const CPrimitive*, const CPrimitive*>>{
             {&sphere, &sphere}, {&sphere, &capsule}, {&capsule, &across}})
    {
        const CONTACTS contacts(*a, *b);
        ASSERT_EQ(contacts.count, 1);
        expectNear(contacts.all[0].normal, {0, 0, 1});
        EXPECT_EQ(contacts.all[0].depth, 1);
    }
}

TEST(Pairs, ContactsNameTheBodies)
{
    CRigidBody body;
    CBox box({}, {1, 1, 1});
    CSphere sphere({}, 0.5f, &body);
    box.coefficientB = 0.5f;
    sphere.coefficientB = 0.8f;
    box.coefficientA = 2;
    sphere.coefficientA = 3;
    const CONTACTS contacts(sphere, box);
    EXPECT_EQ(contacts.all[0].bodyA, nullptr);  // the box, whichever is asked
    EXPECT_EQ(contacts.all[0].bodyB, &body);
    // The coefficients of the two shapes are multiplied: 0.5 * 0.8 = 0.4 and 2 * 3 = 6.
    EXPECT_FLOAT_EQ(contacts.all[0].friction, 0.4f);
    EXPECT_EQ(contacts.all[0].coefficientA, 6);

    // Without room for a contact Collide reports no touch, although the shapes overlap.
    EXPECT_FALSE(CONTACTS(sphere, box, 0).touching);
    EXPECT_TRUE(sphere.Overlaps(box));
    EXPECT_FALSE(box.Overlaps(sphere));  // callers count on it

    // A shape with this kind meets nothing, whether it is asked or asked about.
    sphere.kind = static_cast<PrimitiveKind>(4);
    EXPECT_FALSE(CONTACTS(box, sphere).touching);
    EXPECT_FALSE(sphere.Overlaps(box));
}

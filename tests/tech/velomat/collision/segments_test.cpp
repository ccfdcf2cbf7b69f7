/*
 * Tests segments against boxes, spheres and capsules. Random ones are compared with the distance
 * that gapBetween finds, and fixed ones pin the point and normal of the hit. Overlapping and
 * hitting are different questions here: a segment wholly inside a box overlaps it but crosses no
 * surface, so it has no hit.
 */
#include "tests/tech/velomat/collision/shapes.h"

using enum PrimitiveKind;

TEST(Segments, HitWhatTheyMeet)
{
    ANY_SHAPE any;
    for (const PrimitiveKind kind : {Box, Sphere, Capsule})
        for (int i = 0; i < 20000; ++i) {
            const CMatrix33 axes = any.orientation();
            const auto solid = any.make(kind, {}, axes),
                       segment = any.make(Segment, any.point(3), i % 2 ? any.orientation() : axes);
            SCOPED_TRACE(testing::Message() << "kind " << int(kind) << " try " << i);

            const float gap = gapBetween(*solid, *segment);
            if (std::fabs(gap) > 1e-4f) {
                // A segment has no radius and distanceTo is 0 inside a box, so the gap there is 0
                // and never negative; hence the <=.
                ASSERT_EQ(solid->Overlaps(*segment), gap <= 0) << gap;
            }
            CContact hit;
            // Goes in as room for one contact and comes back as 0 on a miss.
            int32_t count = 1;
            const bool isHit = segment->Collide(*solid, &hit, &count);
            ASSERT_EQ(isHit, count == 1);
            // A segment that starts inside may end before it reaches the surface, so the gap
            // foretells a hit only for starts outside.
            if (distanceTo(*solid, segment->position) > 1e-3f && std::fabs(gap) > 1e-3f) {
                ASSERT_EQ(isHit, gap <= 0);
            }
            if (isHit && kind != Capsule) {
                ASSERT_NEAR(distanceTo(*solid, hit.point), 0, 1e-4f);
            }
        }
}

TEST(Segments, WhereAndOnWhichSide)
{
    CBox box({}, {2, 2, 2});
    box.orientation = kIdentityMatrix33;
    const CSphere sphere({}, 1, nullptr);
    const CCapsule capsule({0, 0, -1}, 0.5f, 2, nullptr);
    const CVector3 none = {};
    // The normal points out of the solid whether the segment enters or leaves. Grazing a sphere
    // counts as a hit, but running within a face's plane does not. The capsule's core reaches from
    // z = -1 to 1, so its top is at 1.5.
    const struct {
        const char* name;
        const CPrimitive& solid;
        CVector3 start, direction;
        float length;
        CVector3 point, normal;
    } cases[] = {
        {"into a box", box, {-3, 0, 0}, {1, 0, 0}, 9, {-1, 0, 0}, {-1, 0, 0}},
        {"out of a box", box, {0.5f, 0, 0}, {1, 0, 0}, 9, {1, 0, 0}, {1, 0, 0}},
        {"inside a box", box, {0, 0, 0}, {1, 0, 0}, 0.5f, none, none},
        {"in a face's plane", box, {-0.5f, 0, 1}, {1, 0, 0}, 1, none, none},
        {"into a sphere", sphere, {0, -3, 0}, {0, 1, 0}, 9, {0, -1, 0}, {0, -1, 0}},
        {"out of a sphere", sphere, {0, 0, 0}, {0, 1, 0}, 9, {0, 1, 0}, {0, 1, 0}},
        {"along a sphere", sphere, {-3, 0, 1}, {1, 0, 0}, 9, {0, 0, 1}, {0, 0, 1}},
        {"short of a sphere", sphere, {0, -3, 0}, {0, 1, 0}, 1, none, none},
        {"across a capsule", capsule, {-3, 0, 0}, {1, 0, 0}, 9, {-0.5f, 0, 0}, {-1, 0, 0}},
        {"straight down into a standing capsule", capsule, {0, 0, 9}, {0, 0, -1}, 20, {0, 0, 1.5f}, {0, 0, 1}},
        {"nowhere", sphere, {0, 0, 0}, {0, 0, 0}, 1, none, none},
    };
    for (const auto& [name, solid, start, direction, length, point, normal] : cases) {
        SCOPED_TRACE(name);
        CContact hit;
        int32_t count = 1;
        // A zero normal in the table marks a miss. Here the solid is asked, while the random test
        // asks the segment.
        ASSERT_EQ(solid.Collide(CLineSegment(start, direction, length), &hit, &count), dot(normal, normal) > 0);
        if (count == 0)
            continue;
        expectNear(hit.point, point);
        expectNear(hit.normal, normal);
    }

    // Without length it is a point.
    EXPECT_TRUE(capsule.Overlaps(CLineSegment({0.4f, 0, 0}, {}, 1)));
    EXPECT_FALSE(capsule.Overlaps(CLineSegment({0.6f, 0, 0}, {}, 1)));

    CVector3 point;
    VEC4 normal;
    EXPECT_TRUE(CLineSegment({0, -3, 0}, {0, 1, 0}, 9).HitSphere(sphere, &point, &normal));
    expectNear(point, {0, -1, 0});
    // Passes 2 from the core, well beyond the radius.
    EXPECT_FALSE(CLineSegment({2, -3, 0}, {0, 1, 0}, 9).HitCapsule(capsule, &point, &normal));
}

/*
 * Tests how primitives are placed, measured and enclosed. A turned body serves as the reference
 * for the placing calls, which differ in whether they take an offset and an orientation of their
 * own. The expected values show what position means for each shape: the centre of a sphere or box,
 * but one end of a capsule's core.
 */
#include "velomat/collision/primitives.h"

#include <gtest/gtest.h>

#include "tests/tech/velomat/collision/shapes.h"
#include "velomat/body.h"

static CRigidBody turnedBody()
{
    CRigidBody body;
    body.SetPosition({0, 0, 10});
    // A quarter turn about z. Refresh has to follow, so that the rotation matrix agrees with the
    // quaternion before shapes read it.
    body.SetOrientationQuaternion(0, 0, std::sqrt(0.5f), std::sqrt(0.5f));
    body.Refresh();
    return body;
}

TEST(Primitives, FollowTheirBody)
{
    const CRigidBody body = turnedBody();
    const CVector3 offset = {1, 0, 2}, there = body.position + ToWorld(body.rotation, offset);
    // The third row is -x, so a shape's third axis ends up along the body's first axis, reversed.
    const CMatrix33 onItsSide = {{{0, 0, 1}, {0, 1, 0}, {-1, 0, 0}}};

    CSphere sphere({}, 0.5f, nullptr);
    sphere.PlaceOnBody(body, offset, onItsSide);
    expectNear(sphere.position, there);
    // A sphere takes the place but keeps its default orientation, as turning it changes nothing.
    expectNear(sphere.orientation.row[0], kPrimitiveDefaultOrientation.row[0]);

    CBox box({}, {2, 4, 4});
    box.PlaceAtOffset(body, offset);
    expectNear(box.orientation.row[0], body.rotation.row[0]);
    box.PlaceOnBody(body, offset, onItsSide);
    expectNear(box.position, there);
    expectNear(box.orientation.row[2], -body.rotation.row[0]);

    // The core is centred on the point and runs down the third axis.
    CCapsule capsule({}, 0.5f, 2, nullptr);
    capsule.TakeBodyPosition(body);
    // The core is 2 long and runs downwards, so it starts 1 above the body's height of 10.
    expectNear(capsule.position, {0, 0, 11});
    expectNear(capsule.axis, {0, 0, -1});
    capsule.PlaceAtOffset(body, offset);
    expectNear(capsule.position, there + CVector3{0, 0, 1});
    capsule.PlaceOnBody(body, offset, onItsSide);
    expectNear(capsule.position + capsule.axis, there);
    expectNear(capsule.axis, body.rotation.row[0]);
}

TEST(Primitives, Sizes)
{
    CBox box({}, {2, 4, 4});
    // The half sizes are 1, 2 and 2, and sqrt(1 + 4 + 4) = 3.
    EXPECT_EQ(box.halfDiagonal, 3);
    EXPECT_FLOAT_EQ(box.GetBoundingRadius(), 3 * std::sqrt(2.0f));
    const CCapsule capsule({}, 0.5f, 2, nullptr);
    // The field is measured from the middle of the core, 1 + 0.5; the method gives 2 + 0.5, enough
    // to cover the capsule from its position at one end.
    EXPECT_EQ(capsule.boundingRadius, 1.5f);
    EXPECT_EQ(capsule.GetBoundingRadius(), 2.5f);

    CVector3 corners[8];
    box.PlaceUpright({1, 1, 1}, 0);
    // With 0 as the last argument the box stays at the origin; with 2 it goes to the given centre.
    expectNear(box.position, {});
    box.PlaceUpright({1, 1, 1}, 2);
    box.GetCorners(corners);
    expectNear(corners[1], {2, -1, -1});
    expectNear(corners[7], {0, 3, 3});
}

TEST(Primitives, CapsulesAlongAnAxis)
{
    CCapsule capsule({}, 0.5f, 2, nullptr);
    capsule.SetAxisIndex({1, 2, 3}, 0);
    // The given point is the middle, so the core starts half its length before it: 1 - 1 = 0.
    // SetFromMatrix below takes its point as the start unchanged.
    expectNear(capsule.position, {0, 2, 3});
    expectNear(capsule.axis, {1, 0, 0});
    capsule.SetFromMatrix({1, 2, 3}, {});
    expectNear(capsule.position, {1, 2, 3});
    expectNear(capsule.axis, {});
}

TEST(Primitives, EnclosingBox)
{
    CBox box({}, {});
    const CBox room({0, 0, 0}, {4, 2, 2}), crate({0, 1, 0}, {1, 1, 1});  // y is a new box's first axis
    const CSphere ball({0, 0, 0}, 1, nullptr), far({0, 6, 0}, 1, nullptr);
    const CLineSegment segment;
    // The result is 5 percent larger than the shapes need. The two balls apart reach from y = -1
    // to 7, so the centre is 3 and the half size 4 * 1.05 = 4.2. The segment adds nothing.
    const struct {
        const char* name;
        std::vector<const CPrimitive*> shapes;
        CVector3 centre, halfExtents;
    } cases[] = {
        {"one inside the other", {&room, &crate}, {0, 0, 0}, {2.1f, 1.05f, 1.05f}},
        {"the other way round", {&crate, &room}, {0, 0, 0}, {2.1f, 1.05f, 1.05f}},
        {"equal spheres", {&ball, &ball, &segment}, {0, 0, 0}, {1.05f, 1.05f, 1.05f}},
        {"apart", {&ball, &far}, {0, 3, 0}, {4.2f, 1.05f, 1.05f}},
    };
    for (const auto& [name, shapes, centre, halfExtents] : cases) {
        SCOPED_TRACE(name);
        box.Enclose(shapes.data(), static_cast<int32_t>(shapes.size()));
        expectNear(box.position, centre);
        expectNear(box.halfExtents, halfExtents);
    }
    EXPECT_EQ(box.halfDiagonal, CBox({}, {2, 2, 2}).halfDiagonal);  // of the first, as callers expect

    // Capsules of furniture models have their position in the middle.
    CCapsule barrel({0, 0, 5}, 1, 2, nullptr);
    barrel.orientation = kIdentityMatrix33;
    const CPrimitive* const shapes[] = {&barrel};
    box.Enclose(shapes, 1);
    expectNear(box.position, {0, 0, 5});
    // Along the core it is half the length plus the radius, 1 + 1 = 2, and then the margin.
    expectNear(box.halfExtents, {1.05f, 1.05f, 2.1f});
}

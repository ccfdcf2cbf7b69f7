/*
 * Checks rigid body motion against values worked out by hand, and the matrix helpers that it rests
 * on. MakeBody supplies a body with known mass and inertia; a test then gives it impulses, forces
 * or speeds, calls Integrate, and compares the resulting state through Near. Orientation is tested
 * by sending rotations through a quaternion and back, and the remaining tests cover inverting a
 * symmetric matrix and building tangents.
 */
#include "velomat/body.h"
#include <gmock/gmock.h>

namespace {

constexpr CVector3 GRAVITY = {0, 0, -9.81f};

// Compares by the length of the difference, not by component, and prints the actual vector when a
// match fails.
MATCHER_P(Near, expected, "")
{
    const CVector3 difference = arg - expected;
    *result_listener << "(" << arg.x << ", " << arg.y << ", " << arg.z << ")";
    return VEC3_length(&difference) < 1e-4f;
}

// With mass 2 and unit inertia, an impulse of 1 changes the speed by 0.5 and an angular impulse of
// 1 changes the spin by 1.
CRigidBody MakeBody(const CVector3& inertia = {1, 1, 1}, float mass = 2)
{
    CRigidBody body;
    body.SetMassProperties(GRAVITY, inertia, mass, false);
    return body;
}

TEST(Bodies, FallAndRespondToImpulsesAndForces)
{
    // Position moves with the velocity after the step, not before it: falling for 0.01 gives -9.81
    // * 0.01 = -0.0981, and then -0.0981 * 0.01 = -0.000981.
    const struct {
        const char* what;
        void (*prepare)(CRigidBody& body);
        float timeStep;
        CVector3 velocity, spin, position;
    } cases[] = {
        {"falls", [](CRigidBody&) {}, 0.01f, {0, 0, -0.0981f}, {}, {0, 0, -0.000981f}},
        {"an impulse works once, whatever the time",
         [](CRigidBody& b) {
             b.AddForce({1, 0, 0});
         },
         0,
         {0.5f, 0, 0},
         {},
         {}},
        {"an impulse beside the centre turns",
         [](CRigidBody& b) {
             // The force comes first and the point second. The spin is point x force: (1, 0, 0) x
             // (0, 0, 1) = (0, -1, 0).
             b.AddForceAtPoint({0, 0, 1}, {1, 0, 0});
         },
         0,
         {0, 0, 0.5f},
         {0, -1, 0},
         {}},
        {"a force works for the step",
         [](CRigidBody& b) {
             // The upward 19.62 is mass times gravity and cancels the fall. Sideways, 8 / 2 * 0.5
             // gives a speed of 2, and 2 * 0.5 a distance of 1.
             b.AddContinuousForce({8, 0, 19.62f});
         },
         0.5f,
         {2, 0, 0},
         {},
         {1, 0, 0}},
        {"acceleration has a limit",
         [](CRigidBody& b) {
             // Unlimited, this would be more than 500 downwards; the expected speed of 1 after 0.1
             // means a limit of 10.
             b.AddContinuousForce({0, 0, -1000});
         },
         0.1f,
         {0, 0, -1},
         {},
         {0, 0, -0.1f}},
        {"speeds have limits",
         [](CRigidBody& b) {
             // Linear speed is cut on each axis by itself, so z keeps its 5 while x and y stop at
             // 20.
             b.SetLinearVelocityXYZ(30, -25, 5);
             b.SetAngularVelocityXYZ(0, 0, 30);
         },
         0,
         {20, -20, 5},
         {0, 0, 25.12f},
         {}},
        {"damping balances gravity",
         [](CRigidBody& b) {
             // Damping takes off speed / time, here 0.981 / 0.1 = 9.81, which is just what gravity
             // adds.
             b.linearDampingTime = 0.1f;
             b.SetLinearVelocityXYZ(0, 0, -0.981f);
         },
         0.01f,
         {0, 0, -0.981f},
         {},
         {0, 0, -0.00981f}},
    };
    for (const auto& [what, prepare, timeStep, velocity, spin, position] : cases) {
        CRigidBody body = MakeBody();
        prepare(body);
        body.Integrate(timeStep);
        EXPECT_THAT(body.GetLinearVelocity(), Near(velocity)) << what;
        EXPECT_THAT(body.GetAngularVelocity(), Near(spin)) << what;
        EXPECT_THAT(body.GetPosition(), Near(position)) << what;
    }
}

TEST(Bodies, KeepAForceForTheNextStepThatTakesTime)
{
    CRigidBody body = MakeBody();
    body.AddContinuousForce({2, 0, 0});
    // A step of no time must not use up the force. The next step turns it into 2 / 2 * 0.1 = 0.1,
    // and the one after must add nothing.
    body.Integrate(0);
    EXPECT_THAT(body.GetMotionDirection(), Near(CVector3{}));
    body.Integrate(0.1f);
    body.Integrate(0.1f);
    EXPECT_FLOAT_EQ(body.GetLinearVelocity().x, 0.1f);
}

TEST(Bodies, WithoutMassStayWhereTheyAre)
{
    CRigidBody body = MakeBody({0, 0, 0}, 0);
    body.SetPosition({1, 2, 3});
    body.AddForceAtPoint({5, 5, 5}, {0, 0, 0});
    body.Integrate(0.01f);
    EXPECT_THAT(body.GetPosition(), Near(CVector3{1, 2, 3}));
    EXPECT_THAT(body.GetLinearVelocity(), Near(CVector3{}));
}

TEST(Bodies, TurnFreelyWithTheirMomentum)
{
    // About the middle axis a book tumbles; its angular momentum stays.
    CRigidBody body = MakeBody({1, 1.1f, 1.3f});
    // The small spins about the other two axes start the tumbling.
    body.SetAngularVelocityXYZ(0.01f, 2, 0.01f);
    body.Integrate(0);
    const CVector3 momentum = ToLocal(body.inertia, body.GetAngularVelocity());
    for (int i = 0; i < 2000; i++)
        body.Integrate(0.001f);
    const CVector3 change = ToLocal(body.inertia, body.GetAngularVelocity()) - momentum;
    // The momentum is about 1.1 * 2 = 2.2 long, so this allows a drift of about one percent over 2
    // seconds.
    EXPECT_LT(VEC3_length(&change), 0.02f);
}

TEST(Bodies, TakeTheirOrientationFromAnyRotation)
{
    // All four ways through the conversion: by the trace, and by each of the diagonal's elements.
    const CVector3 axes[] = {{1, 2, 3}, {1, 0.1f, 0.1f}, {0.1f, 1, 0.1f}, {0.1f, 0.1f, 1}};
    for (const CVector3& axis : axes) {
        for (const float angle : {0.0f, 0.5f, 3.0f, 3.14159265f, -2.5f}) {
            CRigidBody turned = MakeBody();
            // Spin times time is the angle, so dividing by the axis's length gives the wanted
            // turn: for {1, 2, 3} and 3 radians the time is about 0.8.
            turned.IntegrateOrientation(axis, angle / VEC3_length(&axis));
            turned.Refresh();
            CMatrix33 rows = turned.GetRotation();
            CRigidBody copy = MakeBody();
            copy.SetOrientation(rows);
            copy.Refresh();
            for (int i = 0; i < 3; i++)
                EXPECT_THAT(copy.GetRotation().row[i], Near(turned.GetRotation().row[i])) << angle << " row " << i;
        }
    }

    CMatrix33 identity = kIdentityMatrix33, halfTurn = {{{-1, 0, 0}, {0, -1, 0}, {0, 0, 1}}};
    // Both signs of a quaternion mean the same rotation; this pins the sign that the conversion
    // picks.
    EXPECT_FLOAT_EQ(MatrixToQuaternion(identity).w, -1);
    EXPECT_FLOAT_EQ(MatrixToQuaternion(halfTurn).z, 1);

    CRigidBody body = MakeBody();
    body.SetRotationAboutAxis(MATH_PI / 2, 2);
    body.SetRotationAboutAxis(MATH_PI / 2, 0);
    // The second turn adds to the first. Had it replaced it, the first row would still be the x
    // axis, which a turn about x leaves alone.
    EXPECT_THAT(body.GetRotation().row[0], Near(CVector3{0, 0, 1}));
}

TEST(Matrices, InvertWhenTheyAreSymmetric)
{
    const CMatrix33 matrix = {{{4, 1, 0}, {1, 3, 2}, {0, 2, 5}}}, inverse = InvertSymmetric3x3(matrix);
    for (int row = 0; row < 3; ++row) {
        // As the matrix is symmetric its rows are also its columns, so each product must be a row
        // of the identity.
        const CVector3 product = ToWorld(inverse, matrix.row[row]);
        EXPECT_NEAR(product.x, row == 0, 1e-6f);
        EXPECT_NEAR(product.y, row == 1, 1e-6f);
        EXPECT_NEAR(product.z, row == 2, 1e-6f);
    }
}

TEST(Bodies, TangentsLieAcrossTheNormal)
{
    for (const CVector3& normal : {CVector3{0, 0, 1}, CVector3{1, 0, 0}, CVector3{0, -1, 0}, CVector3{0.6f, 0, -0.8f}})
    {
        CVector3 t1, t2;
        MakeTangentBasis(normal, &t1, &t2);
        EXPECT_NEAR(dot(normal, t1), 0, 1e-6f);
        EXPECT_NEAR(dot(t1, t1), 1, 1e-6f);
        // The order of the cross product fixes the handedness: normal, t1 and t2 form a
        // right-handed frame.
        EXPECT_THAT(cross(normal, t1), Near(t2));
    }
}

}  // namespace

/*
 * Runs small scenes through the constraint solver and checks how high, how fast or at what angle
 * the bodies end. A scene makes its bodies, ties them with contacts that point to them or with
 * joints set up in the starting pose, and passes these to ConstraintHandler::Solve, which works on
 * the bodies through those pointers. Integrate then moves each body on by the time step that the
 * options also hold; one test on universals takes the two in the opposite order. Scenes that run
 * for many steps make their contacts anew before each Solve, as depths and points change with the
 * bodies, while joints are kept. Where a test solves without integrating and then reads the pose,
 * it calls Refresh first. Two tests also call the arithmetic for contact pairs and for hinge
 * limits directly.
 */
#include "base/memory/pools.h"
#include "tests/support/platform_test.h"
#include "velomat/body.h"
#include "velomat/collision/primitives.h"
#include "velomat/contact.h"
#include "velomat/handler.h"
#include "velomat/hinge.h"
#include "velomat/joint.h"
#include "velomat/pairsolve.h"
#include "velomat/universal.h"
#include <algorithm>
#include <array>
#include <cmath>
#include <iterator>
#include <vector>

namespace {

constexpr CVector3 GRAVITY = {0, 0, -9.81f}, X = {1, 0, 0}, Y = {0, 1, 0};
// Angles are passed in radians, so a value in degrees is multiplied by DEGREE on its way in and a
// measured one is divided by it on its way out.
constexpr float DEGREE = MATH_PI / 180, STEP_TIME = 0.01f;

// Shared by the scenes and constant; a test that needs other limits changes its own copy. The
// timestep here has to be the one given to Integrate, or the solver would work for a different
// step than the bodies make.
const SimInfo s_options = {.timestep = STEP_TIME,
                           .projection_timestep_multiplier = 1.4f,
                           .contacts_relaxation_timestep_multiplier = 0,
                           .penetration_tolerance = 1e-6f,
                           .angular_tolerance = 1e-5f,
                           .contact_buffer_width = 0.02f,
                           .max_linear_error_to_compensate = 0.45f,
                           .iterations_coefficient = 8};

// The default inertia suits the default mass in a cube of half a metre: 10 * 0.5 * 0.5 / 6 is
// about 0.4. Zero mass or zero inertia may be passed on purpose, to make a body that cannot be
// pushed or turned in the usual way.
CRigidBody MakeBody(const CVector3& position, float mass = 10, const CVector3& inertia = {0.4f, 0.4f, 0.4f})
{
    CRigidBody body;
    body.SetPosition(position);
    body.SetMassProperties(GRAVITY, inertia, mass, false);
    return body;
}

// The normal points up, towards a, so a is the body that rests and b the one that carries it; a
// null b stands for the fixed world. A positive depth means overlap.
CContact MakeContact(CRigidBody* a, CRigidBody* b, const CVector3& point, float depth, float friction = 1)
{
    return {{point, depth, {0, 0, 1}}, a, b, friction};
}

/// A cube of half a metre on the floor or on another cube of that size.
std::array<CContact, 4> RestOn(CRigidBody& cube, CRigidBody* below, float friction = 1)
{
    // The top is taken half a cube above the lower centre, which holds only while that cube is
    // upright.
    const float top = below ? below->position.z + 0.25f : 0;
    std::array<CContact, 4> contacts;
    for (int i = 0; i < 4; i++) {
        // Bit 0 of i picks the side in x and bit 1 the side in y, so i = 1 gives the bottom corner
        // (0.25, -0.25, -0.25).
        const CVector3 corner = {i & 1 ? 0.25f : -0.25f, i & 2 ? 0.25f : -0.25f, -0.25f};
        const CVector3 point = cube.position + ToWorld(cube.rotation, corner);
        // A corner above the surface still gives a contact, with depth 0, so the result is four
        // contacts even for a cube in the air. With the centre at 0.23 on the floor, a level cube
        // has its corners at -0.02 and the depth is 0.02.
        contacts[i] = MakeContact(&cube, below, point, std::max(top - point.z, 0.0f), friction);
    }
    return contacts;
}

// One sum is enough, because a NaN or an infinity in any term leaves the sum NaN or infinite;
// opposite infinities add up to NaN.
bool IsFinite(const CRigidBody& body)
{
    const CVector3 &p = body.position, &v = body.linearVelocity, &w = body.angularVelocity;
    return std::isfinite(p.x + p.y + p.z + v.x + v.y + v.z + w.x + w.y + w.z + body.orientation.w);
}

// The distance between a point fixed in the body and a place in the world, which is how far a
// joint has come apart. It reads the rotation matrix, so that must be up to date with the
// orientation.
float GapAt(const CRigidBody& body, const CVector3& local, const CVector3& anchor)
{
    const CVector3 gap = body.position + ToWorld(body.rotation, local) - anchor;
    return VEC3_length(&gap);
}

TEST(Contacts, HoldARestingBodyAtTheBufferWidth)
{
    SimInfo unlimited = s_options;  // the built-in default, which is no limit
    unlimited.max_linear_error_to_compensate = -1;
    unlimited.contacts_relaxation_timestep_multiplier = 10;
    for (const SimInfo& options : {s_options, unlimited}) {
        CRigidBody cube = MakeBody({0, 0, 0.25f});
        // One second of steps. The cube starts just touching the floor, at 0.25, and has to settle
        // at 0.23, as the contacts let it sink by the buffer width of 0.02 before they hold it.
        for (int i = 0; i < 100; i++) {
            ConstraintHandler::Solve(RestOn(cube, nullptr), {}, {}, {}, options);
            cube.Integrate(STEP_TIME);
        }
        EXPECT_NEAR(cube.position.z, 0.25f - options.contact_buffer_width, 0.002f);
        EXPECT_LT(std::fabs(cube.linearVelocity.z), 0.08f);  // half a step of gravity remains
    }
}

TEST(Contacts, SlowASlidingBodyByTheirFriction)
{
    for (const float mass : {1.0f, 10.0f, 5000.0f}) {
        for (const float friction : {0.0f, 0.3f}) {
            // The start at 0.23 is already at the buffer width, so the cube neither sinks nor is
            // lifted while it slides. A solid cube with sides of 0.5 has an inertia of mass / 24.
            CRigidBody cube = MakeBody({0, 0, 0.23f}, mass, CVector3{1, 1, 1} * (mass / 24));
            cube.SetLinearVelocity({0, 2, 0});
            for (int i = 0; i < 50; i++) {
                ConstraintHandler::Solve(RestOn(cube, nullptr, friction), {}, {}, {}, s_options);
                cube.Integrate(STEP_TIME);
            }
            // Friction slows by friction * 9.81 whatever the mass. Over 50 steps, or 0.5 s, a
            // friction of 0.3 takes off 1.47 and leaves about 0.53, while without friction the
            // speed stays 2.
            EXPECT_NEAR(cube.linearVelocity.y, 2 - friction * 9.81f * 0.5f, 0.15f) << mass;
        }
    }
}

TEST(Contacts, StopTwoBodiesWithoutGivingThemMomentum)
{
    CRigidBody low = MakeBody({0, 0, 0.25f}, 10), high = MakeBody({0, 0, 0.73f}, 30);
    // Without gravity the contacts alone change the speeds, so momentum must be kept: 30 * -1 is
    // shared by 40 kg, which gives -0.75 for both. The overlap of 0.02 equals the buffer width, so
    // it asks for no extra push.
    low.gravity = high.gravity = {};
    high.SetLinearVelocity({0, 0, -1});
    ConstraintHandler::Solve(RestOn(high, &low), {}, {}, {}, s_options);
    EXPECT_NEAR(high.linearVelocity.z, -0.75f, 0.01f);
    EXPECT_NEAR(high.linearVelocity.z - low.linearVelocity.z, 0, 0.001f);
}

/// The middle of all that lies above each crate is over that crate, so nothing has a reason to fall.
TEST(Contacts, HoldCarelesslyBuiltStacks)
{
    const std::vector<CVector3> stacks[] = {
        {{-0.02f, 0.1f, 0.25f}, {0.04f, 0.09f, 0.75f}, {-0.1f, -0.07f, 1.25f}, {-0.04f, 0.1f, 1.75f}},
        {{-0.01f, 0.09f, 0.25f},
         {-0.1f, -0.1f, 0.75f},
         {-0.08f, 0.07f, 1.25f},
         {-0.01f, 0.02f, 1.75f},
         {0.07f, 0.06f, 2.25f}}};
    for (const std::vector<CVector3>& places : stacks) {
        CBox ground({0, 0, -5}, {100, 100, 10});
        ground.PlaceUpright(ground.position, 2);
        std::vector<CRigidBody> crates;
        for (const CVector3& place : places)
            crates.push_back(MakeBody(place));
        std::vector<CBox> boxes(crates.size(), CBox({}, {0.5f, 0.5f, 0.5f}));
        for (int step = 0; step < 1200; step++) {
            // Room for 16 contacts from each of up to five crates, the height of the taller stack.
            CContact contacts[80];
            int32_t total = 0;
            for (size_t i = 0; i < crates.size(); i++) {
                boxes[i].body = &crates[i];
                boxes[i].TakeBodyPosition(crates[i]);
                // Goes in as the room for this pair and comes back as the number of contacts
                // written, so it is set again for each crate; total then moves the next crate's
                // contacts behind these.
                int32_t count = 16;
                boxes[i].Collide(i ? boxes[i - 1] : ground, contacts + total, &count);
                total += count;
            }
            ConstraintHandler::Solve({contacts, size_t(total)}, {}, {}, {}, s_options);
            for (CRigidBody& crate : crates)
                crate.Integrate(STEP_TIME);
        }
        // Each crate sinks into the one below by the buffer's width.
        const CVector3 moved = crates.back().position - places.back();
        // The sinking adds up towards the top: after 12 s the last crate of four is expected 0.08
        // lower and the last of five 0.10 lower.
        EXPECT_NEAR(moved.z, -0.02f * float(crates.size()), 0.03f);
        EXPECT_LT(std::hypot(moved.x, moved.y), 0.2f);
    }
}

TEST(Contacts, WithMuchFrictionDoNotThrowAPlank)
{
    CRigidBody plank = MakeBody({0, 0, 0}, 10, {0.0167f, 0.842f, 0.842f});
    plank.gravity = {};
    plank.SetOrientationQuaternion(-0.5f, -0.5f, 0.8f, 0.5f);
    plank.SetLinearVelocity({2.9f, 1.8f, -0.5f});
    plank.SetAngularVelocity({-3.9f, 1.5f, 1.3f});
    // The corners below are turned by plank.rotation, so the new orientation has to reach the
    // matrix before they are computed. The plank's centre is the origin, so a turned corner is
    // already a point in the world.
    plank.Refresh();
    std::array<CContact, 4> contacts;
    for (int i = 0; i < 4; i++) {
        const CVector3 corner = {i & 2 ? -0.5f : 0.5f, i & 1 ? 0.05f : -0.05f, 0.05f};
        contacts[i] = MakeContact(&plank, nullptr, ToWorld(plank.rotation, corner), 0, 4);
    }
    ConstraintHandler::Solve(contacts, {}, {}, {}, s_options);
    // The starting speed is the root of 2.9² + 1.8² + 0.5², about 3.45. Gravity is off and the
    // contacts have no depth, so nothing may add to it, even with a friction of 4.
    EXPECT_LT(VEC3_length(&plank.linearVelocity), 3.5f);  // as fast as it came
}

// Limits of its spin for each component would turn the axis, and lift it again and again.
TEST(Contacts, DoNotLiftALongPlank)
{
    const CVector3 size = {2, 0.12f, 0.04f};
    CBox ground({0, 0, -5}, {100, 100, 10}), shape({}, size);
    ground.orientation = kIdentityMatrix33;
    for (int i = 0; i < 40; i++) {
        // The starting pose and spin come from sines and cosines of the index, so the 40 planks
        // differ but each run repeats the same ones.
        const auto number = static_cast<float>(i);
        CRigidBody plank = MakeBody({0, 0, 3}, 5, {0.0067f, 1.67f, 1.67f});
        plank.SetOrientationQuaternion(std::sin(number), std::cos(2 * number), std::sin(3 * number), 0.7f);
        plank.SetAngularVelocity({3 * std::cos(5 * number), 2, -1});
        plank.Refresh();
        shape.body = &plank;
        for (int step = 0; step < 400; step++) {
            CContact contacts[25];
            int32_t count = 25;
            shape.TakeBodyPosition(plank);
            shape.Collide(ground, contacts, &count);
            ConstraintHandler::Solve({contacts, static_cast<size_t>(count)}, {}, {}, {}, s_options);
            plank.Integrate(STEP_TIME);
            // The plank starts at 3 with no speed of its own and falls, so its centre must not
            // rise above the start in any of the 400 steps, neither in the air nor after it lands.
            ASSERT_LT(plank.position.z, 3.01f) << i << " step " << step;
        }
    }
}

TEST(Contacts, BeyondTheListOfABodyDoNotThrowIt)
{
    CRigidBody body = MakeBody({0, 0, 0});
    body.SetLinearVelocity({0, 0, -1});
    // The same contact 85 times over: together they have to take away a speed of 1 once. If each
    // added its own full push, the body would be thrown upwards.
    const std::vector<CContact> contacts(85, MakeContact(&body, nullptr, {0, 0, 0}, 0.02f));
    ConstraintHandler::Solve(contacts, {}, {}, {}, s_options);
    EXPECT_NEAR(body.linearVelocity.z, 0, 0.06f);
}

TEST(Contacts, OfWhatIsSqueezedLeaveTurnsToOthers)
{
    constexpr float DEPTH = 0.2f;
    CRigidBody squeezed = MakeBody({0, 0, 0.25f}), free = MakeBody({5, 0, 0.25f});
    free.SetLinearVelocity({0, 0, -0.5f});
    std::vector<CContact> contacts;
    // Each corner gets one contact that pushes up and one that pushes down, both 0.2 deep. No
    // motion can satisfy both, so this error stays large however long the solver works on it.
    for (CContact& contact : RestOn(squeezed, nullptr))
        for (const float up : {1.0f, -1.0f}) {
            contact.depth = DEPTH;
            contact.normal = {0, 0, up};
            contacts.push_back(contact);
        }
    // The free cube's contacts come last in the list, so they are solved well only if the hopeless
    // ones before them do not use up all iterations.
    std::ranges::copy(RestOn(free, nullptr), std::back_inserter(contacts));
    ConstraintHandler::Solve(contacts, {}, {}, {}, s_options);
    EXPECT_GT(free.linearVelocity.z, -0.01f) << "the floor stops it";
}

TEST(Contacts, WithoutMassNormalOrBodiesDoNoHarm)
{
    // One body has neither mass nor inertia, the other has mass but no inertia. With them, terms
    // that a solver divides by can become zero, which would show as NaN or infinity in the bodies.
    CRigidBody cube = MakeBody({0, 0, 0.23f}), massless = MakeBody({0, 0, 0}, 0, {}),
               pin = MakeBody({0, 0, 0.2f}, 1, {});
    const CContact good = MakeContact(&cube, nullptr, {0, 0, 0}, 0.1f);
    CContact noNormal = good;
    noNormal.normal = {};
    const CContact contacts[] = {good,
                                 noNormal,
                                 MakeContact(nullptr, nullptr, {0, 0, 0}, 1),
                                 MakeContact(&massless, nullptr, {0, 0, 0}, 1),
                                 MakeContact(&cube, &massless, {0.1f, 0, 0}, 0.05f),
                                 MakeContact(&pin, &cube, {0.1f, 0, 0.2f}, 0.05f, 0),
                                 MakeContact(&pin, &cube, {0.2f, 0, 0.2f}, 0.05f, 0)};
    ConstraintHandler::Solve(contacts, {}, {}, {}, s_options);
    for (CRigidBody* body : {&cube, &massless, &pin}) {
        body->Integrate(STEP_TIME);
        EXPECT_TRUE(IsFinite(*body));
    }
    // Exactly zero is meant: neither gravity nor its contacts may move the body without mass.
    EXPECT_EQ(VEC3_length(&massless.position), 0);
}

TEST(PairSolve, KeepsImpulsesWithinTheirLimits)
{
    // An impulse is the normal part followed by two sideways parts, and step is the share of the
    // change that keeps the sideways length within friction * normal. In the first row the limit
    // is 0.5 * 1 and the change goes sideways by 1, so half of it fits. In the fourth, the impulse
    // goes from one side of the limit to the other, from 0.5 to -0.5, and the whole step fits.
    const struct {
        float impulse[3], change[3], friction, step;
    } steps[] = {
        {{1, 0, 0}, {0, 1, 0}, 0.5f, 0.5f},    {{0, 0, 0}, {0, 1, 0}, 0, 0},  // without friction no step at all
        {{1, 0.5f, 0}, {0, 0.1f, 0}, 0.5f, 0},                                // on the limit and outwards
        {{1, 0.5f, 0}, {0, -1, 0}, 0.5f, 1},   {{1, 0, 0}, {0, 0.2f, 0.2f}, 0.5f, 1},
    };
    for (const auto& [impulse, change, friction, step] : steps)
        EXPECT_NEAR(ConeStepLength(impulse, change, friction), step, 1e-5f) << impulse[1] << " + " << change[1];

    float matrix[6][6] = {}, impulses[6];
    for (int i = 0; i < 6; i++)
        matrix[i][i] = 2;
    const float none[2] = {0, 0};
    // Three values for each of two contacts, the normal speed first; negative means approaching.
    // The first contact needs 1 / 2 = 0.5 to bring -1 to zero. The second parts at 5 and gets
    // nothing, and the sideways 3 stays because the friction is zero.
    float parting[6] = {1, 0, 0, 1, 0, 0}, approaching[6] = {-1, 3, 0, 5, 0, 0};
    EXPECT_FALSE(ContactPairSolve(impulses, matrix, parting, none));
    EXPECT_TRUE(ContactPairSolve(impulses, matrix, approaching, none));
    EXPECT_THAT(impulses, testing::ElementsAre(0.5f, 0, 0, 0, 0, 0));
    EXPECT_FLOAT_EQ(approaching[0], 0);
}

using Joints = PlatformTest;

TEST_F(Joints, KeepAChainTogetherWithoutAllocating)
{
    std::array<CRigidBody, 4> links;
    std::array<CJoint, 4> joints;
    for (int i = 0; i < 4; i++) {
        links[i] = MakeBody({0.25f * float(i) + 0.125f, 0, 0}, 1, {0.01f, 0.01f, 0.01f});
        // Each joint sits at the left end of its link, at x = 0, 0.25, 0.5 and 0.75; the first
        // ties the chain to the world.
        joints[i].Setup(i ? &links[i - 1] : nullptr, &links[i], {0.25f * float(i), 0, 0});
    }

    const auto memory = std::make_unique<char[]>(100000);
    // The pool lies in the buffer above, so it is destroyed before that buffer goes out of scope.
    // Its peak must still be 0 after 200 steps, which shows that solving joints took nothing from
    // it.
    MEM_poolCreate(memory.get(), 100000, 0, "step");
    for (int i = 0; i < 200; i++) {
        MEM_POOL_SCOPE pool("step");
        ConstraintHandler::Solve({}, joints, {}, {}, s_options);
        for (CRigidBody& link : links)
            link.Integrate(STEP_TIME);
        EXPECT_LT(GapAt(links[0], {-0.125f, 0, 0}, {0, 0, 0}), 0.01f);
        EXPECT_LT(GapAt(links[3], {-0.125f, 0, 0}, links[2].position + links[2].rotation.row[0] * 0.125f), 0.01f);
    }
    // A chain that never moved would pass the checks of the gaps too, so this makes sure that it
    // has swung down.
    EXPECT_LT(links[3].position.z, -0.3f);
    MEM_POOL_INFO info = {};
    EXPECT_TRUE(MEM_availPool("step", &info));
    EXPECT_EQ(info.peak, 0u);
    MEM_poolDestroy("step");
}

TEST_F(Joints, MoveWhatTheyMayNotTurn)
{
    SimInfo options = s_options;
    // The body may turn by a mere 0.001 rad, so the gap of 0.3 has to be closed by moving it.
    // There is no Integrate here: Solve itself corrects the position.
    options.max_angular_error_to_compensate = 0.001f;
    options.max_linear_error_to_compensate = 0;  // for a joint: close the whole gap
    CRigidBody body = MakeBody({0, 0, 0}, 10, {0.1f, 0.1f, 0.1f});
    CJoint joint;
    joint.Setup(nullptr, &body, {0.5f, 0, 0});
    body.SetPosition({0, 0, 0.3f});
    ConstraintHandler::Solve({}, {&joint, 1}, {}, {}, options);
    body.Refresh();
    EXPECT_LT(GapAt(body, {0.5f, 0, 0}, {0.5f, 0, 0}), 0.001f);
}

TEST_F(Joints, OfWhichABodyHasTooManyStayOut)
{
    CRigidBody body = MakeBody({0, 0, 0});
    std::array<CJoint, 2> joints;
    joints[0].Setup(nullptr, &body, {0, 0, 0});
    joints[1].Setup(nullptr, &body, {0, 0, 0});
    joints[1].bodyB = &body;
    std::array<CHinge, 2> hinges;
    std::array<CUniversal, 5> universals;
    for (CHinge& hinge : hinges)
        hinge.Setup(nullptr, &body, {0, 0, 0}, Y, 0, 0, 0);
    for (CUniversal& universal : universals)
        universal.Setup(nullptr, &body, {0, 0, 0}, X, Y, X, Y, {}, 0, 0, 0);

    // The asserts are announced before the Solve that raises them. For the universals a line in
    // the log is expected, and the second Solve must not write it again.
    expectAssert("There is no space to store all joints on a body");
    expectAssert("There is no space to store all hinges on a body");
    ConstraintHandler::Solve({}, joints, hinges, universals, s_options);
    EXPECT_THAT(log(), testing::HasSubstr("[VM] Attempt to add univeral to body "));
    EXPECT_TRUE(IsFinite(body));
    clearLog();
    ConstraintHandler::Solve({}, joints, hinges, universals, s_options);
    EXPECT_EQ(log(), "") << "told once";
}

/// The largest angle that a flap falls or rises from the horizontal, and where it ends.
struct SWING_RESULT {
    // In degrees, with negative values below the horizontal. All start at 0, the flap's starting
    // angle, so lowest is never above 0 and highest never below it.
    float lowest, highest, last;
};
SWING_RESULT SwingFlap(float upper, float lower, const CVector3& spin)
{
    CRigidBody flap = MakeBody({0.5f, 0, 0}, 10, {0.31f, 0.84f, 1.13f});
    CHinge hinge;
    hinge.Setup(nullptr, &flap, {0, 0, 0}, Y, upper * DEGREE, lower * DEGREE, 0);
    flap.SetAngularVelocity(spin);
    // The centre gets the speed that belongs to a turn about the hinge, so the joint has no jerk
    // to correct at first. A spin of -6 about y with the centre at x = 0.5 gives 3 upwards.
    flap.SetLinearVelocity(cross(spin, flap.position));
    SWING_RESULT result = {};
    for (int i = 0; i < 150; i++) {
        ConstraintHandler::Solve({}, {}, {&hinge, 1}, {}, s_options);
        flap.Integrate(STEP_TIME);
        const CVector3 along = flap.rotation.row[0];
        result.last = std::atan2(along.z, along.x) / DEGREE;
        result.lowest = std::min(result.lowest, result.last);
        result.highest = std::max(result.highest, result.last);
        EXPECT_NEAR(dot(flap.rotation.row[1], Y), 1, 1e-4f);
    }
    return result;
}

TEST(Hinges, StopAtTheirLimits)
{
    const SWING_RESULT down = SwingFlap(10, -60, {}), up = SwingFlap(10, -60, {0, -6, 0});
    EXPECT_NEAR(down.last, -60, 0.2f);
    EXPECT_NEAR(down.lowest, -60, 4);  // one step's way past it
    EXPECT_NEAR(up.highest, 10, 4);
    EXPECT_LT(SwingFlap(180, -180, {}).lowest, -120) << "a whole turn is no limit";
    EXPECT_LT(SwingFlap(-10, 10, {}).lowest, -120) << "nor is a range the wrong way round";

    // The angle is first brought by whole turns to the range: -2.2 + 2π is 4.083, which is 0.083
    // above an upper limit of 4. The violation is positive on both sides, and the state tells
    // which: 1 above, -1 below, 0 within.
    const struct {
        float angle, upper, lower, violation;
        int state;
    } cases[] = {{0.5f, 1, -1, 0, 0},         {1.25f, 1, -1, 0.25f, 1}, {-1.25f, 1, -1, 0.25f, -1},  {3.1f, 4, 2, 0, 0},
                 {-2.2f, 4, 2, 0.083185f, 1}, {1.5f, 4, 2, 0.5f, -1},   {-7.5331f, 1, -1, 0.25f, -1}};
    for (const auto& [angle, upper, lower, violation, state] : cases) {
        const CHinge::LIMIT limit = CHinge::CheckLimit(angle, upper, lower);
        EXPECT_NEAR(limit.violation, violation, 1e-4f) << angle;
        EXPECT_EQ(limit.state, state) << angle;
    }
}

TEST(Hinges, TurnAFlippedBodyBack)
{
    // The turn is about an axis square to Y, so it takes the hinge axis away by the full angle. At
    // 180 degrees the two axes are opposite and their cross product is zero, which gives no
    // direction to turn back; 179.999 comes close to that.
    for (const float angle : {180.0f, 179.999f, 120.0f}) {
        for (const CVector3& anchor : {CVector3{0, 0, 0}, CVector3{0.5f, 0, 0}, CVector3{0, 0.5f, 0}}) {
            CRigidBody body = MakeBody({0, 0, 0});
            CHinge hinge;
            hinge.Setup(nullptr, &body, anchor, Y, 0, 0, 0);
            body.IntegrateOrientation({0.6f, 0, 0.8f}, angle * DEGREE);
            body.stale = true;
            ConstraintHandler::Solve({}, {}, {&hinge, 1}, {}, s_options);
            body.Refresh();
            EXPECT_NEAR(dot(body.rotation.row[1], Y), 1, 0.001f) << angle;
            EXPECT_LT(GapAt(body, anchor, anchor), 0.001f) << angle;
        }
    }
}

TEST(Universals, StopSwingAndTwistAtTheirLimits)
{
    const CUniversal::SWING free = {}, round = {30 * DEGREE, -30 * DEGREE, 30 * DEGREE, -30 * DEGREE},
                            wide = {60 * DEGREE, -20 * DEGREE, 30 * DEGREE, -10 * DEGREE},
                            thin = {40 * DEGREE, -40 * DEGREE, 1 * DEGREE, -1 * DEGREE};
    // The twist limits follow other rules than a hinge's: equal ones leave the twist free, and a
    // first below the second locks it. An upper bound of 181 accepts any result, as the measured
    // angles end at 180.
    const struct {
        const char* what;
        CUniversal::SWING swing;
        float twist1, twist2;
        CVector3 push;
        float spin, leastSwing, mostSwing, leastTwist, mostTwist;
    } cases[] = {
        {"round cone", round, 0, 0, {3, 0, 0}, 0, 29, 35, 0, 1},
        {"the wide side of another", wide, 0, 0, {-4, 0, 0}, 0, 59, 67, 0, 1},
        {"its narrow side", wide, 0, 0, {3, 0, 0}, 0, 19, 25, 0, 1},
        {"over the tip of a thin one", thin, 0, 0, {-4, 0.3f, 0}, 0, 39, 47, 0, 181},
        {"across it", thin, 0, 0, {0, 3, 0}, 0, 1, 9, 0, 1},
        {"free swing and twist", free, 0, 0, {4, 0, 0}, 5, 60, 181, 100, 181},
        {"limited twist", round, 20, -20, {0, 0, 0}, 5, 0, 1, 19, 24},
        {"locked twist", round, -1, 1, {0, 0, 0}, 5, 0, 1, 0, 3},
    };
    for (const auto& [what, swing, twist1, twist2, push, spin, leastSwing, mostSwing, leastTwist, mostTwist] : cases) {
        CRigidBody arm = MakeBody({0, 0, -0.4f}, 4, {0.1f, 0.1f, 0.02f});
        CUniversal universal;
        universal.Setup(nullptr, &arm, {0, 0, 0}, X, Y, X, Y, swing, twist1 * DEGREE, twist2 * DEGREE, 0);
        arm.SetLinearVelocity(push);
        // Matches the push to a turn about the anchor 0.4 above the centre: a push of 3 along x
        // needs a spin of -7.5 about y.
        arm.SetAngularVelocity({push.y / 0.4f, -push.x / 0.4f, spin});
        float largestSwing = 0, largestTwist = 0;
        for (int i = 0; i < 300; i++) {
            ConstraintHandler::Solve({}, {}, {}, {&universal, 1}, s_options);
            arm.Integrate(STEP_TIME);
            const auto& [x, y, z] = arm.rotation.row;
            // The clamp keeps a cosine that rounding has put just beyond 1 from making acos return
            // NaN.
            largestSwing = std::max(largestSwing, std::acos(std::clamp(z.z, -1.0f, 1.0f)) / DEGREE);
            // The heading of the x axis is a fair measure of twist only while the arm is nearly
            // straight, here within about 8 degrees; further out the swing itself changes it.
            if (z.z > 0.99f)
                largestTwist = std::max(largestTwist, std::fabs(std::atan2(x.y, x.x)) / DEGREE);
            ASSERT_LT(GapAt(arm, {0, 0, 0.4f}, {0, 0, 0}), 0.02f) << what;
        }
        EXPECT_THAT(largestSwing, testing::AllOf(testing::Ge(leastSwing), testing::Le(mostSwing))) << what;
        EXPECT_THAT(largestTwist, testing::AllOf(testing::Ge(leastTwist), testing::Le(mostTwist))) << what;
    }
}

/// Leans over by an angle about y from an upright start, on a joint that holds it at 30 degrees.
struct LEANING_ARM {
    explicit LEANING_ARM(float degrees)
    {
        // Set up while the arm is still upright, so that the lean is counted from there. Only then
        // is the arm tilted, and its centre put 0.4 along its own axis, which keeps its foot on
        // the anchor.
        universal.Setup(nullptr, &arm, {0, 0, 0}, X, Y, X, Y, {30 * DEGREE, -30 * DEGREE, 30 * DEGREE, -30 * DEGREE}, 0,
                        0, 0);
        arm.SetRotationAboutAxis(degrees * DEGREE, 1);
        arm.SetPosition(arm.rotation.row[2] * 0.4f);
        arm.Refresh();
    }
    float GetLean() const { return std::acos(std::clamp(arm.rotation.row[2].z, -1.0f, 1.0f)) / DEGREE; }

    CRigidBody arm = MakeBody({0, 0, 0.4f}, 4, {0.1f, 0.1f, 0.02f});
    CUniversal universal;
};

TEST(Universals, LimitsPushAndNeverPull)
{
    LEANING_ARM leaving(32);
    leaving.arm.gravity = -GRAVITY;  // takes it back as if it were free
    for (int i = 0; i < 10; i++) {
        leaving.arm.Integrate(STEP_TIME);
        ConstraintHandler::Solve({}, {}, {}, {&leaving.universal, 1}, s_options);
    }
    // What a free arm would reach: the torque 4 * 9.81 * 0.4 * sin 32° over an inertia of 0.1 + 4
    // * 0.4² = 0.74 is about 11 rad/s², for 0.1 s. A limit that pulled it back from 32 to 30
    // degrees would make it faster, and one that held on would make it slower.
    EXPECT_NEAR(leaving.arm.angularVelocity.y, -1.1f, 0.1f);

    LEANING_ARM resting(25);
    float least = 180, most = 0;
    for (int i = 0; i < 400; i++) {
        ConstraintHandler::Solve({}, {}, {}, {&resting.universal, 1}, s_options);
        resting.arm.Integrate(STEP_TIME);
        // The first 3 s are for falling from 25 degrees onto the limit and coming to rest; the
        // last second alone is measured.
        if (i < 300)
            continue;
        least = std::min(least, resting.GetLean());
        most = std::max(most, resting.GetLean());
    }
    EXPECT_NEAR(most, 30, 0.5f);
    EXPECT_LT(most - least, 0.08f) << "it lies still";
}

TEST(Universals, WithoutWidthOnOneSideKeepTheOtherLimits)
{
    for (const CVector3& spin : {CVector3{1, 4, 0}, CVector3{4, 0.3f, 0}, CVector3{-4, -1, 0}}) {
        CRigidBody arm = MakeBody({0, 0, -0.4f}, 4, {0.1f, 0.1f, 0.1f});
        CUniversal universal;
        universal.Setup(nullptr, &arm, {0, 0, 0}, X, Y, X, Y, {30 * DEGREE, 0, 0, 0}, 0, 0, 0);
        arm.SetAngularVelocity(spin);
        arm.SetLinearVelocity(cross(spin, arm.position));
        for (int i = 0; i < 300; i++) {
            ConstraintHandler::Solve({}, {}, {}, {&universal, 1}, s_options);
            arm.Integrate(STEP_TIME);
            // The single open side ends at 30 degrees, and 6 more are allowed for overshoot. The
            // three spins set out in different directions, and the bound holds at each step, not
            // just at the end.
            ASSERT_GT(arm.rotation.row[2].z, std::cos(36 * DEGREE)) << spin.x << " step " << i;
        }
    }
}

}  // namespace

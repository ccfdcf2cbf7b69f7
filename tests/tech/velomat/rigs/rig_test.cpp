/*
 * Loads rigs from text and follows them through their life: placing the bodies, copying, taking
 * over a skeleton, giving it back, and falling to the ground. Most tests share the small figure of
 * RigTest, whose bodies stand in the order of the text: arm 0, chest 1, head 2. The last test runs
 * the whole loop with the sample game's figure, where primitives take their bodies' places,
 * contacts are gathered, the joints are solved and the bodies move on, in that order.
 */
#include "velomat/rigs/rig.h"

#include "tests/support/platform_test.h"
#include "tests/tech/velomat/rigs/rigtext.h"
#include "velomat/handler.h"

static void expectNear(const CVector3& value, const CVector3& expected)
{
    EXPECT_NEAR(value.x, expected.x, 1e-4f);
    EXPECT_NEAR(value.y, expected.y, 1e-4f);
    EXPECT_NEAR(value.z, expected.z, 1e-4f);
}

class RigTest : public PlatformTest
{
protected:
    /// A head and an arm on a chest. The arm comes before what it hangs from.
    const std::string m_figure = "[main]\ngravity 0 0 -9.81\n[notes]\nanything\n" +
                                 BODY_TEXT{.name = "Arm",
                                           .parent = "Shoulder",
                                           .ownAttachment = "-1 0 0",
                                           .shape = "capsule",
                                           .size = "0.1 0.1 0.6",
                                           .bone = "3",
                                           .bonePosition = "-0.05 0 0"}
                                     .text() +
                                 universalText("Neck", "Chest", "0 0 1", "Chest", "Head") +
                                 hingeText("Shoulder", "Chest", "1 0 1", "Chest", "Arm") +
                                 BODY_TEXT{.name = "Chest",
                                           .offset = "0 0 10",
                                           .size = "0.6 0.2 1",
                                           .density = "100",
                                           .boneCount = "3",
                                           .bone = "1",
                                           .otherBones = "0 2 9 9"}
                                     .text() +
                                 BODY_TEXT{.name = "Head",
                                           .parent = "Neck",
                                           .ownAttachment = "0 0 -1",
                                           .shape = "Sphere",
                                           .size = "0.2 0.2 0.2",
                                           .bone = "4"}
                                     .text();

    // Starts empty; a test fills it through load(), which leaves the result of Load unchecked, so
    // the tests look at the bodies instead.
    CRig m_rig;
    void load(const std::string& text) { m_rig.Load(writeFile("rig.ini", text)); }
};

TEST_F(RigTest, ElementsHangFromEachOther)
{
    load(m_figure);
    ASSERT_EQ(m_rig.bodies.size(), 3u);
    // Attachments count in half sizes. The shoulder sits at 1 0 1 on a chest of 0.6 by 0.2 by 1
    // around (0, 0, 10), which is (0.3, 0, 10.5). The arm holds it at -1 0 0, half of its 0.1
    // further out, so its centre is at x = 0.35.
    expectNear(m_rig.bodies[0].position, {0.35f, 0, 10.5f});
    expectNear(m_rig.bodies[1].position, {0, 0, 10});
    // The neck is at 10 + 0.5, and the head's centre half of 0.2 above that.
    expectNear(m_rig.bodies[2].position, {0, 0, 10.6f});
    // 0.6 * 0.2 * 1 of volume at density 100 gives 12.
    EXPECT_FLOAT_EQ(m_rig.bodies[1].mass, 12);
    // For a box this is mass / 12 times the squares of the two other sides: 12 / 12 * (0.04 + 1) =
    // 1.04, then 0.36 + 1 and 0.36 + 0.04.
    expectNear(m_rig.bodies[1].principalInertia, {1.04f, 1.36f, 0.4f});
    EXPECT_FLOAT_EQ(m_rig.bodies[1].gravity.z, -9.81f);

    EXPECT_EQ(m_rig.primitives[0]->kind, PrimitiveKind::Capsule);
    EXPECT_EQ(m_rig.primitives[1]->kind, PrimitiveKind::Box);
    EXPECT_EQ(m_rig.primitives[2]->kind, PrimitiveKind::Sphere);
    EXPECT_EQ(m_rig.primitives[2]->body, &m_rig.bodies[2]);
    EXPECT_FLOAT_EQ(m_rig.primitives[2]->coefficientA, 0.5f);
    EXPECT_EQ(m_rig.primitives[2]->coefficientB, 2);

    ASSERT_EQ(m_rig.hinges.size(), 1u);
    ASSERT_EQ(m_rig.universals.size(), 1u);
    EXPECT_EQ(m_rig.hinges[0].bodyB, &m_rig.bodies[0]);
    EXPECT_EQ(m_rig.parts[1].boneCount, 3);  // as the line says, though more follow
}

TEST_F(RigTest, CopiesStandOnTheirOwn)
{
    load(m_figure);
    CRig copy;
    copy.Copy(m_rig);
    // Copying a rig onto itself must leave it whole; a Copy that emptied its target first would
    // lose the bodies here.
    copy.Copy(copy);
    // Joints point at bodies, so a copy has to aim them at its own. Pointers into m_rig would
    // dangle after the Free below.
    EXPECT_EQ(copy.universals[0].bodyA, &copy.bodies[1]);
    m_rig.Free();
    EXPECT_EQ(copy.bodies.size(), 3u);
    // One of the two is empty by now, so the solver also gets a rig without joints.
    for (CRig* rig : {&m_rig, &copy})
        ConstraintHandler::Solve({}, rig->joints, rig->hinges, rig->universals, {.timestep = 0.01f});
    copy.Copy(m_rig);
    EXPECT_TRUE(copy.bodies.empty());
}

// Bones with a scale keep it, also when the rig takes over a second time.
TEST_F(RigTest, TheSkeletonComesBackAsItWas)
{
    load(m_figure);
    MTX bones[RIG_BONES], scale, written[RIG_BONES];
    MTX_scaling(&scale, 1.2f, 1.2f, 1.2f);
    for (int i = 0; i < RIG_BONES; ++i) {
        const auto number = static_cast<float>(i);
        MTX_fromEuler(&bones[i], 0.3f * number, 0.2f, 0.1f * number);
        // The scale is multiplied in before the translation is set, so it does not change where
        // the bone stands.
        MTX_mul(&scale, &bones[i], &bones[i]);
        bones[i].m[3][0] = number;
        bones[i].m[3][2] = 5;
    }
    for (int fall = 0; fall < 2; ++fall) {
        m_rig.SetBodiesFromBones(bones);
        m_rig.WriteBoneMatrices(written);
        // These are the bones that the figure names: 0 to 2 on the chest, 3 on the arm and 4 on
        // the head. The others in "written" are not compared.
        for (const int bone : {0, 1, 2, 3, 4})
            for (int i = 0; i < 16; ++i)
                EXPECT_NEAR(written[bone].m[i / 4][i % 4], bones[bone].m[i / 4][i % 4], 1e-4f) << "bone " << bone;
    }
}

TEST_F(RigTest, ThreeBonesOrientABody)
{
    load(BODY_TEXT{.name = "Pelvis", .bone = "1", .orientationBones = "1 2 3"}.text());
    MTX bones[RIG_BONES];
    for (MTX& bone : bones)
        MTX_identity(&bone);
    MTX_translation(&bones[1], 0, 0, 2);
    MTX_translation(&bones[2], 0, -1, 0);
    MTX_translation(&bones[3], 0, 1, 0);
    m_rig.SetBodiesFromBones(bones);
    // Bones 2 and 3 lie at y = -1 and y = 1, and the way between them is the first row. Bone 1
    // stands above their middle, which makes z the third. The second is then (0, 0, 1) x (0, 1, 0)
    // = (-1, 0, 0).
    expectNear(m_rig.bodies[0].rotation.row[0], {0, 1, 0});
    expectNear(m_rig.bodies[0].rotation.row[1], {-1, 0, 0});
    expectNear(m_rig.bodies[0].position, {0, 0, 2});
}

TEST_F(RigTest, AMissingFileIsNoRig)
{
    // Both messages are announced before the call that raises them.
    expectAssert("Cannot open file");
    expectAssert("File not loaded");
    EXPECT_FALSE(m_rig.Load("nowhere.ini"));
}

/// Where the bodies of the sample game's figure have come apart the most.
static float findLargestGap(const CRig& rig)
{
    float largest = 0;
    const auto measure = [&](const CRigJointDesc& joint) {
        // Where one end of a joint is now: its offset from the part in the pose of the file,
        // turned with the body and added to the body's place. Both ends must belong to parts with
        // a body, since the indices are used unchecked. As long as the figure holds together, both
        // ends give the same point.
        const auto anchor = [&](const CRigJointDesc::END& end) {
            const CRigPartDesc& part = rig.parts[end.part];
            const CRigidBody& body = rig.bodies[part.bodyIndex];
            return body.position + ToWorld(body.rotation, joint.position - part.position);
        };
        const CVector3 gap = anchor(joint.a) - anchor(joint.b);
        largest = std::max(largest, VEC3_length(&gap));
    };
    std::ranges::for_each(rig.hingeDescs, measure);
    std::ranges::for_each(rig.universalDescs, measure);
    return largest;
}

TEST_F(RigTest, TheSampleFigureFallsInOnePiece)
{
    ASSERT_TRUE(m_rig.LoadDefault());
    ASSERT_EQ(m_rig.bodies.size(), 11u);
    // Four hinges and six universals are ten joints, just enough to tie eleven bodies together
    // without a ring.
    EXPECT_EQ(m_rig.hinges.size(), 4u);
    EXPECT_EQ(m_rig.universals.size(), 6u);

    MTX pose[RIG_BONES];
    uint32_t named = 0;
    for (const CRigPartDesc& part : m_rig.parts)
        for (int i = 0; i < part.boneCount; ++i) {
            const CVector3 place = part.position + part.bones[i].position;
            // Flipping the bit instead of setting it also finds a bone that two bodies claim: the
            // second one clears it again, and the comparison below fails.
            named ^= 1u << part.bones[i].index;
            MTX_identity(&pose[part.bones[i].index]);
            // Writes x, y and z, which lie side by side, into the row of the matrix that holds the
            // translation.
            std::copy_n(&place.x, 3, pose[part.bones[i].index].m[3]);
        }
    ASSERT_EQ(named, (1u << RIG_BONES) - 1) << "each bone belongs to one body";
    m_rig.SetBodiesFromBones(pose);
    EXPECT_LT(findLargestGap(m_rig), 0.001f);

    // Ten high around z = -5, so its top is at z = 0.
    CBox ground({0, 0, -5}, {100, 100, 10});
    ground.PlaceUpright(ground.position, 2);
    const SimInfo options = {.timestep = 0.01f,
                             .projection_timestep_multiplier = 1.4f,
                             .contacts_relaxation_timestep_multiplier = 5,
                             .penetration_tolerance = 1e-6f,
                             .angular_tolerance = 1e-5f,
                             .max_linear_error_to_compensate = 0.45f,
                             .iterations_coefficient = 8};
    m_rig.bodies[0].SetLinearVelocity({0.5f, 2, 0});
    for (int step = 0; step < 400; ++step) {
        // Room for eight contacts on each of the eleven bodies.
        CContact contacts[11 * 8];
        int32_t total = 0;
        for (size_t i = 0; i < m_rig.bodies.size(); ++i) {
            // Goes in as the room for this body and comes back as the number found, so the
            // contacts of all bodies lie without gaps.
            int32_t count = 8;
            // The primitive has to follow its body first; otherwise it would collide where the
            // body was a step ago.
            m_rig.primitives[i]->TakeBodyPosition(m_rig.bodies[i]);
            m_rig.primitives[i]->Collide(ground, contacts + total, &count);
            total += count;
        }
        ConstraintHandler::Solve({contacts, size_t(total)}, {}, m_rig.hinges, m_rig.universals, options);
        for (CRigidBody& body : m_rig.bodies)
            body.Integrate(options.timestep);
        // 400 steps of 0.01 are four seconds. Checking after each one catches joints that part for
        // a moment and close again.
        ASSERT_LT(findLargestGap(m_rig), 0.02f) << "step " << step;
    }
    for (const CRigidBody& body : m_rig.bodies) {
        // In the end the figure must lie low and almost still.
        EXPECT_LT(body.position.z, 0.6f);
        EXPECT_LT(VEC3_length(&body.linearVelocity), 0.3f);
    }
}

/*
 * Runs a SCENE in Bullet behind the WORLD interface, or gives null where Bullet's header is
 * absent. The constructor adds the ground, the bodies and then the joints, which look up their
 * bodies by index. Step advances the world and GetPose reads a body back in the scene's own types.
 * Bullet's world holds plain pointers to objects owned by the members here, so the destructor
 * takes them out before they are freed.
 */
#include "scenes.h"

#if __has_include(<btBulletDynamicsCommon.h>)
#include <btBulletDynamicsCommon.h>

#include "base/maths/angles.h"

namespace {

btVector3 ToBullet(const CVector3& v)
{
    return {v.x, v.y, v.z};
}
CVector3 FromBullet(const btVector3& v)
{
    return {v.x(), v.y(), v.z()};
}

class BULLET_WORLD : public WORLD
{
public:
    explicit BULLET_WORLD(const SCENE& scene) : m_scene(scene)
    {
        m_world.setGravity(ToBullet(SCENE_GRAVITY));
        // Scenes without a stack or slope get no ground, and m_ground then stays null, which the
        // destructor checks.
        if (scene.stackHeight || scene.slope != 0)
            AddGround();
        for (const SCENE_BODY& body : scene.bodies)
            AddBody(body);
        // The last argument turns off collisions between the two bodies that the joint links.
        for (const SCENE_JOINT& joint : scene.joints)
            m_world.addConstraint(m_joints.emplace_back(MakeJoint(joint)).get(), true);
    }

    ~BULLET_WORLD() override
    {
        for (const auto& joint : m_joints)
            m_world.removeConstraint(joint.get());
        for (const auto& body : m_bodies)
            m_world.removeRigidBody(body.get());
        if (m_ground)
            m_world.removeRigidBody(m_ground.get());
    }

    // With zero substeps Bullet makes exactly one step of the given length and does not split or
    // interpolate it.
    void Step() override { m_world.stepSimulation(SCENE_STEP, 0); }

    POSE GetPose(int body) const override
    {
        const btRigidBody& b = *m_bodies[body];
        // The columns of Bullet's basis are the body's axes in the world; POSE keeps them as rows.
        const btMatrix3x3& basis = b.getWorldTransform().getBasis();
        return {FromBullet(b.getWorldTransform().getOrigin()),
                {{FromBullet(basis.getColumn(0)), FromBullet(basis.getColumn(1)), FromBullet(basis.getColumn(2))}},
                FromBullet(b.getLinearVelocity()),
                FromBullet(b.getAngularVelocity())};
    }

private:
    void AddGround()
    {
        const float angle = m_scene.slope * TO_RADIANS;
        // The plane passes through the origin and falls towards positive x. At 30 degrees its
        // normal is (0.5, 0, 0.866), and at 0 it points straight up.
        m_shapes.push_back(std::make_unique<btStaticPlaneShape>(btVector3(btSin(angle), 0, btCos(angle)), 0));
        m_ground = std::make_unique<btRigidBody>(0, nullptr, m_shapes.back().get());
        // Bullet multiplies the frictions of the two bodies, so 1 here leaves the value set in
        // AddBody as the result.
        m_ground->setFriction(1);
        m_world.addRigidBody(m_ground.get());
    }

    void AddBody(const SCENE_BODY& body)
    {
        // A body that touches a slope only at its centre is not turned by the contact.
        if (m_scene.slope != 0)
            m_shapes.push_back(std::make_unique<btSphereShape>(0.01f));
        else
            m_shapes.push_back(std::make_unique<btBoxShape>(ToBullet(body.size * 0.5f)));
        const btRigidBody::btRigidBodyConstructionInfo info(body.mass, nullptr, m_shapes.back().get(),
                                                            ToBullet(body.inertia));
        btRigidBody& b = *m_bodies.emplace_back(std::make_unique<btRigidBody>(info));
        // There is no motion state, so the start is set directly. Each body starts unturned, and
        // MakeJoint relies on that.
        b.setWorldTransform(btTransform(btQuaternion::getIdentity(), ToBullet(body.position)));
        b.setAngularVelocity(ToBullet(body.spin));
        // A factor of 0 keeps contacts from turning a body on a slope, so that it slides instead
        // of rolling.
        b.setAngularFactor(m_scene.slope != 0 ? 0 : 1);
        b.setFriction(m_scene.slope != 0 ? FRICTION_OF_SLOPES : FRICTION_OF_STACKS);
        // A resting body would otherwise fall asleep, and later steps would cost less.
        b.setActivationState(DISABLE_DEACTIVATION);
        // The parts of a chain or a figure pass through each other.
        const bool touches = m_scene.stackHeight || m_scene.slope != 0;
        // Two bodies collide only if each one's mask admits the other's group, so a mask of 0
        // rules out all contacts and -1 admits every group.
        m_world.addRigidBody(&b, 1, touches ? -1 : 0);
    }

    std::unique_ptr<btTypedConstraint> MakeJoint(const SCENE_JOINT& joint)
    {
        btRigidBody& b = *m_bodies[joint.b];
        // A plain difference is enough for a local pivot, because the bodies are not yet turned.
        const btVector3 pivotB = ToBullet(joint.anchor - m_scene.bodies[joint.b].position);
        if (joint.kind == JOINT_KIND::Flap) {
            // The hinge ties body b to the world about the y axis and does not use joint.a. Its
            // limits are -10 and 60 degrees.
            auto hinge = std::make_unique<btHingeConstraint>(b, pivotB, btVector3(0, 1, 0));
            hinge->setLimit(-SIMD_PI / 18, SIMD_PI / 3);
            return hinge;
        }
        // FIXED is no index, so this case must return before m_bodies[joint.a] is read. The pivot
        // is pinned to its present place in the world.
        if (joint.a == FIXED)
            return std::make_unique<btPoint2PointConstraint>(b, pivotB);

        btRigidBody& a = *m_bodies[joint.a];
        const btVector3 pivotA = ToBullet(joint.anchor - m_scene.bodies[joint.a].position);
        if (joint.kind == JOINT_KIND::Ball)
            return std::make_unique<btPoint2PointConstraint>(a, b, pivotA, pivotB);
        const btQuaternion unturned = btQuaternion::getIdentity();
        return std::make_unique<btConeTwistConstraint>(a, b, btTransform(unturned, pivotA),
                                                       btTransform(unturned, pivotB));
    }

    const SCENE m_scene;
    btDefaultCollisionConfiguration m_configuration;
    btCollisionDispatcher m_dispatcher{&m_configuration};
    btDbvtBroadphase m_broadphase;
    btSequentialImpulseConstraintSolver m_solver;
    // It takes the addresses of the four members above, so it must be declared after them: they
    // are then built before it and destroyed after it.
    btDiscreteDynamicsWorld m_world{&m_dispatcher, &m_broadphase, &m_solver, &m_configuration};
    std::vector<std::unique_ptr<btCollisionShape>> m_shapes;
    std::unique_ptr<btRigidBody> m_ground;
    std::vector<std::unique_ptr<btRigidBody>> m_bodies;
    std::vector<std::unique_ptr<btTypedConstraint>> m_joints;
};

}  // namespace

std::unique_ptr<WORLD> MakeBulletWorld(const SCENE& scene)
{
    return std::make_unique<BULLET_WORLD>(scene);
}
#else
std::unique_ptr<WORLD> MakeBulletWorld(const SCENE&)
{
    return nullptr;
}
#endif

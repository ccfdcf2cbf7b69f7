/*
 * Runs a SCENE in ODE behind the WORLD interface, or gives null where ODE's header is absent. ODE
 * supplies the bodies, joints and solver, while the contacts come from FindContacts. Each Step
 * looks for contacts at the present poses, turns them into short-lived joints and then advances
 * the world. Bodies are created before joints, which find them by index.
 */
#include "scenes.h"

#if __has_include(<ode/ode.h>)
#include <algorithm>
#include <ode/ode.h>

namespace {

CVector3 FromOde(const dReal* v)
{
    return {float(v[0]), float(v[1]), float(v[2])};
}

class ODE_WORLD : public WORLD
{
public:
    explicit ODE_WORLD(const SCENE& scene) : m_scene(scene)
    {
        dInitODE();
        m_world = dWorldCreate();
        m_contacts = dJointGroupCreate(0);
        dWorldSetGravity(m_world, SCENE_GRAVITY.x, SCENE_GRAVITY.y, SCENE_GRAVITY.z);
        dWorldSetQuickStepNumIterations(m_world, 20);
        for (const SCENE_BODY& body : scene.bodies)
            AddBody(body);
        for (const SCENE_JOINT& joint : scene.joints)
            AddJoint(joint);
    }

    ~ODE_WORLD() override
    {
        // The contacts go before the world they belong to. Destroying the world also frees its
        // bodies and the other joints, so m_bodies needs no clean-up, and the library is closed
        // last.
        dJointGroupDestroy(m_contacts);
        dWorldDestroy(m_world);
        dCloseODE();
    }

    void Step() override
    {
        FindContacts(m_scene, *this, m_found);
        // Contact joints last for one step. Without this they would pile up and go on holding
        // bodies that have since parted.
        dJointGroupEmpty(m_contacts);
        for (const SCENE_CONTACT& found : m_found)
            AddContact(found);
        dWorldQuickStep(m_world, SCENE_STEP);
    }

    POSE GetPose(int body) const override
    {
        const dBodyID b = m_bodies[body];
        const dReal* r = dBodyGetRotation(b);  // Three rows of four; the axes are its columns.
        // Picks one column: axis(1) takes elements 1, 5 and 9.
        const auto axis = [r](int i) { return CVector3{float(r[i]), float(r[4 + i]), float(r[8 + i])}; };
        return {FromOde(dBodyGetPosition(b)),
                {{axis(0), axis(1), axis(2)}},
                FromOde(dBodyGetLinearVel(b)),
                FromOde(dBodyGetAngularVel(b))};
    }

private:
    // To ODE a null body means the fixed surroundings.
    dBodyID GetBody(int body) const { return body == FIXED ? nullptr : m_bodies[body]; }

    void AddBody(const SCENE_BODY& body)
    {
        const dBodyID b = m_bodies.emplace_back(dBodyCreate(m_world));
        const CVector3 &inertia = body.inertia, &position = body.position, &spin = body.spin;
        dMass mass;
        // The zeros put the centre of mass at the body's origin, as ODE requires, and leave the
        // inertia purely diagonal.
        dMassSetParameters(&mass, body.mass, 0, 0, 0, inertia.x, inertia.y, inertia.z, 0, 0, 0);
        dBodySetMass(b, &mass);
        dBodySetPosition(b, position.x, position.y, position.z);
        dBodySetAngularVel(b, spin.x, spin.y, spin.z);
    }

    void AddJoint(const SCENE_JOINT& joint)
    {
        const CVector3& anchor = joint.anchor;
        // Every kind other than Flap becomes a ball joint here, with no limits on its swing or
        // twist.
        if (joint.kind != JOINT_KIND::Flap) {
            const dJointID ball = dJointCreateBall(m_world, nullptr);
            dJointAttach(ball, GetBody(joint.a), GetBody(joint.b));
            // The anchor is given in world coordinates and converted for the attached bodies, so
            // attaching must come first and the bodies must already be in place.
            dJointSetBallAnchor(ball, anchor.x, anchor.y, anchor.z);
            return;
        }
        const dJointID hinge = dJointCreateHinge(m_world, nullptr);
        dJointAttach(hinge, GetBody(joint.a), GetBody(joint.b));
        dJointSetHingeAnchor(hinge, anchor.x, anchor.y, anchor.z);
        dJointSetHingeAxis(hinge, 0, 1, 0);
        // The stops are -10 and 60 degrees, measured from the position the bodies have now.
        dJointSetHingeParam(hinge, dParamLoStop, -M_PI / 18);
        dJointSetHingeParam(hinge, dParamHiStop, M_PI / 3);
    }

    void AddContact(const SCENE_CONTACT& found)
    {
        dContact contact = {};
        contact.surface.mu = m_scene.slope != 0 ? FRICTION_OF_SLOPES : FRICTION_OF_STACKS;
        // Makes mu a coefficient that scales with the normal force; without this flag ODE reads it
        // as a fixed limit on the friction force.
        contact.surface.mode = dContactApprox1;
        contact.geom.depth = found.depth;
        // The arrays convert the coordinates to dReal, which may be float or double. Only three
        // values are copied, since ODE's vectors have a fourth, unused element.
        const dReal point[] = {found.point.x, found.point.y, found.point.z};
        const dReal normal[] = {found.normal.x, found.normal.y, found.normal.z};
        std::copy_n(point, 3, contact.geom.pos);
        std::copy_n(normal, 3, contact.geom.normal);
        // Creating the joint in m_contacts is what lets Step remove them all at once.
        dJointAttach(dJointCreateContact(m_world, m_contacts, &contact), GetBody(found.a), GetBody(found.b));
    }

    const SCENE m_scene;
    dWorldID m_world;
    dJointGroupID m_contacts;
    std::vector<dBodyID> m_bodies;
    std::vector<SCENE_CONTACT> m_found;
};

}  // namespace

std::unique_ptr<WORLD> MakeOdeWorld(const SCENE& scene)
{
    return std::make_unique<ODE_WORLD>(scene);
}
#else
std::unique_ptr<WORLD> MakeOdeWorld(const SCENE&)
{
    return nullptr;
}
#endif

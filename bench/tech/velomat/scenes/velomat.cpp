#include "scenes.h"
#include "base/maths/angles.h"
#include "velomat/body.h"
#include "velomat/contact.h"
#include "velomat/handler.h"
#include "velomat/hinge.h"
#include "velomat/joint.h"
#include "velomat/universal.h"

namespace {

class VELOMAT_WORLD : public WORLD
{
public:
    explicit VELOMAT_WORLD(const SCENE& scene) : m_scene(scene), m_bodies(scene.bodies.size())
    {
        for (size_t i = 0; i < m_bodies.size(); i++) {
            const SCENE_BODY& body = scene.bodies[i];
            m_bodies[i].SetPosition(body.position);
            m_bodies[i].SetAngularVelocity(body.spin);
            m_bodies[i].SetMassProperties(SCENE_GRAVITY, body.inertia, body.mass, false);
        }
        for (const SCENE_JOINT& joint : scene.joints)
            AddJoint(joint);
        m_options.timestep = SCENE_STEP;
    }

    void Step() override
    {
        FindContacts(m_scene, *this, m_found);
        m_contacts.clear();
        for (const SCENE_CONTACT& found : m_found)
            m_contacts.push_back({{found.point, found.depth, found.normal},
                                  GetBody(found.a),
                                  GetBody(found.b),
                                  m_scene.slope != 0 ? FRICTION_OF_SLOPES : FRICTION_OF_STACKS});
        ConstraintHandler::Solve(m_contacts, m_joints, m_hinges, m_universals, m_options);
        for (CRigidBody& body : m_bodies)
            body.Integrate(SCENE_STEP);
    }

    POSE GetPose(int body) const override
    {
        const CRigidBody& b = m_bodies[body];
        return {b.position, b.rotation, b.linearVelocity, b.angularVelocity};
    }

private:
    CRigidBody* GetBody(int body) { return body == FIXED ? nullptr : &m_bodies[body]; }

    void AddJoint(const SCENE_JOINT& joint)
    {
        CRigidBody *const a = GetBody(joint.a), *const b = GetBody(joint.b);
        const CVector3 x = {1, 0, 0}, y = {0, 1, 0};
        if (joint.kind == JOINT_KIND::Ball)
            m_joints.emplace_back().Setup(a, b, joint.anchor);
        if (joint.kind == JOINT_KIND::Flap)
            m_hinges.emplace_back().Setup(a, b, joint.anchor, y, 10 * TO_RADIANS, -60 * TO_RADIANS, 0);
        if (joint.kind == JOINT_KIND::Shoulder)
            m_universals.emplace_back().Setup(a, b, joint.anchor, x, y, x, y, {}, 0, 0, 0);
    }

    const SCENE m_scene;
    std::vector<CRigidBody> m_bodies;
    std::vector<CJoint> m_joints;
    std::vector<CHinge> m_hinges;
    std::vector<CUniversal> m_universals;
    std::vector<SCENE_CONTACT> m_found;
    std::vector<CContact> m_contacts;
    SimInfo m_options = {.projection_timestep_multiplier = 1.4f,
                         .contacts_relaxation_timestep_multiplier = 0,
                         .penetration_tolerance = 1e-6f,
                         .angular_tolerance = 1e-5f,
                         .contact_buffer_width = 0.02f,
                         .max_linear_error_to_compensate = 0.45f,
                         .max_angular_error_to_compensate = 0.3f,
                         .implicit_force_to_constraint_error = 1,
                         .implicit_force_to_constraint_velocity = 1,
                         .iterations_coefficient = 8,
                         .do_shock_propogation = 0};
};

}  // namespace

std::unique_ptr<WORLD> MakeVelomatWorld(const SCENE& scene)
{
    return std::make_unique<VELOMAT_WORLD>(scene);
}

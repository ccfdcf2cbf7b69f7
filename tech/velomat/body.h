/// A rigid body: mass, principal inertia, pose and velocities, all in world coordinates. Velocities are held for each
/// component at the limits below.
/// Life cycle: SetMassProperties and a pose; then, each step, ConstraintHandler::Solve changes the velocities and
/// Integrate moves the body. Whoever writes `position` or `orientation` directly sets `stale`.
#pragma once
#include "velomat/vectors.h"

constexpr float MAX_LINEAR_SPEED = 20.0f;
constexpr float MAX_ANGULAR_SPEED = 25.12f;
constexpr float MAX_LINEAR_ACCELERATION = 10.0f;
constexpr float MAX_ANGULAR_ACCELERATION = 1.07f;

class CRigidBody
{
public:
    void Reset() { *this = CRigidBody(); }
    /// A body without mass stays where it is; a moment of 0 means that nothing turns it about that axis.
    void SetMassProperties(const CVector3& gravity, const CVector3& inertia, float mass, bool isotropic);

    void SetPosition(const CVector3& position);
    void SetOrientation(CMatrix33& rows);  ///< Makes the caller's rows perpendicular and of unit length.
    void SetOrientationQuaternion(float x, float y, float z, float w);
    void SetRotationAboutAxis(float angle, int32_t axis);  ///< Turns further, about a world axis: 0 x, 1 y, 2 z.
    void SetLinearVelocity(const CVector3& velocity);
    void SetLinearVelocityXYZ(float x, float y, float z) { SetLinearVelocity({x, y, z}); }
    void SetAngularVelocity(const CVector3& velocity);
    void SetAngularVelocityXYZ(float x, float y, float z) { SetAngularVelocity({x, y, z}); }

    /// Impulses: they work once, at the start of the next Integrate, however long its step is.
    void AddForce(const CVector3& impulse) { linearImpulse += impulse; }
    void AddForceAtPoint(const CVector3& impulse, const CVector3& point);
    void ClearForce() { linearImpulse = {}; }
    void ClearTorque() { angularImpulse = {}; }
    /// A force in newtons, for the whole of the next step.
    void AddContinuousForce(const CVector3& force) { stepForce += force; }
    void ClearContinuousForce() { stepForce = {}; }

    void Integrate(float timeStep);  ///< With 0: takes impulses and a new pose over, without moving.
    void Refresh();                  ///< Brings `rotation` and the inertias up to date with the orientation.
    void IntegrateOrientation(const CVector3& angularVelocity, float time);  ///< Changes the orientation only.

    CVector3 GetPosition() const { return position; }
    CVector3 GetLinearVelocity() const { return linearVelocity; }
    CVector3 GetAngularVelocity() const { return angularVelocity; }
    CVector3 GetMotionDirection() const;  ///< Of the last Integrate; zero when the body did not move.
    CMatrix33 GetRotation() const { return rotation; }
    CVector3* LinearVelocity() { return &linearVelocity; }
    CVector3* AngularVelocity() { return &angularVelocity; }
    CMatrix33* RotationMatrix() { return &rotation; }
    CMatrix33 GetInverseInertia() const { return inverseInertia; }
    MTX GetTransform() const;
    float InverseMass() const { return mass > 0 ? 1 / mass : 0; }

    CVector3 gravity = {};
    float linearDampingTime = 0;   ///< Time constant of the velocity's decay in seconds; 0 for none.
    float angularDampingTime = 0;
    CVector3 linearVelocity = {};
    CVector3 angularVelocity = {};
    CVector3 position = {};          ///< Of the centre of mass.
    CVector3 previousPosition = {};  ///< Before the last Integrate.
    QUAT orientation = {0, 0, 0, 1};
    float mass = 0;
    CVector3 principalInertia = {};  ///< About the body's own axes.
    bool isotropic = false;          ///< The same inertia about every axis.
    bool stale = true;               ///< The next three do not match the orientation yet.
    CMatrix33 rotation = kIdentityMatrix33;  ///< Its point p is at position + ToWorld(rotation, p).
    CMatrix33 inertia = {};          ///< World axes.
    CMatrix33 inverseInertia = {};

    CVector3 stepForce = {};
    CVector3 linearImpulse = {};
    CVector3 angularImpulse = {};

    int32_t solverIndex = 0;  ///< Of ConstraintHandler; 0 outside its steps.

private:
    void UpdateInertia();
    void ApplyImpulses();
    CVector3 LinearAcceleration(float timeStep) const;
    CVector3 AngularAcceleration(float timeStep) const;
};

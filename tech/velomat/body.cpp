/*
 * Moves a rigid body through one time step. The setters store a pose or clamped velocities, and
 * impulses and forces add up until Integrate spends them. The quaternion is the master of the
 * orientation: Refresh normalises it and derives the matrix and the world inertias, which
 * therefore lag behind until it runs. Integrate refreshes first if the pose is stale, turns
 * impulses into velocity, adds damping, gravity and forces, moves the body and refreshes again.
 */
#include "velomat/body.h"
#include <algorithm>
#include <cmath>

// Limits each component by itself, so the direction can change: {30, 10, 0} with a limit of 20
// becomes {20, 10, 0}.
static CVector3 Clamp(const CVector3& v, float limit)
{
    // Without std::clamp's branches. A NaN stays one.
    const auto within = [limit](float x) { return std::min(std::max(x, -limit), limit); };
    return {within(v.x), within(v.y), within(v.z)};
}

static float Inverse(float amount)
{
    return amount > 0 ? 1 / amount : 0;
}

/// The tensor with these moments about the axes of a frame, in world coordinates.
static CMatrix33 Tensor(const CMatrix33& frame, const CVector3& moments)
{
    // Sums moment times axis times axis over the frame's rows. The result is symmetric, so ToLocal
    // and ToWorld multiply by it alike.
    const CVector3 x = frame.row[0] * moments.x, y = frame.row[1] * moments.y, z = frame.row[2] * moments.z;
    const auto row = [&](float a, float b, float c) { return x * a + y * b + z * c; };
    return {{row(frame.row[0].x, frame.row[1].x, frame.row[2].x), row(frame.row[0].y, frame.row[1].y, frame.row[2].y),
             row(frame.row[0].z, frame.row[1].z, frame.row[2].z)}};
}

/// The average rate over a step of something that fades with this time constant; 0 without one.
static float FadeRate(float timeStep, float timeConstant)
{
    // Multiplied by the step this gives 1 - exp(-step / constant), which stays below 1, so damping
    // alone cannot reverse a velocity. A step of 0.1 with a constant of 1 gives about 0.95. The
    // step must not be 0.
    return timeConstant > 0 ? float((1 - std::exp(-double(timeStep) / timeConstant)) / timeStep) : 0;
}

void CRigidBody::SetMassProperties(const CVector3& newGravity, const CVector3& moments, float newMass, bool isIsotropic)
{
    gravity = newGravity;
    mass = newMass;
    isotropic = isIsotropic || (moments.x == moments.y && moments.x == moments.z);
    // Moments of 1, 2 and 3 with the flag set become 2 about every axis.
    const float mean = (moments.x + moments.y + moments.z) * 0.33333334f;
    principalInertia = isotropic ? CVector3{mean, mean, mean} : moments;
    Refresh();
    // Needed for isotropic bodies, whose inertia Refresh leaves alone. The mass must be set by
    // now, because it decides whether there is an inverse.
    UpdateInertia();
}

void CRigidBody::SetPosition(const CVector3& newPosition)
{
    position = newPosition;
    stale = true;
}

void CRigidBody::SetOrientation(CMatrix33& rows)
{
    orientation = MatrixToQuaternion(rows);
    stale = true;
}

void CRigidBody::SetOrientationQuaternion(float x, float y, float z, float w)
{
    // Need not be of unit length: Refresh normalises it, and takes four zeros as no rotation.
    orientation = {x, y, z, w};
    stale = true;
}

void CRigidBody::SetRotationAboutAxis(float angle, int32_t axis)
{
    // At a speed of 1 about the axis, the time is the angle in radians. Any other axis number
    // gives a zero vector and no turn.
    IntegrateOrientation({axis == 0 ? 1.0f : 0.0f, axis == 1 ? 1.0f : 0.0f, axis == 2 ? 1.0f : 0.0f}, angle);
    Refresh();
}

void CRigidBody::SetLinearVelocity(const CVector3& velocity)
{
    linearVelocity = Clamp(velocity, MAX_LINEAR_SPEED);
}

void CRigidBody::SetAngularVelocity(const CVector3& velocity)
{
    angularVelocity = Clamp(velocity, MAX_ANGULAR_SPEED);
}

void CRigidBody::AddForceAtPoint(const CVector3& impulse, const CVector3& point)
{
    linearImpulse += impulse;
    // The lever arm is taken from the position at the time of the call, so set the pose first.
    angularImpulse += cross(point - position, impulse);
}

void CRigidBody::Integrate(float timeStep)
{
    previousPosition = position;
    if (stale)
        Refresh();
    ApplyImpulses();

    // FadeRate divides by the step, so a step of 0 must not get further.
    if (timeStep != 0 && mass > 0) {
        // Both are worked out before either velocity changes.
        const CVector3 turning = AngularAcceleration(timeStep), moving = LinearAcceleration(timeStep);
        angularVelocity = Clamp(angularVelocity + turning * timeStep, MAX_ANGULAR_SPEED);
        linearVelocity = Clamp(linearVelocity + moving * timeStep, MAX_LINEAR_SPEED);
        // Uses the velocity just updated, not the one from before the step.
        position += linearVelocity * timeStep;
        IntegrateOrientation(angularVelocity, timeStep);
        stepForce = {};
    }
    Refresh();
}

void CRigidBody::Refresh()
{
    QUAT& q = orientation;
    // In double the squares of floats neither overflow nor vanish, so the length is 0 only for
    // four zeros.
    const double length = std::sqrt(double(q.x) * q.x + double(q.y) * q.y + double(q.z) * q.z + double(q.w) * q.w);
    q = length == 0 ? QUAT{0, 0, 0, 1}
                    : QUAT{float(q.x / length), float(q.y / length), float(q.z / length), float(q.w / length)};
    rotation = QuaternionToMatrix(q);
    if (!isotropic)
        UpdateInertia();
    stale = false;
}

void CRigidBody::UpdateInertia()
{
    // The inverse is built from inverted moments, not by inverting the matrix, which would fail
    // with a moment of 0.
    inertia = Tensor(rotation, principalInertia);
    const CVector3& moments = principalInertia;
    // What has no mass cannot be moved, so constraints must not turn it either.
    inverseInertia =
        mass > 0 ? Tensor(rotation, {Inverse(moments.x), Inverse(moments.y), Inverse(moments.z)}) : CMatrix33{};
}

void CRigidBody::IntegrateOrientation(const CVector3& velocity, float time)
{
    const float speed = VEC3_length(&velocity);
    if (speed == 0)
        return;

    const float half = speed * time * 0.5f;
    // A quaternion holds half the angle: speed 2 for a time of 0.5 turns by 1 radian, so half is
    // 0.5. The turn is multiplied from the left, which makes its axis a world axis.
    const CVector3 turn = velocity * (std::sin(half) / speed);
    const float cosine = std::cos(half);
    const QUAT q = orientation;
    const CVector3 axis = {q.x, q.y, q.z};
    const CVector3 turned = axis * cosine + turn * q.w + cross(turn, axis);
    orientation = {turned.x, turned.y, turned.z, cosine * q.w - dot(turn, axis)};
}

void CRigidBody::ApplyImpulses()
{
    // In the body's own axes the inertia is three separate moments, so each component is divided
    // alone and the change turned back.
    const CVector3 impulse = ToLocal(rotation, angularImpulse), &moments = principalInertia;
    const CVector3 change = {impulse.x * Inverse(moments.x), impulse.y * Inverse(moments.y),
                             impulse.z * Inverse(moments.z)};
    angularVelocity = Clamp(angularVelocity + ToWorld(rotation, change), MAX_ANGULAR_SPEED);
    linearVelocity = Clamp(linearVelocity + linearImpulse * InverseMass(), MAX_LINEAR_SPEED);
    ClearForce();
    ClearTorque();
}

CVector3 CRigidBody::AngularAcceleration(float timeStep) const
{
    CVector3 acceleration = angularVelocity * -FadeRate(timeStep, angularDampingTime);
    // The gyroscopic term. With equal moments the angular momentum is parallel to the velocity and
    // the cross product vanishes.
    if (!isotropic)
        acceleration += ToLocal(inverseInertia, cross(ToLocal(inertia, angularVelocity), angularVelocity));
    return Clamp(acceleration, MAX_ANGULAR_ACCELERATION);
}

// With damping, the velocity heads for acceleration times constant: -9.8 with a constant of 2
// heads for -19.6. From rest, a step of 0.1 then gives about -9.56 instead of -9.8.
CVector3 CRigidBody::LinearAcceleration(float timeStep) const
{
    CVector3 acceleration = stepForce * InverseMass() + gravity;
    // The exact change of a velocity that fades towards where force and damping balance.
    if (linearDampingTime > 0)
        acceleration = (acceleration * linearDampingTime - linearVelocity) * FadeRate(timeStep, linearDampingTime);
    return Clamp(acceleration, MAX_LINEAR_ACCELERATION);
}

CVector3 CRigidBody::GetMotionDirection() const
{
    CVector3 direction = position - previousPosition;
    VEC3_normalise(&direction, &direction);
    return direction;
}

MTX CRigidBody::GetTransform() const
{
    const auto& [x, y, z] = rotation.row;
    return {{{x.x, x.y, x.z, 0}, {y.x, y.y, y.z, 0}, {z.x, z.y, z.z, 0}, {position.x, position.y, position.z, 1}}};
}

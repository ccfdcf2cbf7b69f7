#include "velomat/constraint.h"
#include "velomat/handler.h"
#include <cmath>

FLOAT4 Limited(FLOAT4 v, float length)
{
    const float square = dot(v, v);
    return length >= 0 && square > length * length ? v * (length / std::sqrt(square)) : v;
}

const CRigidBody& CConstraint::Frame(const CRigidBody* body)
{
    static constexpr CRigidBody WORLD;
    return body ? *body : WORLD;
}

void CConstraint::RefreshBodies() const
{
    for (CRigidBody* body : {bodyA, bodyB})
        if (body && body->stale)
            body->Refresh();
}

void CConstraint::SetBodies(CRigidBody* a, CRigidBody* b, const CVector3& anchor)
{
    bodyA = a;
    bodyB = b;
    RefreshBodies();
    m_anchorA = ToLocal(Frame(a).rotation, anchor - Frame(a).position);
    m_anchorB = ToLocal(Frame(b).rotation, anchor - Frame(b).position);
}

void CConstraint::PrepareAnchors(const SOLVER_BODY& a, const SOLVER_BODY& b, const SimInfo& options, float longestGap)
{
    m_a = &a;
    m_b = &b;
    m_options = &options;
    const float angleAsLength = options.penetration_tolerance / options.angular_tolerance;
    m_angleWeight = angleAsLength * angleAsLength;

    const CRigidBody &frameA = Frame(bodyA), &frameB = Frame(bodyB);
    const CVector3 offsetA = ToWorld(frameA.rotation, m_anchorA), offsetB = ToWorld(frameB.rotation, m_anchorB);
    m_offsetA = Load(offsetA);
    m_offsetB = Load(offsetB);
    m_start[VELOCITY] = {ZERO, ZERO};
    m_start[POSITION] = {Limited(Load(frameA.position + offsetA - (frameB.position + offsetB)), longestGap), ZERO};
    m_axis[0] = m_axis[1] = m_axis[2] = m_direction = ZERO;
    m_isReady = false;
}

void CConstraint::HoldAngle(int row, const CVector3& axis, float error, int32_t direction, float softness)
{
    m_axis[row] = Load(axis);
    m_direction[row] = float(direction);
    m_start[POSITION].second[row] = error;
    if (softness > 0) {
        const float rate = dot(m_axis[row], m_a->motion[VELOCITY].angular - m_b->motion[VELOCITY].angular);
        m_start[VELOCITY].second[row] = error - std::exp(-1 / softness) * ((1 / softness + 1) * error + rate);
    }
}

void CConstraint::ForeseeForces()
{
    const FLOAT4 pull =
        Load(Frame(bodyA).stepForce) * m_a->inverseMass - Load(Frame(bodyB).stepForce) * m_b->inverseMass;
    const FLOAT4 way = pull * (m_options->timestep * m_options->timestep);
    if (m_options->implicit_force_to_constraint_velocity)
        m_start[VELOCITY].first += way;
    if (m_options->implicit_force_to_constraint_error)
        m_start[POSITION].first += way;
}

ROWS CConstraint::Rows(PASS pass) const
{
    const MOTION &a = m_a->motion[pass], &b = m_b->motion[pass];
    const FLOAT4 turn = a.angular - b.angular;
    return {m_start[pass].first + PointMotion(a, m_offsetA) - PointMotion(b, m_offsetB),
            m_start[pass].second + FLOAT4{dot(m_axis[0], turn), dot(m_axis[1], turn), dot(m_axis[2], turn)}};
}

ROWS CConstraint::ErrorRows() const
{
    const ROWS errors = Rows(POSITION);
    return {errors.first, Limited(errors.second, m_options->max_angular_error_to_compensate)};
}

float CConstraint::ClosingRate() const
{
    return 1 / m_options->projection_timestep_multiplier;
}

FLOAT4 CConstraint::Deepening(FLOAT4 values, FLOAT4 rates) const
{
    return (m_direction == 0) | (m_direction * rates > 0) ? values : ZERO;
}

float CConstraint::VelocityError() const
{
    const ROWS speeds = Rows(VELOCITY);
    const FLOAT4 turns = Deepening(speeds.second, speeds.second);
    return std::sqrt(dot(speeds.first, speeds.first) + m_angleWeight * dot(turns, turns));
}

float CConstraint::PositionError() const
{
    const ROWS errors = Rows(POSITION);
    const FLOAT4 turns = Deepening(Deepening(errors.second, errors.second), Rows(VELOCITY).second);
    return std::sqrt(dot(errors.first, errors.first) + m_angleWeight * dot(turns, turns));
}

CHANGES CConstraint::Stop(const ROWS& speeds)
{
    if (!m_isReady) {
        ROW_AXES rows[6] = {};
        for (int i = 0; i < 3; i++) {
            const FLOAT4 direction = {i == 0 ? 1.0f : 0, i == 1 ? 1.0f : 0, i == 2 ? 1.0f : 0};
            rows[i] = {direction, cross(m_offsetA, direction), cross(m_offsetB, direction)};
            rows[3 + i] = {ZERO, m_axis[i], m_axis[i]};
        }
        m_response = Inverse(EffectiveMass(rows, *m_a, *m_b));
        m_isReady = true;
    }

    const ROWS impulses = m_response * speeds;
    const FLOAT4 &linear = impulses.first, &angular = impulses.second;
    const FLOAT4 torque = m_axis[0] * angular[0] + m_axis[1] * angular[1] + m_axis[2] * angular[2];
    return {-m_a->Response(linear, cross(m_offsetA, linear) + torque),
            m_b->Response(linear, cross(m_offsetB, linear) + torque)};
}

CHANGES CConstraint::MoveAnchors(FLOAT4 distance) const
{
    const FLOAT4 share = distance / (m_a->inverseMass + m_b->inverseMass);
    return {{share * m_a->inverseMass, ZERO}, {-share * m_b->inverseMass, ZERO}};
}

bool CConstraint::TurnsTooFar(const CHANGES& changes) const
{
    const float most = m_options->max_angular_error_to_compensate;
    const FLOAT4 &a = changes.a.angular, &b = changes.b.angular;
    return most >= 0 && (dot(a, a) > most * most || dot(b, b) > most * most);
}

void CConstraint::CutTurns(CHANGES& changes) const
{
    changes.a.angular = Limited(changes.a.angular, m_options->max_angular_error_to_compensate);
    changes.b.angular = Limited(changes.b.angular, m_options->max_angular_error_to_compensate);
}

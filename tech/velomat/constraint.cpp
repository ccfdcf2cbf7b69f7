/*
 * Turns the gap between two anchored bodies, and angles held or limited about axes, into rows
 * whose violation can be measured and ended by changes of motion. PrepareAnchors starts a step and
 * resets the rows; ForeseeForces and HoldAngle then add to them. Measure reads them against the
 * bodies' motion into m_measured, from which Speeds and Errors choose what to end, and End turns
 * that into changes. The four lanes of a row are anchor speed, angle speed, anchor error and angle
 * error.
 */
#include "velomat/body.h"
#include "velomat/constraint.h"
#include "velomat/handler.h"
#include <cmath>
#include <limits>
#include <utility>

/// Scales vectors down to a length.
static WIDE_VECTOR Limited(const WIDE_VECTOR& v, FLOAT4 most)
{
    const FLOAT4 length = _mm_sqrt_ps(dot(v, v));
    // A zero length fails the comparison, as any length does against an infinite limit, so the
    // factor is 1.
    return v * (length > most ? most / length : All(1));
}

/// A negative limit in the options is none.
static float LimitFrom(float option)
{
    return option >= 0 ? option : std::numeric_limits<float>::infinity();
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
    SetAnchor(anchor);
}

void CConstraint::SetAnchor(const CVector3& point)
{
    // The anchors are stored relative to the present poses, so stale ones must be refreshed first.
    RefreshBodies();
    m_anchorA = ToLocal(Frame(bodyA).rotation, point - Frame(bodyA).position);
    m_anchorB = ToLocal(Frame(bodyB).rotation, point - Frame(bodyB).position);
}

constexpr FLOAT4 OF_ANCHORS = {1, 0, 1, 0}, OF_ANGLES = {0, 1, 0, 1};

void CConstraint::PrepareAnchors(const SOLVER_BODY& a, const SOLVER_BODY& b, const SimInfo& options, float longestGap)
{
    m_a = &a;
    m_b = &b;
    m_options = &options;
    // Metres per radian: tolerances of 0.01 m and 0.05 rad give 0.2, so a square radian counts as
    // 0.04 square metres.
    const float angleAsLength = options.penetration_tolerance / options.angular_tolerance;
    m_angleWeight = angleAsLength * angleAsLength;
    m_angleCount = 0;
    m_hasLimits = m_isReady = false;

    const CRigidBody &frameA = Frame(bodyA), &frameB = Frame(bodyB);
    const CVector3 offsetA = ToWorld(frameA.rotation, m_anchorA), offsetB = ToWorld(frameB.rotation, m_anchorB);
    const CVector3 gap = frameA.position + offsetA - (frameB.position + offsetB);
    m_offsetA = All(offsetA);
    m_offsetB = All(offsetB);
    m_direction = NOWHERE;
    m_rows.start = Limited(All(gap), All(LimitFrom(longestGap))) * Halves(0, 1) * OF_ANCHORS;
    for (int i = 0; i < 3; i++) {
        m_rows.along[i] = All(kIdentityMatrix33.row[i]) * OF_ANCHORS;
        m_rows.armA[i] = cross(m_offsetA, m_rows.along[i]);
        m_rows.armB[i] = cross(m_offsetB, m_rows.along[i]);
    }
}

void CConstraint::ForeseeForces()
{
    // Force times inverse mass times the squared timestep is the distance gained in a step, which
    // fits speeds and errors alike.
    const CVector3 pull = Frame(bodyA).stepForce * m_a->inverseMass[0] - Frame(bodyB).stepForce * m_b->inverseMass[0];
    const FLOAT4 isForeseen = Halves(m_options->implicit_force_to_constraint_velocity ? 1 : 0,
                                     m_options->implicit_force_to_constraint_error ? 1 : 0);
    m_rows.start = m_rows.start + All(pull * (m_options->timestep * m_options->timestep)) * isForeseen * OF_ANCHORS;
}

void CConstraint::HoldAngle(const CVector3& axis, float error, int32_t direction, float softness)
{
    // Before a limit the bodies may turn as far as that in this step.
    const bool isBeforeLimit = direction != 0 && error * static_cast<float>(direction) < 0;
    // With direction 1 and error -0.1, a turn of 0.15 in this step reads as 0.05 too much, one of
    // 0.1 as none.
    float rate = isBeforeLimit ? error : 0;
    if (softness > 0 && !isBeforeLimit) {
        const float turning = dot(axis, First(m_a->motion.angular) - First(m_b->motion.angular));
        // The exponential term is the error that a critically damped spring leaves after one step;
        // the rate asks for the rest. Softness 1, error 0.1 and no turning leave 0.074, so the
        // rate is 0.026.
        rate = error - std::exp(-1 / softness) * ((1 / softness + 1) * error + turning);
    }
    const int row = m_angleCount++;
    m_rows.start[row] += Halves(rate, error) * OF_ANGLES;
    m_rows.armA[row] = m_rows.armA[row] + All(axis) * OF_ANGLES;
    m_rows.armB[row] = m_rows.armB[row] + All(axis) * OF_ANGLES;
    m_direction[row] = OF_ANGLES * float(direction);
    m_hasLimits |= direction != 0;
}

void CConstraint::LimitAngles(WIDE_VECTOR& rows) const
{
    if (m_angleCount == 0)
        return;
    constexpr float FREE = std::numeric_limits<float>::infinity();
    rows = Limited(rows, FLOAT4{FREE, FREE, FREE, LimitFrom(m_options->max_angular_error_to_compensate)});
}

WIDE_VECTOR CConstraint::Speeds() const
{
    return m_measured * Halves(1, 0);
}

WIDE_VECTOR CConstraint::Errors() const
{
    WIDE_VECTOR rows = m_measured;
    LimitAngles(rows);
    const FLOAT4 speedAndPlace = Halves(1 / m_options->projection_timestep_multiplier, 1);
    const auto errors = [&](FLOAT4 row, FLOAT4 direction) {
        // Copies the errors into the speed lanes too: with a multiplier of 4, an error of 0.02
        // asks for a speed of 0.005.
        const FLOAT4 both = _mm_movehl_ps(row, row) * speedAndPlace;
        // A limit ends the speed towards it, and gives none back.
        return (direction != 0) & (Halves(1, 0) != 0) ? row : both;
    };
    return {errors(rows.x, m_direction.x), errors(rows.y, m_direction.y), errors(rows.z, m_direction.z)};
}

WIDE_VECTOR CConstraint::Deepening(const WIDE_VECTOR& rows) const
{
    const auto counted = [](FLOAT4 row, FLOAT4 direction) {
        // Copies the speeds over the errors, so that a limit's error counts only while the bodies
        // still turn further into it.
        const FLOAT4 speeds = _mm_movelh_ps(row, row);
        return (direction == 0) | ((direction * speeds > 0) & (direction * row > 0)) ? row : ZERO;
    };
    return {counted(rows.x, m_direction.x), counted(rows.y, m_direction.y), counted(rows.z, m_direction.z)};
}

FLOAT4 CConstraint::Measure()
{
    m_measured = m_rows.Read(m_a->motion, m_b->motion);
    const WIDE_VECTOR rows = m_hasLimits ? Deepening(m_measured) : m_measured;
    const FLOAT4 squares = dot(rows, rows);
    // Lanes 0 and 2 carry the result: a gap of 0.03 m and an angle of 0.2 with weight 0.04 give
    // the root of 0.0009 + 0.0016, which is 0.05.
    return _mm_sqrt_ps(squares + Swapped(squares) * m_angleWeight);
}

CHANGES CConstraint::End(const WIDE_VECTOR& rows)
{
    // The answer is made once from the rows' arms, so every HoldAngle must come before the first
    // End of a step.
    if (!m_isReady) {
        m_rows.Prepare(*m_a, *m_b, m_angleCount > 0);
        m_isReady = true;
    }
    return m_rows.Push(m_rows.Answer(m_hasLimits ? Released(rows) : rows), *m_a, *m_b);
}

/// Changes rows of limits so that none gets an impulse that pulls: they end where the other rows leave them.
WIDE_VECTOR CConstraint::Released(const WIDE_VECTOR& rows) const
{
    struct LIMIT {
        int row;
        float impulse;
    };
    WIDE_VECTOR released = rows;
    const WIDE_VECTOR impulses = m_rows.Answer(rows);
    for (const int place : {1, 3}) {  // of the angles, among speeds and among errors
        const auto pulls = [&](const LIMIT& limit) { return m_direction[limit.row][place] * limit.impulse > 0; };
        LIMIT limits[2];
        int count = 0;
        for (int i = 0; i < m_angleCount; ++i)
            if (m_direction[i][place] != 0 && count < 2)
                limits[count++] = {i, impulses[i][place]};
        if (count == 2 && !pulls(limits[0]))
            std::swap(limits[0], limits[1]);
        if (count == 0 || !pulls(limits[0]))
            continue;

        const auto [first, pull] = limits[0];
        const float own = m_rows.ownGroup[first][first][place];
        // Raising a row by d lowers its impulse by own * d: a pull of 2 with own 4 needs 0.5 to
        // reach 0.
        released[first][place] += pull / own;
        if (count < 2)
            continue;
        const auto [second, push] = limits[1];
        const float mixed = m_rows.ownGroup[first][second][place], other = m_rows.ownGroup[second][second][place];
        if (!pulls({second, push - mixed * pull / own}))
            continue;
        // Without the first, the second pulls: both let go.
        const float scale = 1 / (own * other - mixed * mixed);
        // Brings both impulses to 0 at once, starting from rows because released already holds the
        // first attempt. With own and other 2, mixed 1 and both impulses 3, each row rises by 1.
        released[first][place] = rows[first][place] + (other * pull - mixed * push) * scale;
        released[second][place] = rows[second][place] + (own * push - mixed * pull) * scale;
    }
    return released;
}

CHANGES CConstraint::MoveAnchors(const WIDE_VECTOR& way) const
{
    const FLOAT4 sum = m_a->inverseMass + m_b->inverseMass;
    // Inverse masses of 1 and 3 move A by a quarter of the way and B by three quarters against it.
    // One of them must not be 0, or the sum is.
    return {{way * (m_a->inverseMass / sum), NOWHERE}, {-way * (m_b->inverseMass / sum), NOWHERE}};
}

bool CConstraint::TurnsTooFar(const CHANGES& changes) const
{
    const float most = LimitFrom(m_options->max_angular_error_to_compensate);
    const WIDE_VECTOR &a = changes.a.angular, &b = changes.b.angular;
    return std::max(dot(a, a)[0], dot(b, b)[0]) > most * most;
}

void CConstraint::CutTurns(CHANGES& changes) const
{
    const float most = LimitFrom(m_options->max_angular_error_to_compensate);
    // Errors asks for speeds smaller than the errors by the multiplier, so the error half may turn
    // further by it: 0.1 with a multiplier of 4 allows 0.4.
    const FLOAT4 both = Halves(most, most * m_options->projection_timestep_multiplier);
    changes.a.angular = Limited(changes.a.angular, both);
    changes.b.angular = Limited(changes.b.angular, both);
}

#include "velomat/hinge.h"
#include "velomat/handler.h"
#include <algorithm>
#include <cmath>

constexpr float WHOLE_TURN = 2 * MATH_PI;

void CHinge::Setup(CRigidBody* a, CRigidBody* b, const CVector3& anchor, const CVector3& axis, float upper, float lower,
                   float softness)
{
    SetBodies(a, b, anchor);
    CVector3 p, q;
    MakeTangentBasis(axis, &p, &q);
    m_p = ToLocal(Frame(a).rotation, p);
    m_q = ToLocal(Frame(a).rotation, q);
    m_axisB = ToLocal(Frame(b).rotation, axis);
    m_zero = b ? m_p : p;
    m_upper = upper;
    m_lower = lower;
    m_softness = softness;
}

CHinge::AXES CHinge::WorldAxes() const
{
    const CMatrix33& a = Frame(bodyA).rotation;
    const CVector3 p = ToWorld(a, m_p), q = ToWorld(a, m_q);
    return {p, q, cross(p, q), ToWorld(Frame(bodyB).rotation, m_axisB)};
}

static void TurnOnto(CRigidBody& body, const CVector3& from, const CVector3& to, const CVector3& axisWhenOpposite)
{
    CVector3 axis = cross(from, to);
    const float sine = VEC3_normalise(&axis, &axis), cosine = dot(from, to);
    const bool areOpposite = sine < -0.0001f * cosine;
    body.Turn(areOpposite ? axisWhenOpposite : axis, std::atan2(sine, cosine));
    body.Refresh();
}

void CHinge::RepairFlip()
{
    RefreshBodies();
    const AXES axes = WorldAxes();
    if (!bodyB || bodyB->mass <= 0 || dot(axes.ofA, axes.ofB) >= 0)
        return;

    // First about the line to the anchor, which leaves the anchor in its place.
    CVector3 arm = ToWorld(bodyB->rotation, m_anchorB);
    if (VEC3_normalise(&arm, &arm) > 0) {
        const CVector3 from = axes.ofB - arm * dot(axes.ofB, arm), to = axes.ofA - arm * dot(axes.ofA, arm);
        TurnOnto(*bodyB, from, to, arm);
    }
    TurnOnto(*bodyB, WorldAxes().ofB, axes.ofA, axes.p);

    const CRigidBody& a = Frame(bodyA);
    bodyB->position = a.position + ToWorld(a.rotation, m_anchorA) - ToWorld(bodyB->rotation, m_anchorB);
}

/// Into the range from -pi, which is left out, to pi.
static float Wrapped(float angle)
{
    const float wrapped = std::remainder(angle, WHOLE_TURN);
    return wrapped <= -MATH_PI ? wrapped + WHOLE_TURN : wrapped;
}

CHinge::LIMIT CHinge::CheckLimit(float angle, float upper, float lower)
{
    if (upper - lower >= WHOLE_TURN - 0.0001f)
        return {0, 0};

    lower = Wrapped(lower);
    const auto above = [lower](float x) { return Wrapped(x) < lower ? Wrapped(x) + WHOLE_TURN : Wrapped(x); };
    angle = above(angle);
    upper = above(upper);
    if (angle <= upper)
        return {0, 0};
    if (angle < (upper + lower) / 2 + MATH_PI)
        return {angle - upper, 1};
    return {lower - angle + WHOLE_TURN, -1};
}

void CHinge::Prepare(const SOLVER_BODY& a, const SOLVER_BODY& b, const SimInfo& options)
{
    PrepareAnchors(a, b, options, options.max_linear_error_to_compensate);
    ForeseeForces();

    const AXES axes = WorldAxes();
    const auto lean = [&](const CVector3& across) {
        return std::asin(std::clamp(dot(across, axes.ofB), -0.99999f, 0.99999f));
    };
    HoldAngle(0, -axes.q, lean(axes.p));
    HoldAngle(1, axes.p, lean(axes.q));
    if (m_upper > m_lower) {
        const CVector3 zero = ToWorld(Frame(bodyB).rotation, m_zero);
        const LIMIT limit = CheckLimit(-std::atan2(dot(zero, axes.q), dot(zero, axes.p)), m_upper, m_lower);
        if (limit.violation > 0)
            HoldAngle(2, axes.ofA, limit.state * limit.violation, limit.state, m_softness);
    }
    m_start[POSITION].second = Limited(m_start[POSITION].second, options.max_angular_error_to_compensate);
}

CHANGES CHinge::ResolveCollision()
{
    CHANGES changes = Stop(Rows(VELOCITY));
    CutTurns(changes);
    return changes;
}

CHANGES CHinge::ResolveError()
{
    const ROWS errors = ErrorRows();
    const CHANGES changes = Stop(errors * ClosingRate());
    return TurnsTooFar(changes) ? LineUp(errors, changes) : changes;
}

/// Turns the bodies about the one axis that lines them up, the lighter one farther, and moves the anchors together.
CHANGES CHinge::LineUp(const ROWS& errors, const CHANGES& otherwise) const
{
    const float lean = std::hypot(errors.second[0], errors.second[1]);
    const FLOAT4 axis = (m_axis[0] * errors.second[0] + m_axis[1] * errors.second[1]) / -lean;
    const auto ease = [&](const SOLVER_BODY& body) {
        return body.inverseMass > 0 ? 1 / dot(axis, Load(ToLocal(body.body->inertia, Store(axis)))) : 0;
    };
    const float easeA = ease(*m_a), easeB = ease(*m_b);
    if (!(lean > 0) || !std::isfinite(easeA + easeB))
        return otherwise;

    const FLOAT4 turn = axis * (std::asin(std::min(lean, 0.99f)) * ClosingRate() / (easeA + easeB));
    const FLOAT4 turnA = turn * easeA, turnB = turn * -easeB;
    CHANGES changes = MoveAnchors(cross(m_offsetA, turnA) - cross(m_offsetB, turnB) - errors.first * ClosingRate());
    changes.a.angular = turnA;
    changes.b.angular = turnB;
    return changes;
}

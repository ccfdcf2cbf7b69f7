/*
 * Keeps two bodies on a common anchor and axis and stops their turn at the ends of a range. Setup
 * stores the axes in the bodies' own frames, and Prepare turns them into rows for the step: the
 * anchors, two leans of the axes against each other, and a limit when the angle is near or past
 * it. The two Resolve methods then work on these rows. An error that would turn the bodies too far
 * is handled by LineUp, with one turn about a single axis.
 */
#include "velomat/body.h"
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
    // With a body B, A's own p is read as a vector of B, so the angle is 0 when both are oriented
    // alike. Against the world p stays as it is at Setup, which makes that pose the zero.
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
    // Vectors that are almost opposite have a cross product too short to give a direction, so the
    // caller's axis is used. Lengths need not be 1, as they cancel in atan2; two zero vectors give
    // no turn.
    const bool areOpposite = sine < -0.0001f * cosine;
    body.IntegrateOrientation(areOpposite ? axisWhenOpposite : axis, std::atan2(sine, cosine));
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
    // The axes are read again because the first turn has changed B's rotation. This turn takes
    // what is left and may move the anchor, so the position is set afterwards.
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
    // Outside the range the nearer end counts, divided at the middle of the gap. For a range from
    // -1 to 1, an angle of 2 is 1 above; -2 becomes 4.28, past the middle at 3.14, and is 1 below.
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
    HoldAngle(-axes.q, lean(axes.p));
    HoldAngle(axes.p, lean(axes.q));
    if (m_upper > m_lower) {
        const CVector3 zero = ToWorld(Frame(bodyB).rotation, m_zero);
        // The limit gets its row before it is reached. With a margin of 0.05 and an upper limit of
        // 1, an angle of 0.97 is passed as -0.03, room that is left, and 1.02 as 0.02. A quarter
        // of the range at most keeps the narrowed range from closing.
        const float margin = std::min(LIMIT_MARGIN, (m_upper - m_lower) / 4);
        const LIMIT limit =
            CheckLimit(-std::atan2(dot(zero, axes.q), dot(zero, axes.p)), m_upper - margin, m_lower + margin);
        if (limit.violation > 0)
            HoldAngle(axes.ofA, limit.state * (limit.violation - margin), limit.state, m_softness);
    }
    LimitAngles(m_rows.start);
}

CHANGES CHinge::ResolveCollision()
{
    CHANGES changes = End(Speeds());
    CutTurns(changes);
    return changes;
}

CHANGES CHinge::ResolveError()
{
    const WIDE_VECTOR errors = Errors();
    const CHANGES changes = End(errors);
    return TurnsTooFar(changes) ? LineUp(errors, changes) : changes;
}

/// Turns the bodies about the one axis that lines them up, the lighter one farther, and moves the anchors together.
CHANGES CHinge::LineUp(const WIDE_VECTOR& errors, const CHANGES& otherwise) const
{
    const CVector3 gap = {errors.x[2], errors.y[2], errors.z[2]};
    const float first = errors.x[3], second = errors.y[3], lean = std::hypot(first, second);
    const AXES axes = WorldAxes();
    const CVector3 axis = (axes.q * first - axes.p * second) * (1 / lean);
    const auto ease = [&axis](const SOLVER_BODY& body) {
        return body.IsFixed() ? 0 : 1 / dot(axis, ToLocal(body.body->inertia, axis));
    };
    const float easeA = ease(*m_a), easeB = ease(*m_b);
    if (!(lean > 0) || !std::isfinite(easeA + easeB))
        return otherwise;

    // Shared by how easily each body turns about the axis: for an angle of 0.4 and eases of 3 and
    // 1, A turns by 0.3 and B by -0.1.
    const float angle = std::asin(std::min(lean, 0.99f)) / (easeA + easeB);
    const CVector3 turnA = axis * (angle * easeA), turnB = axis * (-angle * easeB);
    // The turns shift the anchors, so the bodies have to make up for that shift as well as for the
    // gap.
    const CVector3 way = cross(First(m_offsetA), turnA) - cross(First(m_offsetB), turnB) - gap;
    const FLOAT4 speedAndPlace = Halves(1 / m_options->projection_timestep_multiplier, 1);
    CHANGES changes = MoveAnchors(All(way) * speedAndPlace);
    changes.a.angular = All(turnA) * speedAndPlace;
    changes.b.angular = All(turnB) * speedAndPlace;
    return changes;
}

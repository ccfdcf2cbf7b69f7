#include "velomat/body.h"
#include "velomat/universal.h"
#include "velomat/handler.h"
#include <algorithm>
#include <cmath>

void CUniversal::Setup(CRigidBody* a, CRigidBody* b, const CVector3& anchor, const CVector3& a1, const CVector3& a2,
                       const CVector3& b1, const CVector3& b2, const SWING& swing, float twist1, float twist2,
                       float softness)
{
    SetBodies(a, b, anchor);
    VEC3_normalise(&a1, &m_a1);
    VEC3_normalise(&a2, &m_a2);
    VEC3_normalise(&b1, &m_b1);
    VEC3_normalise(&b2, &m_b2);
    m_swing = swing;
    m_lowerTwist = -twist1;
    m_upperTwist = -twist2;
    m_softness = softness;
}

CUniversal::AXES CUniversal::WorldAxes(const CRigidBody* body, const CVector3& first, const CVector3& second)
{
    const CMatrix33& frame = Frame(body).rotation;
    const CVector3 x = ToWorld(frame, first), y = ToWorld(frame, second);
    return {cross(x, y), x, y};
}

void CUniversal::Prepare(const SOLVER_BODY& bodyA, const SOLVER_BODY& bodyB, const SimInfo& options)
{
    PrepareAnchors(bodyA, bodyB, options, options.max_linear_error_to_compensate);
    ForeseeForces();

    const AXES a = WorldAxes(this->bodyA, m_a1, m_a2), b = WorldAxes(this->bodyB, m_b1, m_b2);
    const float cosine = dot(a.main, b.main);
    if (cosine > 0.995f) {
        // Too little swing to have a direction: twist is the angle between the other axes.
        PrepareTwist(-std::atan2(dot(a.second, b.first), dot(a.first, b.first)), a.main);
    } else if (cosine >= -0.95f) {
        const float direction = std::atan2(dot(b.main, a.second), dot(b.main, a.first));
        PrepareTwist(std::atan2(-dot(a.main, b.second), -dot(a.main, b.first)) - direction,
                     (a.main + b.main) * (1 / (1 + cosine)));
        PrepareSwing(a, b, direction);
    } else if (cosine >= -0.995f) {
        PrepareTwist(std::atan2(dot(b.main, a.first), dot(b.main, a.second)) -
                         std::atan2(-dot(a.main, b.first), -dot(a.main, b.second)),
                     (a.main + b.main) * (1 / (1 - 0.95f)));
    }
    LimitAngles(m_rows.start);
}

void CUniversal::PrepareTwist(float angle, const CVector3& axis)
{
    angle = std::remainder(angle, 2 * MATH_PI);
    if (m_lowerTwist > m_upperTwist)
        HoldAngle(axis, angle);
    const float margin = std::min(LIMIT_MARGIN, (m_upperTwist - m_lowerTwist) / 4);
    if (margin > 0 && angle > m_upperTwist - margin)
        HoldAngle(axis, angle - m_upperTwist, 1);
    else if (margin > 0 && angle < m_lowerTwist + margin)
        HoldAngle(axis, angle - m_lowerTwist, -1);
}

/// The place on an ellipse's quarter that is nearest to a point in that quarter: it goes there along the curvature.
static void FindNearest(float half1, float half2, float& x, float& y)
{
    const float size = std::hypot(x / half1, y / half2);
    float cosine = x / half1 / size, sine = y / half2 / size;
    for (int i = 0; i < 8; i++) {
        const float flatness = half1 * half1 - half2 * half2;
        const float centreX = flatness * cosine * cosine * cosine / half1;
        const float centreY = -flatness * sine * sine * sine / half2;
        const float radius = std::hypot(half1 * cosine - centreX, half2 * sine - centreY);
        const float distance = std::max(std::hypot(x - centreX, y - centreY), 1e-6f);
        cosine = std::clamp(((x - centreX) * radius / distance + centreX) / half1, 0.0f, 1.0f);
        sine = std::clamp(((y - centreY) * radius / distance + centreY) / half2, 0.0f, 1.0f);
        const float length = std::max(std::hypot(cosine, sine), 1e-6f);
        cosine /= length;
        sine /= length;
    }
    x = half1 * cosine;
    y = half2 * sine;
}

/// `direction` is the angle at which body B's main axis leans away from A's, from A's first axis towards the second.
void CUniversal::PrepareSwing(const AXES& a, const AXES& b, float direction)
{
    if (m_swing.positive1 <= m_swing.negative1)
        return;

    // The cone is an ellipse with one half-angle on each side.
    constexpr float LEAST = 0.001f;
    const auto& [positive1, negative1, positive2, negative2] = m_swing;
    const float side1 = std::cos(direction), side2 = std::sin(direction);
    const float half1 = std::max(std::fabs(side1 > 0 ? positive1 : negative1), LEAST);
    const float half2 = std::max(std::fabs(side2 > 0 ? positive2 : negative2), LEAST);
    const float angle = std::acos(std::clamp(dot(a.main, b.main), -1.0f, 1.0f));
    const float reach = 1 / std::hypot(side1 / half1, side2 / half2);
    if (angle <= reach - std::min(LIMIT_MARGIN, reach / 4))
        return;

    // Back to the nearest place on its edge: over the tip of a thin cone, the one below would push only sideways.
    float x = std::fabs(angle * side1), y = std::fabs(angle * side2);
    FindNearest(half1, half2, x, y);
    const float limit = std::hypot(x, y);
    const float cosine = std::copysign(x / limit, side1), sine = std::copysign(y / limit, side2);
    const float widening = limit * limit * limit * sine * cosine * (1 / (half1 * half1) - 1 / (half2 * half2));
    const CVector3 lean = a.first * cosine + a.second * sine;
    const CVector3 edge = a.main * std::cos(limit) + lean * std::sin(limit);
    const CVector3 outward = lean * std::cos(limit) - a.main * std::sin(limit);
    // Turning about the edge's own direction takes the main axis straight back over it.
    CVector3 axis = cross(lean, a.main) * std::sin(limit) - outward * widening;
    VEC3_normalise(&axis, &axis);
    HoldAngle(axis, dot(b.main - edge, cross(edge, axis)), 1, m_softness);
}

CHANGES CUniversal::ResolveCollision()
{
    return End(Speeds());
}

CHANGES CUniversal::ResolveError()
{
    CHANGES changes = End(Errors());
    CutTurns(changes);
    return changes;
}

/*
 * Resolves the rows of the anchor that PrepareAnchors sets up, once for speeds and once for
 * errors. Either result goes through LimitTurn, since a long turn would be cut.
 */
#include "velomat/joint.h"
#include "velomat/handler.h"

void CJoint::Prepare(const SOLVER_BODY& a, const SOLVER_BODY& b, const SimInfo& options)
{
    const float longestGap = options.max_linear_error_to_compensate;
    PrepareAnchors(a, b, options, longestGap > 0 ? longestGap : -1);
}

CHANGES CJoint::ResolveCollision()
{
    CHANGES changes = End(Speeds());
    LimitTurn(changes);
    return changes;
}

CHANGES CJoint::ResolveError()
{
    CHANGES changes = End(Errors());
    LimitTurn(changes);
    return changes;
}

/// The anchors still come together: what a body must not turn, both bodies move.
void CJoint::LimitTurn(CHANGES& changes) const
{
    if (!TurnsTooFar(changes))
        return;
    const WIDE_VECTOR turnA = changes.a.angular, turnB = changes.b.angular;
    CutTurns(changes);
    // The anchor movement lost with the cut part of each turn is its cross product with the
    // offset.
    changes = changes +
              MoveAnchors(cross(turnA - changes.a.angular, m_offsetA) - cross(turnB - changes.b.angular, m_offsetB));
}

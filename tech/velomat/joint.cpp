#include "velomat/joint.h"
#include "velomat/handler.h"

void CJoint::Prepare(const SOLVER_BODY& a, const SOLVER_BODY& b, const SimInfo& options)
{
    const float longestGap = options.max_linear_error_to_compensate;
    PrepareAnchors(a, b, options, longestGap > 0 ? longestGap : -1);
}

CHANGES CJoint::ResolveCollision()
{
    CHANGES changes = Stop(Rows(VELOCITY));
    LimitTurn(changes);
    return changes;
}

CHANGES CJoint::ResolveError()
{
    CHANGES changes = Stop(ErrorRows() * ClosingRate());
    LimitTurn(changes);
    return changes;
}

/// The anchors still close the same gap: what a body must not turn, both bodies move.
void CJoint::LimitTurn(CHANGES& changes) const
{
    const CHANGES whole = changes;
    CutTurns(changes);
    const CHANGES shift = MoveAnchors(cross(whole.a.angular - changes.a.angular, m_offsetA) -
                                      cross(whole.b.angular - changes.b.angular, m_offsetB));
    changes.a.linear += shift.a.linear;
    changes.b.linear += shift.b.linear;
}

/// A hinge: the bodies share an anchor and an axis, and turn about it within a range. The angle is that of A against B;
/// it is 0 when both bodies are oriented alike, wherever they are at Setup.
#pragma once
#include "velomat/constraint.h"

class CHinge final : public CConstraint
{
public:
    /// Anchor and axis are in the world; without upper > lower the hinge turns freely. Softness 0 is a hard stop.
    void Setup(CRigidBody* a, CRigidBody* b, const CVector3& anchor, const CVector3& axis, float upper, float lower,
               float softness);

    /// Turns body B back when the axes point away from each other. Before anything reads the poses.
    void RepairFlip();

    void Prepare(const SOLVER_BODY& a, const SOLVER_BODY& b, const SimInfo& options) override;
    CHANGES ResolveCollision() override;
    CHANGES ResolveError() override;

    struct LIMIT {
        float violation;  ///< In radians; 0 within the range.
        int32_t state;    ///< 1 above the range, -1 below it.
    };
    static LIMIT CheckLimit(float angle, float upper, float lower);

private:
    struct AXES {
        CVector3 p, q, ofA, ofB;  ///< p and q are across A's axis.
    };
    AXES WorldAxes() const;
    CHANGES LineUp(const WIDE_VECTOR& errors, const CHANGES& otherwise) const;

    CVector3 m_p = {}, m_q = {};  ///< In body A.
    CVector3 m_axisB = {};        ///< In body B.
    CVector3 m_zero = {};         ///< In body B: where p is at angle 0.
    float m_upper = 0, m_lower = 0, m_softness = 0;
};

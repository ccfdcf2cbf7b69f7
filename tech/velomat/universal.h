/// A shoulder or a neck: the bodies share an anchor; how far their main axes lean apart (swing) and turn about each
/// other (twist) is limited. The main axis of each body is the cross product of its two axes.
#pragma once
#include "velomat/constraint.h"

class CUniversal final : public CConstraint
{
public:
    /// The half-angles of the cone in which the main axis may lean. Swing is free unless positive1 > negative1.
    struct SWING {
        float positive1, negative1;  ///< Towards axis 1 of body A, and away from it.
        float positive2, negative2;
    };

    /// Axes are in the frames of their bodies; angles in radians. The twist ranges from -twist1 to -twist2: free when
    /// they are equal, held at 0 when that range is reversed.
    void Setup(CRigidBody* a, CRigidBody* b, const CVector3& anchor, const CVector3& a1, const CVector3& a2,
               const CVector3& b1, const CVector3& b2, const SWING& swing, float twist1, float twist2, float softness);

    void Prepare(const SOLVER_BODY& a, const SOLVER_BODY& b, const SimInfo& options) override;
    CHANGES ResolveCollision() override;
    CHANGES ResolveError() override;

private:
    struct AXES {
        CVector3 main, first, second;
    };
    static AXES WorldAxes(const CRigidBody* body, const CVector3& first, const CVector3& second);
    void PrepareTwist(float angle, const CVector3& axis);
    void PrepareSwing(const AXES& a, const AXES& b, float direction);

    CVector3 m_a1 = {}, m_a2 = {}, m_b1 = {}, m_b2 = {};
    SWING m_swing = {};
    float m_lowerTwist = 0, m_upperTwist = 0, m_softness = 0;
};

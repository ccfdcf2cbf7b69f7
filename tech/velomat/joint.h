/// A ball joint: pins a point of one body to a point of another, or of the world.
#pragma once
#include "velomat/constraint.h"

class CJoint final : public CConstraint
{
public:
    void Setup(CRigidBody* a, CRigidBody* b, const CVector3& anchor) { SetBodies(a, b, anchor); }

    void Prepare(const SOLVER_BODY& a, const SOLVER_BODY& b, const SimInfo& options) override;
    CHANGES ResolveCollision() override;
    CHANGES ResolveError() override;

private:
    void LimitTurn(CHANGES& changes) const;
};

/// What joins two bodies at an anchor: joints, hinges and universals. Owners keep them in arrays, set them up from the
/// present poses and pass the arrays to ConstraintHandler::Solve, which calls everything else here.
#pragma once
#include "velomat/solver.h"

struct SimInfo;

/// Limits of angles take part a little before they are reached, so that what rests on one stays there.
constexpr float LIMIT_MARGIN = 0.05f;

class CConstraint
{
public:
    CRigidBody* bodyA = nullptr;  ///< Null: the fixed world.
    CRigidBody* bodyB = nullptr;
    bool isLeftOut = false;  ///< Set by steps: a body has no room for it.

    void SetAnchor(const CVector3& point);  ///< Of the world, as the bodies are placed now.

    /// Once a step: measures the constraint and decides which limits take part.
    virtual void Prepare(const SOLVER_BODY& a, const SOLVER_BODY& b, const SimInfo& options) = 0;

    /// After Prepare and whenever a body has been changed: reads the rows again. Returns the violation in metres, by the
    /// speeds over a step and by the places.
    FLOAT4 Measure();

    /// The changes that end a violation. Those of ResolveError close the gap, and leave the bodies with a part of the
    /// speed that would do so.
    virtual CHANGES ResolveCollision() = 0;
    virtual CHANGES ResolveError() = 0;

protected:
    static const CRigidBody& Frame(const CRigidBody* body);  ///< The world's when there is no body.
    void RefreshBodies() const;
    void SetBodies(CRigidBody* a, CRigidBody* b, const CVector3& anchor);

    void PrepareAnchors(const SOLVER_BODY& a, const SOLVER_BODY& b, const SimInfo& options, float longestGap);
    void ForeseeForces();  ///< Counts the bodies' continuous forces as speed and error, where the options say so.
    /// One more row, for an angle about an axis: always, or (direction 1 or -1) only against a turn that way. A limit
    /// with softness gives way at first.
    void HoldAngle(const CVector3& axis, float error, int32_t direction = 0, float softness = 0);
    void LimitAngles(WIDE_VECTOR& rows) const;  ///< To the largest error to compensate, all together.

    /// The first group of rows is about the anchors, the second about the angles.
    WIDE_VECTOR Speeds() const;
    WIDE_VECTOR Errors() const;
    CHANGES End(const WIDE_VECTOR& rows);                        ///< What Speeds or Errors returned.
    WIDE_VECTOR Released(const WIDE_VECTOR& rows) const;
    WIDE_VECTOR Deepening(const WIDE_VECTOR& rows) const;        ///< 0 for limits that the bodies are leaving.
    CHANGES MoveAnchors(const WIDE_VECTOR& way) const;           ///< Against each other, without turning the bodies.
    bool TurnsTooFar(const CHANGES& changes) const;
    void CutTurns(CHANGES& changes) const;

    CVector3 m_anchorA = {};  ///< In the body's frame.
    CVector3 m_anchorB = {};

    // Valid during a step.
    const SimInfo* m_options = nullptr;
    const SOLVER_BODY* m_a = nullptr;
    const SOLVER_BODY* m_b = nullptr;
    WIDE_VECTOR m_offsetA = {}, m_offsetB = {};  ///< From the body's centre to the anchor, in world axes.
    ROW_SET m_rows = {};
    WIDE_VECTOR m_measured = {};   ///< What the rows show.
    WIDE_VECTOR m_direction = {};  ///< Of limits, in their rows.
    int32_t m_angleCount = 0;
    float m_angleWeight = 0;  ///< Square metres that a square radian counts as.
    bool m_hasLimits = false;
    bool m_isReady = false;  ///< The rows' answer is made for the first resolution of a step.
};

/// What joins two bodies at an anchor: joints, hinges and universals. Owners keep them in arrays, set them up from the
/// present poses and pass the arrays to ConstraintHandler::Solve, which calls everything else here.
#pragma once
#include "velomat/body.h"
#include "velomat/solver.h"

struct SimInfo;

class CConstraint
{
public:
    CRigidBody* bodyA = nullptr;  ///< Null: the fixed world.
    CRigidBody* bodyB = nullptr;

    /// Once a step: measures the constraint and decides which limits take part.
    virtual void Prepare(const SOLVER_BODY& a, const SOLVER_BODY& b, const SimInfo& options) = 0;

    /// How far the constraint is violated, in metres: by its speeds over a step, and by its place.
    float VelocityError() const;
    float PositionError() const;

    /// The changes of speed that end a violation. Those of ResolveError also close the gap within the projection time.
    virtual CHANGES ResolveCollision() = 0;
    virtual CHANGES ResolveError() = 0;

protected:
    static const CRigidBody& Frame(const CRigidBody* body);  ///< The world's when there is no body.
    void RefreshBodies() const;
    void SetBodies(CRigidBody* a, CRigidBody* b, const CVector3& anchor);
    void PrepareAnchors(const SOLVER_BODY& a, const SOLVER_BODY& b, const SimInfo& options, float longestGap);
    /// A row that holds an angle about an axis: always, or (direction 1 or -1) only against a turn that way. A limit
    /// with softness gives way at first.
    void HoldAngle(int row, const CVector3& axis, float error, int32_t direction = 0, float softness = 0);
    void ForeseeForces();  ///< Counts the bodies' continuous forces as speed and error, where the options say so.

    /// Speeds or errors as the passes of this step have left them: of the anchors, then about the axes.
    ROWS Rows(PASS pass) const;
    ROWS ErrorRows() const;                               ///< With the angles held at the largest to compensate.
    float ClosingRate() const;                            ///< What part of an error to close in one step.
    FLOAT4 Deepening(FLOAT4 values, FLOAT4 rates) const;  ///< Without limits that the bodies are leaving.

    CHANGES Stop(const ROWS& speeds);
    CHANGES MoveAnchors(FLOAT4 distance) const;  ///< Against each other, without turning the bodies.
    bool TurnsTooFar(const CHANGES& changes) const;
    void CutTurns(CHANGES& changes) const;

    CVector3 m_anchorA = {};  ///< In the body's frame.
    CVector3 m_anchorB = {};

    // Valid during a step.
    const SimInfo* m_options = nullptr;
    const SOLVER_BODY* m_a = nullptr;
    const SOLVER_BODY* m_b = nullptr;
    FLOAT4 m_offsetA = {}, m_offsetB = {};  ///< From the body's centre to the anchor, in world axes.
    ROWS m_start[PASSES] = {};
    FLOAT4 m_axis[3] = {};     ///< Of the rows that hold angles; 0 for a row that is not in use.
    FLOAT4 m_direction = {};   ///< For each of them, as HoldAngle takes it.
    float m_angleWeight = 0;   ///< Square metres that a square radian counts as.
    MATRIX6 m_response = {};
    bool m_isReady = false;    ///< The response is made for the first resolution of a step.
};

/// Scales a vector down to a length; a negative one is no limit.
FLOAT4 Limited(FLOAT4 v, float length);

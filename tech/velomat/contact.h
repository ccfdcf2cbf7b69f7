/// Places where two bodies touch. Collision routines find points; whoever keeps one makes a contact of it and hands it
/// to ConstraintHandler::Solve, which holds the bodies apart there, with friction.
#pragma once
#include "velomat/vectors.h"

class CRigidBody;

/// What the geometric routines write.
struct CONTACT_POINT {
    CVector3 point;   ///< World.
    float depth;      ///< Never negative.
    CVector3 normal;  ///< Unit length, from body B towards body A: moving A along it parts the shapes.
};

struct CContact : CONTACT_POINT {
    CRigidBody* bodyA;  ///< Null: the fixed world.
    CRigidBody* bodyB;
    float friction;      ///< Product of both shapes' `coefficientB`; 0 slides freely.
    float coefficientA;  ///< Product of both shapes' `coefficientA`.
};

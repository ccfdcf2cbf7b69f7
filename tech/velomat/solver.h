/// What all constraints of a step share: the bodies as the solver moves them, and rows. A row is one number that a
/// constraint holds at 0, such as the speed of two anchors against each other along one axis.
/// Speeds inside a step are distances a step, so that they compare with gaps and overlaps.
#pragma once
#include "velomat/float4.h"

class CRigidBody;

struct MOTION {
    FLOAT4 linear, angular;
};
inline MOTION operator+(const MOTION& a, const MOTION& b) { return {a.linear + b.linear, a.angular + b.angular}; }
inline MOTION operator-(const MOTION& a, const MOTION& b) { return {a.linear - b.linear, a.angular - b.angular}; }
inline MOTION operator-(const MOTION& a) { return {-a.linear, -a.angular}; }
inline MOTION operator*(const MOTION& a, float s) { return {a.linear * s, a.angular * s}; }

/// How a point of the body moves. `offset` is from the body's centre, in world axes.
inline FLOAT4 PointMotion(const MOTION& body, FLOAT4 offset) { return body.linear + cross(body.angular, offset); }

/// A resolution works on speeds or on poses; both are found and changed in the same way.
enum PASS { VELOCITY, POSITION, PASSES };

struct SOLVER_BODY {
    MOTION motion[PASSES];     ///< The speed, and the way that position passes have moved the body in this step.
    FLOAT4 inverseInertia[3];  ///< 0, as the inverse mass, for what cannot be moved.
    FLOAT4 halfFall;           ///< What gravity adds to the speed until the middle of the step.
    float inverseMass;
    CRigidBody* body;  ///< Null: the fixed world.

    // What changes with a body that can be moved.
    int16_t contactBlock[2];  ///< The first block in which this is body A, and that in which it is B; -1 for none.
    int16_t joints[12];
    int16_t jointCount;
    uint8_t listed[4][2];  ///< Constraints of each family, as body A and as B.

    MOTION Response(FLOAT4 impulse, FLOAT4 torque) const
    {
        return {impulse * inverseMass,
                inverseInertia[0] * torque[0] + inverseInertia[1] * torque[1] + inverseInertia[2] * torque[2]};
    }
};

/// The changes of a constraint's two bodies.
struct CHANGES {
    MOTION a, b;
};

inline CHANGES operator*(const CHANGES& changes, float s) { return {changes.a * s, changes.b * s}; }

/// Six rows in two groups of three; the fourth element of each is 0.
struct ROWS {
    FLOAT4 first, second;
};

inline ROWS operator*(const ROWS& rows, float s) { return {rows.first * s, rows.second * s}; }

/// A symmetric matrix over such rows.
struct MATRIX6 {
    FLOAT4 half[6][2];

    float& at(int row, int column) { return reinterpret_cast<float*>(half[row])[column + column / 3]; }
    float at(int row, int column) const { return reinterpret_cast<const float*>(half[row])[column + column / 3]; }
    ROWS operator*(const ROWS& rows) const;
};

inline ROWS MATRIX6::operator*(const ROWS& rows) const
{
    const FLOAT4 &x = rows.first, &y = rows.second;
    return {half[0][0] * x[0] + half[1][0] * x[1] + half[2][0] * x[2] +
                (half[3][0] * y[0] + half[4][0] * y[1] + half[5][0] * y[2]),
            half[0][1] * x[0] + half[1][1] * x[1] + half[2][1] * x[2] +
                (half[3][1] * y[0] + half[4][1] * y[1] + half[5][1] * y[2])};
}

/// How a row sees its bodies: along the direction, and about the arms. All 0 for a row that is not in use.
struct ROW_AXES {
    FLOAT4 direction, armA, armB;
};

/// How much each row changes for an impulse on each row.
MATRIX6 EffectiveMass(const ROW_AXES (&rows)[6], const SOLVER_BODY& a, const SOLVER_BODY& b);

/// Rows that no impulse can change, unused ones among them, get no impulse.
MATRIX6 Inverse(const MATRIX6& matrix);

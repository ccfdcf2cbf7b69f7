/// What all constraints of a step share: the bodies as the solver moves them, and rows. A row is one number that a
/// constraint holds at 0, such as the distance of two anchors along one axis.
///
/// Speeds and places are solved in the same way, so everything here does both at once: of every FLOAT4 the first half
/// is about speeds, the second about gaps or about the ways that bodies have been moved in this step. Speeds are
/// distances a step, so that they compare with gaps. Each half has two elements, one for each group of a ROW_SET; where
/// there are no groups they are the same.
#pragma once
#include "velomat/wide.h"

class CRigidBody;

enum PASS { VELOCITY, POSITION };  ///< Which half.
inline FLOAT4 Halves(float speed, float place) { return FLOAT4{speed, speed, place, place}; }

/// The other group's values.
inline FLOAT4 Swapped(FLOAT4 v) { return _mm_shuffle_ps(v, v, _MM_SHUFFLE(2, 3, 0, 1)); }
inline WIDE_VECTOR Swapped(const WIDE_VECTOR& v) { return {Swapped(v.x), Swapped(v.y), Swapped(v.z)}; }

struct MOTION {
    WIDE_VECTOR linear, angular;
};
inline MOTION operator+(const MOTION& a, const MOTION& b) { return {a.linear + b.linear, a.angular + b.angular}; }

/// The changes of a constraint's two bodies.
struct CHANGES {
    MOTION a, b;
};
inline CHANGES operator+(const CHANGES& a, const CHANGES& b) { return {a.a + b.a, a.b + b.b}; }

struct SOLVER_BODY {
    MOTION motion;
    FLOAT4 inverseMass;             ///< 0, as the inverse inertia, for what cannot be moved.
    FLOAT4 xx, yy, zz, xy, yz, zx;  ///< The inverse inertia.
    CVector3 halfFall;              ///< What gravity adds to the speed until the middle of the step.
    CRigidBody* body;               ///< Null: the fixed world.
    bool isJointed;                 ///< Known before its contacts.

    // What changes with a body that can be moved.
    struct CONTACT_FOLLOWER* followers;  ///< Of its contacts; linked.
    int16_t joints[12];
    int16_t jointCount;
    uint8_t listed[3][2];  ///< Joints, hinges and universals, as body A and as B.

    bool IsFixed() const { return inverseMass[0] == 0; }
    MOTION Response(const WIDE_VECTOR& impulse, const WIDE_VECTOR& torque) const
    {
        return {impulse * inverseMass,
                {xx * torque.x + xy * torque.y + zx * torque.z, xy * torque.x + yy * torque.y + yz * torque.z,
                 zx * torque.x + yz * torque.y + zz * torque.z}};
    }
};

/// Up to six rows between two bodies, in two groups of three: those of two contacts, or those of the anchors and of up
/// to three angles. The x, y and z of a vector of rows are the rows of a group, not directions of the world.
struct ROW_SET {
    /// Each row reads how the bodies move along a line, and how each turns about an arm. 0 when not in use.
    WIDE_VECTOR along[3], armA[3], armB[3];
    WIDE_VECTOR start;                  ///< What adds to the motion of the bodies.
    WIDE_VECTOR ownGroup[3], other[3];  ///< How impulses answer the rows of their group, and those of the other one.
    bool hasSecondGroup;

    WIDE_VECTOR Read(const MOTION& a, const MOTION& b) const
    {
        const WIDE_VECTOR way = a.linear - b.linear;
        const auto row = [&](int i) {
            return dot(along[i], way) + (dot(armA[i], a.angular) - dot(armB[i], b.angular));
        };
        return start + WIDE_VECTOR{row(0), row(1), row(2)};
    }

    /// The impulses that end what the rows show.
    WIDE_VECTOR Answer(const WIDE_VECTOR& rows) const
    {
        const WIDE_VECTOR own = {dot(ownGroup[0], rows), dot(ownGroup[1], rows), dot(ownGroup[2], rows)};
        if (!hasSecondGroup)
            return -own;
        const WIDE_VECTOR swapped = Swapped(rows);
        return -(own + WIDE_VECTOR{dot(other[0], swapped), dot(other[1], swapped), dot(other[2], swapped)});
    }

    CHANGES Push(const WIDE_VECTOR& impulses, const SOLVER_BODY& a, const SOLVER_BODY& b) const
    {
        const auto sum = [&](const WIDE_VECTOR (&axes)[3]) {
            const WIDE_VECTOR group = axes[0] * impulses.x + axes[1] * impulses.y + axes[2] * impulses.z;
            return group + Swapped(group);
        };
        const WIDE_VECTOR push = sum(along);
        return {a.Response(push, sum(armA)), b.Response(-push, -sum(armB))};
    }

    /// How the speeds of rows change for an impulse on each row, in the same layout as the answer.
    struct MASS {
        WIDE_VECTOR ownGroup[3], other[3];

        WIDE_VECTOR Speeds(const WIDE_VECTOR& impulses) const
        {
            const WIDE_VECTOR swapped = Swapped(impulses);
            const auto speed = [&](int i) { return dot(ownGroup[i], impulses) + dot(other[i], swapped); };
            return {speed(0), speed(1), speed(2)};
        }
    };
    /// Makes the answer for these bodies. A scale above 1 makes it cautious where rows depend on each other.
    MASS Prepare(const SOLVER_BODY& a, const SOLVER_BODY& b, bool isTwo, float scale = 1);
};

/// The shapes that the physics library tests for contact. Whoever creates one owns it and places it: on its body each
/// time the body has moved, or at a point of the world.
#pragma once
#include "velomat/contact.h"

enum class PrimitiveKind : int32_t { Box, Sphere, Capsule, Segment };

/// What a shape has until something turns it; not the identity.
constexpr CMatrix33 kPrimitiveDefaultOrientation = {{{0, 1, 0}, {0, 0, 1}, {1, 0, 0}}};

class CPrimitive
{
public:
    virtual ~CPrimitive() = default;

    /// At a point of the body, in its coordinates, with the body's axes or some that are given in them. Spheres and
    /// segments only move. A capsule's core is centred there and runs down the third axis.
    void PlaceOnBody(const CRigidBody& on, const CVector3& offset, const CMatrix33& localRotation);
    void PlaceAtOffset(const CRigidBody& on, const CVector3& offset);
    void TakeBodyPosition(const CRigidBody& on) { PlaceAtOffset(on, {}); }
    void PlaceUpright(const CVector3& point, int32_t axisIndex);  ///< Does nothing unless the axis is 2.

    virtual float GetBoundingRadius() const { return 0; }  ///< Measured from `position`.

    /// Whether they touch. A box knows only about segments: ask the other shape.
    bool Overlaps(const CPrimitive& other) const;
    /// Writes what the solver needs to part them, or where a segment hits. `count` is the room for contacts, then how
    /// many were written; two boxes that need more room get none. Returns whether they touch.
    bool Collide(const CPrimitive& other, CContact* contacts, int32_t* count) const;

    CVector3 position = {};  ///< The centre; the start of a segment or of a capsule's core.
    CMatrix33 orientation = kPrimitiveDefaultOrientation;
    CRigidBody* body = nullptr;  ///< Null: fixed to the world.
    float coefficientA = 0;
    float coefficientB = 1;  ///< Friction; contacts take the product of both shapes' coefficients.
    PrimitiveKind kind;

protected:
    CPrimitive(PrimitiveKind itsKind, const CVector3& at, CRigidBody* owner = nullptr)
        : position(at), body(owner), kind(itsKind)
    {
    }
    virtual void Place(const CVector3& point, const CMatrix33& /*axes*/) { position = point; }
};

class CBox : public CPrimitive
{
public:
    CBox(const CVector3& centre, const CVector3& size);

    float GetBoundingRadius() const override { return halfDiagonal * 1.4142135f; }
    void GetCorners(CVector3 (&corners)[8]) const;  ///< The bottom face as a loop, then the top face.
    /// Becomes a box around the boxes, spheres and capsules of the list. A capsule counts as centred on its position
    /// with its core along the third axis, as furniture models have them. `halfDiagonal` keeps that of the largest.
    void Enclose(const CPrimitive* const* primitives, int32_t count);

    CVector3 halfExtents;  ///< Along the rows of the orientation.
    float halfDiagonal;

protected:
    void Place(const CVector3& point, const CMatrix33& axes) override;
};

class CSphere : public CPrimitive
{
public:
    CSphere() : CSphere({}, 1, nullptr) {}
    CSphere(const CVector3& centre, float itsRadius, CRigidBody* owner)
        : CPrimitive(PrimitiveKind::Sphere, centre, owner), radius(itsRadius)
    {
    }

    float GetBoundingRadius() const override { return radius; }

    float radius;
};

/// All points within the radius of a core segment.
class CCapsule : public CPrimitive
{
public:
    CCapsule() : CCapsule({}, 1, 1, nullptr) {}
    CCapsule(const CVector3& start, float itsRadius, float itsLength, CRigidBody* owner);

    float GetBoundingRadius() const override { return length + radius; }
    /// Centre the core on the point: along a world axis, or down the matrix's third row.
    void SetAxisIndex(const CVector3& point, int32_t index);
    void SetFromMatrix(const CVector3& point, const CMatrix33& matrix);

    float radius;
    CVector3 axis = {0, 0, 1};  ///< From the start to the end of the core.
    float length;               ///< Of the core.
    float boundingRadius;       ///< Measured from the core's middle.

protected:
    void Place(const CVector3& point, const CMatrix33& axes) override { SetFromMatrix(point, axes); }
};

class CLineSegment : public CPrimitive
{
public:
    CLineSegment() : CLineSegment({}, {0, 0, 1}, 1) {}
    CLineSegment(const CVector3& start, const CVector3& direction, float length)
        : CPrimitive(PrimitiveKind::Segment, start), segmentVector(direction * length)
    {
    }

    float DistanceSquaredToPoint(const CVector3& point) const;
    /// Where the segment meets the surface, and the surface's normal there. Nothing useful is written for a miss.
    bool HitSphere(const CSphere& sphere, CVector3* point, VEC4* normal) const;
    bool HitCapsule(const CCapsule& capsule, CVector3* point, VEC4* normal) const;

    CVector3 segmentVector;  ///< From start to end.
};

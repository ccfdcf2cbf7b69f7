/*
 * Moves shapes to their place in the world and works out what follows from their sizes.
 * PlaceOnBody and PlaceAtOffset turn a point and axes of the body into world ones for the virtual
 * Place: a box stores both, a capsule derives the start and direction of its core. The sizes
 * derived in the constructors do not follow later changes to a radius or length.
 */
#include "velomat/body.h"
#include "velomat/collision/primitives.h"

void CPrimitive::PlaceOnBody(const CRigidBody& on, const CVector3& offset, const CMatrix33& localRotation)
{
    Place(on.position + ToWorld(on.rotation, offset), ToWorld(on.rotation, localRotation));
}

void CPrimitive::PlaceAtOffset(const CRigidBody& on, const CVector3& offset)
{
    Place(on.position + ToWorld(on.rotation, offset), on.rotation);
}

void CPrimitive::PlaceUpright(const CVector3& point, int32_t axisIndex)
{
    if (axisIndex != 2)
        return;
    position = point;
    orientation = kIdentityMatrix33;
}

CBox::CBox(const CVector3& centre, const CVector3& size)
    : CPrimitive(PrimitiveKind::Box, centre), halfExtents(size * 0.5f), halfDiagonal(VEC3_length(&halfExtents))
{
}

void CBox::Place(const CVector3& point, const CMatrix33& axes)
{
    position = point;
    orientation = axes;
}

void CBox::GetCorners(CVector3 (&corners)[8]) const
{
    const CVector3 x = orientation.row[0] * halfExtents.x, y = orientation.row[1] * halfExtents.y,
                   z = orientation.row[2] * halfExtents.z;
    const CVector3 loop[4] = {-x - y, x - y, x + y, y - x};
    for (int i = 0; i < 4; ++i) {
        corners[i] = position + loop[i] - z;
        corners[i + 4] = position + loop[i] + z;
    }
}

CCapsule::CCapsule(const CVector3& start, float itsRadius, float itsLength, CRigidBody* owner)
    : CPrimitive(PrimitiveKind::Capsule, start, owner),
      radius(itsRadius),
      length(itsLength),
      boundingRadius(itsLength * 0.5f + itsRadius)
{
}

void CCapsule::SetAxisIndex(const CVector3& point, int32_t index)
{
    axis = kIdentityMatrix33.row[index];
    position = point - axis * (length / 2);
}

void CCapsule::SetFromMatrix(const CVector3& point, const CMatrix33& matrix)
{
    axis = -Unit(matrix.row[2]);
    // The axis runs against the third row, so the core starts half its length along that row: with
    // length 2 and row (0, 0, 1), from +1 down to -1. The row must be a unit vector, as only the
    // axis is normalised.
    position = point + matrix.row[2] * (length / 2);
}

float CLineSegment::DistanceSquaredToPoint(const CVector3& point) const
{
    const CVector3 offset = point - position;
    const float along = dot(offset, segmentVector), square = dot(segmentVector, segmentVector);
    CVector3 nearest = {};
    // The test for along > 0 sends a segment without length to its start, so the division below
    // never meets a square of 0.
    if (along >= square && along > 0)
        nearest = segmentVector;
    else if (along > 0)
        nearest = segmentVector * (along / square);
    return VEC3_distanceSq(&offset, &nearest);
}

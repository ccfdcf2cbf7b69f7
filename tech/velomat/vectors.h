/// Frames and turns of the physics library, on top of the program's vectors. Metres, seconds and radians.
#pragma once
#include "base/maths/maths.h"

using CVector3 = VEC3;

/// Scaled to length 1; a vector without length stays as it is.
inline CVector3 Unit(const CVector3& v) {
    const float square = dot(v, v);
    return square > 0 ? v * (1 / std::sqrt(square)) : v;
}

/// A frame's three axes in world coordinates, one a row.
struct CMatrix33 { CVector3 row[3]; };

constexpr CMatrix33 kIdentityMatrix33 = {{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}};

/// From the frame's coordinates to the world's, and back.
constexpr CVector3 ToWorld(const CMatrix33& frame, const CVector3& v) {
    return frame.row[0] * v.x + frame.row[1] * v.y + frame.row[2] * v.z;
}
constexpr CVector3 ToLocal(const CMatrix33& frame, const CVector3& v) {
    return {dot(frame.row[0], v), dot(frame.row[1], v), dot(frame.row[2], v)};
}
/// A frame that is given inside another one, in the world.
constexpr CMatrix33 ToWorld(const CMatrix33& frame, const CMatrix33& inner) {
    return {{ToWorld(frame, inner.row[0]), ToWorld(frame, inner.row[1]), ToWorld(frame, inner.row[2])}};
}

/// Makes the rows perpendicular and of unit length in place, because callers go on with them. q and -q are one turn:
/// the identity gives w = -1.
QUAT MatrixToQuaternion(CMatrix33& rows);
void Matrix34ToQuaternion(const float (&rows)[3][4], QUAT* q);  ///< Of the first three columns.
CMatrix33 InvertSymmetric3x3(const CMatrix33& matrix);
CMatrix33 QuaternionToMatrix(const QUAT& q);

/// Two unit vectors across a unit normal; t2 = n x t1.
void MakeTangentBasis(const CVector3& normal, CVector3* t1, CVector3* t2);

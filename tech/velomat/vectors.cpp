#include "velomat/vectors.h"
#include <cmath>

QUAT MatrixToQuaternion(CMatrix33& rows)
{
    CVector3 &x = rows.row[0], &y = rows.row[1], &z = rows.row[2];
    VEC3_normalise(&x, &x);
    z = cross(x, y);
    VEC3_normalise(&z, &z);
    y = cross(z, x);

    const float trace = x.x + y.y + z.z;
    if (trace >= 0) {
        const float size = std::sqrt(trace + 1);
        const float f = 0.5f / size;
        return {(z.y - y.z) * f, (x.z - z.x) * f, (y.x - x.y) * f, -0.5f * size};
    }
    // The largest of the diagonal keeps the root away from 0.
    if (z.z > std::fmax(x.x, y.y)) {
        const float size = std::sqrt(z.z - y.y - x.x + 1);
        const float f = 0.5f / size;
        return {(z.x + x.z) * f, (z.y + y.z) * f, 0.5f * size, (x.y - y.x) * f};
    }
    if (y.y > x.x) {
        const float size = std::sqrt(y.y - z.z - x.x + 1);
        const float f = 0.5f / size;
        return {(x.y + y.x) * f, 0.5f * size, (z.y + y.z) * f, (z.x - x.z) * f};
    }
    const float size = std::sqrt(x.x - y.y - z.z + 1);
    const float f = 0.5f / size;
    return {0.5f * size, (y.x + x.y) * f, (z.x + x.z) * f, (y.z - z.y) * f};
}

void Matrix34ToQuaternion(const float (&rows)[3][4], QUAT* q)
{
    CMatrix33 copy;
    for (int i = 0; i < 3; ++i)
        copy.row[i] = {rows[i][0], rows[i][1], rows[i][2]};
    *q = MatrixToQuaternion(copy);
}

CMatrix33 InvertSymmetric3x3(const CMatrix33& matrix)
{
    const auto& [x, y, z] = matrix.row;
    const CVector3 a = cross(y, z), b = cross(z, x), c = cross(x, y);
    const float scale = 1 / dot(x, a);
    return {{a * scale, b * scale, c * scale}};  // the inverse is symmetric, too
}

CMatrix33 QuaternionToMatrix(const QUAT& q)
{
    const float x = q.x, y = q.y, z = q.z, w = q.w;
    return {{{2 * (x * x + w * w) - 1, 2 * (x * y + w * z), 2 * (x * z - w * y)},
             {2 * (x * y - w * z), 2 * (y * y + w * w) - 1, 2 * (y * z + w * x)},
             {2 * (x * z + w * y), 2 * (y * z - w * x), 2 * (z * z + w * w) - 1}}};
}

void MakeTangentBasis(const CVector3& normal, CVector3* t1, CVector3* t2)
{
    const CVector3 across =
        std::fabs(normal.x) > std::fabs(normal.y) ? CVector3{normal.z, 0, -normal.x} : CVector3{0, -normal.z, normal.y};
    VEC3_normalise(&across, t1);
    *t2 = cross(normal, *t1);
}

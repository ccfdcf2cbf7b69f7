/*
 * Calculates with rotations held as quaternions and converts them to and from matrices. For unit
 * quaternions, the matrix of a x b is matrix(a) x matrix(b), in the transposed layout of what the
 * MTX_rotate functions make. QUAT_toMatrix and QUAT_slerp rely on unit length, which is up to the
 * caller.
 */
#include "base/maths/maths.h"

static float dot4(const QUAT& a, const QUAT& b)
{
    return a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w;
}

static QUAT scaled(const QUAT& q, float s)
{
    return {q.x * s, q.y * s, q.z * s, q.w * s};
}

void MATH_sinCos(float angle, float* sine, float* cosine)
{
    *sine = std::sin(angle);
    *cosine = std::cos(angle);
}

void QUAT_identity(QUAT* q)
{
    *q = {0, 0, 0, 1};
}

void QUAT_mul(QUAT* a, const QUAT* b)
{
    *a = {a->w * b->x + b->w * a->x + a->y * b->z - a->z * b->y, a->w * b->y + b->w * a->y + a->z * b->x - a->x * b->z,
          a->w * b->z + b->w * a->z + a->x * b->y - a->y * b->x, a->w * b->w - a->x * b->x - a->y * b->y - a->z * b->z};
}

void QUAT_mulInverse(const QUAT* q, QUAT* inout)
{
    QUAT inverse = *q;
    QUAT_invert(&inverse);
    QUAT_mul(&inverse, inout);
    *inout = inverse;
}

// Dividing by the squared length makes this right for any length: (0, 0, 0, 2) becomes (0, 0, 0,
// 0.5). A zero quaternion stays as it is.
void QUAT_invert(QUAT* q)
{
    const float square = dot4(*q, *q);
    if (square > 0)
        *q = scaled({-q->x, -q->y, -q->z, q->w}, 1 / square);
}

void QUAT_normalise(QUAT* q)
{
    const float square = dot4(*q, *q);
    if (square > 0 && std::fabs(square - 1) > MATH_TOLERANCE)
        *q = scaled(*q, 1 / std::sqrt(square));
}

// The axis must have length 1 for a unit result. 90 degrees about z give (0, 0, 0.707, 0.707).
void QUAT_fromAxisAngle(QUAT* q, float angle, float x, float y, float z)
{
    float sine, cosine;
    MATH_sinCos(angle / 2, &sine, &cosine);
    *q = {x * sine, y * sine, z * sine, cosine};
}

void QUAT_toMatrix(const QUAT* q, MTX* out)
{
    const float x2 = 2 * q->x, y2 = 2 * q->y, z2 = 2 * q->z;
    const float xx = x2 * q->x, yy = y2 * q->y, zz = z2 * q->z;
    const float xy = x2 * q->y, xz = x2 * q->z, yz = y2 * q->z;
    const float xw = x2 * q->w, yw = y2 * q->w, zw = z2 * q->w;
    *out = {{{1 - (yy + zz), xy - zw, xz + yw, 0},
             {xy + zw, 1 - (zz + xx), yz - xw, 0},
             {xz - yw, yz + xw, 1 - (yy + xx), 0},
             {0, 0, 0, 1}}};
}

void QUAT_fromMatrix(QUAT* q, const MTX* matrix)
{
    const auto& m = matrix->m;
    const float trace = m[0][0] + m[1][1] + m[2][2];
    // The trace of a rotation is 4ww - 1, so s is 2|w|, here more than 1 and fit to divide by.
    if (trace > 0) {
        const float s = std::sqrt(trace + 1), scale = 0.5f / s;
        *q = {(m[2][1] - m[1][2]) * scale, (m[0][2] - m[2][0]) * scale, (m[1][0] - m[0][1]) * scale, s / 2};
        return;
    }
    // With w small, the largest diagonal element marks the largest axis component, and s becomes
    // twice that. A half turn about z has the diagonal -1, -1, 1: i = 2, s = 2, and the result is
    // (0, 0, 1, 0).
    int i = m[1][1] > m[0][0] ? 1 : 0;
    if (m[2][2] > m[i][i])
        i = 2;
    const int j = (i + 1) % 3, k = (i + 2) % 3;
    const float s = std::sqrt(m[i][i] - m[j][j] - m[k][k] + 1), scale = 0.5f / s;
    float axis[3];
    axis[i] = s / 2;
    axis[j] = (m[j][i] + m[i][j]) * scale;
    axis[k] = (m[k][i] + m[i][k]) * scale;
    *q = {axis[0], axis[1], axis[2], (m[k][j] - m[j][k]) * scale};
}

void QUAT_slerp(const QUAT* p, const QUAT* q, QUAT* out, float t)
{
    float cosine = dot4(*p, *q);
    const float side = cosine < 0 ? -1.0f : 1.0f;  // the shorter arc
    cosine *= side;

    float weightP = t, weightQ = 1 - t;
    // Nearly equal rotations have a sine near 0, so they keep the linear weights instead of
    // dividing by it. At cosine 0 and t = 0.5 both weights are 0.707.
    if (1 - cosine > 0.1f) {
        const float sine = std::sqrt(std::fabs(1 - cosine * cosine));
        const float angle = std::atan2(sine, cosine);
        weightP = std::sin(t * angle) / sine;
        weightQ = std::sin((1 - t) * angle) / sine;
    }
    const QUAT a = scaled(*q, weightQ), b = scaled(*p, weightP * side);
    *out = {a.x + b.x, a.y + b.y, a.z + b.z, a.w + b.w};
}

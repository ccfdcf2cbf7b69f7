/*
 * Builds, multiplies, inverts and takes apart 4 x 4 matrices, often a row at a time in SSE
 * registers. An output can be an input because what is still needed is read before it is
 * overwritten. Rotations occur in two layouts: MTX_fromEuler and the MTX_rotate functions turn row
 * vectors, while MTX_getEuler, MTX_getYaw and the quaternions use the transpose. MTX_lerp converts
 * to quaternions and back, so there the layout cancels out.
 */
#include "base/maths/maths.h"

#include <immintrin.h>

#include "base/debug/debug.h"

static __m128 row(const MTX* m, int r)
{
    return _mm_loadu_ps(m->m[r]);
}

/// a.x * row 0 + a.y * row 1 + ...: what multiplying with a matrix does to one row.
static __m128 combine(__m128 a, __m128 row0, __m128 row1, __m128 row2)
{
    // The shuffles spread the first, second and third float of `a` over all four lanes. The fourth
    // float is ignored; MTX_mul adds its share itself.
    return _mm_add_ps(
        _mm_add_ps(_mm_mul_ps(_mm_shuffle_ps(a, a, 0x00), row0), _mm_mul_ps(_mm_shuffle_ps(a, a, 0x55), row1)),
        _mm_mul_ps(_mm_shuffle_ps(a, a, 0xAA), row2));
}

void MTX_identity(MTX* m)
{
    MTX_scaling(m, 1, 1, 1);
}

void MTX_translation(MTX* m, float x, float y, float z)
{
    *m = {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {x, y, z, 1}}};
}

void MTX_scaling(MTX* m, float x, float y, float z)
{
    *m = {{{x, 0, 0, 0}, {0, y, 0, 0}, {0, 0, z, 0}, {0, 0, 0, 1}}};
}

// A row vector is turned about x first, then y, then z. The return value is 0 for all angles.
int32_t MTX_fromEuler(MTX* m, float x, float y, float z)
{
    float sx, cx, sy, cy, sz, cz;
    MATH_sinCos(x, &sx, &cx);
    MATH_sinCos(y, &sy, &cy);
    MATH_sinCos(z, &sz, &cz);
    *m = {{{cz * cy, sz * cy, -sy, 0},
           {sx * sy * cz - cx * sz, sx * sy * sz + cx * cz, sx * cy, 0},
           {cx * sy * cz + sx * sz, cx * sy * sz - sx * cz, cx * cy, 0},
           {0, 0, 0, 1}}};
    return 0;
}

void MTX_getEuler(const MTX* matrix, float* x, float* y, float* z)
{
    const auto& m = matrix->m;
    // This is |cos y|. Near 0, x and z turn about the same axis, so z becomes 0 and x takes the
    // whole turn. A matrix from MTX_fromEuler must be transposed first: made with z = 90 degrees,
    // it would give -90.
    const float h = std::sqrt(m[0][0] * m[0][0] + m[1][0] * m[1][0]);
    const bool isUpright = h > MATH_TOLERANCE;
    *x = isUpright ? std::atan2(m[2][1], m[2][2]) : std::atan2(-m[1][2], m[1][1]);
    *y = std::atan2(-m[2][0], h);
    *z = isUpright ? std::atan2(m[1][0], m[0][0]) : 0;
}

float MTX_getYaw(const MTX* m)
{
    const float x = m->m[0][0], y = m->m[1][0];
    return std::sqrt(x * x + y * y) > MATH_TOLERANCE ? std::atan2(y, x) : 0;
}

void MTX_mul(const MTX* a, const MTX* b, MTX* out)
{
    // All of b is loaded before the first store, and row r of a before row r of out is written.
    const __m128 rows[4] = {row(b, 0), row(b, 1), row(b, 2), row(b, 3)};
    for (int r = 0; r < 4; ++r) {
        const __m128 left = row(a, r);
        const __m128 last = _mm_mul_ps(_mm_shuffle_ps(left, left, 0xFF), rows[3]);
        _mm_storeu_ps(out->m[r], _mm_add_ps(combine(left, rows[0], rows[1], rows[2]), last));
    }
}

void MTX_mulRotation(const MTX* a, const MTX* b, MTX* out)
{
    // The copy keeps the translation and fourth column of a; those of b play no part.
    MTX result = *a;
    for (int r = 0; r < 3; ++r)
        for (int c = 0; c < 3; ++c)
            result.m[r][c] = a->m[r][0] * b->m[0][c] + a->m[r][1] * b->m[1][c] + a->m[r][2] * b->m[2][c];
    *out = result;
}

void MTX_transpose(const MTX* source, MTX* destination)
{
    __m128 rows[4] = {row(source, 0), row(source, 1), row(source, 2), row(source, 3)};
    _MM_TRANSPOSE4_PS(rows[0], rows[1], rows[2], rows[3]);
    for (int r = 0; r < 4; ++r)
        _mm_storeu_ps(destination->m[r], rows[r]);
}

void MTX_transpose3x3(const MTX* source, MTX* destination)
{
    MTX result = *source;
    for (int r = 0; r < 3; ++r)
        for (int c = 0; c < 3; ++c)
            result.m[r][c] = source->m[c][r];
    *destination = result;
}

// Takes the fourth column to be 0, 0, 0, 1. For a uniform scale of 2 and a translation of 6 along
// x, the determinant is 8 and yz is (4, 0, 0), so a.x is 0.5 and the new translation -6 / 8 * 4 =
// -3.
bool MTX_invert(const MTX* source, MTX* destination)
{
    const auto& m = source->m;
    const VEC3 x = {m[0][0], m[0][1], m[0][2]}, y = {m[1][0], m[1][1], m[1][2]}, z = {m[2][0], m[2][1], m[2][2]};
    const VEC3 yz = cross(y, z), zx = cross(z, x), xy = cross(x, y);
    const float determinant = dot(x, yz);
    // The negated test refuses NaN too. The limit is absolute: a uniform scale of 0.004 has the
    // determinant 6.4e-8 and counts as singular.
    if (!(std::fabs(determinant) > MATH_TOLERANCE))
        return false;

    const VEC3 t = VEC3{m[3][0], m[3][1], m[3][2]} * (-1 / determinant);
    const VEC3 a = yz * (1 / determinant), b = zx * (1 / determinant), c = xy * (1 / determinant);
    *destination = {
        {{a.x, b.x, c.x, 0}, {a.y, b.y, c.y, 0}, {a.z, b.z, c.z, 0}, {dot(t, yz), dot(t, zx), dot(t, xy), 1}}};
    return true;
}

void MTX_invertOrtho(const MTX* m, MTX* out)
{
    __m128 x = row(m, 0), y = row(m, 1), z = row(m, 2), w = _mm_setzero_ps();
    const __m128 translation = row(m, 3);
    // As w is zero, the fourth lanes of x, y and z become 0, and the last row below ends in 1.
    _MM_TRANSPOSE4_PS(x, y, z, w);
    _mm_storeu_ps(out->m[0], x);
    _mm_storeu_ps(out->m[1], y);
    _mm_storeu_ps(out->m[2], z);
    _mm_storeu_ps(out->m[3], _mm_sub_ps(_mm_setr_ps(0, 0, 0, 1), combine(translation, x, y, z)));
}

/// Turns rows `a` and `b` of the source by the angle, from a towards b.
static void rotateRows(const MTX* source, MTX* destination, float angle, int a, int b)
{
    float sine, cosine;
    MATH_sinCos(angle, &sine, &cosine);
    // The last lanes, 0 and 1, leave the fourth column as it was.
    const __m128 s = _mm_setr_ps(sine, sine, sine, 0), c = _mm_setr_ps(cosine, cosine, cosine, 1);
    const __m128 rowA = row(source, a), rowB = row(source, b);
    *destination = *source;
    _mm_storeu_ps(destination->m[a], _mm_add_ps(_mm_mul_ps(c, rowA), _mm_mul_ps(s, rowB)));
    _mm_storeu_ps(destination->m[b], _mm_sub_ps(_mm_mul_ps(c, rowB), _mm_mul_ps(s, rowA)));
}

void MTX_rotateX(const MTX* source, MTX* destination, float angle)
{
    rotateRows(source, destination, angle, 1, 2);
}

void MTX_rotateY(const MTX* source, MTX* destination, float angle)
{
    rotateRows(source, destination, angle, 2, 0);
}

void MTX_rotateZ(const MTX* source, MTX* destination, float angle)
{
    rotateRows(source, destination, angle, 0, 1);
}

void MTX_lerp(MTX* out, const MTX* a, const MTX* b, float t)
{
    DEBUG_require(t >= 0 && t <= 1, "(lerp >= 0.0f) && (lerp <= 1.0f)");
    QUAT from, to;
    QUAT_fromMatrix(&from, a);
    QUAT_fromMatrix(&to, b);
    QUAT_slerp(&to, &from, &from, t);
    // Read before QUAT_toMatrix writes to out, which may be a or b. That call zeroes the
    // translation, so the position is set after it.
    const VEC3 start = MTX_getRow(*a, 3), end = MTX_getRow(*b, 3);
    QUAT_toMatrix(&from, out);
    MTX_setPosition(out, start + t * (end - start));
}

void MTX_lookAlong(MTX* out, const VEC3& position, const VEC3& forward)
{
    // Its length depends on the angle between forward and z, so it is normalised below; `up` comes
    // from two perpendicular unit vectors and needs no such step.
    VEC3 ahead, left = cross(VEC3{0, 0, 1}, forward);
    VEC3_normalise(&forward, &ahead);
    VEC3_normalise(&left, &left);
    const VEC3 up = cross(ahead, left);
    *out = {{{left.x, left.y, left.z, 0},
             {up.x, up.y, up.z, 0},
             {ahead.x, ahead.y, ahead.z, 0},
             {position.x, position.y, position.z, 1}}};
}

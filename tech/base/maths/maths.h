/// Vectors, quaternions and matrices of 32-bit floats; angles in radians. A point is a row vector: p x M, with the axes
/// in rows 0 to 2 and the translation in row 3. An output may be one of the inputs.
#pragma once
#include <cmath>
#include <cstdint>

struct VEC3 { float x, y, z; };
struct VEC4 { float x, y, z, w; };
struct QUAT { float x, y, z, w; };
struct MTX { float m[4][4]; };

constexpr float MATH_PI = 3.14159265358979f;
constexpr float MATH_TOLERANCE = 1.1920929e-7f;

constexpr VEC3 operator+(const VEC3& a, const VEC3& b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
constexpr VEC3 operator-(const VEC3& a, const VEC3& b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
constexpr VEC3 operator-(const VEC3& a) { return {-a.x, -a.y, -a.z}; }
constexpr VEC3 operator*(const VEC3& a, float s) { return {a.x * s, a.y * s, a.z * s}; }
constexpr VEC3 operator*(float s, const VEC3& a) { return a * s; }
constexpr VEC3& operator+=(VEC3& a, const VEC3& b) { return a = a + b; }
constexpr VEC3& operator-=(VEC3& a, const VEC3& b) { return a = a - b; }
constexpr VEC3& operator*=(VEC3& a, float s) { return a = a * s; }
constexpr float dot(const VEC3& a, const VEC3& b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
constexpr VEC3 cross(const VEC3& a, const VEC3& b) {
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}

inline float VEC3_dot(const VEC3* a, const VEC3* b) { return dot(*a, *b); }
inline float VEC3_lengthSq(const VEC3* v) { return dot(*v, *v); }
inline float VEC3_length(const VEC3* v) { return std::sqrt(dot(*v, *v)); }
inline float VEC3_distanceSq(const VEC3* a, const VEC3* b) { return dot(*a - *b, *a - *b); }
inline void VEC3_add(const VEC3* a, const VEC3* b, VEC3* out) { *out = *a + *b; }
inline void VEC3_negate(const VEC3* v, VEC3* out) { *out = -*v; }
inline void VEC3_scale(const VEC3* v, float s, VEC3* out) { *out = *v * s; }
inline void VEC3_mulElements(const VEC3* a, const VEC3* b, VEC3* out) { *out = {a->x * b->x, a->y * b->y, a->z * b->z}; }
inline void VEC3_lerp(const VEC3* a, const VEC3* b, float t, VEC3* out) { *out = *a + (*b - *a) * t; }
float VEC3_normalise(const VEC3* v, VEC3* out);  ///< Returns the length; a zero vector stays zero.
void VEC3_reflect(const VEC3* normal, const VEC3* v, VEC3* out);
VEC3* VEC3_crossXYZ(const VEC3* a, VEC3* out, float x, float y, float z);

inline float VEC4_dot(const VEC4* a, const VEC4* b) { return a->x * b->x + a->y * b->y + a->z * b->z + a->w * b->w; }
inline void VEC4_add(VEC4* a, const VEC4* b) { *a = {a->x + b->x, a->y + b->y, a->z + b->z, a->w + b->w}; }
inline void VEC4_scale(VEC4* v, float s) { *v = {v->x * s, v->y * s, v->z * s, v->w * s}; }
inline void VEC4_negate(VEC4* v) { *v = {-v->x, -v->y, -v->z, -v->w}; }
inline void VEC4_set(VEC4* v, float w, float x, float y, float z) { *v = {x, y, z, w}; }
inline void VEC4_zero(VEC4* v) { *v = {}; }
void VEC4_normalise3(VEC4* v);  ///< Normalises x, y and z; w becomes 0.

void MATH_sinCos(float angle, float* sine, float* cosine);

void QUAT_identity(QUAT* q);
void QUAT_mul(QUAT* a, const QUAT* b);               ///< a = a x b
void QUAT_mulInverse(const QUAT* q, QUAT* inout);    ///< inout = inverse(q) x inout
void QUAT_invert(QUAT* q);
void QUAT_normalise(QUAT* q);
void QUAT_fromAxisAngle(QUAT* q, float angle, float x, float y, float z);
void QUAT_toMatrix(const QUAT* q, MTX* out);
void QUAT_fromMatrix(QUAT* q, const MTX* m);
void QUAT_slerp(const QUAT* p, const QUAT* q, QUAT* out, float t);  ///< q at 0, p at 1.

inline VEC3 MTX_getRow(const MTX& m, int row) { return {m.m[row][0], m.m[row][1], m.m[row][2]}; }
inline void MTX_setPosition(MTX* m, const VEC3& position)
{
    m->m[3][0] = position.x;
    m->m[3][1] = position.y;
    m->m[3][2] = position.z;
}
/// The place of a camera: the axes point to its left, up and forward. Forward is not straight along z, which is up.
void MTX_lookAlong(MTX* out, const VEC3& position, const VEC3& forward);
void MTX_identity(MTX* m);
void MTX_translation(MTX* m, float x, float y, float z);
void MTX_scaling(MTX* m, float x, float y, float z);
int32_t MTX_fromEuler(MTX* m, float x, float y, float z);
void MTX_getEuler(const MTX* m, float* x, float* y, float* z);  ///< Of the layout that QUAT_toMatrix makes.
float MTX_getYaw(const MTX* m);
void MTX_mul(const MTX* a, const MTX* b, MTX* out);
void MTX_mulRotation(const MTX* a, const MTX* b, MTX* out);
void MTX_transpose(const MTX* source, MTX* destination);
void MTX_transpose3x3(const MTX* source, MTX* destination);
bool MTX_invert(const MTX* source, MTX* destination);  ///< False, and nothing written, for a singular matrix.
void MTX_invertOrtho(const MTX* m, MTX* out);          ///< Of a rotation with a translation.
void MTX_rotateX(const MTX* source, MTX* destination, float angle);
void MTX_rotateY(const MTX* source, MTX* destination, float angle);
void MTX_rotateZ(const MTX* source, MTX* destination, float angle);
void MTX_lerp(MTX* out, const MTX* a, const MTX* b, float t);

/// Four calculations side by side: each element of a register belongs to a case of its own. The maths reads as it would
/// for one case.
#pragma once
#include "velomat/vectors.h"
#include <immintrin.h>

using FLOAT4 = float __attribute__((vector_size(16)));

constexpr FLOAT4 ZERO = {0, 0, 0, 0};
inline FLOAT4 All(float value) { return FLOAT4{value, value, value, value}; }

/// Four vectors.
struct WIDE_VECTOR {
    FLOAT4 x, y, z;

    FLOAT4& operator[](int i) { return i == 0 ? x : i == 1 ? y : z; }
    const FLOAT4& operator[](int i) const { return i == 0 ? x : i == 1 ? y : z; }
};
inline WIDE_VECTOR All(const CVector3& v) { return {All(v.x), All(v.y), All(v.z)}; }

inline CVector3 First(const WIDE_VECTOR& v) { return {v.x[0], v.y[0], v.z[0]}; }
constexpr WIDE_VECTOR NOWHERE = {ZERO, ZERO, ZERO};

inline WIDE_VECTOR operator+(const WIDE_VECTOR& a, const WIDE_VECTOR& b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
inline WIDE_VECTOR operator-(const WIDE_VECTOR& a, const WIDE_VECTOR& b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
inline WIDE_VECTOR operator-(const WIDE_VECTOR& a) { return {-a.x, -a.y, -a.z}; }
inline WIDE_VECTOR operator*(const WIDE_VECTOR& a, FLOAT4 s) { return {a.x * s, a.y * s, a.z * s}; }
inline FLOAT4 dot(const WIDE_VECTOR& a, const WIDE_VECTOR& b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
inline WIDE_VECTOR cross(const WIDE_VECTOR& a, const WIDE_VECTOR& b)
{
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}

/// What the solver calculates with: vectors of four floats in one register.
#pragma once
#include "velomat/vectors.h"

using FLOAT4 = float __attribute__((vector_size(16)));  ///< A vector of the world has 0 as its fourth element.
using INT4 = int32_t __attribute__((vector_size(16)));

constexpr FLOAT4 ZERO = {0, 0, 0, 0};

inline FLOAT4 Load(const CVector3& v) { return FLOAT4{v.x, v.y, v.z, 0}; }
inline CVector3 Store(FLOAT4 v) { return {v[0], v[1], v[2]}; }

inline float dot(FLOAT4 a, FLOAT4 b)
{
    const FLOAT4 product = a * b;
    return product[0] + product[1] + product[2];
}

inline FLOAT4 cross(FLOAT4 a, FLOAT4 b)
{
    constexpr INT4 NEXT = {1, 2, 0, 3};
    return __builtin_shuffle(a * __builtin_shuffle(b, NEXT) - __builtin_shuffle(a, NEXT) * b, NEXT);
}

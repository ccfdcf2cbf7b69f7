/// Shapes at random places, and how far they really are from each other.
#pragma once
#include <gtest/gtest.h>

#include <cmath>
#include <memory>
#include <random>

#include "velomat/collision/primitives.h"

inline void expectNear(const CVector3& value, const CVector3& expected, float tolerance = 1e-5f)
{
    EXPECT_NEAR(value.x, expected.x, tolerance);
    EXPECT_NEAR(value.y, expected.y, tolerance);
    EXPECT_NEAR(value.z, expected.z, tolerance);
}

class ANY_SHAPE
{
public:
    float number(float from, float to) { return std::uniform_real_distribution<float>(from, to)(m_generator); }
    CVector3 point(float range) { return {number(-range, range), number(-range, range), number(-range, range)}; }
    CMatrix33 orientation()
    {
        QUAT q = {number(-1, 1), number(-1, 1), number(-1, 1), number(-1, 1)};
        QUAT_normalise(&q);
        return QuaternionToMatrix(q);
    }
    std::unique_ptr<CPrimitive> make(PrimitiveKind kind, const CVector3& centre, const CMatrix33& axes);

private:
    std::mt19937 m_generator{1};
};

/// From a point to the surface; 0 inside a box.
float distanceTo(const CPrimitive& shape, const CVector3& point);
/// From the surface of any shape to that of a round one or a segment.
float gapBetween(const CPrimitive& shape, const CPrimitive& round);

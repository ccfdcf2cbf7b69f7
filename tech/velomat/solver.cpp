#include "velomat/solver.h"
#include <initializer_list>

using MATRIX = WIDE_VECTOR[3];

static WIDE_VECTOR Multiply(const WIDE_VECTOR& row, const MATRIX& matrix)
{
    return matrix[0] * row.x + matrix[1] * row.y + matrix[2] * row.z;
}

/// Of a symmetric matrix.
static void Invert(const MATRIX& matrix, MATRIX& inverse)
{
    const WIDE_VECTOR minors = cross(matrix[1], matrix[2]);
    const FLOAT4 scale = 1 / dot(matrix[0], minors);
    inverse[0] = minors * scale;
    inverse[1] = cross(matrix[2], matrix[0]) * scale;
    inverse[2] = cross(matrix[0], matrix[1]) * scale;
}

ROW_SET::MASS ROW_SET::Prepare(const SOLVER_BODY& a, const SOLVER_BODY& b, float scale)
{
    const auto read = [&](const WIDE_VECTOR& way, const WIDE_VECTOR& turnA, const WIDE_VECTOR& turnB) {
        const auto row = [&](int i) { return dot(along[i], way) + dot(armA[i], turnA) + dot(armB[i], turnB); };
        return WIDE_VECTOR{row(0), row(1), row(2)};
    };
    MASS mass;
    for (int i = 0; i < 3; i++) {
        const MOTION byA = a.Response(along[i], armA[i]), byB = b.Response(along[i], armB[i]);
        const WIDE_VECTOR way = byA.linear + byB.linear;
        mass.ownGroup[i] = read(way, byA.angular, byB.angular);
        mass.other[i] = Swapped(read(Swapped(way), Swapped(byA.angular), Swapped(byB.angular)));
    }
    // A row that no impulse can change, such as one that is not in use, must not spoil the others.
    for (FLOAT4* own : {&mass.ownGroup[0].x, &mass.ownGroup[1].y, &mass.ownGroup[2].z})
        *own = *own == 0 ? All(1) : *own * scale;

    // The inverse of the whole matrix, by its four quarters.
    MATRIX alone, through, rest;
    Invert(mass.ownGroup, alone);
    for (WIDE_VECTOR& row : alone)
        row = Swapped(row);
    for (int i = 0; i < 3; i++) {
        through[i] = Multiply(mass.other[i], alone);
        rest[i] = mass.ownGroup[i] - WIDE_VECTOR{dot(through[i], mass.other[0]), dot(through[i], mass.other[1]),
                                                 dot(through[i], mass.other[2])};
    }
    Invert(rest, ownGroup);
    for (int i = 0; i < 3; i++)
        other[i] = -Multiply(ownGroup[i], through);
    return mass;
}

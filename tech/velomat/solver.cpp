#include "velomat/solver.h"
#include <initializer_list>

using MATRIX = WIDE_VECTOR[3];

static WIDE_VECTOR Multiply(const WIDE_VECTOR& row, const MATRIX& matrix)
{
    return matrix[0] * row.x + matrix[1] * row.y + matrix[2] * row.z;
}

static WIDE_VECTOR ByGroup(const WIDE_VECTOR& first, const WIDE_VECTOR& second)
{
    const auto select = [](FLOAT4 a, FLOAT4 b) { return FLOAT4{1, 0, 1, 0} != 0 ? a : b; };
    return {select(first.x, second.x), select(first.y, second.y), select(first.z, second.z)};
}

/// The inverse of a symmetric matrix that has no negative directions, by elimination: it has none either, however flat
/// or thin a body is. `diagonal` is what the matrix began with; a row of which hardly anything is left depends on the
/// others and gets no answer.
static void Invert(const MATRIX& m, const WIDE_VECTOR& diagonal, MATRIX& inverse)
{
    const auto reciprocal = [](FLOAT4 left, FLOAT4 whole) { return left > whole * 1e-5f ? 1 / left : ZERO; };
    const FLOAT4 first = reciprocal(m[0].x, diagonal.x);
    const FLOAT4 l10 = m[0].y * first, l20 = m[0].z * first;
    const FLOAT4 second = reciprocal(m[1].y - l10 * m[0].y, diagonal.y);
    const FLOAT4 coupling = m[1].z - l10 * m[0].z, l21 = coupling * second;
    const FLOAT4 third = reciprocal(m[2].z - l20 * m[0].z - l21 * coupling, diagonal.z);

    const FLOAT4 l = l10 * l21 - l20, xz = l * third, yz = -l21 * third, xy = l * yz - l10 * second;
    inverse[0] = {first + l10 * l10 * second + l * xz, xy, xz};
    inverse[1] = {xy, second - l21 * yz, yz};
    inverse[2] = {xz, yz, third};
}

ROW_SET::MASS ROW_SET::Prepare(const SOLVER_BODY& a, const SOLVER_BODY& b, bool isTwo, float scale)
{
    hasSecondGroup = isTwo;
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

    const WIDE_VECTOR diagonal = {mass.ownGroup[0].x, mass.ownGroup[1].y, mass.ownGroup[2].z};
    Invert(mass.ownGroup, diagonal, ownGroup);
    if (!hasSecondGroup)
        return mass;

    // The inverse of the whole matrix is built up from that of the second group, not by differences of large numbers,
    // so that no impulse adds energy.
    MATRIX second, through, rest, first, reach;
    for (int i = 0; i < 3; i++)
        second[i] = Swapped(ownGroup[i]);
    for (int i = 0; i < 3; i++) {
        through[i] = Multiply(mass.other[i], second);
        rest[i] = mass.ownGroup[i] - WIDE_VECTOR{dot(through[i], mass.other[0]), dot(through[i], mass.other[1]),
                                                 dot(through[i], mass.other[2])};
    }
    Invert(rest, diagonal, first);
    for (int i = 0; i < 3; i++)
        reach[i] = Multiply(first[i], through);
    for (int i = 0; i < 3; i++) {
        const WIDE_VECTOR added = reach[0] * through[0][i] + reach[1] * through[1][i] + reach[2] * through[2][i];
        ownGroup[i] = ByGroup(first[i], ownGroup[i] + Swapped(added));
        other[i] = -ByGroup(reach[i], Swapped(WIDE_VECTOR{reach[0][i], reach[1][i], reach[2][i]}));
    }
    return mass;
}

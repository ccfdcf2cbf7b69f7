#include "velomat/solver.h"

MATRIX6 EffectiveMass(const ROW_AXES (&rows)[6], const SOLVER_BODY& a, const SOLVER_BODY& b)
{
    MATRIX6 mass = {};
    for (int j = 0; j < 6; j++) {
        const MOTION byA = a.Response(rows[j].direction, rows[j].armA);
        const MOTION byB = b.Response(rows[j].direction, rows[j].armB);
        for (int i = 0; i <= j; i++) {
            const FLOAT4 sum =
                rows[i].direction * (byA.linear + byB.linear) + rows[i].armA * byA.angular + rows[i].armB * byB.angular;
            mass.at(i, j) = mass.at(j, i) = sum[0] + sum[1] + sum[2];
        }
    }
    return mass;
}

MATRIX6 Inverse(const MATRIX6& matrix)
{
    constexpr float LEAST_PIVOT = 1e-5f;  // Below this part of the diagonal a row depends on those before it.
    constexpr FLOAT4 UNIT[6][2] = {{{1, 0, 0}, {}}, {{0, 1, 0}, {}}, {{0, 0, 1}, {}},
                                   {{}, {1, 0, 0}}, {{}, {0, 1, 0}}, {{}, {0, 0, 1}}};
    MATRIX6 inverse = matrix;
    for (int k = 0; k < 6; k++) {
        const float pivot = inverse.at(k, k);
        const float scale = pivot > LEAST_PIVOT * matrix.at(k, k) ? 1 / pivot : 0;
        const FLOAT4 first = (inverse.half[k][0] + UNIT[k][0] * (1 - pivot)) * scale;
        const FLOAT4 second = (inverse.half[k][1] + UNIT[k][1] * (1 - pivot)) * scale;
        for (int i = 0; i < 6; i++) {
            const float factor = inverse.at(i, k);
            inverse.half[i][0] -= (first + UNIT[k][0]) * factor;
            inverse.half[i][1] -= (second + UNIT[k][1]) * factor;
        }
        inverse.half[k][0] = first;
        inverse.half[k][1] = second;
    }
    return inverse;
}

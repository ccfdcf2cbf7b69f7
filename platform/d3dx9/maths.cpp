#include <cmath>
#include <d3dx9.h>

D3DXMATRIX* D3DXMatrixMultiply(D3DXMATRIX* out, const D3DXMATRIX* a, const D3DXMATRIX* b)
{
    D3DXMATRIX product;
    for (int row = 0; row < 4; ++row) {
        for (int column = 0; column < 4; ++column) {
            product.m[row][column] = a->m[row][0] * b->m[0][column] + a->m[row][1] * b->m[1][column] +
                                     a->m[row][2] * b->m[2][column] + a->m[row][3] * b->m[3][column];
        }
    }
    *out = product;
    return out;
}

D3DXMATRIX* D3DXMatrixTranspose(D3DXMATRIX* out, const D3DXMATRIX* matrix)
{
    const D3DXMATRIX copy = *matrix;
    for (int row = 0; row < 4; ++row) {
        for (int column = 0; column < 4; ++column)
            out->m[row][column] = copy.m[column][row];
    }
    return out;
}

/// The determinant of what is left without a row and a column, with its sign in the expansion.
static float cofactor(const D3DXMATRIX& matrix, int row, int column)
{
    const int r[] = {(row + 1) % 4, (row + 2) % 4, (row + 3) % 4};
    const int c[] = {(column + 1) % 4, (column + 2) % 4, (column + 3) % 4};
    const auto& m = matrix.m;
    const float minor = m[r[0]][c[0]] * (m[r[1]][c[1]] * m[r[2]][c[2]] - m[r[1]][c[2]] * m[r[2]][c[1]]) -
                        m[r[0]][c[1]] * (m[r[1]][c[0]] * m[r[2]][c[2]] - m[r[1]][c[2]] * m[r[2]][c[0]]) +
                        m[r[0]][c[2]] * (m[r[1]][c[0]] * m[r[2]][c[1]] - m[r[1]][c[1]] * m[r[2]][c[0]]);
    return (row + column) % 2 ? -minor : minor;
}

D3DXMATRIX* D3DXMatrixInverse(D3DXMATRIX* out, float* determinant, const D3DXMATRIX* matrix)
{
    D3DXMATRIX adjugate;
    for (int row = 0; row < 4; ++row) {
        for (int column = 0; column < 4; ++column)
            adjugate.m[column][row] = cofactor(*matrix, row, column);
    }
    float sum = 0;
    for (int i = 0; i < 4; ++i)
        sum += matrix->m[0][i] * adjugate.m[i][0];
    if (determinant)
        *determinant = sum;
    if (sum == 0)
        return nullptr;
    for (int row = 0; row < 4; ++row) {
        for (int column = 0; column < 4; ++column)
            out->m[row][column] = adjugate.m[row][column] / sum;
    }
    return out;
}

D3DXMATRIX* D3DXMatrixOrthoLH(D3DXMATRIX* out, float width, float height, float nearZ, float farZ)
{
    const float depth = farZ - nearZ;
    *out = {{{2 / width, 0, 0, 0}, {0, 2 / height, 0, 0}, {0, 0, 1 / depth, 0}, {0, 0, -nearZ / depth, 1}}};
    return out;
}

D3DXVECTOR3* D3DXVec3Normalize(D3DXVECTOR3* out, const D3DXVECTOR3* v)
{
    const float length = std::sqrt(v->x * v->x + v->y * v->y + v->z * v->z);
    const float scale = length > 0 ? 1 / length : 0;
    *out = {v->x * scale, v->y * scale, v->z * scale};
    return out;
}

D3DXVECTOR3* D3DXVec3TransformNormal(D3DXVECTOR3* out, const D3DXVECTOR3* v, const D3DXMATRIX* matrix)
{
    const auto& m = matrix->m;
    const auto [x, y, z] = *v;
    *out = {x * m[0][0] + y * m[1][0] + z * m[2][0], x * m[0][1] + y * m[1][1] + z * m[2][1],
            x * m[0][2] + y * m[1][2] + z * m[2][2]};
    return out;
}

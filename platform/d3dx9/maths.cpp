/*
 * Multiplies and transposes 4 x 4 matrices and builds an orthographic projection, returning `out`
 * so that calls can be nested.
 */
#include <d3dx9.h>

D3DXMATRIX* D3DXMatrixMultiply(D3DXMATRIX* out, const D3DXMATRIX* a, const D3DXMATRIX* b)
{
    // `out` may be `a` or `b`, so nothing is written there before the last element is computed.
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

// Depth runs from 0 at nearZ to 1 at farZ: with 1 and 101, a z of 51 gives 0.51 - 0.01 = 0.5. The
// two must differ.
D3DXMATRIX* D3DXMatrixOrthoLH(D3DXMATRIX* out, float width, float height, float nearZ, float farZ)
{
    const float depth = farZ - nearZ;
    *out = {{{2 / width, 0, 0, 0}, {0, 2 / height, 0, 0}, {0, 0, 1 / depth, 0}, {0, 0, -nearZ / depth, 1}}};
    return out;
}

/*
 * Compares the matrix functions of D3DX with results worked out by hand, to within 1e-5. Vectors
 * are rows, so a translation sits in the last row and the left factor acts first.
 */
#include <d3dx9.h>
#include <gtest/gtest.h>

static void expectNear(const D3DXMATRIX& got, const D3DXMATRIX& wanted)
{
    for (int i = 0; i < 16; ++i)
        EXPECT_NEAR(got.m[i / 4][i % 4], wanted.m[i / 4][i % 4], 1e-5f) << i;
}

TEST(Matrices, ProductsAndProjections)
{
    const D3DXMATRIX turn = {{{0, 1, 0, 0}, {-1, 0, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}};
    const D3DXMATRIX move = {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {5, 6, 7, 1}}};
    D3DXMATRIX result = turn;
    D3DXMatrixMultiply(&result, &result, &move);  // The result may be one of the factors.
    expectNear(result, {{{0, 1, 0, 0}, {-1, 0, 0, 0}, {0, 0, 1, 0}, {5, 6, 7, 1}}});
    // Moving first means that the movement is turned too: (5, 6) becomes (-6, 5).
    D3DXMatrixMultiply(&result, &move, &turn);
    expectNear(result, {{{0, 1, 0, 0}, {-1, 0, 0, 0}, {0, 0, 1, 0}, {-6, 5, 7, 1}}});
    D3DXMatrixTranspose(&result, &result);
    expectNear(result, {{{0, -1, 0, -6}, {1, 0, 0, 5}, {0, 0, 1, 7}, {0, 0, 0, 1}}});

    // Width 4 and height 2 give 2 / 4 and 2 / 2. Depths from 1 to 11 give 1 / 10, and -1 / 10
    // brings depth 1 to zero.
    D3DXMatrixOrthoLH(&result, 4, 2, 1, 11);
    expectNear(result, {{{0.5f, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 0.1f, 0}, {0, 0, -0.1f, 1}}});
}

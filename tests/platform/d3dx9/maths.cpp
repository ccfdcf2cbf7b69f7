#include <cmath>
#include <d3dx9.h>
#include <gtest/gtest.h>

static void expectNear(const D3DXMATRIX& got, const D3DXMATRIX& wanted)
{
    for (int i = 0; i < 16; ++i)
        EXPECT_NEAR(got.m[i / 4][i % 4], wanted.m[i / 4][i % 4], 1e-5f) << i;
}

constexpr D3DXMATRIX IDENTITY = {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}};

TEST(Matrices, ProductsInversesAndProjections)
{
    const D3DXMATRIX turn = {{{0, 1, 0, 0}, {-1, 0, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}};
    const D3DXMATRIX move = {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {5, 6, 7, 1}}};
    D3DXMATRIX result = turn;
    D3DXMatrixMultiply(&result, &result, &move);  // The result may be one of the factors.
    expectNear(result, {{{0, 1, 0, 0}, {-1, 0, 0, 0}, {0, 0, 1, 0}, {5, 6, 7, 1}}});
    D3DXMatrixMultiply(&result, &move, &turn);
    expectNear(result, {{{0, 1, 0, 0}, {-1, 0, 0, 0}, {0, 0, 1, 0}, {-6, 5, 7, 1}}});
    D3DXMatrixTranspose(&result, &result);
    expectNear(result, {{{0, -1, 0, -6}, {1, 0, 0, 5}, {0, 0, 1, 7}, {0, 0, 0, 1}}});

    const D3DXMATRIX general = {{{2, 1, 0, 3}, {-1, 4, 1, 0}, {0, 2, -3, 1}, {1, 0, 5, 2}}};
    float determinant = 0;
    ASSERT_EQ(D3DXMatrixInverse(&result, &determinant, &general), &result);
    EXPECT_NEAR(determinant, -36, 1e-3f);
    D3DXMatrixMultiply(&result, &result, &general);
    expectNear(result, IDENTITY);
    const D3DXMATRIX flat = {{{1, 1, 0, 0}, {1, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}};
    EXPECT_EQ(D3DXMatrixInverse(&result, nullptr, &flat), nullptr);

    D3DXMatrixOrthoLH(&result, 4, 2, 1, 11);
    expectNear(result, {{{0.5f, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 0.1f, 0}, {0, 0, -0.1f, 1}}});

    D3DXVECTOR3 v = {3, 0, 4};
    D3DXVec3Normalize(&v, &v);
    EXPECT_NEAR(v.z, 0.8f, 1e-6f);
    D3DXVec3TransformNormal(&v, &v, &turn);
    EXPECT_NEAR(v.y, 0.6f, 1e-6f);
    v = {0, 0, 0};
    D3DXVec3Normalize(&v, &v);
    EXPECT_EQ(v.x, 0);
}

/*
 * Checks the matrix, quaternion and vector functions against values worked out by hand and against
 * each other, such as a product of three single turns against the matrix made from the same
 * angles. Matrices hold the images of the axes in their rows and the translation in the bottom
 * row, so in a product the left operand acts first. Many calls pass the same object as operand and
 * result, because the functions have to allow that.
 */
#include "base/maths/maths.h"

#include <array>
#include <bit>
#include <utility>

#include "tests/support/platform_test.h"

using MathsTest = PlatformTest;
using ROW = std::array<float, 4>;

static void expectMatrix(const MTX& m, const std::array<ROW, 4>& expected, float tolerance = 1e-5f)
{
    for (int r = 0; r < 4; ++r)
        for (int c = 0; c < 4; ++c)
            EXPECT_NEAR(m.m[r][c], expected[r][c], tolerance) << "row " << r << " column " << c;
}

static void expectMatrix(const MTX& m, const MTX& expected, float tolerance = 1e-5f)
{
    // The cast compiles only if both types have the same size, and it relies on MTX storing its
    // elements row after row.
    expectMatrix(m, std::bit_cast<std::array<ROW, 4>>(expected), tolerance);
}

constexpr ROW X_AXIS = {1, 0, 0, 0}, Y_AXIS = {0, 1, 0, 0}, Z_AXIS = {0, 0, 1, 0}, ORIGIN = {0, 0, 0, 1};

static MTX pose()
{
    MTX m;
    // Three different angles and an uneven translation, so that a swapped axis or sign shows up in
    // the result.
    MTX_fromEuler(&m, 0.3f, -1.1f, 2.0f);
    m.m[3][0] = 4, m.m[3][1] = -5, m.m[3][2] = 6;
    return m;
}

TEST(Matrices, QuarterTurns)
{
    const float turn = MATH_PI / 2;
    MTX m, identity;
    MTX_identity(&identity);
    MTX_fromEuler(&m, 0, 0, turn);
    // A quarter turn about z takes x to y and y to minus x, which are the first two rows.
    expectMatrix(m, {Y_AXIS, {-1, 0, 0, 0}, Z_AXIS, ORIGIN});
    MTX_rotateZ(&identity, &m, turn);
    expectMatrix(m, {Y_AXIS, {-1, 0, 0, 0}, Z_AXIS, ORIGIN});
    MTX_rotateX(&identity, &m, turn);
    expectMatrix(m, {X_AXIS, Z_AXIS, {0, -1, 0, 0}, ORIGIN});
    MTX_rotateY(&identity, &m, turn);
    expectMatrix(m, {ROW{0, 0, -1, 0}, Y_AXIS, X_AXIS, ORIGIN});

    // The angles of MTX_fromEuler turn about x, then y, then z.
    MTX x, y, z;
    MTX_rotateX(&identity, &x, 0.3f);
    MTX_rotateY(&identity, &y, -1.1f);
    MTX_rotateZ(&identity, &z, 2.0f);
    MTX_mul(&x, &y, &m);
    MTX_mul(&m, &z, &m);
    MTX_fromEuler(&x, 0.3f, -1.1f, 2.0f);
    expectMatrix(m, x);
}

TEST(Matrices, ProductsMayOverwriteTheirOperands)
{
    const MTX a = {{{1, 2, 3, 4}, {5, 6, 7, 8}, {9, 1, 2, 3}, {4, 5, 6, 7}}};
    const MTX b = {{{2, 0, 1, 3}, {1, 1, 0, 2}, {0, 4, 1, 1}, {3, 2, 5, 1}}};
    // The first element is 1*2 + 2*1 + 3*0 + 4*3 = 16. A function that wrote it into its operand
    // too early would spoil the rest of the row or column.
    const std::array<ROW, 4> product = {ROW{16, 22, 24, 14}, {40, 50, 52, 42}, {28, 15, 26, 34}, {34, 43, 45, 35}};
    MTX left = a, right = b, separate;
    MTX_mul(&a, &b, &separate);
    MTX_mul(&left, &b, &left);
    MTX_mul(&a, &right, &right);
    for (const MTX* m : {&separate, &left, &right})
        expectMatrix(*m, product);

    left = b;
    MTX_mulRotation(&a, &left, &left);
    // Only the upper 3x3 part is multiplied, so the first element is 1*2 + 2*1 + 3*0 = 4. The last
    // column and the bottom row are those of the first operand.
    expectMatrix(left, {ROW{4, 14, 4, 4}, {16, 34, 12, 8}, {19, 9, 11, 3}, {4, 5, 6, 7}});
    MTX_transpose3x3(&a, &left);
    expectMatrix(left, {ROW{1, 5, 9, 4}, {2, 6, 1, 8}, {3, 7, 2, 3}, {4, 5, 6, 7}});
    MTX_transpose(&a, &left);
    expectMatrix(left, {ROW{1, 5, 9, 4}, {2, 6, 1, 5}, {3, 7, 2, 6}, {4, 8, 3, 7}});
}

TEST(Matrices, Inverses)
{
    const MTX m = pose();
    MTX inverse, scaling, identity;
    MTX_identity(&identity);
    MTX_invertOrtho(&m, &inverse);
    MTX_mul(&m, &inverse, &inverse);
    expectMatrix(inverse, identity);

    // Uneven scaling, mirrored in z, makes the matrix more than a turn and a shift, so it takes
    // the general inverse.
    MTX_scaling(&scaling, 2, 0.5f, -3);
    MTX_mul(&scaling, &m, &scaling);
    EXPECT_TRUE(MTX_invert(&scaling, &inverse));
    MTX_mul(&inverse, &scaling, &inverse);
    expectMatrix(inverse, identity);

    // Flattening y leaves nothing to invert. The output held the identity before the call and has
    // to hold it afterwards.
    MTX_scaling(&scaling, 1, 0, 1);
    EXPECT_FALSE(MTX_invert(&scaling, &inverse));
    expectMatrix(inverse, identity);
}

TEST(Matrices, AnglesAreReadFromTheTransposedLayout)
{
    MTX m;
    MTX_fromEuler(&m, 0.3f, -1.1f, 2.0f);
    MTX_transpose3x3(&m, &m);
    float x, y, z;
    MTX_getEuler(&m, &x, &y, &z);
    EXPECT_NEAR(x, 0.3f, 1e-5f);
    EXPECT_NEAR(y, -1.1f, 1e-5f);
    EXPECT_NEAR(z, 2.0f, 1e-5f);
    EXPECT_NEAR(MTX_getYaw(&m), 2.0f, 1e-5f);

    MTX_identity(&m);
    // Leaves no direction to read an angle from, for which the yaw has to be 0.
    m.m[0][0] = 0;
    EXPECT_EQ(MTX_getYaw(&m), 0);
}

TEST(Quaternions, AgreeWithMatrices)
{
    const float half = 0.4f, sine = std::sin(2 * half), cosine = std::cos(2 * half);
    QUAT q;
    MTX m;
    QUAT_fromAxisAngle(&q, 2 * half, 0, 0, 1);
    QUAT_toMatrix(&q, &m);
    // The sines have the opposite signs to those of MTX_rotateZ: quaternions convert to the
    // transposed layout.
    expectMatrix(m, {ROW{cosine, -sine, 0, 0}, {sine, cosine, 0, 0}, Z_AXIS, ORIGIN});

    // One for each branch of the way back: a positive trace, and each axis with the largest diagonal element.
    for (const QUAT& expected :
         {QUAT{0.1f, -0.5f, 0.1f, 0.7f}, {0.9f, 0.1f, 0.2f, 0.1f}, {0.1f, 0.9f, 0.2f, 0.1f}, {0.1f, 0.2f, 0.9f, 0.1f}})
    {
        QUAT unit = expected;
        QUAT_normalise(&unit);
        QUAT_toMatrix(&unit, &m);
        QUAT_fromMatrix(&q, &m);
        // For unit quaternions a product of 1 means equal in sign too; the negated one is the same
        // rotation but would give -1.
        EXPECT_NEAR(VEC4_dot(reinterpret_cast<VEC4*>(&q), reinterpret_cast<VEC4*>(&unit)), 1, 1e-5f);
    }
}

TEST(Quaternions, ProductAndInverse)
{
    QUAT i = {1, 0, 0, 0};
    const QUAT j = {0, 1, 0, 0};
    QUAT_mul(&i, &j);
    EXPECT_EQ(i.z, 1);

    // Its squared length is 30, so an inverse that merely flipped signs would give 30 instead of 1
    // for y.
    const QUAT q = {1, 2, 3, 4};
    QUAT product = q;
    QUAT_mul(&product, &j);
    QUAT_mulInverse(&q, &product);
    EXPECT_NEAR(product.y, 1, 1e-5f);
    EXPECT_NEAR(product.w, 0, 1e-5f);
}

TEST(Quaternions, SlerpTakesTheShorterArc)
{
    QUAT from, to, q;
    QUAT_fromAxisAngle(&from, 0.2f, 0, 1, 0);
    QUAT_fromAxisAngle(&to, 2.2f, 0, 1, 0);
    // The same rotation with all signs flipped. Blending towards it must follow the same path, or
    // the angles would run the long way round.
    const QUAT opposite = {-to.x, -to.y, -to.z, -to.w};
    for (const QUAT* end : {&std::as_const(to), &opposite})
        for (const float t : {0.0f, 0.25f, 1.0f}) {
            // The end comes before the start in the arguments. With t = 0.25 the angle is 0.2 +
            // 0.25 * 2 = 0.7.
            QUAT_slerp(end, &from, &q, t);
            EXPECT_NEAR(2 * std::atan2(q.y, q.w), 0.2f + 2 * t, 1e-5f) << t;
        }
}

TEST_F(MathsTest, LerpBlendsTransforms)
{
    const MTX a = pose();
    MTX b, m;
    MTX_rotateX(&a, &b, 1);
    b.m[3][0] += 2;
    MTX_lerp(&m, &a, &b, 0);
    expectMatrix(m, a);
    MTX_lerp(&m, &a, &b, 0.5f);
    // Halfway between the x positions 4 and 6.
    EXPECT_NEAR(m.m[3][0], 5, 1e-5f);
    MTX_lerp(&b, &a, &b, 1);
    EXPECT_NEAR(b.m[3][0], 6, 1e-5f);
    expectAssert("(lerp >= 0.0f) && (lerp <= 1.0f)");
    MTX_lerp(&m, &a, &b, 1.5f);
}

TEST(Vectors, ZeroVectorsHaveNoDirection)
{
    // The output starts out filled, so the test shows that a zero vector overwrites it with zeros.
    VEC3 v = {}, out = {1, 2, 3};
    EXPECT_EQ(VEC3_normalise(&v, &out), 0);
    EXPECT_EQ(VEC3_lengthSq(&out), 0);
    // The normal is not of unit length, yet the reflected z must be exactly 3, so its length must
    // not count.
    const VEC3 normal = {0, 0, 5};
    v = {1, 2, -3};
    VEC3_reflect(&normal, &v, &v);
    EXPECT_EQ(v.z, 3);
    VEC4 four = {0, 0, 0, 7};
    VEC4_normalise3(&four);
    EXPECT_EQ(four.w, 7);
}

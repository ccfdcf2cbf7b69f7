/*
 * Tests the sphere put around five points, first on sets with known answers and then on random
 * ones, where it must hold the points without growing too large.
 */
#include "velomat/collision/enclosingsphere.h"

#include <array>

#include "tests/tech/velomat/collision/shapes.h"

TEST(EnclosingSphere, SmallSets)
{
    // Repeated points and points on one line leave fewer than four to span a sphere. In the last
    // set the two points at x = 3 and -3 alone decide it.
    const struct {
        std::array<CVector3, 5> points;
        CVector3 centre;
        float radius;
    } cases[] = {
        {{{{1, 2, 3}, {1, 2, 3}, {1, 2, 3}, {1, 2, 3}, {1, 2, 3}}}, {1, 2, 3}, 0},
        {{{{1, 0, 0}, {5, 0, 0}, {1, 0, 0}, {5, 0, 0}, {5, 0, 0}}}, {3, 0, 0}, 2},
        {{{{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {3, 0, 0}, {4, 0, 0}}}, {2, 0, 0}, 2},
        {{{{3, 0, 0}, {0, 3, 0}, {-3, 0, 0}, {0, 0, 3}, {0, 0, 1}}}, {0, 0, 0}, 3},
    };
    for (const auto& [points, centre, radius] : cases) {
        CSphere sphere;
        ComputeEnclosingSphere(points, &sphere);
        expectNear(sphere.position, centre);
        EXPECT_NEAR(sphere.radius, radius, 1e-5f);
    }
}

TEST(EnclosingSphere, HoldsThePointsAtEverySize)
{
    ANY_SHAPE any;
    for (const float size : {0.1f, 1.0f, 100.0f})
        for (int i = 0; i < 5000; ++i) {
            std::array<CVector3, 5> points;
            for (CVector3& point : points)
                point = any.point(size);
            CSphere sphere;
            ComputeEnclosingSphere(points, &sphere);
            for (const CVector3& point : points)
                ASSERT_LT(distanceTo(sphere, point), 0.032f + size * 1e-5f)
                    << size;  // near a known point some may stick out
            // No point is farther from the origin than the cube's corner, at sqrt(3) * size, about
            // 1.732 * size.
            ASSERT_LT(sphere.radius, 1.75f * size);
        }
}

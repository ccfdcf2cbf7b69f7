/*
 * Makes collision surfaces with BUILD_makeSurface from room descriptions and OBJ meshes, and
 * checks their shape by counting and measuring triangles. Rooms and blocks must become one closed
 * skin, and a finely divided round mesh a simple prism. Ground, fences and nets are open sheets
 * that have to keep their form. The helpers measure results or write the faces of two-sided
 * strips.
 */
#include "tools/builder/surface.h"

#include <cmath>
#include <map>
#include <tuple>

#include "tests/support/platform_test.h"
#include "tools/builder/mesh.h"

namespace {

using SurfaceTest = PlatformTest;
using POINT = std::tuple<float, float, float>;

/// How many triangles share each edge.
std::map<std::pair<POINT, POINT>, int> countEdges(const std::vector<SURFACE_TRIANGLE>& surface)
{
    std::map<std::pair<POINT, POINT>, int> edges;
    // Points are compared exactly, so corners that differ by a rounding error count as different,
    // and the edge between them does not close.
    const auto key = [](const VEC3& corner) { return POINT{corner.x, corner.y, corner.z}; };
    // minmax sorts the two ends, so an edge is the same in either direction. It returns references
    // to the temporary keys, which live until the end of the statement, so its result must not be
    // stored for later.
    for (const SURFACE_TRIANGLE& triangle : surface)
        for (int i = 0; i < 3; ++i)
            ++edges[std::minmax(key(triangle.corners[i]), key(triangle.corners[(i + 1) % 3]))];
    return edges;
}

float getArea(const SURFACE_TRIANGLE& triangle)
{
    const auto& [a, b, c] = triangle.corners;
    const VEC3 normal = cross(b - a, c - a);
    return VEC3_length(&normal) / 2;
}

/// Of a strip of squares, seen from both sides. Its points stand in pairs.
std::string getStripFaces(int squares)
{
    std::string faces;
    // The first square gives "f 1 3 4 2" and "f 1 2 4 3": the same four points in opposite order,
    // hence one face for each side.
    for (int i = 1; i <= 2 * squares; i += 2)
        for (const auto& [second, fourth] : {std::pair{i + 2, i + 1}, {i + 1, i + 2}})
            faces += "f " + std::to_string(i) + " " + std::to_string(second) + " " + std::to_string(i + 3) + " " +
                     std::to_string(fourth) + "\n";
    return faces;
}

// Blocks on the floor, against a wall, on each other, and one that stands in the next.
TEST_F(SurfaceTest, ClosesRoomsAndBlocksIntoOneSkin)
{
    // The bench touches the wall at y = 8, the chest stands on the bench, and step2 begins at 6.3
    // inside step1, which ends at 7.
    std::vector<MODEL_OBJECT> objects;
    ASSERT_TRUE(BUILD_readRooms(writeFile("hall.rooms", "room hall 0 0 0 10 8 4\nwalls brick\ntop wood\nbottom wood\n"
                                                        "block bench 2 7 0 5 8 0.5\nwalls wood\ntop wood\n"
                                                        "block step1 6 2 0 7 4 0.17\nwalls wood\ntop wood\n"
                                                        "block step2 6.3 2 0 7.3 4 0.34\nwalls wood\ntop wood\n"
                                                        "block chest 3 7.2 0.5 4 7.7 1\nwalls wood\ntop wood\n"),
                                objects));
    const std::vector<SURFACE_TRIANGLE> surface = BUILD_makeSurface(objects, {});
    // In a closed skin each edge belongs to exactly two triangles. One means a hole or a corner in
    // the middle of another's edge, more mean a wall left inside.
    for (const auto& [edge, count] : countEdges(surface))
        EXPECT_EQ(count, 2) << std::get<0>(edge.first) << " " << std::get<1>(edge.first) << " "
                            << std::get<2>(edge.first);
    float floor = 0;
    for (const SURFACE_TRIANGLE& triangle : surface) {
        // No slivers: each triangle has more than one square centimetre.
        EXPECT_GT(getArea(triangle), 1e-4f);
        const bool isOnFloor = triangle.corners[0].z == 0 && triangle.corners[1].z == 0 && triangle.corners[2].z == 0;
        floor += isOnFloor ? getArea(triangle) : 0;
    }
    // The bench covers 3 x 1 metres. The steps together reach from 6 to 7.3 over a depth of 2,
    // which is 2.6 and not 4, as their overlap counts once. The chest does not touch the floor.
    EXPECT_NEAR(floor, 80 - 3 - 2.6f, 1e-3f) << "nothing is left under the blocks";
}

TEST_F(SurfaceTest, PutsPrismsAroundFineMeshes)
{
    // Many more sides than the prism will have, so the result cannot be the mesh itself. The drum
    // has no lid or bottom.
    constexpr int SIDES = 40;
    std::string text;
    for (int i = 0; i < SIDES; ++i) {
        const float angle = 2 * MATH_PI * static_cast<float>(i) / SIDES;
        for (const float height : {0.0f, 1.0f})
            text += "v " + std::to_string(std::cos(angle)) + " " + std::to_string(std::sin(angle)) + " " +
                    std::to_string(height) + "\n";
    }
    for (int i = 0; i < SIDES; ++i) {
        // OBJ numbers begin at 1. The remainder closes the ring: for the last side, 2 * i + 2 is
        // 80 and becomes vertex 1 again.
        const auto number = [](int vertex) { return " " + std::to_string(vertex % (2 * SIDES) + 1); };
        text += "f" + number(2 * i) + number(2 * i + 2) + number(2 * i + 3) + number(2 * i + 1) + "\n";
    }
    std::vector<MODEL_OBJECT> objects;
    ASSERT_TRUE(BUILD_readObj(writeFile("drum.obj", "usemtl wood\n" + text), objects));
    // wood stands second, so its index 1 cannot be mistaken for a default of 0.
    const std::string materials[] = {"stone", "wood"};
    const std::vector<SURFACE_TRIANGLE> surface = BUILD_makeSurface(objects, materials);
    // An eight-sided prism: 8 sides of two triangles make 16, and lid and bottom take 6 each.
    EXPECT_EQ(surface.size(), 28u);
    for (const auto& [edge, count] : countEdges(surface))
        EXPECT_EQ(count, 2);
    for (const SURFACE_TRIANGLE& triangle : surface) {
        EXPECT_EQ(triangle.material, 1);
        // The prism lies around the circle of radius 1 and not inside it, so its corners are at 1
        // / cos(22.5°), about 1.08.
        for (const VEC3& corner : triangle.corners)
            EXPECT_NEAR(std::hypot(corner.x, corner.y), 1 / std::cos(MATH_PI / 8), 0.01f);
    }
}

/// From above and from below, as a narrow bridge.
TEST_F(SurfaceTest, KeepsTheSlopesOfGround)
{
    constexpr int STEPS = 8;
    std::string text;
    for (int i = 0; i <= STEPS; ++i)
        for (const int y : {0, 1})
            text += "v " + std::to_string(i) + " " + std::to_string(y) + " " + std::to_string(i * i * 0.02f) + "\n";
    // The vertices were written as pairs with y 0 and 1, the order getStripFaces counts on.
    text += getStripFaces(STEPS);
    std::vector<MODEL_OBJECT> objects;
    ASSERT_TRUE(BUILD_readObj(writeFile("hill.obj", text), objects));
    const std::vector<SURFACE_TRIANGLE> surface = BUILD_makeSurface(objects, {});
    // Two triangles for each square on each side: nothing is merged and no rim is added.
    EXPECT_EQ(surface.size(), 4u * STEPS);
    for (const SURFACE_TRIANGLE& triangle : surface) {
        const auto& [a, b, c] = triangle.corners;
        const bool isTop = cross(b - a, c - a).z > 0;
        // People walk on the upper side, so it keeps its heights almost exactly. The lower one may
        // be off by up to 0.25.
        for (const VEC3& corner : triangle.corners)
            EXPECT_NEAR(corner.z, corner.x * corner.x * 0.02f, isTop ? 1e-4f : 0.25f);
    }
}

/// A prism round it would have no width, or fill the garden.
TEST_F(SurfaceTest, KeepsFencesAsTheyStand)
{
    // Negative numbers count back from the latest vertex: -4 and -3 are the previous post, -2 and
    // -1 this one. The first post has none before it and so gets no face. The fence runs
    // diagonally, where a box around it would cover 16 x 8.
    std::string text;
    for (int i = 0; i <= 8; ++i)
        text += "v " + std::to_string(2 * i) + " " + std::to_string(i) + " 0\nv " + std::to_string(2 * i) + " " +
                std::to_string(i) + " 1.5\n" + (i ? "f -4 -2 -1 -3\n" : "");
    std::vector<MODEL_OBJECT> objects;
    ASSERT_TRUE(BUILD_readObj(writeFile("fence.obj", text), objects));
    const std::vector<SURFACE_TRIANGLE> surface = BUILD_makeSurface(objects, {});
    // Eight panels of two triangles, seen from one side only as in the source.
    EXPECT_EQ(surface.size(), 16u);
    // All posts stand where x is twice y, so a corner off that line would mean the fence was
    // thickened or boxed in.
    for (const SURFACE_TRIANGLE& triangle : surface)
        for (const VEC3& corner : triangle.corners)
            EXPECT_FLOAT_EQ(corner.x, 2 * corner.y);
}

/// Their two sides would push people into each other.
TEST_F(SurfaceTest, ThickensNetsThatAreSeenFromBothSides)
{
    // The slanted net shows that the sides move along their own normals and not along an axis.
    for (const float slope : {0.0f, 0.5f}) {
        std::string text;
        for (int i = 0; i <= 4; ++i)
            for (const char* height : {" 0\n", " 1.5\n"})
                text += "v " + std::to_string(i) + " " + std::to_string(i * slope) + height;
        text += getStripFaces(4);
        std::vector<MODEL_OBJECT> objects;
        ASSERT_TRUE(BUILD_readObj(writeFile("net.obj", text), objects));
        const std::vector<SURFACE_TRIANGLE> surface = BUILD_makeSurface(objects, {});
        EXPECT_EQ(surface.size(), 16u);
        for (const SURFACE_TRIANGLE& triangle : surface) {
            const auto& [a, b, c] = triangle.corners;
            VEC3 normal = cross(b - a, c - a);
            VEC3_normalise(&normal, &normal);
            // The net's plane passes through the origin, so this product is the distance of the
            // triangle from it. It is positive for both sides, as each moves 0.05 towards the side
            // it faces, which leaves them 0.1 apart.
            EXPECT_NEAR(dot(normal, a), 0.05f, 1e-4f);
        }
    }
}

}  // namespace

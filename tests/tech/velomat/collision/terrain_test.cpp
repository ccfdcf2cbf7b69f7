#include "velomat/collision/terrain.h"

#include <vector>

#include "tests/support/platform_test.h"
#include "tests/tech/velomat/collision/shapes.h"

using TerrainTest = PlatformTest;

/// Squares of two triangles each, over a height for each point of a grid; the middle of the grid is at x = y = 0.
class GROUND
{
public:
    template<class HEIGHT>
    GROUND(int squares, float width, HEIGHT height)
    {
        const float middle = static_cast<float>(squares) * width / 2;
        for (int y = 0; y <= squares; ++y)
            for (int x = 0; x <= squares; ++x) {
                const float east = static_cast<float>(x) * width - middle,
                            north = static_cast<float>(y) * width - middle;
                vertices.push_back({east, north, height(east, north)});
            }
        for (int y = 0; y < squares; ++y)
            for (int x = 0; x < squares; ++x) {
                const int corner = y * (squares + 1) + x, above = corner + squares + 1;
                add(corner, corner + 1, above + 1);
                add(corner, above + 1, above);
            }
    }
    explicit GROUND(std::vector<CVector3> points) : vertices(std::move(points)) {}

    void add(int a, int b, int c)
    {
        normals.push_back(Unit(cross(vertices[b] - vertices[a], vertices[c] - vertices[a])));
        triangles.push_back({a, c, b});
    }
    operator TERRAIN() const { return {vertices, triangles, normals}; }

    std::vector<CVector3> vertices, normals;
    std::vector<std::array<int32_t, 3>> triangles;
};

static const GROUND FLOOR(1, 4, [](float, float) { return 0.0f; });
static const GROUND RIDGE(2, 2, [](float x, float) { return -std::fabs(x) / 2; });  // along y

struct FOUND {
    CContact all[64];
    int32_t count;
    bool finished;

    FOUND(const CSphere& sphere, const TERRAIN& ground, int32_t room = 64) : count(room)
    {
        finished = SphereTerrainCD::Collide(sphere, ground, 0.01f, all, &count);
    }
    FOUND(const CCapsule& capsule, const TERRAIN& ground, int32_t room = 64) : count(room)
    {
        finished = CapsuleTerrainCD::Collide(capsule, ground, 0.08f, all, &count);
    }
    FOUND(const CBox& box, const TERRAIN& ground, int32_t room = 64) : count(room)
    {
        finished = BoxTerrainCD::Collide(box, ground, 0.01f, 0.2f, all, &count);
    }
    void expect(int32_t expectedCount, const CVector3& normal, float depth) const
    {
        EXPECT_TRUE(finished);
        ASSERT_EQ(count, expectedCount);
        for (int32_t i = 0; i < count; ++i) {
            expectNear(all[i].normal, normal);
            EXPECT_NEAR(all[i].depth, depth, 1e-5f);
        }
    }
};

static CBox upright(const CVector3& centre, const CVector3& size)
{
    CBox box(centre, size);
    box.orientation = kIdentityMatrix33;
    return box;
}

static CCapsule lying(const CVector3& middle, const CVector3& axis, float length)
{
    CCapsule capsule(middle - axis * (length / 2), 0.5f, length, nullptr);
    capsule.axis = axis;
    return capsule;
}

TEST(Terrain, ShapesRestOnTheFloor)
{
    const CVector3 up = {0, 0, 1};
    FOUND(CSphere({0.5f, 0, 0.4f}, 0.5f, nullptr), FLOOR).expect(1, up, 0.1f);
    FOUND(CSphere({0.5f, 0, -0.2f}, 0.5f, nullptr), FLOOR).expect(1, up, 0.7f);
    FOUND(CSphere({0.5f, 0, 0.6f}, 0.5f, nullptr), FLOOR).expect(0, up, 0);
    FOUND(lying({0.5f, 0.1f, 0.4f}, {1, 0, 0}, 1), FLOOR).expect(2, up, 0.1f);
    FOUND(lying({0.5f, 0, 0.9f}, {0, 0, 1}, 1), FLOOR).expect(1, up, 0.1f);
    FOUND(upright({0.1f, 0, 0.4f}, {1, 1, 1}), FLOOR).expect(4, up, 0.1f);

    const FOUND found(CSphere({0.5f, 0, 0.4f}, 0.5f, nullptr), FLOOR);
    expectNear(found.all[0].point, {0.5f, 0, -0.1f});
}

TEST(Terrain, RoundShapesOnARidge)
{
    const CVector3 up = {0, 0, 1};
    FOUND(CSphere({0, 0.5f, 0.4f}, 0.5f, nullptr), RIDGE).expect(1, up, 0.1f);
    FOUND(lying({0, 0.7f, 0.4f}, {1, 0, 0}, 2), RIDGE).expect(1, up, 0.1f);
    FOUND(lying({0, 0.7f, -0.1f}, {1, 0, 0}, 1), RIDGE).expect(1, up, 0.6f);  // the core has passed the ridge
    FOUND(lying({0, 0.7f, 0}, {1, 0, 0}, 1), RIDGE).expect(1, up, 0.5f);      // and touches it here

    // Along the ridge, wherever it starts: both of its stretches carry it, and the vertex between them.
    for (const float y : {0.0f, 0.3f, -0.3f})
        FOUND(lying({0, y, 0.4f}, {0, 1, 0}, 2.2f), RIDGE).expect(3, up, 0.1f);
}

/// The rim of a table's top, whose underside is cut into slivers beside a leg: who leans on it stays in front.
TEST(Terrain, ABoardIsNotAValley)
{
    GROUND board({{0, 0, 0.78f}, {2.3f, 0, 0.78f}, {0.2f, 0, 0.72f}, {2.1f, 0, 0.72f}, {0.2f, 0.1f, 0.72f}});
    board.add(2, 1, 0);
    board.add(2, 3, 1);
    board.add(4, 3, 2);
    CBox chest({1.5375f, -0.1689f, 0.7033f}, {0.34f, 0.21f, 0.28f});
    chest.orientation = {{{-0.63695f, 0.67903f, -0.365f}, {-0.73215f, -0.38459f, 0.56219f}, {0.24137f, 0.62531f, 0.74211f}}};
    const FOUND found(chest, board);
    for (int32_t i = 0; i < found.count; ++i)
        EXPECT_LT(found.all[i].depth, 0.1f);
}

TEST(Terrain, PeaksCarryShapes)
{
    const GROUND peak(2, 1, [](float x, float y) { return x == 0 && y == 0 ? 0.5f : 0.0f; });
    const CVector3 up = {0, 0, 1};
    FOUND(CSphere({0, 0, 0.9f}, 0.5f, nullptr), peak).expect(1, up, 0.1f);
    FOUND(lying({0, 0, 0.9f}, Unit({1, 0.3f, 0}), 1), peak).expect(1, up, 0.1f);
    const FOUND box(upright({0.1f, 0.1f, 0.9f}, {1, 1, 1}), peak);
    ASSERT_GT(box.count, 0);
    expectNear(box.all[0].normal, up);
    EXPECT_NEAR(box.all[0].depth, 0.1f, 1e-5f);

    const FOUND centred(CSphere({0, 0, 0.5f}, 0.5f, nullptr), peak);  // the centre is the peak itself
    ASSERT_GT(centred.count, 0);
    for (int32_t i = 0; i < centred.count; ++i)
        EXPECT_GT(centred.all[i].normal.z, 0.5f);
}

// A crate whose corners lie over vertices of the floor, or over the low cone of a bump, must not be pulled down.
TEST(Terrain, NothingPullsACrateDown)
{
    ANY_SHAPE any;
    const GROUND flat(4, 1, [](float, float) { return 0.0f; });
    const GROUND bump(4, 1, [](float x, float y) { return x == 0 && y == 0 ? 0.05f : 0.0f; });
    FOUND(upright({0, 0, 1.01f}, {2, 2, 2}), flat).expect(0, {}, 0);
    for (int i = 0; i < 5000; ++i) {
        const CBox crate =
            upright({any.number(-1.2f, 1.2f), any.number(-1.2f, 1.2f), any.number(0.95f, 1.05f)}, {2, 2, 2});
        for (const GROUND* ground : {&flat, &bump}) {
            const FOUND found(crate, *ground);
            for (int32_t k = 0; k < found.count; ++k) {
                ASSERT_GT(found.all[k].normal.z, 0.9f) << i;
                ASSERT_LT(found.all[k].depth, 0.11f) << i;
            }
        }
    }
}

// A shin that slides down over the edge of a low wall. For the corner that is deepest under the top, a side of the wall
// is nearer; but not for the others.
TEST(Terrain, AWallCarriesALimbThatEntersBesideItsEdge)
{
    const std::vector<CVector3> foot = {{0, 0, 0}, {0.4f, 0, 0}, {0.4f, 3, 0}, {0, 3, 0}};
    GROUND wall(foot);
    for (const CVector3& corner : foot)
        wall.vertices.push_back(corner + CVector3{0, 0, 1.2f});
    for (int i = 0; i < 4; ++i) {
        const int next = (i + 1) % 4;
        wall.add(i, next, next + 4);
        wall.add(i, next + 4, i + 4);
    }
    wall.add(4, 5, 6);
    wall.add(4, 6, 7);
    CBox shin({0.392f, 1.53f, 1.338f}, {0.11f, 0.12f, 0.47f});
    const CVector3 along = Unit({0.317f, -0.192f, 0.929f}), across = Unit(cross({-0.905f, 0.233f, 0.357f}, along));
    shin.orientation = {{across, cross(along, across), along}};
    const FOUND found(shin, wall);
    ASSERT_EQ(found.count, 2);
    for (int32_t i = 0; i < 2; ++i) {
        expectNear(found.all[i].normal, {0, 0, 1});
        EXPECT_NEAR(found.all[i].depth, 0.1f, 0.01f);
    }
}

// Where a ridge comes down to the lowest place around, as elsewhere, the ground is below.
TEST(Terrain, TheFootOfARidgeCarriesACrate)
{
    const GROUND foot(2, 1, [](float x, float y) { return x > 0 && y == 0 ? 0.8f : x == 0 && y == 0 ? 0 : 0.1f; });
    const FOUND found(upright({0, 0, 0.49f}, {0.3f, 0.3f, 1}), foot);
    ASSERT_GT(found.count, 0);
    for (int32_t i = 0; i < found.count; ++i)
        EXPECT_GT(found.all[i].normal.z, 0.5f);
}

TEST_F(TerrainTest, ThirtyTwoLooseTrianglesFitThePool)
{
    GROUND loose(std::vector<CVector3>{});
    for (int i = 0; i < 32; ++i) {
        const float x = static_cast<float>(i % 8) / 4 - 1, y = static_cast<float>(i / 8) / 2 - 1;
        loose.vertices.insert(loose.vertices.end(), {{x, y, 0}, {x + 0.2f, y, 0}, {x, y + 0.2f, 0}});
        loose.add(3 * i, 3 * i + 1, 3 * i + 2);
    }
    EXPECT_TRUE(FOUND(CSphere({0, 0, 0.4f}, 0.5f, nullptr), loose).finished);
    EXPECT_TRUE(FOUND(lying({0, 0, 0.4f}, {1, 0, 0}, 1), loose).finished);
    EXPECT_TRUE(FOUND(upright({0, 0, 0.9f}, {2, 2, 2}), loose).finished);

    // More than the game ever passes: the search ends, and nothing is written past the pool.
    const GROUND tooMuch(40, 0.1f, [](float, float) { return 0.0f; });
    expectAssert("Out of static pool", 3);
    EXPECT_FALSE(FOUND(CSphere({0, 0, 0.4f}, 0.5f, nullptr), tooMuch).finished);
    EXPECT_FALSE(FOUND(lying({0, 0, 0.4f}, {1, 0, 0}, 1), tooMuch).finished);
    EXPECT_FALSE(FOUND(upright({0, 0, 0.9f}, {2, 2, 2}), tooMuch).finished);
}

TEST(Terrain, TrianglesWithoutAreaAreLeftOut)
{
    GROUND sloppy = FLOOR;
    sloppy.vertices.push_back({2, 0, 0});
    sloppy.add(0, 0, 3);
    sloppy.add(0, 1, 1);
    sloppy.add(1, 4, 3);  // in one line
    FOUND(CSphere({0.5f, 0, 0.4f}, 0.5f, nullptr), sloppy).expect(1, {0, 0, 1}, 0.1f);
    FOUND(upright({0.1f, 0, 0.4f}, {1, 1, 1}), sloppy).expect(4, {0, 0, 1}, 0.1f);
}

TEST(Terrain, RoomForOneContact)
{
    const FOUND sphere(CSphere({0, 0, 0.4f}, 0.5f, nullptr), FLOOR, 1);  // over the edge of two triangles
    EXPECT_EQ(sphere.count, 1);
    EXPECT_FALSE(sphere.finished);
    const FOUND box(upright({0.1f, 0, 0.4f}, {1, 1, 1}), FLOOR, 1);
    EXPECT_EQ(box.count, 1);
    EXPECT_FALSE(box.finished);
    EXPECT_EQ(FOUND(lying({0.5f, 0, 0.4f}, {1, 0, 0}, 1), FLOOR, 0).count, 0);
}

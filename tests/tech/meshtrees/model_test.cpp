/*
 * Checks what HybridModel builds, saves and loads again, and the geometry of a single triangle.
 * Build turns a mesh into a model and Save turns that into bytes, which a ByteReader takes apart,
 * either step by step in a test or through Load. The walk over the saved tree follows the byte
 * layout by itself, so a change of the format has to be made there too.
 */
#include "base/files/bytereader.h"
#include "meshtrees/savedmodel.h"
#include "tests/support/platform_test.h"
#include "tests/tech/meshtrees/samplemesh.h"

using HybridModelTest = PlatformTest;
using testing::ElementsAre;

TEST_F(HybridModelTest, SmallMeshesNeedNoTree)
{
    const SAMPLE_MESH mesh = scatterTriangles(8);
    HybridModel model;
    ASSERT_TRUE(model.Build(mesh));
    // Tag, an empty list, one leaf and the flags are the whole image; neither leaf ranges nor
    // nodes follow.
    EXPECT_THAT(toWords(model.Save()), ElementsAre(TAG_OPC_HYBRIDMODEL, 0, 1, MODEL_SINGLE_NODE));
    EXPECT_EQ(model.GetUsedBytes(), 0u);

    expectAssert("mTree");
    EXPECT_EQ(HybridModel().Save(), "") << "nothing was built";
    EXPECT_FALSE(HybridModel().Build({})) << "nothing to build from";
}

/// Boxes as other readers of the file see them.
struct SAVED_BOX {
    VEC3 centre, extents;

    bool Holds(const VEC3& point) const
    {
        const VEC3 way = point - centre;
        // Floats near 10 lie about 1e-6 apart, so a corner on the face of its box can come out
        // slightly beyond it.
        constexpr float ROUNDING = 1e-5f;
        return std::fabs(way.x) <= extents.x + ROUNDING && std::fabs(way.y) <= extents.y + ROUNDING &&
               std::fabs(way.z) <= extents.z + ROUNDING;
    }
};

static SAVED_BOX readBox(ByteReader in, const CollisionTreeQuantizedNoLeaf::SCALES* scales)
{
    if (!scales)
        return in.read<SAVED_BOX>();
    const auto node = in.read<CollisionTreeQuantizedNoLeaf::NODE>();
    const auto scale = [](const auto& numbers, const VEC3& by) {
        return VEC3{numbers[0] * by.x, numbers[1] * by.y, numbers[2] * by.z};
    };
    return {scale(node.centre, scales->centre), scale(node.extents, scales->extents)};
}

TEST_F(HybridModelTest, SavesATreeOfBoxesAroundAllTriangles)
{
    constexpr uint32_t COUNT = 1000;
    const SAMPLE_MESH mesh = scatterTriangles(COUNT);
    for (const bool isQuantized : {false, true}) {
        HybridModel model;
        ASSERT_TRUE(model.Build(mesh, {.isQuantized = isQuantized}));
        const std::string image = model.Save();
        // A node ends with two links of 4 bytes; the box before them takes 24 bytes as floats or
        // 12 when quantized.
        const uint32_t nodeSize = isQuantized ? 20 : 32;
        ByteReader in(image.data(), image.size());
        in.skip(4);
        ASSERT_EQ(in.read<uint32_t>(), COUNT);
        std::vector<uint32_t> list(COUNT);
        in.readArray(list.data(), COUNT);
        std::vector<LeafRange> leaves(in.read<uint32_t>());
        in.readArray(leaves.data(), leaves.size());
        EXPECT_EQ(in.read<uint32_t>(), uint32_t{MODEL_NO_LEAF} | isQuantized);
        const uint32_t nodeCount = in.read<uint32_t>();
        // Leaves have no nodes of their own, and a binary tree with 5 leaves has 4 inner nodes.
        EXPECT_EQ(nodeCount, leaves.size() - 1);
        EXPECT_EQ(model.GetUsedBytes(), nodeSize * nodeCount + 4 * COUNT + 4 * leaves.size());
        CollisionTreeQuantizedNoLeaf::SCALES scales;
        if (isQuantized)
            scales = in.read<CollisionTreeQuantizedNoLeaf::SCALES>();
        ASSERT_EQ(in.left(), nodeSize * nodeCount);

        // Down from each node, every triangle lies in its box.
        std::vector<int> timesNamed(COUNT);
        // The boxes are passed by value, so each branch holds just those on its own way down from
        // the root. An even link counts bytes from the first node; an odd one names a leaf, 7
        // meaning leaf 3, whose range selects entries of the list, and these are triangle numbers.
        // The lambda gets itself as an argument because it cannot call itself by name.
        const auto check = [&](const auto& check, uint32_t offset, std::vector<SAVED_BOX> boxes) -> void {
            ByteReader node = in.part(in.position() + offset, nodeSize);
            boxes.push_back(readBox(node, isQuantized ? &scales : nullptr));
            node.seek(nodeSize - 8);
            for (int side = 0; side < 2; ++side) {
                const uint32_t link = node.read<uint32_t>();
                if (!(link & 1)) {
                    check(check, link, boxes);
                    continue;
                }
                const LeafRange leaf = leaves[link / 2];
                for (uint32_t i = leaf.GetFirst(); i < leaf.GetFirst() + leaf.GetCount(); ++i) {
                    ++timesNamed[list[i]];
                    for (const uint32_t vertex : mesh.triangles[list[i]].vertices)
                        for (const SAVED_BOX& box : boxes)
                            ASSERT_TRUE(box.Holds(mesh.vertices[vertex]));
                }
            }
        };
        check(check, 0, {});
        // A triangle the tree misses would show as 0, one in two leaves as 2.
        EXPECT_THAT(timesNamed, testing::Each(1));
    }
}

TEST_F(HybridModelTest, ReadsWhatItSavedAndNothingMore)
{
    const SAMPLE_MESH mesh = scatterTriangles(100);
    std::vector<uint32_t> order;
    for (const MODEL_BUILD_OPTIONS& options : {MODEL_BUILD_OPTIONS{}, {.isQuantized = true}, {.order = &order}}) {
        HybridModel model, copy;
        ASSERT_TRUE(model.Build(mesh, options));
        // Four bytes take the place of the mesh that follows a model in a file; Load must leave
        // them unread.
        const std::string image = model.Save() + "mesh";
        ByteReader in(image.data(), image.size());
        ASSERT_TRUE(copy.Load(in, "copy"));
        EXPECT_EQ(in.left(), 4u);
        EXPECT_EQ(copy.Save() + "mesh", image);
    }
    EXPECT_EQ(order.size(), 100u);
}

TEST(IndexedTriangleTest, HasPointsAndANormal)
{
    const VEC3 vertices[] = {{0, 0, 1}, {4, 0, 1}, {0, 2, 1}};
    const IndexedTriangle triangle = {{0, 1, 2}};
    // The point is corner 0 plus u and v times the edges that start there. For 0.5 and 0.5 it is
    // (2, 1, 1), equally far from all three corners, and a tie goes to the first.
    const struct { float u, v; VEC3 point; uint32_t nearest; } cases[] = {
        {0, 0, {0, 0, 1}, 0},    {1, 0, {4, 0, 1}, 1},       {0, 1, {0, 2, 1}, 2},
        {0.5f, 0, {2, 0, 1}, 0}, {0.5f, 0.5f, {2, 1, 1}, 0},
    };
    for (const auto& [u, v, point, nearest] : cases) {
        uint32_t found;
        const VEC3 result = triangle.GetPoint(vertices, u, v, &found);
        EXPECT_EQ(VEC3_distanceSq(&result, &point), 0);
        EXPECT_EQ(found, nearest);
    }
    EXPECT_EQ(triangle.GetNormal(vertices).z, 1) << "a floor's front is above";
}

#include "tools/builder/collision.h"

#include "base/files/bytereader.h"
#include "OlkExt/colliders.h"
#include "tests/support/platform_test.h"
#include "tools/builder/mesh.h"

using CollisionFileTest = PlatformTest;

/// Stairs that climb to the east, a step a metre, with a ceiling above.
static std::string describeStairs(int stepCount)
{
    const std::string end = std::to_string(stepCount);
    std::string text = "v 0 0 99\nv 0 1 99\nv " + end + " 1 99\nv " + end + " 0 99\nusemtl plaster\nf 1 2 3 4\n";
    for (int i = 0; i < stepCount; ++i) {
        const std::string from = std::to_string(i), to = std::to_string(i + 1);
        text += "v " + from + " 0 " + from + "\nv " + from + " 1 " + from + "\n";  // the foot
        text += "v " + from + " 0 " + to + "\nv " + from + " 1 " + to + "\n";      // the edge
        text += "v " + to + " 0 " + to + "\nv " + to + " 1 " + to + "\n";          // the next foot
        text += "usemtl stone\nf -6 -4 -3 -5\nusemtl wood\nf -4 -2 -1 -3\nf -1 -2 -2\n";
    }
    return text;
}

TEST_F(CollisionFileTest, IsReadByTheGame)
{
    constexpr uint16_t STONE = 0, WOOD = 1, OTHER = UINT16_MAX;
    const std::string materials[] = {"stone", "wood"};
    const struct { RAY ray; float distance; uint16_t material; } cases[] = {
        {{{1.6f, 0.4f, 5}, {0, 0, -1}}, 3, WOOD},
        {{{0.5f, 0.7f, 1.2f}, {1, 0, 0}}, 0.5f, STONE},
        {{{0.5f, 0.5f, 90}, {0, 0, 1}}, 9, OTHER},
    };
    for (const uint32_t stepCount : {3, 30}) {
        std::vector<MODEL_OBJECT> objects;
        ASSERT_TRUE(BUILD_readObj(writeFile("stairs.obj", describeStairs(stepCount)), objects));
        std::string image;
        ASSERT_TRUE(BUILD_collision(objects, materials, image));

        ByteReader in(image.data(), image.size());
        HybridModel model;
        QVNMeshInterface mesh;
        ASSERT_TRUE(model.Load(in, "stairs.wcd") && mesh.Load(in, "stairs.wcd") && model.SetMesh(&mesh, "stairs.wcd"));
        EXPECT_EQ(in.left(), 0u);
        EXPECT_EQ(model.GetNodeCount() > 0, stepCount > 3) << "a small mesh needs no tree";
        EXPECT_EQ(mesh.triangleCount, 2 + 4 * stepCount) << "a triangle without area stops nothing";
        EXPECT_EQ(mesh.vertexCount, 4 + 2 + 4 * stepCount) << "neighbours share their corners";

        HitFaceList hits;
        HybridRayCollider collider;
        collider.closestHit = true;
        collider.destination = &hits;
        for (const auto& [ray, distance, material] : cases) {
            ASSERT_TRUE(collider.Collide(ray, &model) && collider.HasContact());
            EXPECT_FLOAT_EQ(hits.GetFace(0).distance, distance);
            EXPECT_EQ(mesh.GetMaterial(hits.GetFace(0).face), material);
        }
    }
    std::string image;
    EXPECT_FALSE(BUILD_collision({}, {}, image)) << "nothing to collide with";
}

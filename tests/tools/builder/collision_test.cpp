/*
 * Builds a collision file from a staircase inside a room and reads it with the classes of the
 * game, then sends rays at it. Triangles, shared corners and materials are checked against numbers
 * that follow from the shape. A second test finds the list of materials from the path of a level.
 */
#include "tools/builder/collision.h"

#include "base/files/bytereader.h"
#include "meshtrees/colliders.h"
#include "tests/support/platform_test.h"
#include "tools/builder/mesh.h"

using CollisionFileTest = PlatformTest;

constexpr uint32_t STEP_COUNT = 30;

/// They climb to the east, a step a metre.
static std::string describeStairs()
{
    std::string text;
    for (uint32_t i = 0; i < STEP_COUNT; ++i) {
        const std::string from = std::to_string(i), to = std::to_string(i + 1);
        text += "v " + from + " 0 " + from + "\nv " + from + " 1 " + from + "\n";  // the foot
        text += "v " + from + " 0 " + to + "\nv " + from + " 1 " + to + "\n";      // the edge
        text += "v " + to + " 0 " + to + "\nv " + to + " 1 " + to + "\n";          // the next foot
        // Negative indices count back from the newest vertex, so each step speaks of its own six:
        // the upright quad in stone, the flat one in wood, and a triangle that uses one corner
        // twice and has no area.
        text += "usemtl stone\nf -6 -4 -3 -5\nusemtl wood\nf -4 -2 -1 -3\nf -1 -2 -2\n";
    }
    return text;
}

TEST_F(CollisionFileTest, IsReadByTheGame)
{
    std::vector<MODEL_OBJECT> objects;
    ASSERT_TRUE(BUILD_readObj(writeFile("stairs.obj", describeStairs()), objects));
    const char* rooms = writeFile("hall.rooms", "room hall -1 -1 -1  99 99 99\nwalls tile\ntop tile\nbottom tile\n");
    ASSERT_TRUE(BUILD_readRooms(rooms, objects));
    const std::string materials[] = {"stone", "wood"};
    std::string image;
    ASSERT_TRUE(BUILD_collision(objects, materials, image));

    ByteReader in(image.data(), image.size());
    HybridModel model;
    QVNMeshInterface mesh;
    // The model comes before the mesh in the file, and both read on from the same place. Nothing
    // may be left afterwards.
    ASSERT_TRUE(model.Load(in, "hall.wcd") && mesh.Load(in, "hall.wcd") && model.SetMesh(&mesh, "hall.wcd"));
    EXPECT_TRUE(model.GetTree());
    EXPECT_EQ(in.left(), 0u);
    // Two quads a step are 4 * 30 triangles, and the six sides of the room add 12.
    EXPECT_EQ(mesh.triangleCount, 4 * STEP_COUNT + 12) << "a triangle without area stops nothing";
    // The 31 feet and 30 edges have two corners each, 122 in all, and the room has 8.
    EXPECT_EQ(mesh.vertexCount, 4 * STEP_COUNT + 2 + 8) << "neighbours share their corners";

    constexpr uint16_t STONE = 0, WOOD = 1, OTHER = UINT16_MAX;
    const struct { RAY ray; float distance; uint16_t material; } cases[] = {
        {{{1.6f, 0.4f, 5}, {0, 0, -1}}, 3, WOOD},
        {{{0.5f, 0.7f, 1.2f}, {1, 0, 0}}, 0.5f, STONE},
        {{{0.5f, 0.5f, 90}, {0, 0, 1}}, 9, OTHER},
    };
    HitFaceList hits;
    HybridRayCollider collider;
    // The first ray also crosses the bottom of the room under the stairs; only the nearest hit is
    // wanted.
    collider.closestHit = true;
    collider.destination = &hits;
    for (const auto& [ray, distance, material] : cases) {
        ASSERT_TRUE(collider.Collide(ray, &model) && collider.HasContact());
        EXPECT_FLOAT_EQ(hits.GetFace(0).distance, distance);
        EXPECT_EQ(mesh.GetMaterial(hits.GetFace(0).face), material);
    }
    EXPECT_FALSE(BUILD_collision({}, {}, image)) << "nothing to collide with";
}

TEST_F(CollisionFileTest, KnowsTheMaterialsOfItsGame)
{
    writeFile("game/global/inis/collis.ini", "; of the game\n[planks]\ntype = solid\n[WATER] ; known\n");
    // The level itself is empty: only its path counts, from which the list is found in a folder
    // further up.
    const std::string source = writeFile("game/places/docks/m02/rooms.level", "");
    EXPECT_THAT(BUILD_findCollisionMaterials(source), testing::ElementsAre("planks", "WATER"));
    EXPECT_THAT(BUILD_findCollisionMaterials("/nowhere/rooms.level"), testing::IsEmpty());
}

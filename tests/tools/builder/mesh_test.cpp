#include "tools/builder/mesh.h"

#include "tests/support/platform_test.h"

using MeshTest = PlatformTest;
using testing::ElementsAre;

/// Every object with its materials and the number of their triangles.
static std::string describe(const std::vector<MODEL_OBJECT>& objects)
{
    std::string text;
    for (const MODEL_OBJECT& object : objects) {
        text += object.name + ":";
        for (const MODEL_BATCH& batch : object.batches)
            text += " " + batch.material + " " + std::to_string(batch.indices.size() / 3);
        text += "; ";
    }
    return text;
}

TEST_F(MeshTest, ReadsObj)
{
    std::vector<MODEL_OBJECT> objects;
    ASSERT_TRUE(BUILD_readObj(writeFile("a.obj", "# a square and a triangle\n"
                                                 "v 0 0 0 1 0 0\nv 2 0 0\nv 2 3 0\nv 0 3 0\nvt 0.25 0.25\nvn 0 1 0\n"
                                                 "o Empty\no Square\nusemtl stone\nf 1/1/1 2/1/1 3/1/1 4/1/1\n"
                                                 "usemtl wood\nf -4 -3 -2\no Other\nf 1//1 2//1 3//1\n"),
                              objects));
    EXPECT_EQ(describe(objects), "Square: stone 2 wood 1; Other: wood 1; ");
    const MODEL_VERTEX& corner = objects[0].batches[0].vertices[0];
    EXPECT_EQ(corner.colour, 0xFFFF0000);
    EXPECT_EQ(corner.v, 0.75f) << "OBJ counts from below";
    EXPECT_EQ(corner.normal.y, 1);
    EXPECT_EQ(objects[0].batches[1].vertices[0].normal.z, 1) << "of the face";
    EXPECT_EQ(BUILD_getBox(objects[0]).maximum.y, 3);

    for (const char* text : {"v 1 2\n", "v 0 0 0\nf 1 1 2\n", "v 0 0 0\nf 1 1\n", "vn 1\n", "vt x\n"}) {
        objects.clear();
        EXPECT_FALSE(BUILD_readObj(writeFile("bad.obj", text), objects)) << text;
    }
}

TEST_F(MeshTest, BuildsRooms)
{
    std::vector<MODEL_OBJECT> objects;
    ASSERT_TRUE(BUILD_readRooms(writeFile("a.room", "room hall -6 -6 0 6 6 4 ; a hall\nwalls stone 2\ntop plaster\n"
                                                    "block pillar 1 1 0 2 2 4\nnorth stone\nbottom wood\nagain 1 2 0 0\n"),
                                objects));
    EXPECT_EQ(describe(objects), "hall: stone 8 plaster 2; pillar: stone 2 wood 2; pillar_2: wood 2 stone 2; ");
    EXPECT_EQ(BUILD_getBox(objects.back()).minimum.x, 3);

    for (const MODEL_OBJECT& object : objects) {
        const VEC3 centre = BUILD_getBox(object).GetCentre();
        for (const MODEL_BATCH& batch : object.batches)
            for (size_t i = 0; i < batch.indices.size(); i += 3) {
                const MODEL_VERTEX& first = batch.vertices[batch.indices[i]];
                const VEC3 a = batch.vertices[batch.indices[i + 1]].position - first.position;
                const VEC3 b = batch.vertices[batch.indices[i + 2]].position - first.position;
                EXPECT_GT(dot(cross(a, b), first.normal), 0) << "its front is where its normal points";
                EXPECT_EQ(dot(first.normal, centre - first.position) > 0, object.name == "hall");
            }
    }

    for (const char* text : {"walls stone\n", "room hall 0 0 0 1 1\n", "room hall 1 0 0 0 1 1\n", "door oak\n"}) {
        objects.clear();
        EXPECT_FALSE(BUILD_readRooms(writeFile("bad.room", text), objects)) << text;
    }
}
